import { PAGE_MATH_RE } from '../../formulas/math'
import { typeset, type Typesetter } from '../../formulas/typeset'

declare global {
  interface Window {
    katex?: Typesetter
    __renderMath?: (root: Element | null) => void
  }
}

/** Typesets the formulas in the text under an element. */
window.__renderMath = (root) => {
  const { katex } = window
  if (!root || !katex) return
  const BLOCKS =
    'div,p,li,ul,ol,section,article,header,footer,nav,main,aside,h1,h2,h3,h4,h5,h6,table,thead,tbody,tr,td,th,' +
    'blockquote,pre,figure,figcaption,dl,dt,dd,form,fieldset,hr'

  const groups: { block: Element; nodes: Text[] }[] = []
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) {
    const node = walker.currentNode as Text
    const parent = node.parentElement
    if (!parent || !/\$|\\[([]/.test(node.data) || parent.matches('script,style,mark')) continue
    if (parent.closest('.mt-math')) continue
    const nearest = parent.closest(BLOCKS)
    const block = nearest && root.contains(nearest) ? nearest : root
    const last = groups.at(-1)
    if (last?.block === block) last.nodes.push(node)
    else groups.push({ block, nodes: [node] })
  }

  for (const { nodes } of groups) {
    let length = 0
    const starts = nodes.map((node) => (length += node.length) - node.length)
    const place = (position: number) => {
      const at = starts.findLastIndex((start) => start <= position)
      return { at, node: nodes[at]!, offset: position - starts[at]! }
    }
    const formulas = [
      ...nodes
        .map((node) => node.data)
        .join('')
        .matchAll(PAGE_MATH_RE),
    ]
    // From the last to the first, so that the places of the earlier ones stay true.
    for (const { 0: source, 1: dollars, 2: inline, 3: square, 4: round, index } of formulas.reverse()) {
      const display = dollars ?? square
      const from = place(index)
      const to = place(index + source.length)
      if (from.at === to.at) from.node.deleteData(from.offset, source.length)
      else {
        from.node.deleteData(from.offset, from.node.length)
        for (const between of nodes.slice(from.at + 1, to.at)) between.data = ''
        to.node.deleteData(0, to.offset)
      }
      const span = document.createElement('span')
      span.className = display ? 'mt-math mt-math-display' : 'mt-math'
      try {
        span.innerHTML = typeset(katex, display ?? inline ?? round!, Boolean(display))
      } catch {
        span.textContent = source
      }
      from.node.splitText(from.offset).before(span)
    }
  }
}
