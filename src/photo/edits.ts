/** What was painted over a photo, with undo and redo. */
import type { Cover } from '../images/pixels'

const EDITOR_UNDO_DEPTH = 8

interface Edits {
  readonly done: readonly Cover[]
  readonly undone: readonly Cover[]
  /** As many of the first edits can't be undone any more. */
  readonly fixed: number
}

export const NO_EDITS: Edits = { done: [], undone: [], fixed: 0 }

export const canUndo = ({ done, fixed }: Edits): boolean => done.length > fixed

export const addEdit = ({ done, fixed }: Edits, cover: Cover): Edits => ({
  done: [...done, cover],
  undone: [],
  fixed: Math.max(fixed, done.length + 1 - EDITOR_UNDO_DEPTH),
})

export function undo(edits: Edits): Edits {
  const last = edits.done.at(-1)
  if (!last || !canUndo(edits)) return edits
  return { ...edits, done: edits.done.slice(0, -1), undone: [...edits.undone, last] }
}

export function redo(edits: Edits): Edits {
  const next = edits.undone.at(-1)
  return next ? { ...edits, done: [...edits.done, next], undone: edits.undone.slice(0, -1) } : edits
}
