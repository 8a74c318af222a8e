import { PAGE_MATH_RE } from '../../formulas/math'
import { holdInPage } from '../holdSigns'

/** Replaces the formulas in the text under an element by what `render` makes of them. */
export function typesetMath(root: Element, render: (tex: string, display: boolean) => string): void {
  const page = root.ownerDocument
  const texts: Text[] = []
  const walker = page.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) texts.push(walker.currentNode as Text)

  for (const node of texts) {
    const { data, parentElement } = node
    if (!/\$|\\[([]/.test(data) || !parentElement || parentElement.matches('script, style, mark')) continue
    const pieces: (HTMLElement | string)[] = []
    let end = 0
    for (const match of data.matchAll(PAGE_MATH_RE)) {
      const [source, dollars, inline, square, round] = match
      const display = dollars ?? square
      const span = page.createElement('span')
      span.className = display === undefined ? 'mt-math' : 'mt-math mt-math-display'
      try {
        span.innerHTML = render(display ?? inline ?? round!, display !== undefined)
      } catch {
        continue
      }
      pieces.push(data.slice(end, match.index), span)
      end = match.index + source.length
    }
    if (end) node.replaceWith(...holdInPage([...pieces, data.slice(end)]))
  }
}
