/**
 * Cuts Markdown where a cut changes nothing that the reader sees, so that a reply that grows piece by piece draws
 * only its last part again.
 */

const LIST_ITEM = /^(?:[-*+]|(\d+)[.)])\s/
const DEFINITION = /^ {0,3}\[[^\]\n]+\]:/m
const FENCE = /^ {0,3}(`{3,}|~{3,})/
/** A list this long is drawn as two lists below each other rather than anew with every word. */
const LONG_LIST = 1200

const count = (text: string, mark: string) => text.split(mark).length - 1

function openFormula(line: string, open: string): string {
  if (open === '\\]') return line.includes(open) ? '' : open
  if (count(line, '$$') % 2) return open ? '' : '$$'
  return open || (line.lastIndexOf('\\[') > line.lastIndexOf('\\]') ? '\\]' : '')
}

export function markdownParts(text: string): string[] {
  // Links and footnotes may be defined anywhere in the text.
  if (DEFINITION.test(text)) return [text]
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

/** So much may wait for its end; what takes longer was no formula. */
const LONGEST_WAIT = 600

/**
 * The last part of a reply that is still being written, as it will look: a formula waits until it is whole, and bold
 * text is bold from its first word on.
 */
export function withoutLooseEnds(text: string): string {
  const from = text.lastIndexOf('\n\n') + 1
  const done = text.slice(0, from)
  let tail = text.slice(from)
  const rest = tail.replace(/`[^`\n]*`|\$\$[^]+?\$\$|\$[^$\n]+\$|\\\[[^]+?\\\]|\\\([^\n]+?\\\)/g, (whole) =>
    '\0'.repeat(whole.length),
  )
  const open = [rest.search(/\$\$|\\\[|\$(?=[^\s\d][^\n]*$)|\$$|\\\([^\n]*$|\\[A-Za-z]*(?:\{[^{}\n]*\})*$/)]
  for (const { index } of rest.matchAll(/\\[A-Za-z]+\{[^\n]*$/gm)) {
    const line = rest.slice(index)
    if (!line.includes('\n') && count(line, '{') > count(line, '}')) open.push(index)
  }
  const cut = Math.min(...open.filter((index) => index >= 0))
  if (tail.length - cut < LONGEST_WAIT) tail = tail.slice(0, cut)
  const line = tail.slice(tail.lastIndexOf('\n') + 1)
  if (count(line, '**') % 2) {
    tail = tail.trimEnd()
    tail = tail.endsWith('**') ? tail.slice(0, -2) : `${tail.replace(/\*$/, '')}**`
  }
  return done + tail
}
