/** Which stored pictures have to be loaded anew, such as those that were rewritten under their name. */
import { create } from 'zustand'
import { stampAfter } from '../../common/time/stampAfter'

const useRevisions = create<Record<string, number>>(() => ({}))

let last = 0

const listeners = new Set<(name: string) => void>()

/** To be called after a stored picture's file has changed. */
export function markImageChanged(name: string): void {
  loadImageAnew(name)
  for (const listener of listeners) listener(name)
}

/** Has every place ask for the picture again, though its file is the same. */
export function loadImageAnew(name: string): void {
  // The time never repeats an address that the browser still holds from before the page was loaded anew.
  last = stampAfter(last)
  useRevisions.setState({ [name]: last })
}

/** Answers the function that ends it. */
export function onImageChanged(listener: (name: string) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const revisionOf = (name: string | undefined): number =>
  name === undefined ? 0 : (useRevisions.getState()[name] ?? 0)

export const useRevision = (name: string | undefined): number =>
  useRevisions((revisions) => (name === undefined ? 0 : (revisions[name] ?? 0)))
