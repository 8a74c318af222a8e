import type { Assignment } from '../records/assignment'
import { isOwnText } from './ownText'
import { isRecited } from './types'

/**
 * Whether the photos were read for the type that the homework has: a text to learn by heart holds no notes and pictures,
 * which other homework needs. The pupil's own text stays in any case.
 */
export const isReadForType = (homework: Assignment): boolean =>
  isOwnText(homework) || isRecited(homework.type) === !!homework.transcripts?.recite

/** Whether photos of the task are still to be read. */
export function isLeftUnread(homework: Assignment): boolean {
  const { images, transcripts } = homework
  if (images.before.length === 0) return false
  return images.before.some((name) => !transcripts?.names.includes(name)) || !isReadForType(homework)
}
