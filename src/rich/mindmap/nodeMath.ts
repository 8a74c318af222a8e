/** Shows the formulas in node texts, and their source again while the map is written to a file. */
import { holdInPage } from '../holdSigns'
import { splitMath } from '../../formulas/math'
import { isBeyondMarkdown } from '../plainEnough'
import { renderLatex } from '../renderLatex'

/**
 * Gathers the text pieces before changing any, since replacing the one under the walker would
 * leave it on a detached node and end the walk. Text inside `.mt-math` is passed over, so a
 * finished formula isn't typeset again.
 */
export function renderNodeMath(element: Element): void {
  const pieces: Text[] = []
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const piece = walker.currentNode as Text
    const isSource = piece.data.includes('$') && !piece.parentElement?.closest('.mt-math')
    if (isSource && !isBeyondMarkdown(piece.data)) pieces.push(piece)
  }
  for (const piece of pieces) {
    const segments = splitMath(piece.data)
    if (!segments.some(({ math }) => math)) continue
    const pieces = segments.map(({ math, text, display }) => {
      if (!math) return text
      const formula = document.createElement('span')
      formula.className = display ? 'mt-math mt-math-display' : 'mt-math'
      formula.dataset.tex = text
      formula.innerHTML = renderLatex(text, display)
      return formula
    })
    piece.replaceWith(...holdInPage(pieces))
  }
}

/**
 * Turns formulas back into text first, then dissolves the `.mt-held` wrappers, whose children take
 * their place. The source comes from `data-tex`: x shown inline returns as `$x$`, in a text node
 * that `renderNodeMath` can typeset again.
 */
export function unrenderNodeMath(stage: Element): void {
  for (const formula of stage.querySelectorAll<HTMLElement>('.mt-math[data-tex]')) {
    const sign = formula.classList.contains('mt-math-display') ? '$$' : '$'
    formula.replaceWith(sign + formula.dataset.tex + sign)
  }
  for (const held of stage.querySelectorAll('.mt-held')) held.replaceWith(...held.childNodes)
}
