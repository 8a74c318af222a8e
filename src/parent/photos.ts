/** Sends the photos of a day's homework to the parents, each of them once. */
import type { Assignment } from '../../common/records/assignment'
import { cut } from '../../common/text/cut'
import { titleOrHeading } from '../assignment/display'
import { bridge } from '../bridge'
import { readAssignment } from '../assignment/stored'
import { revisionOf } from '../images/revisions'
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

/** Nobody asks for those of older days. By number, since the clock may be years off for once. */
const MARKS_KEPT_DAYS = 30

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

const photosOf = ({ images: { before, after } }: Assignment) => (after.length ? after : before)

/** The homework as it is now, if it still belongs to the day. */
async function present(id: string, day: string): Promise<Assignment | undefined> {
  const stored = await readAssignment(id)
  return stored?.date === day ? stored : undefined
}

const dayOf = (mark: string): string => mark.split(':')[1]!
const storedMarks = () => Object.keys(localStorage).filter((key) => key.startsWith('pp:'))

/** To be called when a photo was turned: it is sent again. Answers the days of its homework. */
export function forgetPhoto(name: string): string[] {
  const marks = storedMarks().filter((mark) => mark.includes(`:${name}:`))
  marks.forEach((mark) => localStorage.removeItem(mark))
  return [...new Set(marks.map(dayOf))]
}

// Two summaries may follow each other closely; the second one's photos are looked for when those of the first are sent.
const inTurn = oneByOne()

/** Sends what the parents don't have of the homework with these ids; answers whether nothing is left. Never raises. */
export const pushDayPhotos = (day: string, ids: readonly string[]): Promise<boolean> =>
  inTurn(async () => {
    let all = true
    for (const id of ids) all = (await pushPhotos(day, id)) && all
    return all
  }).catch(() => false)

async function pushPhotos(day: string, id: string): Promise<boolean> {
  const homework = await present(id, day)
  if (!homework) return true
  const photos = photosOf(homework)
  const own = `pp:${day}:${id}:`
  const marks = photos.map((name, at) => `${own}${photoSeq(at)}:${name}:${photos.length}`)
  const oldest = [...new Set(storedMarks().map(dayOf))].sort().at(-MARKS_KEPT_DAYS) ?? ''
  // Whatever was sent in their place has replaced them, also when it came from another user's homework.
  for (const mark of storedMarks())
    if (dayOf(mark) < oldest || (mark.startsWith(own) && !marks.includes(mark))) localStorage.removeItem(mark)

  let all = true
  for (const [at, fileName] of photos.entries()) {
    const mark = marks[at]!
    if (isSent(mark)) continue
    const revision = revisionOf(fileName)
    // One that can't be read or made small enough holds up no other.
    const copy = await shrinkPhoto(fileName, PUSHED_PHOTO).catch(() => undefined)
    // Each photo takes a while. Homework that has gone or changed since is looked at again with its next summary.
    const now = await present(id, day)
    if (!now) return true
    if (photosOf(now).join() !== photos.join()) return false
    if (!copy) continue
    const reply = await bridge.parentPushPhoto({
      day,
      assignmentId: id,
      assignmentTitle: cut(titleOrHeading(now), 80),
      seq: photoSeq(at),
      photoTotal: photos.length,
      fileName,
      mime: 'image/jpeg',
      dataB64: base64Of(copy.photo),
    })
    // One that the service refuses holds up no other.
    if (!reply.ok) all = false
    else if (revisionOf(fileName) === revision) markSent(mark)
  }
  return all
}
