import { isRecord } from '../settings/normalize'
import { unescapeJson } from './backslashes'
import { isClosing, withoutClosing } from './closing'
import { readJson } from './json'
import { withoutOpening } from './opening'

/** What models put around the text that was asked for. */

// Whoever takes the text out of a reply has to know whether it is one.
export { isRefusal } from './refusals'

/** A line of "____" is there to be filled in. */
const RULE = /^\s{0,9}(?:-{3,9}|\*{3,9})[^\S\n]{0,9}\n/
const LAST_RULE = /\n\s{0,9}(?:-{3,9}|\*{3,9})$/

const FENCED = /^(`{3,}|~{3,})[^\S\n]?[\w-]*[^\S\n]*\n?([^]*)$/

/** The content of a text that is one fenced block, also one whose end is missing; else the text itself. */
export function withoutFence(text: string): string {
  const trimmed = text.trim()
  const [, fence = '', inner] = FENCED.exec(trimmed) ?? []
  if (inner === undefined) return trimmed
  const end = inner.indexOf(fence)
  if (end < 0) return inner.trim()
  return inner.slice(end + fence.length).trim() ? trimmed : inner.slice(0, end).trim()
}

const TEXT_KEY = /text|content|result|output|answer|reply|transcri|summary|正文|内容|文字|结果/i

/** Where paragraphs, headings and lists begin in a text that came in one line, as JSON holds it. */
const ESCAPED_BREAKS = /^(?=[^\n]*\\n(?:\\n|#{1,4} |- |\d{1,2}\. ))[^\n]*$/

/** The content of a text that is quoted line by line, or that came as JSON: a text alone or in an object. */
function unpacked(text: string): string {
  if (/^>\s?[^\s\d=<>.-]/.test(text) && !/\n\s{0,9}[^>\s]/.test(text))
    return text.replace(/^[^\S\n]{0,9}> ?/gm, '')
  const ends = text.charAt(0) + text.slice(-1)
  if (ends !== '{}' && ends !== '[]' && ESCAPED_BREAKS.test(text)) return unescapeJson(text)
  if (ends !== '{}' && !(ends === '""' && /\\[n"]/.test(text.slice(1, -1)))) return text
  const json = readJson(ends === '{}' ? text : `{"text":${text}}`)
  const [[key, said] = ['', ''], ...others] = isRecord(json) ? Object.entries(json) : []
  return others.length === 0 && typeof said === 'string' && TEXT_KEY.test(key) ? said : text
}

/** The text that was asked for, without the politeness before and behind it and the fence around it. */
export function withoutWrapping(reply: string): string {
  let text = reply.trim()
  for (let left = 4; left > 0; left--) {
    const before = text
    text = withoutOpening(text).replace(RULE, '')
    text = unpacked(withoutFence(text))
    text = withoutClosing(text).replace(LAST_RULE, '').trim()
    // Words, then the whole text in one fence, then words again.
    const open = text.indexOf('```')
    if (open > 0 && open < 80 && isClosing(text.slice(0, open).split('\n'))) text = text.slice(open)
    if (text === before) break
  }
  return text
}
