/** Finds on a paper what a pupil speaks of. */
import { isPart, LEVEL, questionPath } from '../../common/lecture/questionNumber'
import { literal } from '../../common/text/literal'
import { findQuestion } from './find'
import type { Place } from './paper/numbers'
import { readPaper, titleOf, type Paper } from './paper/paper'
import { mentionsIn, MOST, stylesOf, UNITS, type Mention, type Unit } from './spoken'

export interface Span {
  start: number
  end: number
}

/** A page is no place of the paper's own. */
type Piece = Span & { no: number } & Partial<Omit<Place, 'no'>>
type Sheet = Record<Unit, readonly Piece[]> & { content: string; paper: Paper }

/** Questions, or parts of one. */
const PARTS = /小题|空|问/

/** What parts of a paper are called, by their titles and by pupils. */
const KINDS = [
  /作文|写作(?!业)|习作|写话|写信|书面表达|Writing/i,
  /完[形型]|Cloze/i,
  /阅读|Reading/i,
  /听力|Listening/i,
  /选择|单选|选一选|Choice/i,
  /应用题|解决问题/,
  /诗/,
  ...'现代文 文言文 名著 默写 积累 语法 任务型 七选五 改错 翻译 填空|填一填 判断|判一判 计算|算一算 口算 实验 解答 对话 词汇'
    .split(' ')
    .map((word) => new RegExp(word)),
]
const ESSAY = KINDS[0]!
/** Said of anything, unless a question follows. */
const VERBS = /(?:选择|判断|计算|翻译|填空|改错)(?!题|第|最后)|算一算/g

/** A question may bring a long text along, and ends with what is asked. */
const READ = 1000
/** Of a homework: ‹练习册第2页›, ‹阅读理解专练›. */
const TITLE = /《[^《》]*》/g
const isWithin = ({ start }: Span, outer: Span) => start >= outer.start && start < outer.end

/** A text to read is longer than an instruction. */
const PASSAGE = 200

/** So much of a line is found again. */
const MARKED = 6

/** Whether questions that are numbered at that level stand in a part. */
const holds = ({ inner }: Place, level: number): boolean =>
  inner.some((one) => (isPart(one) ? holds(one, level) : LEVEL[one.style] === level))

function sheetOf(content: string): Sheet {
  const paper = readPaper(content)
  const { places, printed } = paper
  const marks = [...printed.matchAll(/^【第 ?\d+ ?页】$/gm)].map(({ index }) => index)
  const parts = places.filter(isPart)
  // Some papers number all of their questions （1）.
  const level = places.some(({ style }) => LEVEL[style] === LEVEL.dot) ? LEVEL.dot : LEVEL.bracket
  // A part without questions is one itself.
  const questions = places.filter((place) =>
    isPart(place)
      ? !holds(place, level) && !place.inner.some(isPart)
      : LEVEL[place.style] === level && (!place.outer || isPart(place.outer)),
  )
  const letters = parts.filter((part) => part.style === 'letter' && holds(part, level))
  const texts = parts.filter(
    ({ text, end, inner }) => !inner.some(isPart) && (inner[0]?.start ?? end) - text > PASSAGE,
  )
  return {
    content,
    paper,
    page: marks.map((start, at) => ({ start, end: marks[at + 1] ?? printed.length, no: at + 1 })),
    part: parts,
    passage: letters.length ? letters : texts,
    question: questions,
  }
}

/** The parts whose titles have most of the kinds that are said. */
function partsNamed({ paper, part, question }: Sheet, text: string): readonly Piece[] {
  const said = KINDS.filter((kind) => kind.test(text.replace(VERBS, '')))
  if (!said.length) return []
  const rated = part.map((piece) => {
    const title = titleOf(paper, piece as Place).slice(0, 40)
    return { piece, score: said.filter((kind) => kind.test(title)).length }
  })
  const best = Math.max(0, ...rated.map(({ score }) => score))
  if (best) return rated.filter(({ score }) => score === best).map(({ piece }) => piece)
  // It stands at the end of a paper, with any title.
  return said.includes(ESSAY) ? question.slice(-1) : []
}

/** What the pupil marked or pressed and put into his question: ‹帮我讲讲《月考》里的「…」›. */
export const markedText = (text: string): string =>
  text.slice(text.indexOf('「') + 1, Math.max(0, text.lastIndexOf('」')))

/** Where that stands on the page. */
function markedIn(sheet: Sheet, text: string): readonly Piece[] {
  const lines = markedText(text)
    .split('\n')
    .map((line) => line.trim())
  const longest = lines.sort((a, b) => b.length - a.length)[0]!
  // The page shows no tags around underlined words.
  const shown = new RegExp(Array.from(longest, literal).join('(?:</?u>)?'))
  const start = longest.length < MARKED ? -1 : sheet.content.search(shown)
  const around = (unit: Unit) =>
    sheet[unit].filter((piece) => isWithin({ start, end: start }, piece)).slice(-1)
  return (
    UNITS.toReversed()
      .map(around)
      .find(({ length }) => length) ?? []
  )
}

/** What a text speaks of, the most likely first; nothing when it names nothing. */
function spokenOf(sheet: Sheet, text: string, before: readonly Piece[]): readonly Piece[] {
  const marked = markedIn(sheet, text)
  if (marked.length) return marked
  const words = text.slice(-READ).replace(TITLE, '')
  const mentions = mentionsIn(words)
  let scope = partsNamed(sheet, words)
  let found = scope
  for (const unit of UNITS) {
    const inScope = sheet[unit].filter((piece) => scope.some((outer) => isWithin(piece, outer)))
    const own = mentions.filter((mention) => mention.unit === unit)
    const pieces = own
      // ‹第3题第二小题› is in question 3.
      .filter(({ word }) => !PARTS.test(word) || PARTS.test(own[0]!.word))
      .flatMap((mention) =>
        mention.step === undefined || inScope.length
          ? pick(mention, sheet[unit], inScope, scope.length ? [] : before)
          : besides(mention.step, sheet[mention.step || unit === 'page' ? unit : 'part'], before),
      )
    if (!pieces.length) continue
    found = pieces
    if (unit !== 'question') scope = pieces
  }
  return [...new Set(found)]
}

/** Those up to so many further on or back, the last one first; the one around where that is none. */
function besides(step: number, all: readonly Piece[], before: readonly Piece[]): readonly Piece[] {
  const [first, last] = [before[0], before.at(-1)]
  if (!first || !last) return []
  if (step > 0)
    return all
      .filter(({ start }) => start > last.start)
      .slice(0, step)
      .reverse()
  return step
    ? all.filter(({ end }) => end <= first.start).slice(step)
    : all.filter((one) => isWithin(first, one)).slice(-1)
}

function pick(
  { unit, word, nos = [], isLettered, last, step }: Mention,
  all: readonly Piece[],
  inScope: readonly Piece[],
  before: readonly Piece[],
): readonly Piece[] {
  // After ‹完形不会›, ‹第五个› is one of its blanks; after a question with parts, ‹第二小题› is one of them.
  const around = before.length === 1 ? before[0] : undefined
  const group = around ? all.filter((one) => one !== around && isWithin(one, around)) : []
  const isPartOf = PARTS.test(word) && !group.length
  // ‹第二页上面那道› and ‹最下面那道›
  const end = last ?? step
  if (end && !inScope.length && isPartOf && around) return [around]
  const list = [inScope, PARTS.test(word) ? group : [], all].find(({ length }) => length) ?? []
  if (end) return end < 0 ? list.slice(0, 1) : list.slice(-end).slice(0, 1)
  if (unit === 'passage' && !isLettered) return nos.flatMap((no) => list.slice(no - 1, no))
  const styles = stylesOf(word)
  const numbered = (pieces: readonly Piece[], no: number) => {
    const own = pieces.filter((piece) => piece.no === no)
    // ‹第三题› is 三、 only where no question has that number.
    const meant = own.filter(({ style }) => (styles ? styles.includes(style!) : !isPart({ style: style! })))
    return meant.length ? meant : own
  }
  /** By its number, or as the third one; a question that is alone there has the rest within it. */
  const inside = (pieces: readonly Piece[], no: number) => {
    const own = numbered(pieces, no)
    const [only, ...others] = pieces
    const isAround = only && !others.length && (PARTS.test(word) || isPart({ style: only.style! }))
    return own.length ? own : isAround ? pieces : pieces.slice(no - 1, no)
  }
  // ‹选择题第3题› and then ‹第四题› stay in that part.
  const near = around ? all.filter(({ outer }) => outer === around.outer) : []
  return [
    ...(isPartOf && around ? [around] : []),
    ...nos.flatMap((no) => {
      const own = inside(inScope.length ? inScope : group, no)
      const others = [near, all].map((pieces) => numbered(pieces, no)).find(({ length }) => length) ?? []
      return own.length && inScope.length ? own : [...own, ...others]
    }),
  ]
}

const TITLE_MAX = 20
const FIRST_PAGE = '【第 1 页】'

/** The text that is given for a question, above it or above those before it. */
function givenFor({ outer }: Piece): Span[] {
  if (!outer) return []
  return [{ start: outer.start, end: outer.inner[0]?.start ?? outer.end }, ...givenFor(outer)]
}

export interface Mentioned {
  /** Where it stands in the text, what matters most first. */
  spans: Span[]
  /** What the report of a homework calls it: 第 15 题, or 书面表达. */
  names: string[]
  /** Whether the heading of a report means it: ‹第一题(3)› is the third question of 一、. */
  isMeant: (heading: string) => boolean
}

/** What the last of the pupil's sentences speaks of, by itself or after those before it. */
export function mentionedIn(content: string, said: readonly string[]): Mentioned {
  // A message from the class that was pasted above the photos counts its homework too.
  const from = Math.max(0, content.indexOf(FIRST_PAGE))
  const sheet = sheetOf(content.slice(from))
  let found: readonly Piece[] = []
  for (const text of said) {
    const own = spokenOf(sheet, text, found)
    if (own.length) found = own.slice(0, MOST)
  }
  const questions = sheet.question.filter((one) => found.some((piece) => isWithin(one, piece)))
  return {
    spans: [...found, ...found.flatMap(givenFor)].map(({ start, end }) => ({
      start: start + from,
      end: end + from,
    })),
    names: questions.map((one) =>
      isPart({ style: one.style! })
        ? titleOf(sheet.paper, one as Place).slice(0, TITLE_MAX)
        : `第 ${one.no} 题`,
    ),
    isMeant: (heading) => {
      const question = findQuestion(sheet.paper, questionPath(heading), '')?.whole
      return !!question && found.some((piece) => isWithin(question, piece))
    },
  }
}
