import { startsWithNumeral } from './listNumbers'

const LINE = /^(\s*)(?:(#{1,6})\s+|[-*+•–]\s+|(\d{1,2})[.)]\s+(?!\$?\d))?(\S.*)$/
/** A text without any is no outline. */
const MARKED = /^[^\S\n]*(?:#{1,6}|[-*+•–]|\d{1,2}[.)])\s/m
/** Titles without a sign: **牛顿定律**, 一、力 */
const TITLE = /^(?:\*\*[^*]+\*\*[：:]?|[一二三四五六七八九十]+、.*)$/
const NO_WORDS = /^(?:```.*|~~~.*|([-*_=])\1{2,})?$/

/**
 * Brings the outlines that models write into one form, a list with two blanks a level, so that every screen reads the
 * same branches. A title stands below those with fewer `#`, an item or a sentence below whatever begins further left.
 */
export function evenOutline(text: string): string {
  if (!MARKED.test(text)) return text
  const lines = text.split('\n').filter((line) => !NO_WORDS.test(line.trim()))
  const isPlain = (line = '') => line === '' || LINE.exec(line)![4] === line
  /** How a text without a sign shows that it is a title: by its numeral, or else right above items. */
  const titles = lines.map((line, at) => {
    if (startsWithNumeral(line)) return 'counted'
    return isPlain(line) && !isPlain(lines[at + 1]) && (TITLE.test(line) ? 'bold' : 'plain')
  })
  /** The first line names a branch as a later one does, not the whole. */
  const isUntitled = titles[0] && titles.includes(titles[0], 1)
  /** How far left the open lines begin, titles before all others. */
  const open: number[] = []
  return lines
    .map((line, at) => {
      const [, indent = '', signs, number, words = ''] = LINE.exec(line)!
      const isName = at === 0 && !signs && ((line === words && !isUntitled) || /^\s*#/.test(lines[1] ?? ''))
      const item = isUntitled && titles[at] === 'plain' ? 7.5 : 8 + indent.length
      const place = isName ? 0 : signs ? signs.length : TITLE.test(line) ? 7 : item
      while (open.length && open.at(-1)! >= place) open.pop()
      return `${'  '.repeat(open.push(place) - 1)}- ${number && at ? `${number}、` : ''}${words.trimEnd()}`
    })
    .join('\n')
}
