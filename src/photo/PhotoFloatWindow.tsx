/*
 * Shows a photo in a floating window with zoom, turning, download and a box to cut out a question.
 * The view, the box and the turning come from one `usePhotoView` result, which the toolbar changes
 * and the canvas draws. A cut goes to `injectImage`, and its outcome appears in a status line
 * shared with the download and the turning. With a group, paging changes the photo and resets that
 * view.
 */
import { BUTTONS } from '../../common/names'
import { useState } from 'react'
import { injectImage } from '../images/injection'
import { Button, IconButton } from '../ui/controls/Button'
import { useTimed } from '../ui/controls/useTimed'
import { FloatingPanel } from '../ui/floating/FloatingPanel'
import { within, type Size } from '../ui/floating/panelRect'
import { FITTED } from '../ui/stage/zoom'
import { useSaveCopy } from '../viewer/useSaveCopy'
import { PhotoCanvas } from './PhotoCanvas'
import type { PhotoStageItem } from './PhotoStage'
import { BoxToggle, PhotoPaging, PhotoTurning } from './PhotoTools'
import tools from './PhotoTools.module.css'
import { usePhotoView } from './usePhotoView'

type PhotoFloatWindowProps = {
  /** Its place among the open ones. */
  index: number
  /**
   * Also picks the photo of the group that is shown first.
   */
  src: string
  alt?: string
  group?: readonly PhotoStageItem[]
  onClose: () => void
}

/**
 * The clamp below takes 7 to 6 and 0.8 to 1.
 */
const PHOTO_ZOOM_MAX = 6
const CROP_NOTE_MS = 2800

/** Never smaller than fitted. */
const clampPhotoZoom = (k: number): number => (k <= 1.001 ? 1 : Math.min(PHOTO_ZOOM_MAX, k))

/**
 * Each further window starts 28 pixels more to the right and down: index 2 asks for 120, 120. The
 * height is 0.76 of the page but at least 360, so a page of 1000 gives 760 and one of 400 gives
 * 360 instead of 304.
 */
const firstPlace = (index: number) => (page: Size) => ({
  x: within(64 + 28 * index, 12, page.w - 320),
  y: within(64 + 28 * index, 12, page.h - 240),
  w: 600,
  h: Math.max(360, Math.round(page.h * 0.76)),
})

const limits = { keep: { w: 140, h: 52 }, min: { w: 320, h: 260 } }

/** One photo, or a group to page through, in a window that stays beside the work. */
export function PhotoFloatWindow({ index, src, alt = '', group = [], onClose }: PhotoFloatWindowProps) {
  // A group of one or none has nothing to page through, so the photo itself becomes the list and
  // the paging buttons stay away.
  const photos = group.length > 1 ? group : [{ src, alt }]
  // Runs only when the window opens. A photo missing from its group gives -1, which becomes the
  // first place.
  const [at, setAt] = useState(() =>
    Math.max(
      0,
      photos.findIndex((photo) => photo.src === src),
    ),
  )
  // The fallback counts if the group has become shorter than the place reached.
  const photo = photos[at] ?? { src, alt }
  const [boxing, setBoxing] = useState(false)
  const [cropNote, setCropNote] = useTimed<string>(CROP_NOTE_MS)
  const shown = usePhotoView(photo.src, {
    clamp: clampPhotoZoom,
    rests: true,
    // A step in and a step out cancel each other: 1.15 times 1/1.15 is 1.
    wheelBy: (deltaY) => (deltaY < 0 ? 1.15 : 1 / 1.15),
    boxing,
  })
  const { view, setView, zoomBy, rotation } = shown
  // Follows the address of the turned photo, not the one the window was opened with.
  const copy = useSaveCopy(rotation.url, photo.alt ?? '')

  async function ask() {
    try {
      // No result means that the box missed the photo; a cut that throws gets the other note
      // below. `injectImage` then tells whether there was a place to put the picture.
      const question = await shown.cut()
      if (!question) setCropNote('框到图外面了，往照片上再框一次')
      else
        setCropNote(
          injectImage(question)
            ? '截图已放进答疑的待发送图片'
            : `还没打开答疑窗，先点页签上的「${BUTTONS.ask}」`,
        )
    } catch {
      setCropNote('这块没裁出来，重新框一次试试')
    }
  }

  // In order of importance: the first one with a text is shown. The last is fixed, so `find`
  // always has a hit and the `!` below holds.
  const notes = [
    [cropNote, 'photo-crop-note'],
    [copy.note, 'photo-dl-note'],
    [rotation.note, 'photo-rot-note'],
    ['滚轮/双指缩放 · 拖动/单指移动 · 双击切换', undefined],
  ] as const
  const [note, noteAct] = notes.find(([text]) => text)!

  // A double click on the canvas goes from fitted to twice the size, and from anything above 1.001
  // back to fitted, the same threshold as in the clamp.
  return (
    <FloatingPanel
      data-act="photo-float"
      prefix="photo"
      title={photo.alt || '照片'}
      place={firstPlace(index)}
      limits={limits}
      onClose={onClose}
    >
      <div className={tools.bar}>
        {photos.length > 1 && (
          <PhotoPaging
            prefix="photo"
            counter="count"
            titles={[
              '上一张（同一组里往回翻）',
              '下一张（同一组里往后翻）',
              '已经是这一组的第一张',
              '已经是这一组的最后一张',
            ]}
            index={at}
            count={photos.length}
            onValue={(next) => {
              // Zoom, position and box belong to the photo being left, so they go with it.
              setAt(next)
              shown.reset()
            }}
          />
        )}
        <div className={tools.group}>
          <IconButton size="s" data-act="photo-zoom-out" label="缩小" onClick={() => zoomBy(1 / 1.25)}>
            −
          </IconButton>
          <span data-act="photo-zoom" className={tools.number}>{`${Math.round(view.k * 100)}%`}</span>
          <IconButton size="s" data-act="photo-zoom-in" label="放大" onClick={() => zoomBy(1.25)}>
            ＋
          </IconButton>
          <Button look="plain" size="s" data-act="photo-fit" title="适应窗口" onClick={() => setView(FITTED)}>
            适应
          </Button>
        </div>
        <PhotoTurning prefix="photo" busy={rotation.busy} rotate={rotation.rotate} />
        <Button
          look="plain"
          size="s"
          data-act="photo-download"
          title="把这张照片存到别处（会弹「另存为」让你选位置）"
          disabled={copy.saving}
          onClick={() => void copy.save()}
        >
          {copy.saving ? '保存中…' : '⬇ 下载'}
        </Button>
        <BoxToggle
          on={boxing}
          act="photo-crop-toggle"
          onValue={(on) => {
            // Cleared both ways, so switching on never brings back an old box.
            setBoxing(on)
            shown.setBox(null)
          }}
        />
        <span role="status" data-act={noteAct} title={note ?? undefined} className={tools.note}>
          {note}
        </span>
      </div>
      <PhotoCanvas
        photo={shown}
        alt={photo.alt || '照片'}
        boxing={boxing}
        acts={{
          stage: { 'data-act': 'photo-stage', 'data-crop': boxing ? '1' : '0' },
          box: 'photo-crop-rect',
          ask: 'photo-crop-ask',
        }}
        askTitle="把框里这块按原图分辨率裁出来，直接放进答疑的待发送图片"
        onAsk={() => void ask()}
        onDoubleClick={() => setView(view.k > 1.001 ? FITTED : { ...FITTED, k: 2 })}
      />
    </FloatingPanel>
  )
}
