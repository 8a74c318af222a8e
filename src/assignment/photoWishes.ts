/**
 * Whether the pupil wants the new photos of a homework to be read, or has stopped that. A reading that waits for other
 * work lives in the window only, so that one which closes too soon leaves a note.
 */
import type { Assignment } from '../../common/records/assignment'
import { notesOf } from '../window/notes'

const wishes = notesOf<boolean>('vesko.photos.wanted')

type Homework = Pick<Assignment, 'id' | 'createdAt'>

/** All children of a computer share this storage, and each has homework of the same ids. */
const markOf = ({ id, createdAt }: Homework) => `${id} ${createdAt}`

export const noteWish = (homework: Homework, isWanted: boolean): void =>
  wishes.note(markOf(homework), isWanted)

export const wishFor = (homework: Homework): boolean | undefined => wishes.about(markOf(homework))
