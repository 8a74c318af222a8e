/** Compares what a pupil recited, as a recogniser wrote it, with the text. */
import { withoutPinyin } from '../../common/text/pinyin'
import { isWordEntry } from '../../common/text/wordEntry'

/** Of each list, so that the comparison, whose effort grows with the product of the two, stays short. */
const MAX_SOUNDS = 2000

/** What stands in a word list for the eye only: /ˈruːlə/, [ˈpensl], but not km/h. */
const PHONETICS =
  /(?<![a-z])(?:\/(?=[^/\n]*[^\s/])[^/\n\d\p{Script=Han}]{1,40}\/|\[[^[\]\n\d\p{Script=Han}]{1,40}\])/giu
const PART_OF_SPEECH =
  /\b(?:n|v|vt|vi|adj|adv|prep|pron|conj|num|art|int|interj|phr|aux|pl)\.(?:\s?[/&]\s?)?/g
/** Numbers of points, and who speaks; hardly anybody says them. */
const LABEL =
  /^[^\S\r\n\u2028\u2029]*(?:[（(]\s?\d{1,2}\s?[)）]|\d{1,2}(?:[、．)）]|\.(?!\d))|[①-⑳]|[A-Z]\s?[:：]|[A-Z][A-Za-z. ]{1,20}[:：](?=\s?[A-Z]))/gm

/** The ways in which a text may be read: of a word list either language will do. */
export function readings(source: string): string[] {
  const text = withoutPinyin(source.replace(PHONETICS, ' ')).replace(LABEL, ' ')
  const lines = text.split('\n').filter((line) => /[\p{L}\p{N}]/u.test(line))
  const entries = lines.filter(isWordEntry)
  if (entries.length * 2 <= lines.length) return [text]
  const words = entries.join('\n').replace(PART_OF_SPEECH, ' ')
  return [words, words.replace(/\p{Script=Han}/gu, ' '), words.replace(/[a-z]/gi, ' ')]
}

const DIGITS = '零一二三四五六七八九'
/** Recognisers write 三千 as well as 3000, so that both become a 3. */
const withDigits = (text: string): string =>
  text
    .replace(/[零一二三四五六七八九〇两]/g, (sign) =>
      sign === '〇' ? '0' : sign === '两' ? '2' : String(DIGITS.indexOf(sign)),
    )
    .replace(/(?<=\d)[十百千万亿]+/g, '')
    .replace(/π/g, '派')

/** The characters and the English words of a text. */
export const soundsOf = (text: string): string[] =>
  (withDigits(text.replace(/[’']/g, '')).match(/[a-z]{1,24}|[^\s\p{P}\p{S}]/gu) ?? []).slice(0, MAX_SOUNDS)

/** A word counts for more than a character. */
const weight = (sound: string) => (/^[a-z]{2}/.test(sound) ? 2 : 1)

/** Of two lists, the greatest sum of what fits in the order of both: for the first of `a`, the first two, and so on. */
function commonWeights(a: readonly ArrayLike<number>[], b: ArrayLike<number>): Float64Array {
  const sums = new Float64Array(a.length)
  const row = new Float64Array(b.length + 1)
  for (const [i, matches] of a.entries()) {
    let diagonal = 0
    for (let j = 1; j <= b.length; j++) {
      const above = row[j]!
      const matched = matches[b[j - 1]!]!
      const best = Math.max(above, row[j - 1]!)
      row[j] = matched > 0 && diagonal + matched > best ? diagonal + matched : best
      diagonal = above
    }
    sums[i] = row[b.length]!
  }
  return sums
}

/** How well a word was recognised: tinkle may well have been twinkle. */
function likeness(a: string, b: string): number {
  const length = Math.max(a.length, b.length)
  if (Math.min(a.length, b.length) * 2 <= length) return 0
  const row = new Uint8Array(b.length + 1)
  for (let i = 0; i < a.length; i++) {
    const letter = a.charCodeAt(i)
    let diagonal = 0
    for (let j = 1; j <= b.length; j++) {
      const above = row[j]!
      row[j] = letter === b.charCodeAt(j - 1) ? diagonal + 1 : Math.max(above, row[j - 1]!)
      diagonal = above
    }
  }
  const same = row[b.length]! / length
  return same > 0.5 ? same : 0
}

const weightOf = (sounds: readonly string[]) => sounds.reduce((sum, sound) => sum + weight(sound), 0)

/** A short poem is whole. */
const STRETCH = 20
const WELL = 0.8
/** Stray characters fit anywhere, so that the stretch is where nearly all of it was heard. */
const NEARLY = 0.92

interface Heard {
  /** How much of the text, from 0 to 1. */
  share: number
  /** Whether that is one stretch of it, read well, and nothing else; to tell takes as long as to compare the two again. */
  isStretch: () => boolean
}

export function heardOf(text: readonly string[], heard: readonly string[]): Heard {
  const numbers = new Map([...new Set(heard)].map((sound, i) => [sound, i]))
  const words = [...numbers.keys()].flatMap((word, i) => (word.length > 2 ? [{ word, i }] : []))
  // Words come again and again, so each is compared with the others once.
  const known = new Map<string, Float64Array>()
  const matchesOf = (sound: string) => {
    const found = known.get(sound)
    if (found) return found
    const matches = new Float64Array(numbers.size)
    if (sound.length > 2) for (const { word, i } of words) matches[i] = 2 * likeness(sound, word)
    const same = numbers.get(sound)
    if (same !== undefined) matches[same] = weight(sound)
    known.set(sound, matches)
    return matches
  }
  const matches = text.map(matchesOf)
  const order = Uint16Array.from(heard, (sound) => numbers.get(sound)!)
  const sums = commonWeights(matches, order)
  const common = sums.at(-1) ?? 0
  const isStretch = () => {
    const most = (sum: number) => sum >= common * NEARLY
    const end = sums.findIndex(most) + 1
    const start = text.length - 1 - commonWeights(matches.toReversed(), order.toReversed()).findIndex(most)
    const part = text.slice(start, end)
    const sounds = new Set(part)
    // Whoever slips begins a sentence once more.
    const fromPart = weightOf(heard.filter((sound) => sounds.has(sound)))
    return (
      common >= STRETCH &&
      common >= WELL * weightOf(part) &&
      Math.max(common, fromPart) >= WELL * weightOf(heard)
    )
  }
  return { share: common && common / weightOf(text), isStretch }
}
