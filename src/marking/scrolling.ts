/** How the two columns follow the question that was picked. */
const GAP = 12

/** Where the part begins inside everything that the column scrolls. */
const topIn = (column: HTMLElement, part: Element) =>
  part.getBoundingClientRect().top - column.getBoundingClientRect().top + column.scrollTop

const scroll = (column: HTMLElement, top: number) =>
  column.scrollTo({ top: Math.max(0, top), behavior: 'smooth' })

export function scrollToTop(column: HTMLElement | null, part: string): void {
  const found = column?.querySelector(part)
  if (column && found) scroll(column, topIn(column, found) - GAP)
}

/** Brings the photo of a question to the top, or as far below it as it takes to see the question itself. */
export function revealPhoto(column: HTMLElement | null, photo: string, box: string): void {
  const found = column?.querySelector(photo)
  if (!column || !found) return
  const top = topIn(column, found) - GAP
  const marked = found.querySelector(box)
  if (!marked) return scroll(column, top)
  const from = topIn(column, marked)
  const to = from + marked.getBoundingClientRect().height
  const seen = from >= column.scrollTop && to <= column.scrollTop + column.clientHeight
  // What was pressed on the photo shouldn't move away under the pointer.
  if (!seen) scroll(column, Math.max(top, Math.min(from - 4 * GAP, to + GAP - column.clientHeight)))
}
