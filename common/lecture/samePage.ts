import { withFormulasTold } from '../formulas/withFormulasTold'
import { isPartOf, mayBeOneNumber } from './questionNumber'

/**
 * Tells which questions of two photos are the same one. Exercises of one lesson are worded alike and often have equal
 * results, while a report words the same question anew each time. So no question is judged alone: what speaks for and
 * against all pairs of two photos together tells whether these show the same page.
 */

/** What a report says of a question. */
export interface Told {
  label: string
  /** What it asks; of a right answer, reports tell the way only. */
  asked: string
  way: string
  /** Its right answer. */
  right: string
  /** The pupil's answer, of which reports tell only wrong ones. */
  written: string
}

/** What two photos must reach together to show the same page: words alone are not enough. */
export const ENOUGH = 4.5
/** The same where the later photo is likely to show it: the answers to a paper, corrections, a page taken anew. */
export const ENOUGH_EXPECTED = 2

/** What numbers the points of a text, such as ①春天 or (2) 3.5; those of 选①③ are its answer. */
const MARK = String.raw`(?:[①-⒛]|（\d）|第[\d一二三四五六七八九][个小]?[空问处句题]?|(?<![\w.])(?:\(\d\)|\d[.、](?!\d)))`
const POINT = new RegExp(String.raw`(?<![①-⒛])${MARK}(?!\s*(?:${MARK}|[、，。；,;]|$))`, 'g')
export const countPoints = (text: string): number => text.match(POINT)?.length ?? 0

const plain = (text: string): string =>
  withFormulasTold(text.slice(0, 600).replace(POINT, ' ')).normalize('NFKC').toLowerCase()
const NUMBER = /(?<![\da-z)])-?\d+(?:\.\d+)?(?:[/:]\d+)?/g
/** 3.14, 25.12 and 50.24 stand on all pages about circles, and tell little of one question. */
const isOfCircles = (number: string): boolean =>
  Number(number) !== 0 && Math.round(100 * Number(number)) % 314 === 0
const numbersIn = (text: string): string[] =>
  (plain(text).match(NUMBER) ?? []).filter((number) => !isOfCircles(number))

const OPEN = /不唯一|存疑|看不清|见解题|^略|^〔/
const YES = /^(?:[✓✔☑]|(?:是的?|对的?|正确|t(?:rue)?)(?![\p{L}\p{N}]))/u
const NO = /^(?:[✗✘❌]|(?:不是|否|不对|错误?的?|不正确|f(?:alse)?)(?![\p{L}\p{N}]))/u
/** "A", "B. went" and "×（应为 3）", but neither "a+b", "√3" nor "He went" */
const CHOICE = /^(?:[√×]|[a-h]+)(?=$|[.,:;、。]| ?\(?\p{Script=Han})/u
const SIGN = /[a-z]+|(?![的是了和在有我把不就都也很])\p{Script=Han}|[<>=]/gu

/** 3.14×6÷2+6=15.42（dm）: some photos tell the result only. */
const CALCULATION = /^[^\p{L}]*=(?=.*\d)/u
const UNIT_IN_BRACKETS = /(?<=\d)\((\p{L}[^()]*)\)$/u

interface Answer {
  whole: string
  /** What makes it up however it is written: the option, else its numbers, else its characters. */
  parts: ReadonlySet<string>
}

/** Whether numbers only count the points of an answer: 1）春天；2）秋天 */
const isCount = (numbers: readonly string[]) =>
  numbers.length > 1 && numbers.every((number, at) => Number(number) === at + 1)

function answerOf(answer: string): Answer {
  const text = plain(answer).trim().replace(NO, '×').replace(YES, '√').replace(CALCULATION, '')
  const choice = CHOICE.exec(text)
  const numbers = text.match(NUMBER)
  const signs = text.match(SIGN)
  const told = signs && numbers && isCount(numbers) ? signs : (numbers ?? signs)
  const parts = OPEN.test(text) ? [] : (choice ?? told)
  const whole = text.replace(UNIT_IN_BRACKETS, '$1').replace(/[\s、。,;'’]|\.$/g, '')
  return { whole: choice?.[0] ?? whole, parts: new Set(parts) }
}

/** Stand in the questions of any lesson. */
const TASK_WORDS =
  /看不清|这道题|题目|要求|判断|对错|是否|正确|错误|选择|选出|单项|下列|的是|写出|填空|计算|等于|多少|修改|什么/g

/** Pairs of characters, and English words. */
function wordsIn(text: string): Set<string> {
  const runs =
    plain(text)
      .replace(TASK_WORDS, ' ')
      .match(/[a-z]{4,}|\p{Script=Han}+/gu) ?? []
  return new Set(
    runs.flatMap((run) =>
      /[a-z]/.test(run) ? run : Array.from(run.slice(1), (_, at) => run.slice(at, at + 2)),
    ),
  )
}

/** A question with what tells it apart. */
interface Traits<T> {
  question: T
  answer: Answer
  written: Answer
  /** How many questions of its photo are answered so. */
  often: number
  /** Of what it asks, and of all that is told: those that no other question of its photo has. */
  asked: Set<string>
  words: Set<string>
  /** What it gives, and all that is told but for its answer and what circles share. */
  given: Set<string>
  numbers: Set<string>
}

/** The questions of one photo, to be compared with those of others. */
export function traitsOf<T extends Told>(page: readonly T[]): Traits<T>[] {
  const words = page.map(({ asked, way }) => wordsIn(`${asked} ${way}`))
  const answers = page.map(({ right }) => answerOf(right))
  return page.map((question, at) => {
    const { asked, way, right, written } = question
    const answer = answers[at]!
    const gives = `${asked} ${CALCULATION.exec(plain(right))?.[0] ?? ''}`
    const isOwn = (word: string) => words.every((others, i) => i === at || !others.has(word))
    const own = (all: Set<string>) => new Set([...all].filter(isOwn))
    return {
      question,
      answer,
      written: answerOf(written),
      often: answers.filter(({ whole }) => whole === answer.whole).length,
      asked: own(wordsIn(asked)),
      words: own(words[at]!),
      given: new Set(numbersIn(gives)),
      numbers: new Set(numbersIn(`${gives} ${way}`).filter((number) => !answer.parts.has(number))),
    }
  })
}

/** How many members two sets share, also as a part of the smaller one; nothing where one is empty. */
function shared(a: ReadonlySet<string>, b: ReadonlySet<string>) {
  if (a.size === 0 || b.size === 0) return undefined
  const size = Math.min(a.size, b.size)
  const count = [...a].filter((one) => b.has(one)).length
  return { count, size, part: count / size }
}

function pointsOfNumbers(a: Traits<Told>, b: Traits<Told>): number {
  // 半径 4 and 直径 8 are two questions, however much their answers and their words are alike.
  if (shared(a.given, b.given)?.count === 0) return -8
  const numbers = shared(a.numbers, b.numbers)
  if (!numbers) return 0
  // A single one may be that of a rule: 把系数化为 1.
  if (numbers.part < 0.5) return numbers.size > 1 ? -2 : 0
  if (numbers.part < 1) return 0
  return numbers.count > 1 ? 4 : 1
}

/** The longer an answer, the less often another question has it. */
function pointsOfEqual({ whole, parts }: Answer): number {
  const length = whole.replace(/\p{Script=Han}/gu, 'xx').length
  return Math.min([...parts].some(isOfCircles) ? 2 : 5, (1 + length) / 2)
}

/** A wrong option or digit is easily the same in two questions. Other wrong words mostly stand on another page. */
function pointsOfMistake({ written: a }: Traits<Told>, { written: b }: Traits<Told>): number {
  const parts = shared(a.parts, b.parts)
  if (!parts || a.whole.length === 1 || b.whole.length === 1) return 0
  if (a.whole === b.whole) return pointsOfEqual(a)
  return parts.part < 0.25 ? -2 : 0
}

function pointsOfAnswer(a: Traits<Told>, b: Traits<Told>, isPart: boolean): number {
  const parts = shared(a.answer.parts, b.answer.parts)
  if (!parts) return 0
  const [{ whole }, { whole: later }] = [a.answer, b.answer]
  const isIn = whole.includes(later) || later.includes(whole)
  if (whole === later || (isPart && isIn)) {
    const { answer } = whole.length < later.length ? a : b
    return pointsOfEqual(answer) / Math.min(a.often, b.often)
  }
  // No question has 完全变态发育 for its right and for a wrong answer, but one has 18支 and 18.
  const isContrary = !/\d/.test(whole) && (a.written.whole === later || b.written.whole === whole)
  if (isContrary || parts.part < 0.25) return -5
  // Chinese answers are worded anew, and what fills a blank may be told with its sentence.
  return isIn || /\p{Script=Han}/u.test(whole + later) ? 0.5 : -1
}

/** All questions of a lesson may be explained in the same words, so that these count once for a photo. */
const WORDS_MAX = 4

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
      // Two exercises may be explained alike, but they don't ask the same.
      const alike = (shared(a.asked, b.asked) ?? shared(a.words, b.words))?.part ?? 0
      const words = Math.min(WORDS_MAX, 10 * alike)
      const isPart = isPartOf(before.label, item.label) || isPartOf(item.label, before.label)
      const points = pointsOfAnswer(a, b, isPart) + pointsOfNumbers(a, b) + pointsOfMistake(a, b)
      return [{ before, item, from, to, points, words, isPart }]
    }),
  )
  const pairs: typeof possible = []
  for (const pair of possible.sort((a, b) => b.points + b.words - a.points - a.words)) {
    const fits = pairs.every(({ from, to, isPart }) => {
      const order = (pair.from - from) * (pair.to - to)
      return order > 0 || (order === 0 && isPart && pair.isPart)
    })
    if (fits) pairs.push(pair)
  }
  const sum = (of: 'points' | 'words') => pairs.reduce((total, pair) => total + pair[of], 0)
  return { pairs, points: sum('points') + Math.min(WORDS_MAX, sum('words')) }
}
