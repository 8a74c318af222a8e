/** Sends the photos of a day's homework to the parents, each of them once. */
import type { Assignment } from '../../common/records/assignment'
import { cut } from '../../common/text/cut'
import { bridge } from '../bridge'
import { base64Of, shrinkPhoto, type PhotoLimit } from '../images/shrinkPhoto'
import { oneByOne } from '../../common/order/oneByOne'

const PUSHED_PHOTO: PhotoLimit = {
  limit: 540_000,
  steps: [
    [1, 0.8],
    [0.8, 0.75],
    [0.6, 0.7],
    [0.45, 0.65],
    [0.32, 0.6],
  ],
}

const photoSeq = (index: number): string => String(Math.min(index + 1, 999)).padStart(3, '0')

function isSent(mark: string): boolean {
  try {
    return localStorage.getItem(mark) !== null
  } catch {
    return false
  }
}

function markSent(mark: string): void {
  try {
    localStorage.setItem(mark, '1')
  } catch {
    // It is sent once more, and replaces itself.
  }
}

// Two summaries may follow each other closely; the second one's photos are looked for when those of the first are sent.
const inTurn = oneByOne()

/** Whatever could not be sent waits for the next summary. */
export const pushDayPhotos = (day: string, assignments: readonly Assignment[]): Promise<void> =>
  inTurn(() => pushAll(day, assignments)).catch(() => {})

async function pushAll(day: string, assignments: readonly Assignment[]): Promise<void> {
  for (const { id, title, images } of assignments) {
    const photos = images.after.length ? images.after : images.before
    for (const [index, fileName] of photos.entries()) {
      const seq = photoSeq(index)
      const mark = `pp:${day}:${id}:${seq}:${fileName}:${photos.length}`
      if (isSent(mark)) continue
      // One that can't be read or made small enough holds up no other.
      const copy = await shrinkPhoto(fileName, PUSHED_PHOTO).catch(() => undefined)
      if (!copy) continue
      const reply = await bridge.parentPushPhoto({
        day,
        assignmentId: id,
        assignmentTitle: cut(title || '', 80),
        seq,
        photoTotal: photos.length,
        fileName,
        mime: 'image/jpeg',
        dataB64: base64Of(copy.photo),
      })
      if (!reply.ok) return
      markSent(mark)
    }
  }
}
