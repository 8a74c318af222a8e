/** Which stored pictures were rewritten under their name, so that every place loads them anew. */
import { create } from 'zustand'

const useRevisions = create<Record<string, number>>(() => ({}))

let last = 0

/** To be called after a stored picture's file has changed. */
export function markImageChanged(name: string): void {
  // The time never repeats an address that the browser still holds from before the page was loaded anew.
  last = Math.max(Date.now(), last + 1)
  useRevisions.setState({ [name]: last })
}

/** Answers the function that ends it. */
export const onImageChanged = (listener: (name: string) => void): (() => void) =>
  useRevisions.subscribe((now, before) => {
    for (const name in now) if (now[name] !== before[name]) listener(name)
  })

export const revisionOf = (name: string | undefined): number =>
  name === undefined ? 0 : (useRevisions.getState()[name] ?? 0)

export const useRevision = (name: string | undefined): number =>
  useRevisions((revisions) => (name === undefined ? 0 : (revisions[name] ?? 0)))
