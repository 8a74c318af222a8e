import { useEffect, useRef, useState, type RefObject } from 'react'
import { bridge, canUse } from '../bridge'
import { rotateDataUrl, type Turn } from './encode'
import { isDataUrl, storedImageName, useImageUrl } from './references'
import { markImageChanged } from './revisions'

const NOTE_MS = 3200
/** An object of its own each time, so that the same sentence stays its full time again. */
type Note = { text: string } | undefined
const notLoaded = (): Note => ({ text: '这张图还没加载好，等一下再转' })
const unreadable = (): Note => ({
  text: canUse('readImage') ? '这张照片的文件读不出来，没法转' : '这个窗口里只能看，转不了',
})
const notWritten = (): Note => ({ text: '没写进文件（图在本次查看里已经转了）' })

interface ImageRotationState {
  /** For the element that shows the picture. */
  imgRef: RefObject<HTMLImageElement | null>
  url: string
  rotate: (direction: Turn) => Promise<void>
  /** Turning is under way; the buttons are to be disabled. */
  busy: boolean
  note: string
}

/** Writes a stored picture back turned. Answers what the page shows in its place when the file stayed as it was. */
async function turnStored(name: string, direction: Turn): Promise<{ written: boolean; turned?: string }> {
  // Where the file lies it takes a fraction of the time. What can't be read there may still be shown here.
  if (await bridge.turnImage(name, direction).catch(() => false)) {
    markImageChanged(name)
    return { written: true }
  }
  const turned = await bridge
    .readImage(name)
    .then((dataUrl) => rotateDataUrl(dataUrl, direction, 'image/jpeg'))
    .catch(() => undefined)
  if (!turned) return { written: false }
  const written = await bridge.rotateImage(name, turned).catch(() => false)
  if (written) markImageChanged(name)
  return { written, turned }
}

/** Turning a picture by quarters; a stored one stays turned, wherever it is shown. */
export function useImageRotation(address: string): ImageRotationState {
  // The address changes with every turn, the picture doesn't.
  const given = storedImageName(address) ?? address
  const fresh = { given, current: given, busy: false, note: undefined as Note }
  const [stored, setState] = useState(fresh)
  // Another picture starts anew, already in the drawing that brings it.
  const state = stored.given === given ? stored : fresh
  const imgRef = useRef<HTMLImageElement>(null)
  const url = useImageUrl(state.current)

  /** What a turn brings counts only while its picture is still the one shown. */
  const change = (patch: Partial<typeof fresh>) =>
    setState((now) => (now.given === given ? { ...now, ...patch } : now))

  const { note } = state
  useEffect(() => {
    if (!note) return
    const timer = setTimeout(() => setState((now) => ({ ...now, note: undefined })), NOTE_MS)
    return () => clearTimeout(timer)
  }, [note])

  async function rotate(direction: Turn) {
    if (state.busy) return
    const name = storedImageName(state.current)
    const image = imgRef.current
    if (!image?.naturalWidth || (!name && !isDataUrl(state.current))) {
      setState({ ...state, note: image?.complete ? unreadable() : notLoaded() })
      return
    }
    setState({ ...state, busy: true, note: undefined })
    if (name) {
      const { written, turned } = await turnStored(name, direction)
      if (written) change({ busy: false })
      else
        change({
          busy: false,
          ...(turned ? { current: turned, note: notWritten() } : { note: unreadable() }),
        })
    } else {
      const turned = await rotateDataUrl(state.current, direction)
      change({ busy: false, ...(turned ? { current: turned } : { note: unreadable() }) })
    }
  }

  return { imgRef, url, rotate, busy: state.busy, note: note?.text ?? '' }
}
