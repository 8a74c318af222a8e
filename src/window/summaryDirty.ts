/** Tells the window that the day's summary for the parents is out of date. */
const PARENT_SUMMARY_DIRTY = 'parent-summary-dirty'

export const markParentSummaryDirty = (): void => void window.dispatchEvent(new Event(PARENT_SUMMARY_DIRTY))

/** Answers the function that ends it. */
export function onParentSummaryDirty(listener: () => void): () => void {
  window.addEventListener(PARENT_SUMMARY_DIRTY, listener)
  return () => window.removeEventListener(PARENT_SUMMARY_DIRTY, listener)
}
