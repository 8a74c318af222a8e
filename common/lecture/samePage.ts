import { isPartOf, mayBeOneNumber } from './questionNumber'
import { resultOf, type Result } from './results'

/**
 * Tells which questions of two photos are the same one. Exercises of one lesson are worded alike, have equal numbers and
 * often equal results, while a report words the same question anew each time. So no question is judged alone: what
 * speaks for and against all pairs of two photos together tells whether these show the same page.
 */

/** What a report says of a question. */
export interface Told {
  label: string
  /** What it asks; of a right answer, reports tell the way only. */
  asked: string
  way: string
  /** Its right answer. */
  right: string
  /** What the pupil wrote, where it counts too. */
  answer?: string
}

const POINTS = {
  /** Two different questions of true or false have the same answer half of the time, */
  sameMark: 0.5,
  /** a letter or a small number in every third or fourth case, */
  sameLetter: 1,
  sameNumber: 1,
  /** a word now and then, such as 红色 in two questions on indicators, */
  sameWord: 4,
  /** and anything longer as good as never. */
  sameLong: 6,
  /** Most questions have one answer only. */
  sameOpen: 2,
  /** A report may word an answer otherwise or slip in a digit, but it hardly ever ticks another option. */
  otherChoice: -8,
  otherNumber: -5,
  otherWords: -3,
  /** An answer in sentences, told anew, has much in common with itself, and next to nothing with others. */
  alikeWords: 2,
  /** A wrong answer is rarely that of another question as well. */
  sameAnswer: 2,
  /** The numbers of an exercise are its own; a single one may be that of a rule, as in "先减 100". */
  sameNumbers: 4,
  oneSameNumber: 1,
  /** Two exercises ask with numbers of their own, */
  otherExercise: -4,
  /** while the way may be told with those of the question or without. */
  otherNumbers: -1,
  /** All questions of a lesson may be explained in the same words, so that these count once for a photo. */
  sameText: 4,
}

/** The share of its characters, or words, from which an answer or an explanation is the same one told anew. */
const ALIKE_ANSWER = 0.4
const ALIKE_TEXT = 0.25

/**
 * What two photos must reach together to show the same page. Higher figures show more mistakes twice, lower ones lose some,
 * which is worse: words alone must not be enough.
 */
export const ENOUGH = {
  page: 4.25,
  /** Whoever photographs a paper without any answer mostly has them on another photo. */
  sheet: 2,
  /** Hardly ever does another page have all of its questions right whose numbers went wrong on this one. */
  corrections: 2,
  /** The rest of a page that broke off begins with the next question, or with one that was written already. */
  rest: 2,
  /** Two parts of a page with questions of their own have nothing that speaks for one, */
  retold: 2,
  /** and no part begins with question 3. */
  retoldAlone: 0.5,
  /** A photo that took the place of another one mostly shows the same page. */
  anew: 2,
  /** Beside the other one it mostly shows the next page. */
  beside: 3,
}

/** Explanations may be long, and say the most at their beginning. */
const beginningOf = (text: string): string => text.slice(0, 600).normalize('NFKC').toLowerCase()

/** Stand in the questions of any lesson, or only in how a report puts them. */
const TASK_WORDS =
  /这道题|题目|要求|要我们|问的?是|判断|对错|是不是|是否|正确|错误|计算|等于|多少|选出|选择|写出|填空|哪[一个句些]{1,2}|什么/g

/** Pairs of characters, and the longer ones of English words. */
function wordsIn(text: string): Set<string> {
  const found = new Set<string>()
  const words = beginningOf(text).replace(TASK_WORDS, ' ')
  for (const word of words.match(/[a-z]{4,}|\p{Script=Han}+/gu) ?? []) {
    if (/^[a-z]/.test(word)) found.add(word)
    else for (let at = 1; at < word.length; at++) found.add(word.slice(at - 1, at + 1))
  }
  return found
}

/** An answer is short, so that it is known again by its characters, without those that any sentence has. */
const signsIn = (answer: string): Set<string> =>
  new Set(beginningOf(answer).match(/[a-z]{4,}|(?![的是了和在有我把不就都也很])\p{Script=Han}/gu))

const numbersIn = (text: string): Set<string> => new Set(beginningOf(text).match(/\d+(?:\.\d+)?/g))

/** A question with what tells it apart. */
interface Traits<T> {
  question: T
  result: Result | undefined
  answer: Result | undefined
  /** Of the right answer. */
  signs: Set<string>
  /** Those that no other question of its photo has: "判断对错" and the words of the lesson tell nothing. */
  ownWords: Set<string>
  /** The numbers of what is asked, and of all that is told, without its result. */
  given: Set<string>
  numbers: Set<string>
}

/** The questions of one photo, to be compared with those of others. */
export function traitsOf<T extends Told>(page: readonly T[]): Traits<T>[] {
  const words = page.map(({ asked, way }) => wordsIn(`${asked} ${way}`))
  const counts = new Map<string, number>()
  for (const set of words) for (const word of set) counts.set(word, (counts.get(word) ?? 0) + 1)
  return page.map((question, at) => {
    const { asked, way, right, answer = '' } = question
    const results = numbersIn(right)
    const others = (text: string) => new Set([...numbersIn(text)].filter((number) => !results.has(number)))
    return {
      question,
      result: resultOf(right),
      answer: resultOf(answer),
      signs: signsIn(right),
      ownWords: new Set([...words[at]!].filter((word) => counts.get(word) === 1)),
      given: others(asked),
      numbers: others(`${asked} ${way}`),
    }
  })
}

/** How many members two sets share, also as a part of the smaller one. */
function shared(a: ReadonlySet<string>, b: ReadonlySet<string>): { count: number; part: number } {
  const count = [...a].filter((one) => b.has(one)).length
  return { count, part: count / Math.max(1, Math.min(a.size, b.size)) }
}

function pointsOfSame({ kind, value }: Result): number {
  if (kind === 'open') return POINTS.sameOpen
  if (kind === 'mark') return POINTS.sameMark
  if (kind === 'letter') return POINTS.sameLetter
  if (value.length > 4 || (kind === 'number' && value.length > 3)) return POINTS.sameLong
  return kind === 'words' && value.length > 1 ? POINTS.sameWord : POINTS.sameNumber
}

function byResult(a: Traits<Told>, b: Traits<Told>): number {
  const [one, other] = [a.result, b.result]
  const [{ label }, { label: another }] = [a.question, b.question]
  // A part of a question has a part of its answer.
  if (isPartOf(label, another) || isPartOf(another, label)) return 0
  if (!one || !other) return 0
  if (one.kind === other.kind) {
    if (one.value === other.value) return pointsOfSame(one)
    if (one.kind === 'mark' || one.kind === 'letter') return POINTS.otherChoice
  }
  if (one.kind === 'open' || other.kind === 'open') return POINTS.otherWords
  if (one.kind !== 'words' && other.kind !== 'words') return POINTS.otherNumber
  return shared(a.signs, b.signs).part < ALIKE_ANSWER ? POINTS.otherWords : POINTS.alikeWords
}

/** What the pupil wrote is still there on a sharper photo; another answer may be his correction. */
function byAnswer({ answer: one }: Traits<Told>, { answer: other }: Traits<Told>): number {
  if (!one || !other || one.kind !== other.kind || one.value !== other.value) return 0
  return Math.min(POINTS.sameAnswer, pointsOfSame(one))
}

function byNumbers(a: Traits<Told>, b: Traits<Told>): number {
  const areAsked = a.given.size > 0 && b.given.size > 0
  const [one, other] = areAsked ? [a.given, b.given] : [a.numbers, b.numbers]
  if (one.size === 0 || other.size === 0) return 0
  const { count, part } = shared(one, other)
  if (part === 1) return count > 1 ? POINTS.sameNumbers : POINTS.oneSameNumber
  if (count > 0) return 0
  return areAsked ? POINTS.otherExercise : POINTS.otherNumbers
}

export interface Pair<T> {
  before: T
  item: T
}

/**
 * Pairs the questions of two photos by their numbers, the likeliest first, in the order in which both have them; with the
 * points that speak for one page.
 */
export function pairUp<T extends Told>(
  earlier: readonly Traits<T>[],
  later: readonly Traits<T>[],
): { pairs: Pair<T>[]; points: number } {
  const possible = later.flatMap((b, to) =>
    earlier.flatMap((a, from) => {
      const [before, item] = [a.question, b.question]
      if (!mayBeOneNumber(before.label, item.label)) return []
      const text = POINTS.sameText * Math.min(1, shared(a.ownWords, b.ownWords).part / ALIKE_TEXT)
      return [{ before, item, from, to, points: byResult(a, b) + byNumbers(a, b) + byAnswer(a, b), text }]
    }),
  )
  const pairs: typeof possible = []
  for (const pair of possible.sort((a, b) => b.points + b.text - a.points - a.text)) {
    if (pairs.every(({ from, to }) => (pair.from - from) * (pair.to - to) > 0)) pairs.push(pair)
  }
  const sum = (of: 'points' | 'text') => pairs.reduce((total, pair) => total + pair[of], 0)
  return { pairs, points: sum('points') + Math.min(POINTS.sameText, sum('text')) }
}
