/** The transcribed homework, line by line, for showing it. */
import { withoutSigns } from '../../common/text/signs'

type LineKind = 'page' | 'section' | 'question' | 'text'

export interface HomeworkLine {
  kind: LineKind
  text: string
}

const PAGE = /^【\s*第\s*([\d０-９一二三四五六七八九十]+)\s*页\s*】$/

const SECTION = new RegExp(
  [
    '^第\\s*[\\d一二三四五六七八九十百]+\\s*[部分节讲题]',
    '^[一二三四五六七八九十]+\\s*[、.．:：]',
    '^[(（]\\s*[一二三四五六七八九十]+\\s*[)）]',
    '^(?:单项选择|选择题|填空题|判断题|计算题|解答题|应用题|简答题|作图题|证明题|阅读理解|完形填空|语法填空' +
      '|听力|写作|书面表达|英汉互译|翻译|实验题|综合题)',
  ].join('|'),
)

/** 3.14 is no question, nor is a year. The answer to a choice may stand before the number. */
const QUESTION = /^(?:[(（][^()（）\d]{0,9}[)）]\s*)?\d{1,3}\s*[、.．)）](?!\d)|^[(（]\s*\d{1,3}\s*[)）]/

function lineOf(text: string): HomeworkLine {
  const page = PAGE.exec(text)?.[1]
  if (page) return { kind: 'page', text: `第 ${page} 页` }
  if (SECTION.test(text)) return { kind: 'section', text }
  return { kind: QUESTION.test(text) ? 'question' : 'text', text }
}

export const stripHeadingMarks = (text: string): string => text.replace(/^[ \t]*#{1,6}[ \t]+/gm, '')

/** Models print headings and numbers bold: ‹**一、口算**›. */
export const withoutMarkup = (text: string): string =>
  stripHeadingMarks(text).replace(/.+/g, (line) => withoutSigns(line))

export const parseHomeworkLines = (content: string | null | undefined): HomeworkLine[] =>
  withoutMarkup(content ?? '')
    .split(/\r\n?|\n/)
    .map((line) => line.replace(/[\u200b-\u200f\ufeff]/g, '').trim())
    .filter(Boolean)
    .map(lineOf)

export function countLineKinds(lines: readonly HomeworkLine[]): Record<LineKind, number> {
  const counts = { page: 0, section: 0, question: 0, text: 0 }
  for (const { kind } of lines) counts[kind]++
  return counts
}

/** A choice such as ‹A. 3›; asked of text lines only. */
export const isOptionLine = (line: string): boolean => /^[A-DＡ-Ｄ]\s*[、.．:：)）]/.test(line)
