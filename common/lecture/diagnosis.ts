import type { WrongDiagnosis } from '../records/study'
import { withFormulasTold } from '../formulas/withFormulasTold'
import { cutToWidth } from '../text/cut'
import { escapeLooseSigns } from '../text/looseSigns'
import { withoutSigns } from '../text/signs'
import { collapse, stripTags } from './html'
import { isSum, pointNames, pointsOfSum } from './pointNames'
import { DIAGNOSIS_LABEL as LABEL, itemStart, LECTURE_ITEM_LABELS } from './report'

/** Reads the line of a question that names what the mistake was about, for the program and the parents. */

/** The widths of a point, a step or a cause, and of points together: a part of a name says something else. */
export const DIAG_LABEL_MAX = 40
export const DIAG_COMBO_MAX = 80
export const DIAG_POINTS_MAX = 3

/** Words too coarse to tell a pupil what to practise; 段落大意 and 分不清楚“的”和“地” are none. */
const VAGUE =
  /综合运用|综合应用|综合题|综合练习|掌握不牢|不扎实|没掌握好|知识点不清|基础不牢|粗心|马虎|不仔细|不认真|^大意(?!的|与|和|概括|归纳)|暂未细分|未细分|没把握$|(?<![分弄搞])不清楚$|看不清|待补|^(?:其他|无)$/

/** Whether none of its clauses says more: "粗心，把 6 看成了 9" does. */
export const isVague = (label: string): boolean =>
  label
    .split(/[，,；;：:。、（）()]/)
    .map((clause) => clause.trim())
    .every((clause) => !clause || VAGUE.test(clause))

/** The knowledge points, the step and the cause that the diagnosis line names; vague ones are left out. */
export function parseLectureDiagnosis(body: string | null | undefined): WrongDiagnosis {
  const text = body ?? ''
  const start = findDiagnosis(text)
  const raw = start ? diagnosisFields(text.slice(start.index + start[0].length)) : {}

  const combination = raw.combo && /^[无\s—–-]*$/.test(raw.combo) ? '' : raw.combo
  const names = pointNames(raw.kp ?? '', combination)
  // Points written as a sum are a combination, but nothing else names them where they stand alone.
  const points =
    names.length === 1 ? pointsOfSum(names[0]!) : names.filter((name) => pointsOfSum(name).length < 2)
  const kp = new Set(points.map((point) => labelOf(point, DIAG_LABEL_MAX)).filter(Boolean))
  const combo = labelOf(combination, DIAG_COMBO_MAX)
  return {
    kp: [...kp].slice(0, DIAG_POINTS_MAX),
    combo: kp.size > 1 || isSum(combo) ? combo : '',
    step: labelOf(raw.step, DIAG_LABEL_MAX),
    cause: labelOf(raw.cause, DIAG_LABEL_MAX),
    ver: 1,
  }
}

/** The body without the diagnosis line and what follows it. */
export function stripLectureDiagnosis(body: string | null | undefined): string {
  const text = body ?? ''
  const start = findDiagnosis(text)
  return start ? collapse(text.slice(0, start.index)) : text.trim()
}

const findDiagnosis = (text: string): RegExpExecArray | null => itemStart([LABEL]).exec(text)

type DiagnosisField = 'kp' | 'combo' | 'step' | 'cause'

const DIAGNOSIS_KEYS: Record<string, DiagnosisField> = {
  知识点: 'kp',
  组合: 'combo',
  错步: 'step',
  错在哪一步: 'step',
  错因: 'cause',
  具体错因: 'cause',
}
/** Some separate the fields by another sign, so that only the next key tells where one ends. */
const DIAGNOSIS_KEY_RE = new RegExp(
  `(?:^|[｜|；;，,、。\\s])(${Object.keys(DIAGNOSIS_KEYS).join('|')})\\s{0,9}[=＝：:]`,
  'g',
)
/** A field of another name, or what is said below the line. */
const END = /[｜|\n]|[；;，,]\s{0,9}[^\s；;，,=＝]{1,8}[=＝]/
/** Where the bar that was asked for sets fields apart, the other signs belong to them: |x|, and "a=2，b=3". */
const END_BY_BAR = /[｜\n]/
const OTHER_ITEM = new RegExp(
  `(?:^|[。；;\\s])(?:${LECTURE_ITEM_LABELS.filter((label) => label !== LABEL).join('|')})\\s*[：:]`,
)

/** As long as it was: $x=1,y=2$ ends no field and has no key. */
const withoutFormulas = (text: string): string =>
  text.replace(/\$[^$]{1,500}\$/g, (formula) => 'x'.repeat(formula.length))

function diagnosisFields(text: string): Partial<Record<DiagnosisField, string>> {
  const next = text.search(OTHER_ITEM)
  const line = next < 0 ? text : text.slice(0, next)
  const end = line.includes('｜') ? END_BY_BAR : END
  const open = withoutFormulas(line)
  const keys = [...open.matchAll(DIAGNOSIS_KEY_RE)]
  const valueOf = (from: number, i: number) => {
    const to = keys[i]?.index
    const length = end.exec(open.slice(from, to))?.index
    return line.slice(from, length === undefined ? to : from + length).replace(/[；;，,、。\s]{1,9}$/, '')
  }
  const fields: Partial<Record<DiagnosisField, string>> = {}
  const bare = valueOf(0, 0)
  if (bare && !/[=＝：:]/.test(withoutFormulas(bare))) fields.kp = bare
  keys.forEach(({ 0: whole, 1: key, index }, i) => {
    fields[DIAGNOSIS_KEYS[key!]!] = valueOf(index + whole.length, i + 1)
  })
  return fields
}

/** The line as a pupil reads it, without the fields that say nothing: 知识点：通分、分数加法；错因：漏了通分 */
export function diagnosisInWords(line: string): string {
  const keys = [...withoutFormulas(line).matchAll(DIAGNOSIS_KEY_RE)]
  const fields = keys.map(({ 0: whole, 1: key, index }, at) => {
    const value = line.slice(index + whole.length, keys[at + 1]?.index).replace(/[\s｜|;；,，]{1,9}$/, '')
    return /^(?:[无\s—–-]*|暂未细分.*)$/.test(value)
      ? ''
      : `${key}：${value.trimStart().replaceAll('；', '、')}`
  })
  return [line.slice(0, keys[0]?.index).trim(), ...fields].filter(Boolean).join('；')
}

/** A label fit for the parent's plain-text review, or nothing when it is too short or too vague. */
function labelOf(raw: string | undefined, longest: number): string {
  const label = cutToWidth(cleanLabel(raw ?? ''), longest).trim()
  return label.length < 2 || NUMBER.test(label) || isVague(label) ? '' : label
}

/** Alone it is a pupil's answer. */
const NUMBER = /^[-+−\d\s.,/%又]+$/

/** Stands for a formula that no line can hold. */
const GAP = '\uffff'

/** Outside of brackets a sentence falls apart around a gap; only a longer piece says something by itself. */
function withoutGaps(text: string): string {
  const open = text.replace(/[（(]\s?\uffff\s?[）)]/g, '')
  if (!open.includes(GAP)) return open
  const piece = open.split(GAP).find((part) => (part.match(/\p{Script=Han}/gu) ?? []).length > 3)
  return piece?.replace(/^\s?的/, '') ?? ''
}

/** No markup may reach the parents' review. */
const cleanLabel = (raw: string): string =>
  collapse(
    withoutGaps(withFormulasTold(withoutSigns(stripTags(escapeLooseSigns(raw))), GAP))
      // A sound and an interval keep theirs.
      .replace(/\[([^[\]]{0,60})\]/g, (whole, held: string) => (/\p{Script=Han}/u.test(held) ? held : whole)),
  )
