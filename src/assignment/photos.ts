/** Adding photos to an assignment and taking them away. */
import type { Assignment } from '../../common/records/assignment'
import { showProblem } from '../window/overlays'
import { showToast } from '../window/toast'
import { bridge } from '../bridge'
import { requestErrorText } from '../window/requestError'
import { changeStored } from './actions'
import { capPhotos, MAX_ASSIGNMENT_PHOTOS } from './display'
import { gradeAfterNewPhotos, recognizeAfterNewPhotos } from './requests'

export type PhotoList = 'before' | 'after'

/** Whether the photos after the work are just those before it, as for homework that was registered as done. */
export const afterMirrorsBefore = ({ images }: Pick<Assignment, 'images'>): boolean =>
  (images.before ?? []).join('\n') === (images.after ?? []).join('\n')

/** Both lists with one of them replaced; mirrored lists stay mirrored. */
function withList(now: Assignment, list: PhotoList, next: string[]): Assignment['images'] {
  const both = list === 'before' && now.directDone && afterMirrorsBefore(now)
  return both ? { before: next, after: [...next] } : { ...now.images, [list]: next }
}

/** The lists after a dialog changed the photos of the homework; those that came or went meanwhile stay so. */
export function editedImages(
  now: Assignment,
  { images }: Assignment,
  edited: readonly string[],
): Assignment['images'] {
  // The same photo may be there twice, so each counts with its place among its like.
  const like = (names: readonly string[]) =>
    names.map((name, at) => `${names.slice(0, at).filter((one) => one === name).length} ${name}`)
  const removed: string[] = []
  let left = 0
  like(images.before).forEach((photo, at) => {
    if (images.before[at] === edited[left]) left++
    else removed.push(photo)
  })
  const there = like(now.images.before)
  const kept = now.images.before.filter((_, at) => !removed.includes(there[at]!))
  return withList(now, 'before', [...kept, ...capPhotos(kept, edited.slice(left))])
}

async function addPhotos(id: string, list: PhotoList, names: readonly string[]): Promise<void> {
  let accepted: string[] = []
  let next: string[] = []
  const now = await changeStored(id, (now) => {
    accepted = capPhotos(now.images[list], names)
    next = [...now.images[list], ...accepted]
    return accepted.length > 0 ? { images: withList(now, list, next) } : undefined
  })
  if (!now) return
  if (accepted.length < names.length)
    showToast(`最多 ${MAX_ASSIGNMENT_PHOTOS} 张——这次只收了前 ${accepted.length} 张，多的没存`)
  if (list === 'before') await recognizeAfterNewPhotos(id, next.length)
  if (list === 'after' || now.directDone) await gradeAfterNewPhotos(now, next.length)
}

export async function addPickedPhotos({ id }: Assignment, list: PhotoList): Promise<void> {
  try {
    const names = await bridge.pickImages()
    if (names.length > 0) await addPhotos(id, list, names)
  } catch (error) {
    void showProblem(requestErrorText(error))
  }
}

export async function addCapturedPhotos(
  { id }: Assignment,
  list: PhotoList,
  names: readonly string[],
): Promise<void> {
  try {
    await addPhotos(id, list, names)
  } catch (error) {
    showToast(requestErrorText(error))
  }
}

/** Takes away the photo that the pupil saw at that place, wherever it stands by now. */
export async function removeAssignmentPhoto(
  { id, images }: Assignment,
  list: PhotoList,
  index: number,
): Promise<void> {
  const name = images[list][index]
  if (name === undefined) return
  try {
    let next: string[] = []
    const now = await changeStored(id, (now) => {
      const at = now.images[list][index] === name ? index : now.images[list].indexOf(name)
      next = now.images[list].filter((_, i) => i !== at)
      return at < 0 ? undefined : { images: withList(now, list, next) }
    })
    if (!now) return
    showToast(`已删掉第 ${index + 1} 张照片`)
    if (list !== 'before' || !now.directDone || next.length === 0) return
    await recognizeAfterNewPhotos(id, next.length)
    await gradeAfterNewPhotos(now, next.length)
  } catch (error) {
    showToast(requestErrorText(error))
  }
}
