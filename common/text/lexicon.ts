/** Finds the words of a table in what people write and say. */

/** A word that was found, with its place in the text. */
interface Word<Kind> {
  kind: Kind
  text: string
  at: number
}

const NUMBER = String.raw`\s?[\d零〇一二两三四五六七八九十百千]{1,6}\s?`
const FEW = String.raw`[^\s，。；！？：,;!?:]{0,6}?`

function patternOf(word: string): string {
  const pattern = word
    .replace(/(?!^\^)[\\^$.+?()[\]{}|/]/g, String.raw`\$&`)
    .replaceAll('#', NUMBER)
    .replaceAll('*', FEW)
  // An English word is a whole one: u3 doesn't stand in menu3.
  const [before, behind] = [/^[a-z]/.test(word) ? '(?<![a-z])' : '', /[a-z]$/.test(word) ? '(?![a-z])' : '']
  return before + pattern + behind
}

/**
 * A line of the table is a kind, then its words. In a word `#` is any number and `*` up to six characters, and `^`
 * before it means that the text begins with it. The longest entry wins, so an exception is one more word, under `-`:
 * 背影 beside 背. What `*` covers is lost to other words: 这*图形 would take 怎么 from 这题怎么画图形, 这个图形 doesn't.
 */
export function lexicon<Kind extends string>(table: string): (text: string) => Word<Kind>[] {
  const entries = table
    .trim()
    .split('\n')
    .flatMap((line) => {
      const [kind, ...words] = line.trim().split(/\s+/)
      return words.map((word) => ({ kind: kind as Kind | '-', word: word.toLowerCase() }))
    })
    .sort((a, b) => b.word.length - a.word.length)
  const any = new RegExp(entries.map(({ word }) => patternOf(word)).join('|'), 'gi')
  const kinds = new Map(entries.map(({ kind, word }) => [word, kind]))
  const open = entries
    .filter(({ word }) => /[#*^]/.test(word))
    .map(({ kind, word }) => ({ kind, pattern: new RegExp(`^(?:${patternOf(word)})$`, 'i') }))
  const kindOf = (text: string) =>
    kinds.get(text.toLowerCase()) ?? open.find(({ pattern }) => pattern.test(text))?.kind
  return (text) =>
    [...text.matchAll(any)].flatMap(({ 0: found, index }) => {
      const kind = kindOf(found)
      return kind && kind !== '-' ? [{ kind, text: found, at: index }] : []
    })
}

/** The words of a text, and as `?` the letters between them that belong to none. */
export function withGaps<Kind>(text: string, words: readonly Word<Kind>[]): Word<Kind | '?'>[] {
  let end = 0
  const all = words.flatMap((word): Word<Kind | '?'>[] => {
    const gap = gapAt(text, end, word.at)
    end = word.at + word.text.length
    return [...gap, word]
  })
  return [...all, ...gapAt(text, end, text.length)]
}

function gapAt(text: string, from: number, to: number): Word<'?'>[] {
  const between = text.slice(from, to)
  return /[\p{L}\p{N}]/u.test(between) ? [{ kind: '?', text: between, at: from }] : []
}
