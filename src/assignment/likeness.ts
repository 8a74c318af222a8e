/** How much what a report says about a question has in common with a text. */

const COMMANDS = /\\[a-z]+/g
/** Words that any question may hold. */
const COMMON =
  /如图|下[列图面]|哪[个些一]?|什么|多少|正确|错误|选出|选择|判断|计算|求出?|解释|请|问|分别|几|的|是|了|在|和|与|[或把中里]/g

/** Numbers, words and pairs of characters. */
export function wordsOf(text: string): Set<string> {
  const plain = text.normalize('NFKC').toLowerCase().replace(COMMANDS, ' ')
  const words = new Set(plain.match(/\d+(?:\.\d+)?|[a-z]+/g))
  for (const run of plain.replace(COMMON, ' ').match(/\p{Script=Han}+/gu) ?? []) {
    if (run.length === 1) words.add(run)
    for (let at = 1; at < run.length; at++) words.add(run.slice(at - 1, at + 1))
  }
  return words
}

/** How much of the shorter text the other one says too, from 0 to nearly 1. */
export const likeness = (asked: ReadonlySet<string>, text: string): number => shared(asked, wordsOf(text))

function shared(asked: ReadonlySet<string>, words: ReadonlySet<string>): number {
  const both = [...asked].filter((word) => words.has(word)).length
  return both / (Math.min(asked.size, words.size) + 1)
}

const ENOUGH = 0.12
const signsOf = (text: string) => new Set(text.replace(COMMON, ' ').match(/\p{Script=Han}/gu))

/** The same for what has hardly a word in common. */
export function likenessInSigns(asked: string, text: string): number {
  const own = signsOf(text)
  const signs = [...signsOf(asked)]
  return signs.filter((sign) => own.has(sign)).length / (signs.length + 1)
}

const figuresOf = (text: string): string[] => text.match(/\d+(?:\.\d+)?/g) ?? []

/**
 * Whether a report that says `asked` can speak of this text. Reports use other words, so that one sign in common is
 * enough; but what they quote or count must be there.
 */
export function canMean(asked: string, text: string): boolean {
  const plain = text.normalize('NFKC')
  if (likeness(wordsOf(asked), plain) >= ENOUGH) return true
  const own = signsOf(plain)
  // An English question told in Chinese words shares none with them, and a formula has none.
  const isForeign = !/[a-z]{2}/i.test(asked) && (plain.match(/[a-z]{2,}/gi)?.length ?? 0) > 2
  if (isForeign || own.size < 3) return true
  const figures = figuresOf(asked)
  if (figures.length > 0 && !figures.some((figure) => figuresOf(plain).includes(figure))) return false
  return [...signsOf(asked)].some((sign) => own.has(sign))
}
