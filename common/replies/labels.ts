import { literal } from '../text/literal'
import { simplified } from '../text/simplified'
import { plainLines } from './lines'

/** Finds labelled parts, however the model marks the labels: bold, numbered, in brackets, several on one line. */

export interface LabelledPart {
  label: string
  text: string
}

/** Signs before a label; a bound on each keeps long rows of them cheap. */
const SIGNS = '[#>*_+•·（(【\\[「『〔〖《<\\- \\t\\uFE0F\\p{Extended_Pictographic}]{0,9}'
const NUMBER = '(?:\\d{1,2}|[一二三四五六七八九十①-⑩])'
/** "1. ", "（二）", "第一行：". */
const BEFORE = `${SIGNS}(?:第?${NUMBER}[行块]?[^\\p{L}\\p{N}\\n]{1,4}){0,2}`
const CLOSE = '[】\\]」』〕〗》>*_`]'

/**
 * The parts of a text, each from its label to the next one, in their order; `label` is the name as it was given in
 * `names`. What stands before the first label has an empty one. A name counts as a label with a sign behind it, in
 * brackets or bold, or at the beginning of a line.
 */
export function labelledParts(reply: string, names: readonly string[]): LabelledPart[] {
  const text = plainLines(reply).join('\n')
  const all = [...names].sort((a, b) => b.length - a.length).map(literal)
  const label = new RegExp(
    `(?:(?<![\\p{Script=Han}\\w])|(?=[【\\[「『〔〖《<*]))(${BEFORE})(${all.join('|')})[^\\S\\n]{0,4}(${CLOSE}{0,4})[^\\S\\n]{0,4}([:：=＝—–-]{0,2})[*_]{0,4}`,
    'gu',
  )
  const parts: LabelledPart[] = [{ label: '', text: '' }]
  let from = 0
  for (const match of simplified(text).matchAll(label)) {
    const [whole, before = '', name = '', close = '', colon = ''] = match
    const end = match.index + whole.length
    const isLine = /(?:^|\n)[^\S\n]{0,9}$/.test(text.slice(Math.max(0, match.index - 10), match.index))
    const isApart = /\s$/.test(whole) || /^\s?$/.test(text.charAt(end))
    if (!colon && !(close && before) && !(isLine && isApart)) continue
    parts.at(-1)!.text = text.slice(from, match.index).trim()
    parts.push({ label: name, text: '' })
    from = end
  }
  parts.at(-1)!.text = text.slice(from).trim()
  return parts[0]!.text ? parts : parts.slice(1)
}
