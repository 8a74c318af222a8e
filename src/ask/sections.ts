/** Chooses from a long page the sections that a question is about. */
import { numeralValue } from '../../common/text/chinese'
import { truncateMaterial } from './materialText'

interface MaterialSection {
  /** Counts from 1. */
  index: number
  /** Empty for what stands before the first heading. */
  heading: string
  level: number
  text: string
  length: number
}

/** The sections of a text; none when it has no headings. */
export function splitSections(text: string): MaterialSection[] {
  const drafts: { heading: string; level: number; body: string[] }[] = []
  for (const line of text.split('\n')) {
    const [, marks, heading] = /^(#{1,6})[ \t]+(\S.*)$/.exec(line) ?? []
    if (marks) drafts.push({ heading: heading!.trim(), level: marks.length, body: [] })
    else {
      if (!drafts.length) drafts.push({ heading: '', level: 1, body: [] })
      drafts.at(-1)!.body.push(line)
    }
  }
  const sections = drafts
    .map(({ heading, level, body }) => {
      const head = heading && `${'#'.repeat(level)} ${heading}`
      return { heading, level, text: [head, body.join('\n').trim()].filter(Boolean).join('\n') }
    })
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

/** How much each section has to do with the question. */
export function scoreSections(sections: readonly MaterialSection[], question: string): number[] {
  const words = keywordsOf(question)
  const count = sections.length || 1
  const named = /第\s*(\d+|[一二三四五六七八九十]+)\s*[节讲部分章]/.exec(question)?.[1]
  const chapter = named && (Number(named) || numeralValue(named))
  return sections.map(({ index, heading, text }) => {
    let score = 0
    for (const word of words) score += heading.includes(word) ? 3 : text.includes(word) ? 1 : 0
    if (heading.length >= 2 && question.includes(heading)) score += 8
    if (END_PART_WORDS.test(question)) score += 2 + (3 * index) / count
    if (START_PART_WORDS.test(question)) score += 2 + (3 * (count - index)) / count
    if (chapter === index) score += 12
    return score
  })
}

/** All headings, and the text of those sections that the question needs. */
export function pickSections(sections: readonly MaterialSection[], question: string, budget: number) {
  const first = sections[0]
  if (!first) return undefined
  const scores = scoreSections(sections, question.slice(-READ_OF_QUESTION))
  const chosen = new Set<MaterialSection>()
  let used = 0
  const take = (section: MaterialSection) => {
    chosen.add(section)
    used += section.length
  }
  if (first.length <= 0.3 * budget) take(first)
  const scoreOf = ({ index }: MaterialSection) => scores[index - 1]!
  for (const section of sections.toSorted((a, b) => scoreOf(b) - scoreOf(a))) {
    if (!chosen.has(section) && scoreOf(section) > 0 && used + section.length <= budget) take(section)
  }
  if (!chosen.size) take(first)
  const picked = sections.filter((section) => chosen.has(section))

  const outline = sections.map(
    ({ index, heading, level, length }) =>
      `${'  '.repeat(level - 1)}${index}. ${heading || '（开头）'}（约 ${length} 字）`,
  )
  const lines = [
    `【本页的小标题总览】（全文共 ${sections.length} 节，下面只带其中几节的正文）`,
    ...outline,
    '',
    '【以下几节的正文，是按学生这一句提问挑出来的】',
    ...picked.flatMap(({ index, heading, text }) => [`—— 第 ${index} 节「${heading || '开头'}」 ——`, text]),
  ]
  const { text, usedLength } = truncateMaterial(lines.join('\n'), budget)
  return { text, chosen: picked, usedLength }
}
