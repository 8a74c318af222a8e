/** Finds the items of a question that have no numbers of their own, as in the sheets of the youngest. */
import type { Place } from './numbers'
import { TONE } from '../../../common/text/pinyin'
import { ROOM, withFilledBrackets, WRITTEN } from './written'

type Item = Pick<Place, 'text' | 'end'>

const EXAMPLE = /^[\s\u3000]*(?:例|示例|提示)/

/** ‹朝霞（zhāo　cháo）›: one of the words in brackets is right. */
const CHOICE = /[(（][^\s()（）]{1,12}[\s\u3000/、]{1,9}[^\s()（）]{1,12}[)）][\s\u3000]{0,9}$/

/** It has room for an answer, or one behind it. */
const isItem = (text: string): boolean =>
  ROOM.test(withFilledBrackets(text)) ||
  CHOICE.test(text) ||
  /[？?][\s\u3000]*$/.test(text) ||
  text.includes(WRITTEN)

/** The answer may stand below it. */
const isWritten = (line = '') => line.includes(WRITTEN) && !line.replaceAll(WRITTEN, '').trim()

/** What is to be done with a formula, or with a word in its spelling, needs no room beside it. */
const isTask = (item: string): boolean => {
  const text = item.replace(/[(（]\p{Script=Han}[^()（）]{0,30}[)）]/gu, '')
  return !/\p{Script=Han}/u.test(text) && (/[+\-−×÷=\\]/.test(text) || TONE.test(text))
}

/** The pieces of a line between wide gaps. */
function pieces(line: string, start: number): Item[] {
  const found: Item[] = []
  let from = 0
  const text = withFilledBrackets(line)
  // Words of one item may stand apart too, but less so.
  const gaps = /\S\u3000{2,}\S/.test(text) ? /\u3000{2,}/g : /\u3000+|[ \t]{2,}/g
  for (const { 0: gap, index } of text.matchAll(gaps)) {
    if (line.slice(from, index).replaceAll(WRITTEN, '').trim())
      found.push({ text: start + from, end: start + index })
    from = index + gap.length
  }
  if (line.slice(from).replaceAll(WRITTEN, '').trim())
    found.push({ text: start + from, end: start + line.length })
  return found
}

/** The item with that number below the first line of a place, where each is on a line or between gaps of its own. */
export function unnumbered(printed: string, place: Place, no: number): Place | undefined {
  if (place.inner.length > 0) return undefined
  const [, ...lines] = printed.slice(place.text, place.end).split('\n')
  let start = printed.indexOf('\n', place.text) + 1
  const items: Item[] = []
  for (const [index, line] of lines.entries()) {
    const at = start
    start += line.length + 1
    const words = line.replaceAll(WRITTEN, '').trim()
    if (!words || EXAMPLE.test(line)) continue
    const parts = pieces(line, at)
    const all = (test: (text: string) => boolean) =>
      parts.length > 1 && parts.every(({ text, end }) => test(printed.slice(text, end)))
    if (all(isItem) || all(isTask)) items.push(...parts)
    else if (isItem(line) || isWritten(lines[index + 1])) items.push({ text: at, end: at + line.length })
    // A word bank may stand before them.
    else if (items.length > 0) return undefined
  }
  const item = items[no - 1]
  return items.length > 1 && item
    ? { ...place, ...item, start: item.text, inner: [], outer: place }
    : undefined
}

/** Such an item has the style of the question that holds it. */
export const isUnnumbered = ({ outer, style }: Place): boolean => outer?.style === style
