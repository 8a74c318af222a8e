/** The lines of node texts: where they break, and how they stand on the screen, for the drawing that is exported. */
import { escapeHtml } from '../../../common/text/escapeHtml'

const WORDS = new Intl.Segmenter('zh', { granularity: 'word' })

/** Keeps words and dates on one line: browsers break Chinese anywhere, and 2026-12-21 behind its hyphens. */
export function holdWords(text: Element): void {
  if (text.childElementCount) return
  const whole = text.textContent!
  // With points a date is one word.
  const words = WORDS.segment(whole.replace(/(?<=\d)-(?=\d)/g, '.'))
  const pieces = Array.from(words, ({ index, segment, isWordLike }) => {
    const piece = whole.slice(index, index + segment.length)
    if (!isWordLike) return piece
    const held = document.createElement('span')
    held.style.whiteSpace = 'nowrap'
    held.textContent = piece
    return held
  })
  text.replaceChildren(...pieces)
}

function measureTextLines(element: Element): string[] {
  const lines: string[] = []
  const range = document.createRange()
  const pieces = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  let top: number | undefined
  while (pieces.nextNode()) {
    const piece = pieces.currentNode as Text
    let at = 0
    for (const character of piece.data) {
      range.setStart(piece, at)
      range.setEnd(piece, (at += character.length))
      const box = range.getBoundingClientRect()
      if (!box.height) return [element.textContent!.trim()]
      if (top === undefined || Math.abs(box.top - top) > 1) lines.push('')
      top = box.top
      lines[lines.length - 1] += character
    }
  }
  const trimmed = lines.map((line) => line.trimEnd())
  return trimmed.length > 1 ? trimmed.filter(Boolean) : trimmed.length ? trimmed : ['']
}

/**
 * Lets the widget read every node's text line by line, and answers how to end that. The widget takes what it reads for
 * markup, which in this page a model's text must never become: so it reads an escaped text.
 */
export const freezeNodeLines = (stage: Element): (() => void) =>
  freeze(stage, (text) => escapeHtml(measureTextLines(text).join('\n')))

/** Lets the widget read every node's text as it stands in the page, formulas and all. */
export const freezeNodeMarkup = (stage: Element): (() => void) =>
  freeze(
    stage,
    (text) => `<div style="text-align:${getComputedStyle(text).textAlign}">${text.innerHTML}</div>`,
  )

function freeze(stage: Element, read: (text: Element) => string): () => void {
  const texts = [...stage.querySelectorAll<Element & { text?: { textContent: string } }>('me-tpc > .text')]
  for (const text of texts) text.text = { textContent: read(text) }
  return () => {
    for (const text of texts) delete text.text
  }
}
