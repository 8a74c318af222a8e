/**
 * The question that a label such as 第3题(2) means, as the transcribed homework has it. What other folders use of this
 * one goes through here.
 */
import { isPart, questionPath, REPEATED } from '../../common/lecture/questionNumber'
import { collapse } from '../../common/lecture/html'
import { LECTURE_ITEM_LABELS } from '../../common/lecture/report'
import type { WrongItem } from '../../common/records/study'
import { withoutPageNotes } from '../../common/assignment/pageNotes'
import { numeralValue } from '../../common/text/numerals'
import { replaceClosed } from '../../common/text/markup'
import { withoutUnderlines } from '../../common/text/underlined'
import { autoWrapLatex, splitMath } from '../formulas/math'
import { readPaper, titleOf, type Paper } from './paper/paper'
import { findQuestion, isNamed } from './find'
import { CIRCLED_NUMBERS, type Place } from './paper/numbers'
import { isUnnumbered } from './paper/unnumbered'
import { WRITTEN } from './paper/written'

export { markedText, mentionedIn, type Mentioned, type Span } from './mentioned'
export { mentionsIn } from './spoken'

interface QuestionNumber {
  no: number
  sub?: number
}

const STEM_MAX_CHARS = 120
const STEM_MIN_CHARS = 3

/** Papers and reports may number in words: 第三题, or 三、. */
function numeralLabel(text: string): QuestionNumber | undefined {
  const no = numeralValue(/^第?([一二三四五六七八九十]{1,3})(?:大?题|[、.．:：]|$)/.exec(text)?.[1] ?? '')
  return no ? { no } : undefined
}

export function parseQuestionNumber(label: string): QuestionNumber | undefined {
  const text = label.replace(/\s+/g, '')
  const [, no, sub] = /(?<!\d)(\d+)题(?:[(（]?(\d+))?/.exec(text) ?? /(\d+)(?:[(（](\d+))?/.exec(text) ?? []
  if (!no) return numeralLabel(text)
  if (!Number(no)) return undefined
  return { no: Number(no), ...(Number(sub) && { sub: Number(sub) }) }
}

/** Without the pupil's writing, page marks and the score. */
const withoutMarks = (stem: string): string =>
  stem
    .replaceAll(WRITTEN, '')
    .replaceAll('**', '')
    .replace(/【第\s*\d+\s*页】/g, ' ')
    .replace(/^[ \t\u3000]*\d+[ \t\u3000]*\/[ \t\u3000]*\d+[ \t\u3000]*$/gm, ' ')
    .replace(/^\s*[(（]\s*\d+(?:\.\d+)?\s*分\s*[)）]?\s*/, '')

/** ‹| a | b |›, while ‹|a|+|b|› is a sum. */
const ROW = /^\s*\|\s.*\|/
const RULE = /^\s*\|[\s|:-]*--[\s|:-]*$/

/** The rows of tables as text: ‹水果 苹果 梨；人数 12 8›. */
function withoutTables(text: string): string {
  const lines = text.split('\n')
  const isTight = lines.some((line) => RULE.test(line))
  let all = ''
  let isBelow = false
  for (const line of lines) {
    const isRow = ROW.test(line) || (isTight && line.startsWith('|'))
    if (isRow && RULE.test(line)) continue
    // A formula has such signs of its own.
    const cells = line.replace(/\$[^$]*\$|\|/g, (found) => (found === '|' ? ' ' : found)).trim()
    all += isRow ? `${isBelow ? '；' : '\n'}${cells}` : `\n${line}`
    isBelow = isRow
  }
  return all
}

/** For lists: without notes on figures too, in one line. */
const cleanStemText = (stem: string): string =>
  collapse(withoutMarks(replaceClosed(withoutTables(stem), '〕', /〔[^〕]*〕/g, ' ')))

/** An answer that was transcribed without its mark, behind a statement or before the options. */
const ANSWERED = /[(（][ \u3000]{0,9}[A-G√×✓✗][ \u3000]{0,9}[)）](?=[ \u3000。.]{0,9}(?:$|\nA))/gm
/** The answers to choose from may stand in a column beside the questions, one at each. */
const BESIDE = /(?:\u3000{2}|[ \u3000]{4})[A-G][.．、][^\n]{1,200}$/

function ownText(printed: string): string {
  const text = printed.replaceAll(WRITTEN, '').trimEnd().replace(ANSWERED, '（　）')
  const options = text.match(/(?<![A-Za-z])[A-G][.．、]/g) ?? []
  return options.length === 1 ? text.replace(BESIDE, '') : text
}

const paperOf = (content: string | null | undefined) =>
  readPaper(withoutPageNotes((content ?? '').replace(/\r\n?/g, '\n')))

/** A question counts once, however many parts it has. */
export const countQuestions = (content: string): number =>
  paperOf(content).places.filter((place) => !isPart(place) && (!place.outer || isPart(place.outer))).length

const PAGE = '【第 1 页】'
/** Where the photos begin below what the pupil wrote or pasted himself. */
const FIRST_PAGE = `\n${PAGE}`

/** Looks on the photographed pages first: a message from the class that was pasted above them counts its homework too. */
function findIn(content: string | null | undefined, label: string, asked: string) {
  const pages = (content ?? '').indexOf(FIRST_PAGE)
  for (const text of pages < 0 ? [content] : [content!.slice(pages), content]) {
    const paper = paperOf(text)
    const found = findQuestion(paper, questionPath(label), withoutUnderlines(asked))
    if (found) return { paper, found }
  }
  return undefined
}

/** How many signs a formula shows, about: its commands and braces are not seen. */
const shownLength = (formula: string) =>
  formula.replace(/\\[A-Za-z]+/g, '·').replace(/[{}^_\s\\]/g, '').length

/** The tags around a word are whole also where a text was cut within them. */
function withWholeTags(cut: string): string {
  const text = cut.replace(/<\/?u?$/, '')
  return text.lastIndexOf('<u>') > text.lastIndexOf('</u>') ? `${text}</u>` : text
}

/** The beginning, as long as the pupil reads it; a formula is never cut, or its source would be shown. */
function shortened(text: string, longest = STEM_MAX_CHARS): string {
  const whole = autoWrapLatex(text)
  let left = longest
  let end = 0
  for (const { math, text: part, display } of splitMath(whole)) {
    const characters = math ? [] : Array.from(part)
    const length = math ? shownLength(part) : characters.length
    // One that opens the question is all there is to show.
    if (length > left && (end || !math)) {
      const start = whole.slice(0, end) + characters.slice(0, left).join('')
      return `${withWholeTags(start.trimEnd())}…`
    }
    left -= length
    end += part.length + (math ? (display ? 4 : 2) : 0)
  }
  return whole
}

/** What the photo didn't show; the report may have seen it on another one. */
const UNCLEAR = /〔(?!图)[^〔〕]{0,9}看不清[^〔〕]{0,9}〕/

/** `asked` is what the report says that the question asks, if anything: it stands for a text that couldn't be read. */
export function extractQuestionStem(
  content: string | null | undefined,
  label: string,
  longest = STEM_MAX_CHARS,
  asked = '',
): string | undefined {
  const { paper, found } = findIn(content, label, asked) ?? {}
  const text = found?.own ? paper!.printed.slice(found.own.text, found.own.end) : ''
  const stem = asked && UNCLEAR.test(text) ? '' : cleanStemText(ownText(text))
  return stem.length < STEM_MIN_CHARS ? undefined : shortened(stem, longest)
}

const PREFIXES = [
  /^第\s*(\d+)\s*题(?:\s*[(（]\s*\d+\s*[)）])?\s*[.、．:：,，\-—]?\s*/,
  // 2.5×4 begins with no number.
  /^(\d+)\s*(?:[.．:：](?!\d)|、)\s*/,
  /^[(（]\s*(\d+)\s*[)）]\s*[.、．:：]?\s*/,
]

/** The text without the number that its label shows already. */
export function stripQuestionNumber(stem: string, label: string): string {
  const text = stem.trim()
  const number = parseQuestionNumber(label)
  if (!text || !number) return text
  for (const prefix of PREFIXES) {
    const match = prefix.exec(text)
    if (match?.[1] === String(number.no)) return text.slice(match[0].length).trim() || text
  }
  const mark = CIRCLED_NUMBERS[number.no - 1]
  return (mark && text.startsWith(mark) && text.slice(1).trim()) || text
}

/** A wrong item, as far as it tells what its question is. */
export type AskedQuestion = Pick<WrongItem, 'question' | 'questionText' | 'asked'>

const TITLE = new RegExp(
  `(?:${LECTURE_ITEM_LABELS[0]}|非?(?:单项?|多项?)?(?:选择|填空|判断|计算|解答|应用|简答|作图|证明|实验|综合|阅读|理解|任务型|完[形型]填空|听力|写作|作文|翻译|默写|口算|问答|探究|材料分析|书面表达|语法)题?|[大小]?题|部分|Part|Section|Passage|[第号空问分共例篇卷节页])`,
  'gi',
)
const NUMBERS = /^[一二三四五六七八九十\d①-⑳Ⅰ-ⅩIVXA-F\s.、．:：()（）【】·\-—]*$/

/** ‹变式1›, ‹思考题›, ‹【提升】4(2)› and ‹第1题（连词成句）› say nothing more, also where the paper has no such part. */
const KIND_BESIDE =
  /^(?:\p{Script=Han}{2,4}题|(?:变式|练习?|\p{Script=Han}{2}训练)\s?\d{1,3}|[A-D]组\s?第?\s?\d{1,3}\s?题?|【[^【】\d]{2,12}】[\d\s.、()（）第题]{1,20}|\p{Script=Han}{2,8}\s?第\s?\d{1,3}\s?题|第\s?\d{1,3}\s?题\s?[(（]\p{Script=Han}{2,8}[)）])$/u

/** Reports often head a question with nothing but its number and its kind, or the part of the paper. */
function isLabelOnly(text: string, content?: string | null): boolean {
  const words = text.replace(TITLE, '')
  if (NUMBERS.test(words) || KIND_BESIDE.test(text)) return true
  const { steps, kind } = questionPath(text)
  if (kind.length < 2 || !content) return false
  const paper = paperOf(content)
  if (steps.length === 0) return paper.places.some((place) => isNamed(paper, place, kind))
  return paper.places.some((place) => isPart(place) && titleOf(paper, place).includes(kind))
}

/** What the report says about the question, in its own words; nothing where it could not read it. */
export function askedOf({ questionText, asked }: AskedQuestion, content?: string | null): string {
  const said = (asked ?? '').trim()
  if (said && !/看不清|存疑/.test(said) && said !== '无') return said
  const heading = (questionText ?? '').replace(REPEATED, '').trim()
  return isLabelOnly(heading, content) ? '' : heading
}

/** What to show as the question of a wrong item: its heading, else what the homework says, else what the report says. */
export function wrongItemStem(item: AskedQuestion, content: string | null | undefined): string {
  const { question: label } = item
  const stored = (item.questionText ?? '').replace(REPEATED, '').trim()
  const asked = askedOf(item, content)
  const isLabel = isLabelOnly(stored, content)
  const own = isLabel ? extractQuestionStem(content, label, STEM_MAX_CHARS, asked) : undefined
  if (own) return autoWrapLatex(own)
  return stripQuestionNumber(autoWrapLatex(isLabel ? shortened(collapse(asked)) : stored), label)
}

const WHOLE_MAX_CHARS = 6000
/** Given for the whole paper. */
const FOR_ALL = /可能用到|参考数据|相对原子质量|如无说明/

/** Titles that tell nothing about what to do. */
const KIND_ONLY =
  /^(?:(?:非|单项|多项|不定项)?(?:选择|填空|判断|计算|解答|应用|简答|问答|综合|实验|探究|作图|操作|证明)题?|解决问题|基础知识|积累.{0,4}|阅读(?:理解)?|.{0,6}部分)?[。：:]?(?:\s?[（(][^\n]*)?$/

const tidy = (text: string): string =>
  withoutMarks(text.replace(ANSWERED, '（　）'))
    // The pupil's answer before the number.
    .replace(/^\s{0,9}[(（]\s{0,9}[A-GTF√×✓✗对错]\s{0,9}[)）]\s{0,9}(?=\d)/gm, '')
    .replace(/[^\S\n]+/g, ' ')
    .replace(/\s*\n\s*/g, '\n')
    .trim()

/** What a part of the paper gives for all of its questions: a passage, a bank of words, an instruction. */
function givenBy({ printed }: Paper, part: Place, place: Place): string {
  // The paragraphs of a passage may be numbered too.
  const first = part.inner.find(({ style }) => place.style === 'circled' || style !== 'circled') ?? place
  const end = Math.min(first.start, place.start)
  return KIND_ONLY.test(tidy(printed.slice(part.text, end))) ? '' : tidy(printed.slice(part.start, end))
}

/** What stands above the first question of a paper, apart from its title. */
function givenByPaper({ printed, places }: Paper, hasPart: boolean): string {
  const [, ...lines] = tidy(printed.slice(0, places[0]?.start)).split('\n')
  const text = lines.filter((line) => !hasPart || FOR_ALL.test(line)).join('\n')
  return text.length > 20 || hasPart ? text : ''
}

/**
 * The whole question for a model that shall explain it: with what is given above its parts or before them, and the
 * notes on its figures. `stem` is what lists show, and all there is when neither the homework nor the report has more.
 */
export function wholeQuestion(content: string | null | undefined, item: AskedQuestion, stem: string): string {
  const asked = askedOf(item, content)
  const result = findIn(content, item.question, asked)
  if (result) {
    const { paper, found } = result
    const { own: inner, whole: place } = found
    const given: string[] = []
    for (let { outer } = place; outer; { outer } = outer) given.unshift(givenBy(paper, outer, place))
    given.unshift(givenByPaper(paper, given.length > 0))
    const above = given.filter(Boolean)
    const own = tidy(paper.printed.slice(above.length > 0 ? place.start : place.text, place.end))
    // Nothing else tells which of several items without numbers is meant.
    const item = !inner ? asked : isUnnumbered(inner) ? tidy(paper.printed.slice(inner.text, inner.end)) : ''
    const isMore = asked !== '' && item !== asked && !own.includes(asked)
    // A text that was typed shows no pictures, which the report has seen.
    const seen = UNCLEAR.test(own) ? '看不清的地方' : content?.includes(PAGE) ? '' : '照片上看到的'
    const meant = [
      item && `要讲的是其中这一小题：${item}`,
      isMore && seen && `${seen}，检查报告里写的是：${asked}`,
    ]
    const whole = [...above, own, ...meant].filter(Boolean).join('\n')
    if (own.length >= STEM_MIN_CHARS) return autoWrapLatex(whole.slice(-WHOLE_MAX_CHARS))
  }
  return asked.length > stem.length ? autoWrapLatex(asked) : stem
}

export const isWholeQuestion = (stem: string, whole: string): boolean => collapse(stem) === collapse(whole)
