/** The questions of a mastery check as the model sets them, and what its judgement of an answer says. */
import { isCare } from '../../../common/replies/care'
import { questionWithChoices } from '../../../common/replies/choices'
import { readJson } from '../../../common/replies/json'
import { memberOf, textOf } from '../../../common/replies/members'
import { countOf, questionGroups } from '../../../common/replies/questions'
import { withoutRepeats } from '../../../common/replies/repeats'
import { asksAgain, findVerdict } from '../../../common/replies/verdicts'
import { withoutWrapping } from '../../../common/replies/wrapping'

export interface OralQuestion {
  no: number
  /** Worded so that it can be read out, and with its choices. */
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

/** `skip`: not answered; `unjudged`: the service failed, and nobody knows. */
export type CheckVerdict = 'right' | 'wrong' | 'skip' | 'unjudged'

export const VERDICT_WORDS: Readonly<Record<CheckVerdict, string>> = {
  right: '合格',
  wrong: '不合格',
  skip: '没答上来',
  unjudged: '没批成',
}

export const ORAL_QUESTION_COUNT = 4
const ORAL_QUESTION_MAX = 5
export const WRITTEN_BASIC_MAX = 3
export const WRITTEN_SIMILAR_MAX = 3
const CHECK_MISS_LIMIT = 2

interface Asked extends OralQuestion {
  part: WrittenQuestion['part']
}

function questionsIn(reply: string, pointOf: (part: Asked['part'], at: number) => string): Asked[] {
  const asked = questionGroups(readJson(reply)).flatMap(({ about, key, questions }) =>
    questions.map((one) => ({
      one,
      part: partOf(memberOf(one, 'part') ?? memberOf(about, 'part') ?? memberOf(about, 'title') ?? key),
    })),
  )
  return withoutRepeats(asked, ({ one }) => questionWithChoices(one)).map(({ one, part }, at) => {
    const hint = textOf(memberOf(one, 'hint'))
    const point = textOf(memberOf(one, 'point')) || pointOf(part, at)
    return {
      no: countOf(memberOf(one, 'no')) ?? at + 1,
      q: questionWithChoices(one),
      point,
      ...(hint && { hint }),
      part,
    }
  })
}

/** By their place where a model counts 1, 2, 1, 2: what was missed is told by the numbers. */
function numbered<T extends OralQuestion>(questions: readonly T[]): T[] {
  const rises = questions.every(({ no }, at) => no > (questions[at - 1]?.no ?? 0))
  return rises ? [...questions] : questions.map((question, at) => ({ ...question, no: at + 1 }))
}

export const parseOralQuestions = (reply: string): OralQuestion[] =>
  numbered(questionsIn(reply, (_, at) => `第 ${at + 1} 问`).slice(0, ORAL_QUESTION_MAX)).map(
    ({ part: _, ...question }) => question,
  )

const partOf = (part: unknown): WrittenQuestion['part'] =>
  /similar|相似/i.test(textOf(part)) ? 'similar' : 'basic'

export const PART_LABELS: Readonly<Record<WrittenQuestion['part'], string>> = {
  similar: '相似题',
  basic: '基本功',
}

/** The basic ones first, whatever order the model chose. */
export function parseWrittenQuestions(reply: string): WrittenQuestion[] {
  const all = questionsIn(reply, (part) => PART_LABELS[part])
  return numbered([
    ...all.filter(({ part }) => part === 'basic').slice(0, WRITTEN_BASIC_MAX),
    ...all.filter(({ part }) => part === 'similar').slice(0, WRITTEN_SIMILAR_MAX),
  ])
}

export interface Judgement {
  verdict: CheckVerdict
  explain: string
  /** Its explanation says the opposite. */
  isContrary?: true
  /** The pupil hasn't answered yet, or has said something that is more important; `explain` is for him to read. */
  isOpen?: true
}

/** Nothing when the reply doesn't say how it went: then nobody has passed or failed by it. */
export function judgementIn(reply: string): Judgement | undefined {
  const found = findVerdict(reply)
  if (!found) {
    const text = withoutWrapping(reply)
    const explain = isCare(text) ? text : text.split('\n').slice(1).join('\n').trim()
    return isCare(text) || asksAgain(text)
      ? { verdict: 'unjudged', explain: explain || '老师没听到你的答案。', isOpen: true }
      : undefined
  }
  const { verdict, rest, ...doubt } = found
  return { verdict, explain: rest, ...doubt }
}

/** One slip is forgiven, but a model that sets a single question lets nobody pass by it. */
export const checkPassed = (verdicts: readonly CheckVerdict[]): boolean =>
  verdicts.includes('right') && verdicts.filter((verdict) => verdict !== 'right').length < CHECK_MISS_LIMIT

/** Undefined while nobody passed, but those that the model failed to judge might have been right. */
export function checkOutcome(verdicts: readonly CheckVerdict[]): boolean | undefined {
  if (checkPassed(verdicts)) return true
  const best = verdicts.map((verdict) => (verdict === 'unjudged' ? 'right' : verdict))
  return checkPassed(best) ? undefined : false
}

/**
 * What went otherwise than well, by the numbers that the pupil sees: "第 2 题没答对，第 3 题没批成"; empty without any.
 */
export function missedText(
  questions: readonly OralQuestion[],
  verdicts: readonly (CheckVerdict | undefined)[],
): string {
  const say = (words: string, kind: CheckVerdict) => {
    const numbers = questions.filter((_, at) => kind === verdicts[at])
    return numbers.length ? numbers.map(({ no }) => `第 ${no} 题`).join('、') + words : ''
  }
  return [say('没答对', 'wrong'), say(VERDICT_WORDS.skip, 'skip'), say(VERDICT_WORDS.unjudged, 'unjudged')]
    .filter(Boolean)
    .join('，')
}
