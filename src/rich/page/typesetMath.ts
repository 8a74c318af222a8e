import { inPlainSigns } from '../../../common/formulas/inPlainSigns'
import { PAGE_MATH_RE } from '../../formulas/math'
import { holdInPage } from '../holdSigns'

const KEPT = 'script, style, template, textarea, .katex, .__veskoFind, [contenteditable]'

/**
 * Replaces the formulas in the text under a node by what `render` makes of them. Each text stays one element, also
 * where a box would lay its pieces side by side. The text as it was written goes along unseen.
 */
export function typesetMath(root: Node, render: (tex: string, display: boolean) => string): void {
  const page = root.ownerDocument!
  const texts: Text[] = []
  const walker = page.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  for (let node: Node | null = root; node; node = walker.nextNode())
    if (node.nodeType === Node.TEXT_NODE) texts.push(node as Text)

  for (const node of texts) {
    const { data, parentElement } = node
    if (!/\$|\\[([]/.test(data) || !parentElement || parentElement.closest(KEPT)) continue
    const { namespaceURI } = parentElement
    const isDrawing = namespaceURI !== page.documentElement.namespaceURI
    /** Drawings and lists to choose from hold nothing but signs. */
    const isPlain = isDrawing || parentElement.matches('option')
    const create = (name: string) =>
      isDrawing ? (page.createElementNS(namespaceURI, 'tspan') as HTMLElement) : page.createElement(name)
    const pieces: (HTMLElement | string)[] = []
    let end = 0
    for (const match of data.matchAll(PAGE_MATH_RE)) {
      const [source, dollars, inline, square, round] = match
      const display = dollars ?? square
      const tex = display ?? inline ?? round!
      const formula = create('mt-s')
      formula.setAttribute('class', display === undefined || isPlain ? 'mt-math' : 'mt-math mt-math-display')
      try {
        if (isPlain) formula.textContent = inPlainSigns(tex).text || tex
        else formula.innerHTML = render(tex, display !== undefined).replace(/(<\/?)span\b/g, '$1mt-s')
      } catch {
        continue
      }
      pieces.push(data.slice(end, match.index), formula)
      end = match.index + source.length
    }
    if (!end) continue
    const text = create('mt-text')
    text.setAttribute('class', 'mt-text')
    pieces.push(data.slice(end))
    text.append(...(isPlain ? pieces : holdInPage(pieces)))
    // An option without a value has its text for one.
    if (parentElement instanceof HTMLOptionElement) parentElement.setAttribute('value', parentElement.value)
    node.replaceWith(text)
    if (isPlain) continue
    const written = page.createElement('template')
    written.append(node)
    text.append(written)
  }
}
