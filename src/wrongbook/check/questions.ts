/** The questions of a mastery check as the model sets them, and what its judgement of an answer says. */
import { countOf, listInReply, textOf } from '../modelJson'

export interface OralQuestion {
  no: number
  /** Worded so that it can be read out. */
  q: string
  /** What it tests. */
  point: string
  /** A step for whoever is stuck. */
  hint?: string
}

export interface WrittenQuestion extends OralQuestion {
  /** The step at which the pupil went wrong, or a question like the wrong one. */
  part: 'basic' | 'similar'
}

/** `skip`: not answered, or not judged. */
export type CheckVerdict = 'right' | 'wrong' | 'skip'

export const VERDICT_WORDS: Readonly<Record<CheckVerdict, string>> = {
  right: '合格',
  wrong: '不合格',
  skip: '没答上来',
}

export const ORAL_QUESTION_COUNT = 4
const ORAL_QUESTION_MAX = 5
const WRITTEN_BASIC_MAX = 3
const WRITTEN_SIMILAR_MAX = 3
const CHECK_MISS_LIMIT = 2

const questionsIn = (reply: string, pointOf: (one: Record<string, unknown>, at: number) => string) =>
  listInReply(reply, 'questions').flatMap((one, at): (OralQuestion & { raw: typeof one })[] => {
    const q = textOf(one.q)
    if (!q) return []
    const hint = textOf(one.hint)
    const point = textOf(one.point) || pointOf(one, at)
    return [{ no: countOf(one.no) ?? at + 1, q, point, ...(hint && { hint }), raw: one }]
  })

export const parseOralQuestions = (reply: string): OralQuestion[] =>
  questionsIn(reply, (_, at) => `第 ${at + 1} 问`)
    .slice(0, ORAL_QUESTION_MAX)
    .map(({ raw: _, ...question }) => question)

const partOf = ({ part }: Record<string, unknown>): WrittenQuestion['part'] =>
  /similar|相似/i.test(textOf(part)) ? 'similar' : 'basic'

export const PART_LABELS: Readonly<Record<WrittenQuestion['part'], string>> = {
  similar: '相似题',
  basic: '基本功',
}

/** The basic ones first, whatever order the model chose. */
export function parseWrittenQuestions(reply: string): WrittenQuestion[] {
  const all = questionsIn(reply, (one) => PART_LABELS[partOf(one)]).map(({ raw, ...question }) => ({
    ...question,
    part: partOf(raw),
  }))
  return [
    ...all.filter(({ part }) => part === 'basic').slice(0, WRITTEN_BASIC_MAX),
    ...all.filter(({ part }) => part === 'similar').slice(0, WRITTEN_SIMILAR_MAX),
  ]
}

/** 不合格 holds 合格, so it is looked for first; a judgement that says neither lets nobody pass. */
export function checkVerdict(reply: string): 'right' | 'wrong' {
  const [first = ''] = reply.trim().split('\n', 1)
  return first.includes('合格') && !first.includes('不合格') ? 'right' : 'wrong'
}

/** The judgement without the line that says only how it went. */
export function checkExplanation(reply: string): string {
  const text = reply.trim()
  const [first = ''] = text.split('\n', 1)
  return /^[*\s]*不?合格[*。.！!，,、\s]*$/.test(first) ? text.slice(first.length).trim() : text
}

/** One slip is forgiven, but a model that sets a single question lets nobody pass by it. */
export const checkPassed = (verdicts: readonly CheckVerdict[]): boolean =>
  verdicts.includes('right') && verdicts.filter((verdict) => verdict !== 'right').length < CHECK_MISS_LIMIT

/** Those that were not answered well, by the numbers that the pupil sees. */
export const missedList = (
  questions: readonly OralQuestion[],
  verdicts: readonly (CheckVerdict | undefined)[],
): string =>
  questions
    .filter((_, at) => verdicts[at] && verdicts[at] !== 'right')
    .map(({ no }) => `第 ${no} 题`)
    .join('、')
