/** Tells the window that what the parents know is out of date. */
const PARENT_SUMMARY_DIRTY = 'parent-summary-dirty'

/** `assignmentId` names the homework that it is about, which may belong to another day. */
export const markParentSummaryDirty = (assignmentId = ''): void =>
  void window.dispatchEvent(new CustomEvent(PARENT_SUMMARY_DIRTY, { detail: assignmentId }))

/** Answers the function that ends it. */
export function onParentSummaryDirty(listener: (assignmentId: string) => void): () => void {
  const hear = (event: Event) => listener(event instanceof CustomEvent ? String(event.detail ?? '') : '')
  window.addEventListener(PARENT_SUMMARY_DIRTY, hear)
  return () => window.removeEventListener(PARENT_SUMMARY_DIRTY, hear)
}
