/** Chooses from a long page the sections that a question is about. */
import { numberValue } from '../../common/text/numerals'
import { clipped } from '../../common/text/cut'
import { markedText, mentionsIn, type Span } from '../question/question'
import { turnsOf } from './asked'
import { truncateMaterial } from './materialText'

interface MaterialSection {
  /** Counts from 1. */
  index: number
  /** Empty for what stands before the first heading. */
  heading: string
  level: number
  text: string
  length: number
  /** Where it begins in the whole text. */
  start: number
  /** Whether it fills room that is left: its heading tells little of a photo, or of headings that became text. */
  fills: boolean
}

const DEEPEST = 6
const PAGE = /^【(第 ?\d+ ?页)】$/

/**
 * The sections of a text, of which each photo of the homework is one; none when it has no headings. Headings below the
 * `deepest` level are text.
 */
export function splitSections(text: string, deepest = DEEPEST): MaterialSection[] {
  const headed = new RegExp(`^(#{1,${deepest}})[ \\t]+(\\S.*)$`)
  const drafts: { heading: string; level: number; start: number; lines: string[] }[] = []
  let start = 0
  let pages = Infinity
  for (const line of text.split('\n')) {
    const [, marks, heading] = headed.exec(line) ?? []
    const page = PAGE.exec(line.trim())?.[1]
    if (page) pages = Math.min(pages, start)
    if (page) drafts.push({ heading: page, level: 1, start, lines: [line.trim()] })
    else if (marks) {
      const title = heading!.trim()
      drafts.push({ heading: title, level: marks.length, start, lines: [`${marks} ${title}`] })
    } else {
      if (!drafts.length) drafts.push({ heading: '', level: 1, start, lines: [] })
      drafts.at(-1)!.lines.push(line)
    }
    start += line.length + 1
  }
  const sections = drafts
    .map(({ lines, ...section }) => ({ ...section, text: lines.join('\n').trim() }))
    .filter((section) => section.text)
    .map((section, at) => ({
      ...section,
      index: at + 1,
      length: section.text.length,
      fills: section.start >= pages || deepest < DEEPEST,
    }))
  return sections.some(({ heading }) => heading) ? sections : []
}

function keywordsOf(question: string): string[] {
  const words = new Set<string>()
  const lower = question.toLowerCase()
  for (const run of lower.match(/[\u4e00-\u9fa5]+/g) ?? []) {
    if (run.length === 1) words.add(run)
    for (let at = 0; at + 2 <= run.length; at++) words.add(run.slice(at, at + 2))
  }
  for (const run of lower.match(/[a-z0-9]{2,}/g) ?? []) words.add(run)
  return [...words]
}

/** A question may quote a page before it asks, and every word is looked up in every section. */
const READ_OF_QUESTION = 2000
/** What is asked about may have been named so many questions ago. */
const READ_TURNS = 3
const MOST_PLACES = 100

const END_PART_WORDS = /最后|末尾|结尾|后半|后边|后面|总结|小结/
const START_PART_WORDS = /开头|前面|开始|首先|第一节|第一部分|第一段|前边/

/** The questions, pages and parts that a text names by their numbers: question9, page3. */
const namedIn = (text: string): string[] =>
  mentionsIn(text).flatMap(({ unit, nos = [] }) => nos.map((no) => unit + no))

/** Headings are compared without their signs, of which a pupil writes and a map draws others. */
const bare = (text: string): string => text.replace(/[^\p{L}\p{N}]+/gu, '').toLowerCase()
/** Or the day before the title of a homework. */
const LIST_NUMBER = /^(?:(?:\d+|[一二三四五六七八九十]+)[、.．]|\d+\/\d+ )/

interface Place extends Span {
  numbers: string[]
  /** With the number of a list, and without it. */
  names: string[]
  around?: Place
}

/** The whole of each section, with those below it. */
function placesOf(sections: readonly MaterialSection[]): Place[] {
  const open: (Place & { level: number })[] = []
  return sections.map(({ heading, level, start }) => {
    while (open.length && open.at(-1)!.level >= level) open.pop()!.end = start
    const names = [bare(heading), bare(heading.replace(LIST_NUMBER, ''))].filter((name) => name.length > 1)
    const numbers = namedIn(heading.slice(0, 200))
    const place = { names, numbers, level, start, end: Infinity, around: open.at(-1) }
    open.push(place)
    return place
  })
}

/** The places whose names take most of a text, together with the names of those around them. */
function placesIn(places: readonly Place[], text: string): Place[] {
  const own = new Map(places.map((place) => [place, place.names.find((name) => text.includes(name)) ?? '']))
  const lengthOf = (place: Place) => {
    const name = own.get(place)!
    let length = name.length
    for (let { around } = place; name && around; { around } = around)
      if (!name.includes(own.get(around)!)) length += own.get(around)!.length
    return length
  }
  const lengths = places.map(lengthOf)
  const most = lengths.reduce((a, b) => Math.max(a, b), 1)
  return places.filter((_, at) => lengths[at] === most)
}

/** What is named by one of the last questions, with all that stands around it in the text. */
function placesNamed(sections: readonly MaterialSection[], turns: readonly string[]): Span[] {
  const places = placesOf(sections)
  const found = turns
    .slice(-READ_TURNS)
    .toReversed()
    .flatMap((turn) => {
      const text = turn.slice(-READ_OF_QUESTION)
      const numbers = namedIn(text)
      const numbered = places.filter((place) => place.numbers.some((name) => numbers.includes(name)))
      if (numbered.length) return numbered
      const marked = markedText(text)
      const meant = placesIn(places, bare(marked || text))
      // A word that stands in several places (举个例子) is the name of none, unless the pupil pressed it.
      return marked || meant.length === 1 ? meant : []
    })
  const spans = new Set<Place>()
  for (let level = found; level.length; level = level.flatMap(({ around }) => around ?? []))
    for (const place of level) spans.add(place)
  return [...spans].filter(({ start, end }) => start > 0 || end < Infinity).slice(0, MOST_PLACES)
}

/** How much each section has to do with the question. */
export function scoreSections(sections: readonly MaterialSection[], question: string): number[] {
  const words = keywordsOf(question)
  const count = sections.length || 1
  const chapterNo = /第\s*(\d+|[一二三四五六七八九十]+)\s*[节讲部分章]/.exec(question)?.[1]
  const chapter = chapterNo && numberValue(chapterNo)
  return sections.map(({ index, ...section }) => {
    const [heading, text] = [section.heading.toLowerCase(), section.text.toLowerCase()]
    let score = 0
    for (const word of words) score += heading.includes(word) ? 3 : text.includes(word) ? 1 : 0
    if (heading.length >= 2 && question.toLowerCase().includes(heading)) score += 8
    if (END_PART_WORDS.test(question)) score += 2 + (3 * index) / count
    if (START_PART_WORDS.test(question)) score += 2 + (3 * (count - index)) / count
    if (chapter === index) score += 12
    return score
  })
}

/** The overview may take this share of the room. */
const OVERVIEW = 0.3
/** What stands around a heading in the overview. */
const FRAME = 20
/** What stands above the text of a section, and where it is cut. */
const HEAD = 36

const MIN_WIDTH = 12

/** The sections of a text, as many as the overview has room for, and what a question names in it. */
export function sectionsFor(text: string, question: string, budget: number) {
  const sections = splitSections(text)
  const most = (OVERVIEW * budget) / (FRAME + MIN_WIDTH)
  const count = (deepest: number) => sections.filter(({ level }) => level <= deepest).length
  let deepest = DEEPEST
  while (count(deepest) > most && count(deepest - 1) > 1) deepest--
  return {
    sections: deepest < DEEPEST ? splitSections(text, deepest) : sections,
    named: placesNamed(sections, turnsOf(question)),
  }
}

/** All headings, and the text of those sections that the question needs; the `wanted` places of the text come first. */
export function pickSections(
  sections: readonly MaterialSection[],
  question: string,
  budget: number,
  wanted: readonly Span[] = [],
) {
  const first = sections[0]
  if (!first) return undefined
  const scores = scoreSections(sections, turnsOf(question).at(-1)!.slice(-READ_OF_QUESTION))
  const scoreOf = ({ index }: MaterialSection) => scores[index - 1]!

  const width = Math.max(8, Math.floor((OVERVIEW * budget) / sections.length) - FRAME)
  const overview = [
    `【本页的小标题总览】（全文共 ${sections.length} 节，下面只带其中几节的正文）`,
    ...sections.map(
      ({ index, heading, level, length }) =>
        `${'  '.repeat(level - 1)}${index}. ${clipped(heading, width) || '（开头）'}（约 ${length} 字）`,
    ),
    '',
    '【以下几节的正文，是按学生这一句提问挑出来的】',
  ].join('\n')

  const chosen = new Map<MaterialSection, Span>()
  let room = budget - overview.length
  const take = (section: MaterialSection, start = 0, end = section.length) => {
    const had = chosen.get(section)
    const span = had ? { start: Math.min(start, had.start), end: Math.max(end, had.end) } : { start, end }
    const size = span.end - span.start + (had ? had.start - had.end : section.heading.length + HEAD)
    if (size > room) return
    chosen.set(section, span)
    room -= size
  }
  for (const { start, end } of wanted)
    for (const section of sections) {
      const from = Math.max(0, start - section.start)
      const to = Math.min(section.length, end - section.start)
      if (from < to) take(section, from, to)
    }
  const sorted = sections.toSorted((a, b) => scoreOf(b) - scoreOf(a))
  const [named] = chosen.keys()
  const best = named ?? (scoreOf(sorted[0]!) > 0 ? sorted[0]! : first)
  if (first.length <= 0.3 * budget) take(first)
  for (const section of [...chosen.keys()]) take(section)
  const asked = sorted.filter((section) => scoreOf(section) > 0)
  // A text to read stands on the pages before its questions.
  const distance = ({ index }: MaterialSection) => Math.abs(index - best.index + 0.5)
  const beside = sections.filter(({ fills }) => fills).sort((a, b) => distance(a) - distance(b))
  for (const section of named ? [...beside, ...asked] : [...asked, ...beside]) take(section)
  if (!chosen.size) chosen.set(best, { start: 0, end: best.length })
  const picked = sections.filter((section) => chosen.has(section))

  const lines = [
    overview,
    ...picked.flatMap((section) => {
      const { start, end } = chosen.get(section)!
      return [
        `—— 第 ${section.index} 节「${section.heading || '开头'}」 ——`,
        ...(start > 0 ? ['（前面略）……'] : []),
        section.text.slice(start, end),
        ...(end < section.length ? ['……（后面略）'] : []),
      ]
    }),
  ]
  const { text, usedLength } = truncateMaterial(lines.join('\n'), budget)
  return { text, chosen: picked, usedLength }
}
