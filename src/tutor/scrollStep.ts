const GAP = 8
const EDGE = 4
/** Smaller moves only make the text tremble. */
const LEAST = 2

type Goal = { block: Element } | { sentence: Element | null }

/** How far to scroll for a new block to stand at the top, or for a sentence to be in view. */
export function scrollStep(body: Element, goal: Goal): number {
  const view = body.getBoundingClientRect()
  let step = 0
  if ('block' in goal) step = goal.block.getBoundingClientRect().top - view.top - GAP
  else if (goal.sentence) {
    const { top, bottom } = goal.sentence.getBoundingClientRect()
    if (top < view.top + EDGE) step = top - view.top - EDGE
    else if (bottom > view.bottom - EDGE) step = bottom - view.bottom + EDGE
  }
  return Math.abs(step) > LEAST ? step : 0
}
