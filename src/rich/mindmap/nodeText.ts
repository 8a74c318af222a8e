/** The lines of node texts as they stand on the screen, for the drawing that is exported. */
import { escapeHtml } from '../../../common/text/escapeHtml'

function measureTextLines(element: Element): string[] {
  const whole = element.textContent ?? ''
  const [piece] = element.childNodes
  if (element.childNodes.length !== 1 || !(piece instanceof Text)) return [whole.trim()]
  const lines: string[] = []
  const range = document.createRange()
  let top: number | undefined
  let at = 0
  for (const character of whole) {
    range.setStart(piece, at)
    range.setEnd(piece, (at += character.length))
    const box = range.getBoundingClientRect()
    if (!box.height) return [whole.trim()]
    if (top === undefined || Math.abs(box.top - top) > 1) lines.push('')
    top = box.top
    lines[lines.length - 1] += character
  }
  const trimmed = lines.map((line) => line.trimEnd())
  return trimmed.length > 1 ? trimmed.filter(Boolean) : trimmed.length ? trimmed : ['']
}

/**
 * Lets the widget read every node's text line by line, and answers how to end that. The widget takes what it reads for
 * markup, which in this page a model's text must never become: so it reads an escaped text.
 */
export const freezeNodeLines = (stage: Element): (() => void) =>
  freeze(stage, (text) => {
    // A formula leaves its source in a piece of its own.
    text.normalize()
    return escapeHtml(measureTextLines(text).join('\n'))
  })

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
