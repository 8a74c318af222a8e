/** Hands the card the page as it looks now, for paper: drawings as pictures, and what was filled in as text. */
export function answerPrints(): void {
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
  /** Paper doesn't scroll: a box that does shows everything, and so does whatever holds it at a fixed height. */
  const unroll = (root: HTMLElement, copy: HTMLElement) => {
    const copies = copy.querySelectorAll<HTMLElement>('*')
    const places = new Map<Element, HTMLElement>([[root, copy]])
    const all = [...root.querySelectorAll('*')]
    all.forEach((shown, at) => places.set(shown, copies[at]!))
    const set = (shown: Element, name: string, value: string) =>
      places.get(shown)!.style?.setProperty(name, value, 'important')
    for (const shown of all) {
      const isLong = shown.scrollHeight > shown.clientHeight + 1
      const isWide = shown.scrollWidth > shown.clientWidth + 1
      if (!isLong && !isWide) continue
      const { overflowX, overflowY, whiteSpace } = getComputedStyle(shown)
      if (isWide && /auto|scroll/.test(overflowX)) {
        set(shown, 'white-space', whiteSpace.startsWith('pre') ? 'pre-wrap' : 'normal')
        set(shown, 'overflow-wrap', 'anywhere')
        set(shown, 'overflow-x', 'visible')
      }
      if (!isLong || !/auto|scroll/.test(overflowY)) continue
      for (let box: Element | null = shown; box; box = box.parentElement) {
        set(box, 'height', 'auto')
        set(box, 'max-height', 'none')
        set(box, 'overflow', 'visible')
      }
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
    for (const script of copy.querySelectorAll('script')) script.remove()
    return `<!doctype html>\n${copy.outerHTML}`
  }
  window.addEventListener(
    'message',
    ({ source, data }: MessageEvent<{ __veskoPreviewPrint?: true } | null>) => {
      if (source === parent && data?.__veskoPreviewPrint)
        parent.postMessage({ __veskoPreviewPrinted: copyPage() }, '*')
    },
  )
}
