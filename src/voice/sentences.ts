/** Finds where a reply that still arrives can be cut, so that its reading may begin early. */
import { endsSentence, maskWhole } from './whole'

const SOFT_LIMIT = 48
const SHORTEST = 10
/** No sentence is longer; a whole reply may come at once. */
const LOOK = 4000

/** What has begun and may still become a formula, a link or a tag; only the marks of Chinese end a sentence in it. */
const OPEN = /\$|\\[([]|\]\([^()\s]*$|<[/!a-z][^<>\u0080-\uffff]{0,200}$|&#?\w{0,10}$/i

/** A comma in 1,234 or (2，3) belongs to its numbers, and what "Mr." shortens isn't over; a gap alone would be a rule. */
const PAUSE =
  /，(?=[^_])(?! ?_)|,(?=[ \p{Script=Han}])(?! ?_)|,(?=[A-Za-z])|(?<=[a-z]{2}(?<!\b(?:[MD]r|Mrs|sb|sth|vs|etc)))\.(?= )|\n/gu
const BETWEEN_WORDS =
  /(?<=\p{L}(?<!(?<![A-Za-z])(?:sin|cos|tan|log|ln|lg|lim|max|min))) (?=\p{L}(?![A-Za-z]{0,4} ?[=+\-−×÷*/<>≤≥≠≈^_²³(]))/gu

function insideBrackets(text: string): boolean {
  const open = Math.max(text.lastIndexOf('('), text.lastIndexOf('（'), text.lastIndexOf('{'))
  return open >= 0 && !/[)）}]|\p{Script=Han}/u.test(text.slice(open))
}

/** The last place where the pattern stands, or -1. */
function lastPlace(text: string, pattern: RegExp, limit: number): number {
  let last = -1
  for (const { index } of text.matchAll(pattern)) {
    if (index > limit) break
    if (index > SHORTEST && !insideBrackets(text.slice(0, index))) last = index
  }
  return last
}

/** The length of the first sentence, or 0 while there is none. */
export function sentenceLength(text: string): number {
  const masked = maskWhole(text.slice(0, LOOK))
  // A mark before any word would be a sentence of its own.
  const word = masked.search(/[^\s\p{P}]|_/u)
  if (word < 0) return 0
  const open = masked.search(OPEN)
  const free = open < 0 ? masked.length : open
  for (const { 0: mark, index } of masked.matchAll(/[。！？；!?;]/g)) {
    if (index >= free && '!?;'.includes(mark)) continue
    const ends = endsSentence(masked, index)
    if (ends === undefined) return 0
    if (ends && word < index) return index + 1
  }
  if (text.length < SOFT_LIMIT) return 0
  const near = masked.slice(0, Math.min(SOFT_LIMIT + 12, free))
  const pause = lastPlace(near, PAUSE, SOFT_LIMIT)
  return (pause < 0 ? lastPlace(near, BETWEEN_WORDS, SOFT_LIMIT) : pause) + 1
}
