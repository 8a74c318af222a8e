/**
 * Whether the pupil wants the new photos of a homework to be read, or has stopped that. A reading that waits for other
 * work lives in the window only, whose own storage outlives it.
 */
import type { Assignment } from '../../common/records/assignment'

const KEY = 'vesko.photos.wanted'
const KEPT = 50

type Homework = Pick<Assignment, 'id' | 'createdAt'>

/** All children of a computer share this storage, and each has homework of the same ids. */
const markOf = ({ id, createdAt }: Homework) => `${id} ${createdAt}`

function wishes(): [mark: string, isWanted: boolean][] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(KEY) ?? '[]')
    return Array.isArray(stored) ? (stored as [string, boolean][]).filter(Array.isArray) : []
  } catch {
    return []
  }
}

export function noteWish(homework: Homework, isWanted: boolean): void {
  const others = wishes().filter(([mark]) => mark !== markOf(homework))
  try {
    localStorage.setItem(KEY, JSON.stringify([...others, [markOf(homework), isWanted]].slice(-KEPT)))
  } catch {
    // A full storage costs what a window that closes too soon has promised.
  }
}

export const wishFor = (homework: Homework): boolean | undefined =>
  wishes().find(([mark]) => mark === markOf(homework))?.[1]
