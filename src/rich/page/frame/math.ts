type Typeset = (tex: string, display: boolean) => string

/** Replaces the formulas in the text under an element by what `render` makes of them. */
export function typesetMath(
  root: Element,
  pattern: string,
  render: Typeset,
  hold: (pieces: (HTMLElement | string)[]) => (HTMLElement | string)[],
): void {
  const page = root.ownerDocument
  const texts: Text[] = []
  const walker = page.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) texts.push(walker.currentNode as Text)

  for (const node of texts) {
    const { data, parentElement } = node
    if (!/\$|\\[([]/.test(data) || !parentElement || parentElement.matches('script, style, mark')) continue
    const pieces: (HTMLElement | string)[] = []
    let end = 0
    for (const match of data.matchAll(new RegExp(pattern, 'g'))) {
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
    if (end) node.replaceWith(...hold([...pieces, data.slice(end)]))
  }
}

type Typesetter = { renderToString(tex: string, options: object): string }

/** Typesets a page with the typesetter that its document brings. */
export function typesetPage(
  typesetAll: typeof typesetMath,
  pattern: string,
  typeset: (typesetter: Typesetter, tex: string, display: boolean) => string,
  hold: Parameters<typeof typesetMath>[3],
): void {
  const { katex } = window as { katex?: Typesetter }
  // A practice workbench typesets its own formulas, when it shows them.
  if (!katex || document.body.dataset.practiceDoc) return
  typesetAll(document.body, pattern, (tex, display) => typeset(katex, tex, display), hold)
}
