/** Hands the card the page as it looks now, for paper: drawings as pictures, and what was filled in as text. */

const STATEFUL = 'canvas, input, textarea, option'
const settle = (shown: Element, copy: Element) => {
  if (shown instanceof HTMLCanvasElement) {
    const picture = document.createElement('img')
    for (const { name, value } of copy.attributes) picture.setAttribute(name, value)
    Object.assign(picture.style, { width: getComputedStyle(shown).width, height: 'auto' })
    picture.src = shown.toDataURL()
    copy.replaceWith(picture)
  } else if (shown instanceof HTMLInputElement) {
    copy.setAttribute('value', shown.value)
    copy.toggleAttribute('checked', shown.checked)
  } else if (shown instanceof HTMLTextAreaElement) copy.textContent = shown.value
  else copy.toggleAttribute('selected', (shown as HTMLOptionElement).selected)
}
/**
 * Paper doesn't scroll, and it is narrower than the window: what fits into a box here may not fit there. So every box
 * that could scroll grows with its content, whatever holds it does too, and long rows wrap.
 */
const unroll = (root: HTMLElement, copy: HTMLElement) => {
  const PAPER = 600
  const all = [...root.querySelectorAll<HTMLElement>('*')]
  const copies = copy.querySelectorAll<HTMLElement>('*')
  const places = new Map<Element, HTMLElement>([[root, copy]])
  all.forEach((shown, at) => places.set(shown, copies[at]!))
  const set = (shown: Element, rules: Record<string, string>) => {
    for (const name in rules) places.get(shown)!.style?.setProperty(name, rules[name]!, 'important')
  }
  const grown = new Set<Element>()
  const grow = (shown: Element) => {
    for (let box: Element | null = shown; box && !grown.has(box); box = box.parentElement) {
      grown.add(box)
      const { position, display } = getComputedStyle(box)
      set(box, { height: 'auto', 'max-height': 'none', overflow: 'visible' })
      if (/absolute|fixed/.test(position)) set(box, { position: 'relative', inset: 'auto' })
      if (display.includes('grid')) set(box, { 'grid-template-rows': 'none', 'grid-auto-rows': 'auto' })
      // The basis of a box that fills the rest of a column is often nothing.
      const { flexDirection } = getComputedStyle(box.parentElement ?? box)
      if (flexDirection.startsWith('column')) set(box, { 'flex-basis': 'auto' })
    }
  }
  for (const shown of all) {
    const { overflow, whiteSpace, display } = getComputedStyle(shown)
    const isWide = shown.scrollWidth > PAPER
    if (whiteSpace === 'pre') set(shown, { 'white-space': 'pre-wrap', 'overflow-wrap': 'anywhere' })
    if (whiteSpace === 'nowrap' && isWide) set(shown, { 'white-space': 'normal' })
    if (shown instanceof HTMLTextAreaElement) set(shown, { 'field-sizing': 'content', 'max-width': '100%' })
    if (!/auto|scroll/.test(overflow)) continue
    grow(shown)
    if (!isWide) continue
    if (display.includes('flex')) set(shown, { 'flex-wrap': 'wrap' })
    if (display.includes('grid')) set(shown, { 'grid-auto-flow': 'row' })
    for (const part of shown.children)
      if (part.scrollWidth > PAPER) set(part, { width: 'auto', 'min-width': '0', 'max-width': '100%' })
  }
}
const copyPage = () => {
  const root = document.documentElement
  const copy = root.cloneNode(true) as HTMLElement
  unroll(root, copy)
  const copies = [...copy.querySelectorAll(STATEFUL)]
  for (const [at, shown] of [...root.querySelectorAll(STATEFUL)].entries()) {
    try {
      settle(shown, copies[at]!)
    } catch {
      // Printed as it was written.
    }
  }
  for (const gone of copy.querySelectorAll('script, [popover]')) gone.remove()
  const whole = document.createElement('div')
  whole.append(copy)
  // Unlike `outerHTML`, which hides the formulas from the page's scripts.
  return `<!doctype html>\n${whole.getHTML()}`
}
window.addEventListener(
  'message',
  ({ source, data }: MessageEvent<{ __veskoPreviewPrint?: true } | null>) => {
    if (source === parent && data?.__veskoPreviewPrint)
      parent.postMessage({ __veskoPreviewPrinted: copyPage() }, '*')
  },
)
