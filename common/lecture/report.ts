import type { LectureNavItem, LectureVerdict } from '../records/assignment'
import type { WrongDiagnosis } from '../records/study'
import { literal } from '../text/literal'
import { escapeLooseSigns } from '../text/looseSigns'
import { collapse, findHeadings, pickAttr, removeTags, stripBlocks } from './html'

/**
 * Reads the lecture report: HTML with one section per question, opened by a heading with the verdict and filled
 * with labelled items. The heading text is a matching key of stored wrong items, so its form is part of the data.
 */

type LectureSection = LectureNavItem & { body: string }

const VERDICTS: readonly LectureVerdict[] = ['ok', 'bad', 'blank', 'unknown']

/** The items of a question; three of them occur only in reports of an earlier layout. */
export const LECTURE_ITEM_LABELS: readonly string[] = [
  '这道题在问什么',
  '解题思路',
  '其他解法',
  '你的作答',
  '正确答案',
  '判定',
  '错在哪儿',
  '这题该从哪里入手',
  '可能的原因',
  '知识点诊断',
]
const ASKED_LABEL = '这道题在问什么'
const ANSWER_LABELS = ['你的作答', '你的答案']
const DIAGNOSIS_LABEL = '知识点诊断'

export const DIAG_UNKNOWN_KP = '暂未细分到具体知识点'
export const DIAG_UNKNOWN_STEP = '暂未细分到具体步骤'
export const DIAG_UNKNOWN_CAUSE = '暂未细分到具体错因'

const BLANK_ANSWER_RE = /未作答|没作答|无作答|没有作答|未填写|没填|未填|没写|未写|空着|空白/

/** Words too coarse to tell a pupil what to practise. */
const DIAG_VAGUE_RE =
  /综合运用|综合应用|综合题|综合练习|掌握不牢|不扎实|没掌握好|知识点不清|基础不牢|粗心|大意|暂未细分|未细分|没把握|不清楚|看不清|待补充|^(?:其他|无)$/

/** A label counts only here; the match includes the separator, which a cut therefore leaves out. */
const SENTENCE_START = '(?:^|[。；;\\s])'

export function parseLectureNav(html: string | null | undefined): LectureNavItem[] {
  return parseLectureSections(html).map(({ no, label, verdict, heading }) => ({
    no,
    label,
    verdict,
    heading,
  }))
}

export function parseLectureSections(html: string | null | undefined): LectureSection[] {
  const sections: LectureSection[] = []
  for (const { attributes, text, rawBody } of findHeadings(escapeLooseSigns(html ?? ''))) {
    if (!isQuestionHead(attributes, text) || text === sections.at(-1)?.heading) continue
    const no = sections.length + 1
    sections.push({
      no,
      label: lectureLabel(text, no),
      verdict: toVerdict(pickAttr(attributes, 'data-verdict') ?? pickAttr(attributes, 'data-v'), rawBody),
      heading: text || `第 ${no} 题`,
      body: stripBlocks(rawBody),
    })
  }
  return sections
}

/** The questions for the wrong-item book: wrong, unanswered, and unclear ones that say nothing was written. */
export function lectureWrongSections(html: string | null | undefined): LectureSection[] {
  return parseLectureSections(html).filter(
    ({ verdict, body }) =>
      verdict === 'bad' || verdict === 'blank' || (verdict === 'unknown' && looksUnanswered(body)),
  )
}

/** What tells questions apart whose headings have the same label. */
const REPEATED = /（第 \d+ 个）/

/** The text of a question's button, short enough for one line. */
export function lectureLabel(heading: string | null | undefined, no: number): string {
  const text = collapse(heading ?? '')
  const label = (text.split(/[：:]/)[0]?.trim() || text).replace(/第\s+(\d+)\s+题/g, '第$1题')
  if (!label) return `第 ${no} 题`
  // Counted too, it would cut off what makes the labels different.
  const mark = REPEATED.exec(label)?.[0] ?? ''
  const words = label.replace(mark, '')
  const short = words.length > 12 ? `${words.slice(0, 12)}…` : words
  return mark && label.startsWith(mark) ? mark + short : short + mark
}

/** The content of the first of the labels that has any; it ends where the next stop label begins. */
export function pickLectureItem(body: string, labels: readonly string[], stops: readonly string[]): string {
  for (const label of labels) {
    const start = new RegExp(`${SENTENCE_START}${literal(label)}\\s*[：:]?\\s*`).exec(body)
    if (!start) continue
    const rest = body.slice(start.index + start[0].length)
    const stop = stops.length
      ? rest.search(new RegExp(`${SENTENCE_START}(?:${stops.map(literal).join('|')})`))
      : -1
    const item = (stop < 0 ? rest : rest.slice(0, stop)).trim()
    if (item) return item
  }
  return ''
}

/** What the question asks, in the words of the report; earlier ones have the item's label in the heading. */
export function lectureAsked(heading: string, body: string): string {
  const text = heading.endsWith(ASKED_LABEL) ? `${ASKED_LABEL}：${body}` : body
  return pickLectureItem(text, [ASKED_LABEL], LECTURE_ITEM_LABELS)
}

export function looksUnanswered(body: string): boolean {
  const answer = pickLectureItem(body, ANSWER_LABELS, LECTURE_ITEM_LABELS)
  return BLANK_ANSWER_RE.test(answer.replace(/[〔〕[\]（）()]/g, ''))
}

/** The knowledge points, the step and the cause that the diagnosis line names; vague ones are left out. */
export function parseLectureDiagnosis(body: string | null | undefined): WrongDiagnosis {
  const text = body ?? ''
  const start = findDiagnosis(text)
  const raw = start ? diagnosisFields(text.slice(start.index + start[0].length)) : {}

  const kp: string[] = []
  for (const piece of (raw.kp ?? '').split(/[；;、，,]/)) {
    const point = diagSeg(piece, 20)
    if (point && !/[＋+]/.test(point) && !kp.includes(point) && kp.length < 3) kp.push(point)
  }
  const combo = diagSeg(raw.combo, 40)
  return {
    kp,
    combo: kp.length > 1 || /[＋+]/.test(combo) ? combo : '',
    step: diagSeg(raw.step, 24),
    cause: diagSeg(raw.cause, 24),
    ver: 1,
  }
}

/** The body without the diagnosis line and what follows it. */
export function stripLectureDiagnosis(body: string | null | undefined): string {
  const text = body ?? ''
  const start = findDiagnosis(text)
  return start ? collapse(text.slice(0, start.index)) : text.trim()
}

function findDiagnosis(text: string): RegExpExecArray | null {
  return new RegExp(`${SENTENCE_START}${DIAGNOSIS_LABEL}\\s*[：:]?\\s*`).exec(text)
}

type DiagnosisField = 'kp' | 'combo' | 'step' | 'cause'

const DIAGNOSIS_KEYS: Record<string, DiagnosisField> = {
  知识点: 'kp',
  组合: 'combo',
  错步: 'step',
  错在哪一步: 'step',
  错因: 'cause',
  具体错因: 'cause',
}
const KEYS = Object.keys(DIAGNOSIS_KEYS).join('|')
/** Models separate the fields by any sign, so that only the next key tells where one ends. */
const DIAGNOSIS_KEY_RE = new RegExp(
  `(?:(?:^|[｜|；;，,、。\\s])(${KEYS})\\s{0,9}[=＝：:]|【(${KEYS})】[=＝：:]?|(组合|错步|具体错因|错因)[=＝])`,
  'g',
)
/** A field of another name, or our own warning about the question. */
const DIAGNOSIS_END_RE = /[｜|\u26a0]|[；;，,]\s{0,9}[^\s；;，,=＝]{1,8}[=＝]/

function diagnosisFields(text: string): Partial<Record<DiagnosisField, string>> {
  const others = LECTURE_ITEM_LABELS.filter((label) => label !== DIAGNOSIS_LABEL)
  const next = text.search(new RegExp(`${SENTENCE_START}(?:${others.join('|')})\\s*[：:]`))
  const line = next < 0 ? text : text.slice(0, next)
  const keys = [...line.matchAll(DIAGNOSIS_KEY_RE)]
  const valueOf = (from: number, i: number) => {
    const value = line.slice(from, keys[i]?.index)
    return value.slice(0, DIAGNOSIS_END_RE.exec(value)?.index).replace(/[；;，,、。\s]{1,9}$/, '')
  }
  const fields: Partial<Record<DiagnosisField, string>> = {}
  const bare = valueOf(0, 0)
  if (bare && !/[=＝：:]/.test(bare)) fields.kp = bare
  keys.forEach(({ 0: whole, 1: key, 2: framed, 3: bound, index }, i) => {
    const field = DIAGNOSIS_KEYS[key ?? framed ?? bound ?? '']
    if (field) fields[field] = valueOf(index + whole.length, i + 1)
  })
  return fields
}

/** A label fit for the parent's plain-text review, or nothing when it is too short or too vague. */
function diagSeg(raw: string | undefined, cap: number): string {
  const label = cleanDiagLabel(raw, cap)
  return label.length < 2 || DIAG_VAGUE_RE.test(label) ? '' : label
}

/** Neither markup nor formulas nor numbers may reach the parent's review. */
function cleanDiagLabel(raw: string | undefined, cap: number): string {
  return collapse(
    removeTags(raw ?? '')
      .replace(/\$[^$]{0,80}\$/g, '')
      .replace(/[`*_#[\]{}<>|]/g, '')
      .replace(/\d{3,}/g, ''),
  ).slice(0, cap)
}

export function isQuestionHead(attributes: string, heading: string): boolean {
  return (
    pickAttr(attributes, 'data-no') !== null ||
    pickAttr(attributes, 'data-q') !== null ||
    /第\s*\d+\s*[题空问]/.test(heading)
  )
}

function toVerdict(value: string | null, rawBody: string): LectureVerdict {
  if (!value) return guessVerdict(rawBody)
  return VERDICTS.find((verdict) => verdict === value.toLowerCase()) ?? 'unknown'
}

function guessVerdict(rawBody: string): LectureVerdict {
  if (rawBody.includes('❌')) return 'bad'
  if (rawBody.includes('✅')) return 'ok'
  return rawBody.includes('⬜') ? 'blank' : 'unknown'
}
