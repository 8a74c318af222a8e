/**
 * Cuts Markdown where a cut changes nothing that the reader sees, so that a reply that grows piece by piece draws
 * only its last part again.
 */

const LIST_ITEM = /^(?:[-*+]|(\d+)[.)])\s/
const FENCE = /^ {0,3}(`{3,}|~{3,})/
/** A list this long is drawn as two lists below each other rather than anew with every word. */
const LONG_LIST = 1200

export const count = (text: string, mark: string) => text.split(mark).length - 1

function openFormula(line: string, open: string): string {
  if (open === '\\]') return line.includes(open) ? '' : open
  if (count(line, '$$') % 2) return open ? '' : '$$'
  return open || (line.lastIndexOf('\\[') > line.lastIndexOf('\\]') ? '\\]' : '')
}

export function markdownParts(text: string): string[] {
  const parts: string[] = []
  let start = 0
  let at = 0
  let blank = false
  let list = false
  let fence = ''
  /** What ends the display formula that is open. */
  let formula = ''
  for (const line of text.split('\n')) {
    const item = LIST_ITEM.exec(line)
    const inside = fence || formula
    if (blank && !inside && /^\S/.test(line)) {
      // An item numbered 1 would begin to count anew.
      const sameList = list && item && (at - start < LONG_LIST || Number(item[1] ?? 2) < 2)
      if (!sameList) {
        parts.push(text.slice(start, at))
        start = at
      }
    }
    if (line.trim()) blank = false
    else if (at > start) blank = true
    if (/^\S/.test(line)) list = !!item
    const marker = FENCE.exec(line)?.[1]
    if (!fence) fence = marker ?? ''
    else if (marker?.startsWith(fence)) fence = ''
    if (!fence) formula = openFormula(line, formula)
    at += line.length + 1
  }
  parts.push(text.slice(start))
  return parts
}
