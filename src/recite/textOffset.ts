import type { Span } from './clauses'

/** Marks a typeset formula. Its source stands hidden behind it, so that offsets on the screen are those of the text. */
export const MATH_MARK = 'data-math'

const formulaOf = (node: Node): Element | null =>
  (node instanceof Element ? node : node.parentElement)?.closest(`[${MATH_MARK}]`) ?? null

/** The offset of a place on the screen in the text that an element shows; -1 for a place outside. */
export function textOffsetIn(container: Element, node: Node, offset: number): number {
  if (!container.contains(node)) return -1
  const place = document.createRange()
  place.setStart(node, offset)
  const texts = document.createTreeWalker(container, NodeFilter.SHOW_TEXT)
  let sum = 0
  for (let text = texts.nextNode() as Text | null; text; text = texts.nextNode() as Text | null) {
    if (text === node) return formulaOf(text) ? sum : sum + offset
    if (place.comparePoint(text, 0) > 0) return sum
    if (!formulaOf(text)) sum += text.length
  }
  return sum
}

/** The selected part of the text, without blanks around it; a formula that it ends in belongs to it. */
export function selectionIn(container: Element, text: string, selection: Selection | null): Span | null {
  if (!selection?.rangeCount || selection.isCollapsed) return null
  const { startContainer, startOffset, endContainer, endOffset } = selection.getRangeAt(0)
  const from = textOffsetIn(container, startContainer, startOffset)
  const to = textOffsetIn(container, endContainer, endOffset)
  if (from < 0 || to < 0) return null
  const formula = formulaOf(endContainer)?.nextSibling?.textContent ?? ''
  const chosen = text.slice(from, to + formula.length)
  const s = from + chosen.length - chosen.trimStart().length
  return chosen.trim() ? { s, e: s + chosen.trim().length } : null
}
