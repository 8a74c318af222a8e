/** Adding photos to an assignment and taking them away. */
import { textMark } from '../../common/assignment/ownText'
import { pageBroken } from '../../common/assignment/pageNotes'
import type { Assignment, AssignmentPatch } from '../../common/records/assignment'
import { showProblem } from '../window/overlays'
import { showToast } from '../window/toast'
import { bridge } from '../bridge'
import { requestErrorText } from '../window/requestError'
import { changeStored } from './actions'
import { capPhotos, MAX_ASSIGNMENT_PHOTOS } from './display'
import { isAssignmentDone } from '../../common/assignment/done'
import { gradeAfterNewPhotos, recognizeAfterNewPhotos } from './requests'

export type PhotoList = 'before' | 'after'

/** Whether the photos after the work are just those before it, as for homework that was registered as done. */
const afterMirrorsBefore = ({ images }: Pick<Assignment, 'images'>): boolean =>
  (images.before ?? []).join('\n') === (images.after ?? []).join('\n')

/** Registered as done, and still so: the photos of the task show the answers too. */
const isTaskAnswered = (now: Assignment): boolean => now.directDone === true && isAssignmentDone(now)

/**
 * Whether what passes for answers is nothing but pages of the task: it was registered as done by mistake. The first
 * real answers take their place.
 */
export const hasTaskForAnswers = (now: Assignment): boolean =>
  now.directDone === true &&
  !isAssignmentDone(now) &&
  now.images.after.length > 0 &&
  now.images.after.every((name) => now.images.before.includes(name))

/** The photos that new ones of the same list join. */
export const keptPhotos = (now: Assignment, list: PhotoList): string[] =>
  list === 'after' && hasTaskForAnswers(now) ? [] : now.images[list]

/** Both lists with one of them replaced. */
function withList(now: Assignment, list: PhotoList, next: string[]): Assignment['images'] {
  const { images } = now
  if (list === 'after') return { ...images, after: next }
  if (isTaskAnswered(now) && afterMirrorsBefore(now)) return { before: next, after: [...next] }
  // A page that was no part of the task is no answer to it either.
  const after = hasTaskForAnswers(now) ? images.after.filter((name) => next.includes(name)) : images.after
  return { before: next, after }
}

/** The text without the notes on photos that couldn't be opened, once the pupil has taken them away. */
function withoutBroken(now: Assignment, next: readonly string[]): AssignmentPatch {
  const { content = '', readText, transcripts } = now
  const text = (transcripts?.names ?? []).reduce((text, name, at) => {
    const note = `【第 ${at + 1} 页】\n${pageBroken(at + 1)}`
    return next.includes(name) ? text : text.replace(`\n\n${note}`, '').replace(`${note}\n\n`, '')
  }, content)
  if (text === content) return {}
  return { content: text, ...(readText === textMark(content) && { readText: textMark(text) }) }
}

/** The lists after a dialog changed the photos of the homework; those that came or went meanwhile stay so. */
function editedImages(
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
  let work: Promise<void> | undefined
  const now = await changeStored(
    id,
    (now) => {
      const kept = keptPhotos(now, list)
      accepted = capPhotos(kept, names)
      next = [...kept, ...accepted]
      if (!accepted.length) return undefined
      // Whoever hands in answers to it hadn't done it before.
      const wasMistaken = list === 'after' && now.directDone === true && !isAssignmentDone(now)
      return { images: withList(now, list, next), ...(wasMistaken && { directDone: false }) }
    },
    undefined,
    (now, stored) => {
      work =
        list === 'before' ? readTask(now, next, true, stored) : gradeAfterNewPhotos(now, next.length, stored)
    },
  )
  if (now && accepted.length < names.length)
    showToast(`最多 ${MAX_ASSIGNMENT_PHOTOS} 张——这次只收了前 ${accepted.length} 张，多的没存`)
  await work
}

/** What follows when the photos of the task have changed, or change along with it. */
async function readTask(
  now: Assignment,
  next: readonly string[],
  hasNew: boolean,
  stored?: Promise<boolean>,
): Promise<void> {
  const answered = isTaskAnswered(now)
  if (next.length === 0 || (!hasNew && !answered)) return
  await recognizeAfterNewPhotos(now, next.length, undefined, stored)
  if (stored && !(await stored)) return
  if (answered) await gradeAfterNewPhotos(now, next.length)
}

/** Stores what a dialog changed, the photos of the task among it. Answers whether that worked; `fail` tells the pupil. */
export async function saveEditedPhotos(
  opened: Assignment,
  edited: readonly string[],
  patch: AssignmentPatch,
  fail: (error: unknown) => void,
): Promise<boolean> {
  let next: string[] = []
  const now = await changeStored(
    opened.id,
    (now) => {
      const images = editedImages(now, opened, edited)
      next = images.before
      return { ...patch, ...withoutBroken(now, next), images }
    },
    fail,
    (now, stored) => {
      const hasNew = next.some((name) => !now.images.before.includes(name))
      void readTask({ ...now, ...patch }, next, hasNew, stored)
    },
  )
  return now !== undefined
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
      if (at < 0) return undefined
      return { images: withList(now, list, next), ...(list === 'before' && withoutBroken(now, next)) }
    })
    if (!now) return
    showToast(`已删掉第 ${index + 1} 张照片`)
    if (list === 'before') await readTask(now, next, false)
  } catch (error) {
    showToast(requestErrorText(error))
  }
}
