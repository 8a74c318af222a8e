/** Finds a question in the transcribed homework by its number, and tells by its words whether it is the one that is meant. */
import { numeralValue } from '../../common/text/chinese'
import { endsSection, parseHomeworkLines } from './homeworkLines'

export interface QuestionNumber {
  no: number
  sub?: number
}

/** From the number to where the question ends; `text` is where its words begin. */
interface Place {
  start: number
  text: number
  end: number
}

interface FoundQuestion extends Place {
  /** The sub-question that the label names, or the question itself. */
  own: Place
}

const NUMERALS = '一二三四五六七八九十'
export const CIRCLED_NUMBERS = '①②③④⑤⑥⑦⑧⑨⑩⑪⑫⑬⑭⑮⑯⑰⑱⑲⑳'

/** What stands further up in a paper has the lower level, and ends what is below it. */
const LEVEL = { page: 0, numeral: 0, part: 1, dot: 2, bracket: 3, circled: 4 } as const

interface Mark extends Place {
  style: keyof typeof LEVEL
  no: number
  outer?: Mark
  inner: Mark[]
}

/** A sign before a digit ends no number: 2.4+1.6 and 3:5 are sums, and 2、3、5 is a list. */
const DOT = String.raw`(\d{1,3})[^\S\n]*(?:[.．](?!\d)|[:：](?!\s*\d)|、(?!\d+\s*(?:[、，,和]|$))|[)）])`
const BRACKET = String.raw`[(（]\s*(\d{1,3})\s*[)）]`
const CIRCLED = `([${CIRCLED_NUMBERS}])`
/** Behind the brackets for the answer. */
const OPENING = new RegExp(
  String.raw`^[\s#*]*(?:[(（]\s*[A-Ga-g√×✓✗]?\s*[)）]\s*(?=\d))?(?:${DOT}|第\s*(\d{1,3}|[${NUMERALS}]{1,3})\s*题[.、．:：]?|([${NUMERALS}]{1,3})\s*[、.．:：]|${BRACKET}|${CIRCLED})\**\s*`,
)
/** Several short questions may share a line. */
const WITHIN = new RegExp(String.raw`(?<=[\s.．、。；;：:，,])(?:${DOT}|${BRACKET}|${CIRCLED})\s*`, 'g')
/** What the pupil and his teacher wrote. */
const WRITTEN = /\[[^[\]\n]*(?:学生手写|批改)/
const WRITTEN_LINES = new RegExp(`${WRITTEN.source}.*`, 'g')

/** Parts of English papers have Roman numbers. */
export const isPartHead = (line: string): boolean =>
  endsSection(line) || /^\s*[IVX]{1,4}\s*[.．、]/.test(line)

function marksIn(content: string): Mark[] {
  const marks: Mark[] = []
  let start = 0
  for (const whole of content.split('\n')) {
    const line = whole.slice(0, WRITTEN.exec(whole)?.index)
    const last = { dot: 0, bracket: 0, circled: 0 }
    const add = (style: Mark['style'], no: number, at: number, length: number) =>
      marks.push({ style, no, start: start + at, text: start + at + length, end: content.length, inner: [] })
    const [opening = '', dot, word, numeral, bracket, circled = ''] = OPENING.exec(line) ?? []
    const named = word && (Number(word) || numeralValue(word))
    if (dot || named) add('dot', (last.dot = Number(dot) || Number(named)), 0, opening.length)
    else if (numeral) add('numeral', numeralValue(numeral), 0, opening.length)
    else if (bracket) add('bracket', (last.bracket = Number(bracket)), 0, opening.length)
    else if (circled) add('circled', (last.circled = CIRCLED_NUMBERS.indexOf(circled) + 1), 0, opening.length)
    else if (isPartHead(line)) add(parseHomeworkLines(line)[0]?.kind === 'page' ? 'page' : 'part', 0, 0, 0)
    for (const { 0: mark, 1: dot, 2: bracket, 3: circled = '', index } of line.matchAll(WITHIN)) {
      if (index < opening.length && !bracket && !circled) continue
      const style = dot ? 'dot' : bracket ? 'bracket' : 'circled'
      const no = Number(dot ?? bracket) || CIRCLED_NUMBERS.indexOf(circled) + 1
      // Only a number that goes on counting is one, or that follows the one of the part.
      if (no !== last[style] + 1 || (style === 'dot' && no === 1 && index > opening.length)) continue
      add(style, (last[style] = no), index, mark.length)
    }
    start += whole.length + 1
  }
  return nested(marks)
}

/** A mark ends where the next one of its level or a higher one begins. */
function nested(marks: Mark[]): Mark[] {
  const open: Mark[] = []
  for (const mark of marks) {
    while (open.length > 0 && LEVEL[open.at(-1)!.style] >= LEVEL[mark.style]) open.pop()!.end = mark.start
    mark.outer = open.at(-1)
    mark.outer?.inner.push(mark)
    open.push(mark)
  }
  return marks
}

/** The heading of a part, as opposed to a question that has a numeral for its number. */
const PART_TITLE =
  /^(?:[\u4e00-\u9fff]{0,8}(?:题|阅读|理解|填空|作文|写作|翻译|计算|口算|判断|选择|部分|一[填选算写读])|我会.{1,4})[。！!：:]?\s*(?:[（(].*)?$/

interface Candidate extends FoundQuestion {
  /** The lower, the likelier; nothing for a number that counts something inside of a question. */
  rank?: number
}

function candidates(content: string, { no, sub }: QuestionNumber): Candidate[] {
  const marks = marksIn(content)
  const hasDots = marks.some(({ style }) => style === 'dot')
  const isQuestion = ({ style, text, end, inner }: Mark) =>
    style === 'dot' ||
    (style === 'numeral' &&
      !hasDots &&
      !(inner.length > 0 && PART_TITLE.test(content.slice(text, end).split('\n', 1)[0]!.trim())))
  const isInside = ({ outer }: Mark): boolean => !!outer && (isQuestion(outer) || isInside(outer))
  return marks
    .filter((mark) => mark.no === no)
    .map((mark) => {
      const own = mark.inner.find((inner) => inner.no === sub)
      const isOwn = mark.style === 'numeral' ? !!own || isQuestion(mark) : !isInside(mark)
      // The sub-question that the label names may be one of a part, and is hardly missing.
      const doubt = sub && !own ? 20 : hasDots && mark.style === 'numeral' ? 10 : 0
      const rank = isOwn ? LEVEL[mark.style] + doubt : undefined
      return { ...mark, own: own ?? mark, rank }
    })
}

const COMMANDS = /\\[a-z]+/g
/** Words that any question may hold. */
const COMMON =
  /如图|下[列图面]|哪[个些一]?|什么|多少|正确|错误|选出|选择|判断|计算|求出?|解释|请|问|分别|几|的|是|了|在|和|与|[或把中里]/g

/** Numbers, words and pairs of characters. */
function wordsOf(text: string): Set<string> {
  const plain = text.normalize('NFKC').toLowerCase().replace(COMMANDS, ' ')
  const words = new Set(plain.match(/\d+(?:\.\d+)?|[a-z]+/g))
  for (const run of plain.replace(COMMON, ' ').match(/\p{Script=Han}+/gu) ?? []) {
    if (run.length === 1) words.add(run)
    for (let at = 1; at < run.length; at++) words.add(run.slice(at - 1, at + 1))
  }
  return words
}

/** How much of the shorter text the other one says too, from 0 to nearly 1. */
function likeness(asked: ReadonlySet<string>, text: string): number {
  const words = wordsOf(text)
  const shared = [...asked].filter((word) => words.has(word)).length
  return shared / (Math.min(asked.size, words.size) + 1)
}

const ENOUGH = 0.12
/** What another question must be liker to take the place of the one that the number names. */
const MUCH = 0.15

/** An English question told in Chinese words shares none with them. */
const isForeign = (asked: string, text: string) =>
  !/[a-z]{2}/i.test(asked) && (text.match(/[a-z]{2,}/gi)?.length ?? 0) > 2

/**
 * The question with that number, the `nth` of those that share it. Numbers occur twice, are missing, or count something
 * else: of what the report says that is asked, the question must say something too, or it is none.
 */
export function findQuestion(
  content: string,
  number: QuestionNumber,
  nth: number,
  asked: string,
): FoundQuestion | undefined {
  const all = candidates(content, number)
  const best = Math.min(...all.map(({ rank }) => rank ?? Infinity))
  const named = all.filter(({ rank }) => rank === best)[nth - 1]
  const words = wordsOf(asked)
  if (words.size === 0) return named
  const textOf = ({ text, end }: Place) => content.slice(text, end).replace(WRITTEN_LINES, ' ')
  const rated = all.map((found) => {
    const like = Math.max(likeness(words, textOf(found)), likeness(words, textOf(found.own)))
    return { found, like, rating: like + (found === named ? MUCH : 0) }
  })
  const [first] = rated.sort((a, b) => b.rating - a.rating)
  if (first && first.like >= ENOUGH) return first.found
  return named && isForeign(asked, textOf(named)) ? named : undefined
}
