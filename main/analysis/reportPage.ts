import { findHeadings, pickAttr, stripBlocks } from '../../common/lecture/html'
import {
  ANY_ITEM,
  isQuestionHead,
  itemStart,
  LABEL_OF,
  LECTURE_ITEM_LABELS,
} from '../../common/lecture/report'
import type { LectureVerdict } from '../../common/records/assignment'
import { fencedBlocks, findHtml, holdsHtml, withBold, withoutJson } from '../../common/replies/blocks'
import { findVerdict } from '../../common/replies/verdicts'
import { escapeLooseSigns } from '../../common/text/looseSigns'
import { simplified } from '../../common/text/simplified'
import { isRefusal, withoutWrapping } from '../../common/replies/wrapping'

/**
 * Brings one page of a report into the form that everything else reads: questions open with an `h2` that carries
 * the verdict. Models also write other headings, other words, or Markdown.
 */

export interface ReportPage {
  html: string
  /** The reply ended inside the page. */
  isCut: boolean
}

const QUESTION = /第\s*\d+\s*[题空问]/

/** The page in a reply, or null when it holds none. Only on papers are questions guessed: a check of other work numbers its headings too. */
export function readReportPage(given: string, isPaper = true): ReportPage | null {
  const reply = withoutJson(given)
  const inOurForm = isPaper ? asPaper : asPage
  const blocks = fencedBlocks(reply).filter(({ text }) => holdsHtml(text) || isReport(text))
  if (blocks.length > 0) {
    const parts = blocks.map(({ text }) => inOurForm(text))
    // A block with the questions of the one before it is its better version, not a further part.
    const kept = parts.filter(
      (part, i) => !headingsOf(part) || headingsOf(part) !== headingsOf(parts[i + 1] ?? ''),
    )
    return { html: kept.join('\n'), isCut: !blocks.at(-1)!.isClosed }
  }
  if (isReport(reply) && !isRefusal(reply)) return { html: inOurForm(withoutWrapping(reply)), isCut: false }
  const found = findHtml(reply)
  return found && { ...found, html: inOurForm(found.html) }
}

const asPage = (page: string) => fromMarkdown(bodyOf(escapeLooseSigns(page)))
const asPaper = (page: string) => withVerdicts(withQuestionHeads(withLabels(withUsualNames(asPage(page)))))

const LABELS = LECTURE_ITEM_LABELS.join('|')
/** Numbers and signs may stand before a label, which in the middle of a sentence is none: "③ 判定定理 SAS". */
const OWN_LABEL = new RegExp(
  `(?:(?<=^|>|\\n)(\\s{0,20})(?:[^\\p{L}\\s<>&【]{1,6}(?:\\s|&nbsp;)?){0,2}|(?=【))(?:【(${LABELS})】\\s?[:：]?|(${LABELS})(?!\\p{Script=Han}))`,
  'gu',
)
/** Emphasis alone may set a label off, which is lost where only the text is read. */
const BARE_LABEL = new RegExp(
  `(?<=^|[\\n>。；;]\\s{0,9})<(strong|b|em|u|i|span|font|mark)\\b[^<>]{0,200}>\\s{0,9}(?:${LABELS})\\s{0,9}</\\1>(?!\\s{0,9}(?:<[^<>]{1,200}>\\s{0,9})?[:：])`,
  'gi',
)

/** A page that sets no label off at all has them at the beginning of its paragraphs. */
const WITH_COLON = new RegExp(`(?:${LABELS})\\s{0,9}(?:</\\w{1,9}>)?\\s{0,9}[:：]`)
const FIRST_WORDS = new RegExp(
  `(?<=<(?:p|div|li)\\b[^<>]{0,200}>\\s{0,9})(?:${LABELS})(?=\\p{Script=Han})`,
  'gu',
)

const SET_OFF = '(?=\\s{0,9}(?:</\\w{1,9}>|】)?\\s{0,9}[:：]|】|</h\\d)'
/** Set off at the beginning of a paragraph, behind numbers and signs at most. */
const OTHER_NAME = new RegExp(
  `(?<=(?:^|[>\\n])[^\\p{L}<>\\n]{0,9})(?:${[...LABEL_OF.keys()].join('|')})${SET_OFF}`,
  'gu',
)

/** A label under its own name where the page calls it otherwise; beside the label itself, "答案：" is a word of the text. */
function withUsualNames(html: string): string {
  let result = ''
  let copied = 0
  const compared = simplified(html)
  const known = new Set(LECTURE_ITEM_LABELS.filter((label) => new RegExp(label + SET_OFF).test(compared)))
  for (const { 0: name, index } of compared.matchAll(OTHER_NAME)) {
    const label = LABEL_OF.get(name)!
    // A page without any label is about no questions.
    if (!known.size || known.has(label)) continue
    result += html.slice(copied, index) + label
    copied = index + name.length
  }
  return result + html.slice(copied)
}

/** The labels of a question's items as the page knows them: without numbers and brackets, and with a colon. */
function withLabels(html: string): string {
  let result = ''
  let copied = 0
  for (const { 0: whole, 1: gap = '', 2: framed, 3: label, index } of simplified(html).matchAll(OWN_LABEL)) {
    result += html.slice(copied, index) + gap + (framed ? `<strong>${framed}</strong>：` : label)
    copied = index + whole.length
  }
  const page = (result + html.slice(copied)).replace(BARE_LABEL, '$&：')
  return WITH_COLON.test(page) ? page : page.replace(FIRST_WORDS, '$&：')
}

/** A page of its own can't stand inside of the report. */
function bodyOf(page: string): string {
  const open = /<body\b[^<>]*>/i.exec(page)
  if (!open) return page
  const body = page.slice(open.index + open[0].length)
  const end = body.search(/<\/body\s*>/i)
  return (end < 0 ? body : body.slice(0, end)).trim()
}

const questionsOf = (html: string) =>
  findHeadings(html).filter(({ attributes, text }) => isQuestionHead(attributes, text))
const headingsOf = (html: string) =>
  questionsOf(html)
    .map(({ text }) => text)
    .join('\n')

export const hasQuestions = (html: string): boolean => questionsOf(html).length > 0

/** A page that broke off without its last question, which can't be whole, and the one before it; null with one only. */
export function withoutLastQuestion(html: string): { html: string; last: string } | null {
  const [before, last] = questionsOf(html).slice(-2)
  return before && last ? { html: html.slice(0, last.start).trimEnd(), last: before.text } : null
}

const HEADING_LINE = /^[^\S\n]{0,9}(#{1,6})[^\S\n]+([^\n]*[^\s#])[#\s]*$/
/** A question that opens with bold words in a line of their own. */
const BOLD_QUESTION =
  /^[^\S\n]{0,9}\*\*[^\S\n]{0,3}(第\s?\d{1,3}\s?[题空问][^*\n]{0,40})\*\*[：:\s]{0,4}([✅❌⬜❓]?)\s{0,4}$/u

const isReport = (text: string) =>
  text.split('\n').some((line) => HEADING_LINE.test(line) || BOLD_QUESTION.test(line))

const BLOCK_TAG = /<(?:p|div|ul|ol|li|table|section|h[1-6])\b/i

/** Headings and bold words of Markdown become tags; without any tags, its paragraphs and lists as well. */
function fromMarkdown(text: string): string {
  if (!isReport(text) && !/\*\*[^*\n]{1,80}\*\*/.test(text)) return text
  const isMixed = BLOCK_TAG.test(text)
  const lines = text.split('\n').map((line) => {
    const [, marks = '', title = ''] = HEADING_LINE.exec(line) ?? []
    const [, question = '', sign = ''] = BOLD_QUESTION.exec(line) ?? []
    return { line, title: title || `${question}${sign && ` ${sign}`}`, level: marks.length || 2 }
  })
  const questionLevel = Math.min(
    ...lines.filter(({ title }) => QUESTION.test(title)).map(({ level }) => level),
  )
  const top = Number.isFinite(questionLevel) ? questionLevel : 2
  let list = ''
  const html = lines.map(({ line, title, level }) => {
    const item = /^\s{0,20}(?:([-*+•])|\d{1,3}[.、)])\s+(\S.*)$/.exec(line)
    const kind = isMixed || title || !item ? '' : item[1] ? 'ul' : 'ol'
    const turn = kind === list ? '' : `${list && `</${list}>`}${kind && `<${kind}>`}`
    list = kind
    if (title) return `${turn}<h${level > top ? 3 : 2}>${withBold(title)}</h${level > top ? 3 : 2}>`
    if (isMixed || !line.trim() || /^\s*(?:-{3,}|\*{3,})\s*$/.test(line))
      return turn + (isMixed ? withBold(line) : '')
    return `${turn}${kind ? `<li>${withBold(item![2]!)}</li>` : `<p>${withBold(line.trim())}</p>`}`
  })
  return [...html, list && `</${list}>`].filter((line) => isMixed || line).join('\n')
}

interface Head {
  start: number
  content: number
  end: number
  level: string
  attributes: string
}

/** Pairs each heading with its end, whatever level the end names. */
function headsIn(html: string): Head[] {
  const heads: Head[] = []
  let open: Omit<Head, 'end'> | undefined
  for (const { 0: tag, 1: closing, 2: level = '', 3: attributes = '', index } of html.matchAll(
    /<(\/?)h([1-6])\b([^<>]*)>/gi,
  )) {
    if (!closing) open = { start: index, content: index + tag.length, level, attributes }
    else if (open) {
      heads.push({ ...open, end: index + tag.length })
      open = undefined
    }
  }
  return heads
}

const JUDGED = /判定|你的作答|你的答案|[✅❌⬜]/u

/** Questions that open with another heading get an `h2`, also where the attributes stand on the element around it. */
function withQuestionHeads(html: string): string {
  const moved = html.replace(
    /<(section|div|article)\b([^<>]*\bdata-(?:no|verdict)\b[^<>]*)>(\s{0,20})<h([1-6])\b([^<>]*)>/gi,
    (whole, name: string, outer: string, gap: string, level: string, own: string) =>
      /\bdata-/.test(own) ? whole : `<${name}>${gap}<h${level}${outer}${own}>`,
  )
  const heads = headsIn(moved)
  const rest = (i: number) => moved.slice(heads[i]!.end, heads[i + 1]?.start)
  const text = ({ content, end }: Head) => stripBlocks(moved.slice(content, end))
  const named = (head: Head) => /\bdata-(?:no|q|verdict)\b/i.test(head.attributes)
  const isPlain = !heads.some((head) => named(head) || (head.level === '2' && QUESTION.test(text(head))))
  let result = ''
  let copied = 0
  for (const [i, head] of heads.entries()) {
    // "1. 填空" and "第一题" count when the pupil's answer is judged below.
    const number =
      isPlain && JUDGED.test(rest(i))
        ? /^\W{0,4}(?:(\d{1,3})\s?[.、．)）:：]|第[一二三四五六七八九十]{1,3}题)/.exec(text(head))
        : null
    const isQuestion =
      named(head) || number || (isPlain && /^\W{0,4}第\s?\d{1,3}\s?[题空问]/.test(text(head)))
    const isWhole = head.level === '2' && !/<\/h[13-6]/i.test(moved.slice(head.content, head.end))
    if (!isQuestion || (isWhole && !number)) continue
    const inner = moved.slice(head.content, moved.lastIndexOf('</', head.end))
    const own = number ? ` data-no="${number[1] ?? i + 1}"` : ''
    result += `${moved.slice(copied, head.start)}<h2${own}${head.attributes}>${inner}</h2>`
    copied = head.end
  }
  return result + moved.slice(copied)
}

const SIGNS: Readonly<Record<string, LectureVerdict>> = {
  '✅': 'ok',
  '❌': 'bad',
  '⬜': 'blank',
  '❓': 'unknown',
}
/** "❌ 未作答" and "✅ 部分正确" say more than their signs. "❌ 没写单位" and "✅ 空白都填对了" do not. */
const STATEMENTS: readonly (readonly [LectureVerdict, RegExp])[] = (
  [
    [
      'blank',
      '(?:未作?答|未做|没有?(?:作答|答|写|填|做)|空白|空着|作答区(?:是|为)?空(?:白|着)?的?){1,2}|blank|empty|none|unanswered',
    ],
    ['unknown', '看不清楚?|存疑|不确定|无法(?:判断|确定)|unknown|unclear'],
    // Half right is not right: the pupil shall find it in his book.
    [
      'bad',
      '部分(?:正确|[答做写]?对|得分)?|半对|[只答做]?对了?一半|不完[整全](?:正确)?|partial(?:ly)?(?: (?:right|correct))?|partly(?: (?:right|correct))?|half(?: right)?',
    ],
  ] as const
).map(([verdict, words]) => [verdict, new RegExp(`^[^\\p{L}]{0,9}(?:${words})(?![\\p{L}\\p{N}「“])`, 'iu')])

function verdictIn(text: string): LectureVerdict | undefined {
  const stated = STATEMENTS.find(([, words]) => words.test(text))?.[0]
  const sign = /^\W{0,3}?([✅❌⬜❓])/u.exec(text)?.[1]
  if (stated || sign) return stated ?? SIGNS[sign!]
  const found = findVerdict(text)
  return found ? (found.verdict === 'right' ? 'ok' : 'bad') : undefined
}

const JUDGED_ITEM = itemStart(['判定'])

/** The last one that can be read: a model that finds its mistake judges once more. */
function verdictSaid(body: string): LectureVerdict | undefined {
  let said: LectureVerdict | undefined
  for (let rest = body, start = JUDGED_ITEM.exec(rest); start; start = JUDGED_ITEM.exec(rest)) {
    rest = rest.slice(start.index + start[0].length)
    const end = rest.search(ANY_ITEM)
    said = verdictIn(end < 0 ? rest : rest.slice(0, end)) ?? said
  }
  return said
}

/** By their headings, questions are known again after the next marking: how they went is no part of them. */
const HEADING_VERDICT =
  /\s{0,9}[（(【]?\s?[✅❌⬜❓]\uFE0F?\s?(?:(?:回答|部分)?正确|错误|未作答|存疑|看不清|做[对错])?\s?[）)】]?/gu

/**
 * Verdicts in other words, or said in the heading or the text only, go into the attribute. A model writes the heading
 * before it has worked the question out, so that what it says below is what it found.
 */
function withVerdicts(html: string): string {
  let result = ''
  let copied = 0
  for (const { start, element, attributes, text, rawBody } of findHeadings(html)) {
    if (!isQuestionHead(attributes, text)) continue
    const inner = element.slice(element.indexOf('>') + 1)
    const title = inner.replace(HEADING_VERDICT, '')
    const given = pickAttr(attributes, 'data-verdict') || pickAttr(attributes, 'data-v')
    const isKnown = given && /^(?:ok|bad|blank|unknown)$/i.test(given)
    const said = verdictSaid(stripBlocks(rawBody))
    if (isKnown && title === inner && (!said || said === given.toLowerCase())) continue
    const sign = /[✅❌⬜❓]/u.exec(text)?.[0] ?? ''
    const verdict = said ?? (isKnown ? given : (given && verdictIn(given)) || verdictIn(sign))
    if (!verdict) continue
    const rest = attributes.replace(
      /(?<!\s)\s*\bdata-v(?:erdict)?\b(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s>]*))?/gi,
      '',
    )
    result += `${html.slice(copied, start)}<h2${rest} data-verdict="${verdict}">${title}`
    copied = start + element.length
  }
  return result + html.slice(copied)
}
