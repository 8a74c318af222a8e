/** How much what a report says about a question has in common with a text. */
import { chineseNumeral } from '../../common/text/numerals'
import type { QuestionInContext } from './paper/paper'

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
export function likeness(asked: ReadonlySet<string>, text: string): number {
  const words = wordsOf(text)
  const both = [...asked].filter((word) => words.has(word)).length
  return both / (Math.min(asked.size, words.size) + 1)
}

const ENOUGH = 0.12
/** What geometry writes in signs, reports say in words. */
const SPOKEN: [RegExp, string][] = [
  [/∠/g, '角'],
  [/[△▲]/g, '三角形'],
  [/[∥∕]/g, '平行'],
  [/⊥/g, '垂直'],
  [/≌/g, '全等'],
  [/∽/g, '相似'],
  [/⊙/g, '圆'],
  [/求证/g, '证明'],
  [/=[\s(_)]{1,20}(?:立方|平方|千|公|分|厘|毫)?(?:米|克|吨|升|顷|时|分|秒|元|角)/g, '$&换算单位'],
]
const FRACTION = /\\[dt]?frac\{(\d{1,2})\}\{(\d{1,2})\}/g
const spoken = (text: string) =>
  SPOKEN.reduce((all, [sign, word]) => all.replace(sign, word), text).replace(
    FRACTION,
    (_, above: string, below: string) =>
      ` ${chineseNumeral(Number(below))}分之${chineseNumeral(Number(above))} `,
  )
const signsOf = (text: string) => new Set(text.replace(COMMON, ' ').match(/\p{Script=Han}/gu))

/** The same for what has hardly a word in common. */
export function likenessInSigns(asked: string, text: string): number {
  const own = signsOf(text)
  const signs = [...signsOf(asked)]
  return signs.filter((sign) => own.has(sign)).length / (signs.length + 1)
}

/** An item of a list of homework, typed beside its photos: ‹练习册第12、13页›, ‹课时练P36›, ‹抄写第7课生字3遍›. */
const TASK = /\d+(?:[-~、,]\d+)*\s?(?:页|课|单元|期|遍|题)|(?:\bp|unit)\s?\d+(?:[-~、,]p?\d+)*/g

/** Figures and foreign words, which a report repeats as they are. */
const literalsOf = (text: string): string[] => text.toLowerCase().match(/\d+(?:\.\d+)?|[a-z]{2,}/g) ?? []

/** ‹be 动词› names a kind of word, and quotes none. */
const WORD_KIND = /[a-z]{1,9}(?=\s?(?:系|助|情态)?动词)/gi

/** Whether the text has the word with some of its letters left out: ‹w__ndy›. */
const hasGapped = (text: string, word: string): boolean =>
  (text.match(/[a-z]{1,20}_[a-z_]*/g) ?? []).some(
    (gapped) =>
      word.startsWith(gapped.slice(0, gapped.indexOf('_'))) &&
      word.endsWith(gapped.slice(gapped.lastIndexOf('_') + 1)),
  )

const FEW_BESIDE_FOREIGN = 6

/** How much of what is asked a text must hold, in signs. */
const SIGNS = 0.2

/** What a question must share with the report when its number speaks against it. */
const MUCH = 0.25

/**
 * Whether a report that says `asked` can speak of this question. Reports use other words, but the numbers and foreign
 * words that they repeat must be there. The question that the heading names needs less in common with them.
 */
export function canMean(
  asked: string,
  question: QuestionInContext,
  isNamed: boolean,
  isOnly: boolean,
): boolean {
  const { own, stem, titles, given } = question
  const plain = (text: string) => text.normalize('NFKC').toLowerCase()
  const text = spoken(plain(stem + own)).replace(TASK, '')
  const like = likeness(wordsOf(asked), text)
  if (!isNamed) return like >= MUCH
  const literals = literalsOf(
    asked.replace(WORD_KIND, ' ').replace(/[²³]/g, ' ').normalize('NFKC').replace(COMMANDS, ' '),
  )
  const signs = signsOf(plain(own)).size
  const all = plain(titles) + text
  const quotable = plain(given) + all
  const known = new Set(literalsOf(quotable))
  // Verbs come in other forms.
  const found = literals.filter(
    (one) => known.has(one) || (/[a-z]/.test(one) && (quotable.includes(one) || hasGapped(text, one))),
  )
  // A sum is nothing but its numbers.
  const isSum = signs === 0 && literals.length > 0 && literals.every((one) => /^\d/.test(one))
  if (isSum && found.length * 2 <= literals.length) return false
  if (like >= ENOUGH) return true
  if (plain(own).search(TASK) >= 0) return false
  if (literals.length > 0 && found.length === 0) return false
  // An English question told in Chinese words shares none with them, and a formula has none.
  const foreign = text.match(/[a-z]{2,}/g)?.length ?? 0
  if (signs < (foreign > 2 ? FEW_BESIDE_FOREIGN : 3)) return true
  return isOnly || likenessInSigns(asked, all) >= SIGNS
}
