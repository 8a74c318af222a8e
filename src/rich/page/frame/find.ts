/**
 * Marks and counts what the card looks for in the page. What isn't seen is left alone: it would be counted, and a mark
 * in the source of a formula would be set into it when the answer is uncovered.
 */
import { searchable } from '../../../../common/text/searchable'

let marks: HTMLElement[] = []
let wanted = ''

const clear = () => {
  for (const mark of marks) {
    const around = mark.parentNode
    mark.replaceWith(...mark.childNodes)
    around?.normalize()
  }
  marks = []
}
/** As searches compare it, with the place that each sign has in the text as written. */
const plain = (written: string) => {
  let text = ''
  const places: number[] = []
  for (let at = 0; at < written.length; at++) {
    const sign = searchable(written[at]!)
    text += sign
    for (let i = 0; i < sign.length; i++) places.push(at)
  }
  return { text, places }
}
/** Formulas hold their source for whoever can't see them, and a card has a back. */
const isSeen = (element: Element) =>
  !element.closest('script, style, .katex-mathml, [inert]') &&
  element.checkVisibility({ visibilityProperty: true })
const find = () => {
  clear()
  const term = searchable(wanted)
  if (!term) return 0
  const texts: Text[] = []
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  for (const node of texts) {
    if (!node.parentElement || !isSeen(node.parentElement)) continue
    const { text, places } = plain(node.data)
    const pieces: (Node | string)[] = []
    let end = 0
    for (let hit = text.indexOf(term); hit >= 0; hit = text.indexOf(term, hit + term.length)) {
      const at = places[hit]!
      // Half of what one sign stands for is all of it.
      if (at < end) continue
      const past = places[hit + term.length - 1]!
      const mark = document.createElement('mark')
      mark.className = '__veskoFind'
      mark.textContent = node.data.slice(at, past + 1)
      marks.push(mark)
      pieces.push(node.data.slice(end, at), mark)
      end = past + 1
    }
    if (end) node.replaceWith(...pieces, node.data.slice(end))
  }
}
const report = (shows = false) => {
  try {
    find()
    if (shows) marks[0]?.scrollIntoView({ block: 'center' })
  } catch {
    // Nothing more is found then.
  }
  parent.postMessage({ __veskoPreviewFindRes: marks.length }, '*')
}

window.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
  if (!data || typeof data !== 'object' || !('__veskoPreviewFind' in data)) return
  const { term } = (data.__veskoPreviewFind ?? {}) as { term?: unknown }
  wanted = typeof term === 'string' ? term : ''
  report(true)
})
// A press may uncover an answer or turn to other exercises. Text that is being selected stays as it is.
for (const type of ['click', 'keyup'])
  window.addEventListener(type, () => {
    if (wanted && getSelection()?.isCollapsed !== false) setTimeout(report)
  })
