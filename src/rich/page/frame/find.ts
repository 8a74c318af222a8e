/** Marks and counts what the card looks for in the page. */
export function answerFinds(): void {
  let marks: HTMLElement[] = []

  const clear = () => {
    for (const mark of marks) {
      const around = mark.parentNode
      mark.replaceWith(...mark.childNodes)
      around?.normalize()
    }
    marks = []
  }
  const find = (wanted: string) => {
    clear()
    const term = wanted.toLowerCase()
    if (!term) return 0
    const texts: Text[] = []
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
    while (walker.nextNode()) texts.push(walker.currentNode as Text)
    for (const node of texts) {
      if (!node.parentElement || node.parentElement.matches('script, style, mark')) continue
      const lower = node.data.toLowerCase()
      const pieces: (Node | string)[] = []
      let end = 0
      for (let at = lower.indexOf(term); at >= 0; at = lower.indexOf(term, end)) {
        const mark = document.createElement('mark')
        mark.className = '__veskoFind'
        mark.textContent = node.data.slice(at, at + term.length)
        marks.push(mark)
        pieces.push(node.data.slice(end, at), mark)
        end = at + term.length
      }
      if (end) node.replaceWith(...pieces, node.data.slice(end))
    }
    marks[0]?.scrollIntoView({ block: 'center' })
    return marks.length
  }

  window.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
    if (!data || typeof data !== 'object' || !('__veskoPreviewFind' in data)) return
    const { term } = (data.__veskoPreviewFind ?? {}) as { term?: unknown }
    let hits = 0
    try {
      hits = find(typeof term === 'string' ? term : '')
    } catch {
      // Nothing found then.
    }
    parent.postMessage({ __veskoPreviewFindRes: hits }, '*')
  })
}
