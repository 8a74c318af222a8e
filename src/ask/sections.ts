/** Chooses from a long page the sections that a question is about. */
import { chineseNumeral, numeralValue } from '../../common/text/chinese'
import { clipped } from '../../common/text/cut'
import { truncateMaterial } from './materialText'

interface MaterialSection {
  /** Counts from 1. */
  index: number
  /** Empty for what stands before the first heading. */
  heading: string
  level: number
  text: string
  length: number
  /** The text of one photo of the homework. */
  page?: true
}

/** The sections of a text, of which each photo of the homework is one; none when it has no headings. */
export function splitSections(text: string): MaterialSection[] {
  const drafts: { heading: string; level: number; head: string; body: string[]; page?: true }[] = []
  for (const line of text.split('\n')) {
    const [, marks, heading] = /^(#{1,6})[ \t]+(\S.*)$/.exec(line) ?? []
    const page = /^【(第 ?\d+ ?页)】$/.exec(line.trim())?.[1]
    if (page) drafts.push({ heading: page, level: 1, head: line.trim(), body: [], page: true })
    else if (marks) {
      const title = heading!.trim()
      drafts.push({ heading: title, level: marks.length, head: `${marks} ${title}`, body: [] })
    } else {
      if (!drafts.length) drafts.push({ heading: '', level: 1, head: '', body: [] })
      drafts.at(-1)!.body.push(line)
    }
  }
  const sections = drafts
    .map(({ head, body, ...section }) => ({
      ...section,
      text: [head, body.join('\n').trim()].filter(Boolean).join('\n'),
    }))
    .filter((section) => section.text)
    .map((section, at) => ({ ...section, index: at + 1, length: section.text.length }))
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

const END_PART_WORDS = /最后|末尾|结尾|后半|后边|后面|总结|小结/
const START_PART_WORDS = /开头|前面|开始|首先|第一节|第一部分|第一段|前边/

const NUMERAL = '\\d{1,3}|[一二三四五六七八九十]{1,3}'
/** 第 9 题, 9、10 题, 第三页 */
const NAMED = new RegExp(
  `((?:${NUMERAL})(?:\\s?[、,，和到至~～-]\\s?(?:${NUMERAL}))*)\\s?[小大道]?([题页])`,
  'g',
)

/** The questions and pages that a text names by their numbers: 题9, 页3. */
const namedIn = (text: string): string[] =>
  [...text.matchAll(NAMED)].flatMap(([, numbers = '', unit]) =>
    (numbers.match(new RegExp(NUMERAL, 'g')) ?? []).map((no) => `${unit}${Number(no) || numeralValue(no)}`),
  )

/** What a question is about: one that names nothing (再讲一遍) goes on with what was named before it. */
export function askedAbout(question: string, before: readonly string[]): string {
  const earlier = namedIn(question).length ? undefined : before.findLast((text) => namedIn(text).length)
  return earlier ? `${earlier}\n${question}` : question
}

/** More than any words bring. */
const NAMED_SCORE = 100

/** Emphasis, or the room for the answer to a choice: （ B ）21. */
const BEFORE_NUMBER = '[ \\t#*]{0,9}(?:(?:[（(][^（()）\\n]{0,20}[)）]|_{2,20})[ \\t*]{0,9})?第?\\s?'

/** What it counts that a section is what was named by its number, or holds it. */
function namedScore({ heading, text }: MaterialSection, named: readonly string[]): number {
  const own = namedIn(heading.slice(0, 200))
  if (named.some((name) => own.includes(name))) return 2 * NAMED_SCORE
  // 三、 is the third question to a child, too.
  const begins = named.flatMap((name) =>
    name.startsWith('题') ? [name.slice(1), chineseNumeral(Number(name.slice(1)))] : [],
  )
  const number = `[（(]?(?:${begins.join('|')})\\**\\s?(?:[.．、:：)）]|[小大]?题)`
  const isBegun = begins.length > 0 && new RegExp(`^${BEFORE_NUMBER}${number}`, 'm').test(text)
  return isBegun ? NAMED_SCORE : 0
}

/** How much each section has to do with the question. */
export function scoreSections(sections: readonly MaterialSection[], question: string): number[] {
  const words = keywordsOf(question)
  const count = sections.length || 1
  const chapterNo = /第\s*(\d+|[一二三四五六七八九十]+)\s*[节讲部分章]/.exec(question)?.[1]
  const chapter = chapterNo && (Number(chapterNo) || numeralValue(chapterNo))
  // A child who is asked which one he means answers with its number alone.
  const named = /^\s*\d{1,3}\s*$/.test(question) ? [`题${Number(question)}`] : namedIn(question)
  return sections.map((section) => {
    const { index, heading, text } = section
    let score = namedScore(section, named)
    for (const word of words) score += heading.includes(word) ? 3 : text.includes(word) ? 1 : 0
    if (heading.length >= 2 && question.includes(heading)) score += 8
    if (END_PART_WORDS.test(question)) score += 2 + (3 * index) / count
    if (START_PART_WORDS.test(question)) score += 2 + (3 * (count - index)) / count
    if (chapter === index) score += 12
    return score
  })
}

/** The overview may take this share of the room. */
const OVERVIEW = 0.3
/** What stands around a heading in the overview and above a section's text. */
const FRAME = 20

/** All headings, and the text of those sections that the question needs. */
export function pickSections(sections: readonly MaterialSection[], question: string, budget: number) {
  const first = sections[0]
  if (!first) return undefined
  const scores = scoreSections(sections, question.slice(-READ_OF_QUESTION))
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

  const chosen = new Set<MaterialSection>()
  let room = budget - overview.length
  const take = (section: MaterialSection) => {
    const size = section.length + section.heading.length + FRAME
    if (chosen.has(section) || size > room) return
    chosen.add(section)
    room -= size
  }
  const sorted = sections.toSorted((a, b) => scoreOf(b) - scoreOf(a))
  const best = scoreOf(sorted[0]!) > 0 ? sorted[0]! : first
  if (scoreOf(best) >= NAMED_SCORE) take(best)
  if (first.length <= 0.3 * budget) take(first)
  for (const section of sorted) if (scoreOf(section) > 0) take(section)
  // A text to read stands on the pages before its questions.
  const distance = ({ index }: MaterialSection) => Math.abs(index - best.index + 0.5)
  for (const page of sections.toSorted((a, b) => distance(a) - distance(b))) if (page.page) take(page)
  if (!chosen.size) chosen.add(best)
  const picked = sections.filter((section) => chosen.has(section))

  const lines = [
    overview,
    ...picked.flatMap(({ index, heading, text }) => [`—— 第 ${index} 节「${heading || '开头'}」 ——`, text]),
  ]
  const { text, usedLength } = truncateMaterial(lines.join('\n'), budget)
  return { text, chosen: picked, usedLength }
}
