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
  const copyPage = () => {
    const root = document.documentElement
    const copy = root.cloneNode(true) as HTMLElement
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
