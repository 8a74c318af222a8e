import { literal } from '../text/literal'
import { simplified } from '../text/simplified'
import { tableAsLines } from './tables'

/** Finds labelled parts, however the model marks the labels: bold, numbered, in brackets, several on one line. */

export interface LabelledPart {
  label: string
  text: string
}

/** Marks and numbers before a label; a bound on each keeps long rows of them cheap. */
const BEFORE =
  '(?:[#>*_+•·-]{1,6}[^\\S\\n]{0,4}|(?:\\d{1,2}|[一二三四五六七八九十]{1,2})\\s?[.、．)）][^\\S\\n]{0,4}|[（(](?:\\d{1,2}|[一二三四五六七八九十])[)）][^\\S\\n]{0,4}|第[一二三四五六七八九十\\d]{1,2}[，、][^\\S\\n]{0,4}){0,4}'
const OPEN = '([【\\[「『〔〖*_`]{0,4})'
const CLOSE = '([】\\]」』〕〗*_`]{0,4})'

/**
 * The parts of a text, each from its label to the next one, in their order; `label` is the name as it was given in
 * `names`. What stands before the first label has an empty one. A name counts as a label with a colon behind it, in
 * brackets or bold, or on a line of its own.
 */
export function labelledParts(reply: string, names: readonly string[]): LabelledPart[] {
  const text = tableAsLines(reply)
  const all = [...names].sort((a, b) => b.length - a.length).map(literal)
  const label = new RegExp(
    `(?:(?<![\\p{Script=Han}\\w])${BEFORE}|(?=[【\\[「『〔〖*]))${OPEN}(${all.join('|')})[^\\S\\n]{0,4}${CLOSE}[^\\S\\n]{0,4}([:：=＝]?)[*_]{0,4}`,
    'gu',
  )
  const parts: LabelledPart[] = [{ label: '', text: '' }]
  let from = 0
  for (const match of simplified(text).matchAll(label)) {
    const [whole, open = '', name = '', close = '', colon = ''] = match
    const end = match.index + whole.length
    const isLine = /(?:^|\n)[^\S\n]{0,9}$/.test(text.slice(Math.max(0, match.index - 10), match.index))
    const isAlone = isLine && /^[^\S\n]{0,9}(?:\n|$)/.test(text.slice(end, end + 10))
    if (!colon && !(open && close) && !isAlone) continue
    parts.at(-1)!.text = text.slice(from, match.index).trim()
    parts.push({ label: name, text: '' })
    from = end
  }
  parts.at(-1)!.text = text.slice(from).trim()
  return parts[0]!.text ? parts : parts.slice(1)
}
