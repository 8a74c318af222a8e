import { formulaText } from './formulaText'

/** What is selected, as a pupil would write it: a typeset formula reads as its pieces, twice over, where √9 was meant. */
export function selectedText(selection: Selection): string {
  const formulaAt = (node: Node) =>
    (node instanceof Element ? node : node.parentElement)?.closest('.katex-display, .katex')

  const range = selection.getRangeAt(0).cloneRange()
  const [first, last] = [formulaAt(range.startContainer), formulaAt(range.endContainer)]
  if (first) range.setStartBefore(first)
  if (last) range.setEndAfter(last)
  const copy = range.cloneContents()
  let text = selection.toString()
  if (copy.querySelector('.katex, .mask[data-answer], .lec-k')) {
    for (const formula of copy.querySelectorAll('.katex')) {
      const tex = formula.querySelector('annotation')?.textContent
      if (tex) formula.replaceWith(formulaText(tex))
    }
    // A covered answer is a blank.
    for (const mask of copy.querySelectorAll('.mask[data-answer]')) mask.textContent ||= '____'
    // Where a report shows ‹解题思路 …› the label is set off by its colour.
    for (const label of copy.querySelectorAll('.lec-k')) label.append('：')
    for (const control of copy.querySelectorAll('button, style, script')) control.remove()
    // Only text that stands in the page knows where its lines end, and what is out of view has none.
    for (const element of copy.querySelectorAll<HTMLElement>('*')) {
      element.style?.setProperty('content-visibility', 'visible', 'important')
    }
    const place = document.createElement('div')
    place.style.cssText = 'position:fixed;inset:0 auto auto -9999px;width:1000px'
    place.append(copy)
    document.body.append(place)
    text = place.innerText
    place.remove()
  }
  // A triple click behind a formula begins with the comma.
  return text.trim().replace(/^[，。、；：！？,;:]\s*/, '')
}

/** A triple click selects a paragraph, but the browser ends it at the first formula. */
export function selectParagraph(selection: Selection): void {
  const range = selection.rangeCount ? selection.getRangeAt(0) : undefined
  if (!range || range.collapsed) return
  /** What one line of text goes on with. */
  const isInline = (node: Node | null): node is Node =>
    node instanceof Element
      ? node.tagName !== 'BR' && getComputedStyle(node).display.startsWith('inline')
      : node instanceof Text
  let piece: Node = range.startContainer
  if (!(piece instanceof Text)) piece = piece.childNodes[range.startOffset] ?? piece
  while (piece.parentNode && isInline(piece.parentNode)) piece = piece.parentNode
  let [first, last] = [piece, piece]
  while (isInline(first.previousSibling)) first = first.previousSibling
  while (isInline(last.nextSibling)) last = last.nextSibling
  // In the formula that begins the next line nothing is selected.
  const end = range.endContainer.parentElement?.closest('.katex')
  const hasFormula = (node: Node) =>
    node instanceof Element && (node.matches('.katex') || node.querySelector('.katex'))
  for (let node: Node | null = first; node; node = node === last ? null : node.nextSibling) {
    if (!hasFormula(node) && !end) continue
    range.setStartBefore(first)
    range.setEndAfter(last)
    selection.removeAllRanges()
    selection.addRange(range)
    return
  }
}

/** Lets the keys for copying take what the bar above a selection would; the browser copies each formula in pieces. */
export function copyFormulas(): void {
  document.addEventListener('copy', (event) => {
    const selection = getSelection()
    if (!selection?.rangeCount || selection.isCollapsed) return
    const range = selection.getRangeAt(0)
    const around = range.commonAncestorContainer
    const element = around instanceof Element ? around : around.parentElement
    if (
      !element?.closest('.katex') &&
      !range.cloneContents().querySelector('.katex, .mask[data-answer], .lec-k')
    )
      return
    event.clipboardData?.setData('text/plain', selectedText(selection))
    event.preventDefault()
  })
}
