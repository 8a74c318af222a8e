/** Replaces the formulas in the text under an element by what `render` makes of them. */
export function typesetMath(root: Element, render: (tex: string, display: boolean) => string): void {
  // Display formulas first. A sign beside a blank, or before a digit, is money.
  const FORMULA = /\$\$(?!\s)([^]*?\S)\$\$|\$(?!\s)([^$\r\n]*?[^$\s])\$(?!\d)/g
  const page = root.ownerDocument
  const texts: Text[] = []
  const walker = page.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) texts.push(walker.currentNode as Text)

  for (const node of texts) {
    const { data, parentElement } = node
    if (!data.includes('$') || !parentElement || parentElement.matches('script, style, mark')) continue
    const pieces: (Node | string)[] = []
    let end = 0
    for (const match of data.matchAll(FORMULA)) {
      const [source, display, inline] = match
      const span = page.createElement('span')
      span.className = display === undefined ? 'mt-math' : 'mt-math mt-math-display'
      try {
        span.innerHTML = render(display ?? inline!, display !== undefined)
      } catch {
        continue
      }
      pieces.push(data.slice(end, match.index), span)
      end = match.index + source.length
    }
    if (end) node.replaceWith(...pieces, data.slice(end))
  }
}

type Typesetter = { renderToString(tex: string, options: object): string }

/** Typesets a page with the typesetter that its document brings. */
export function typesetPage(typeset: typeof typesetMath): void {
  const { katex } = window as { katex?: Typesetter }
  // A practice workbench typesets its own formulas, when it shows them.
  if (!katex || document.body.dataset.practiceDoc) return
  typeset(document.body, (tex, displayMode) =>
    katex.renderToString(tex, {
      displayMode,
      throwOnError: false,
      errorColor: '#CC0000',
      strict: false,
      trust: false,
    }),
  )
}
