/** Finds the questions in a reply's JSON, whose members models name and nest as they like. */
import { isRecord } from '../settings/normalize'

type Question = Record<string, unknown>

interface QuestionGroup {
  /** What the reply says about the whole group, such as its title. */
  about: Question
  /** The name under which the group stands. */
  key: string
  questions: Question[]
}

const NAMES = [
  'q',
  'question',
  'stem',
  'text',
  'content',
  'prompt',
  'questionText',
  '题目',
  '题干',
  '问题',
  '题面',
  '问',
]
/** Where the questions stand when an object says more than that. */
const HOLDERS = ['groups', 'questions', 'items', 'exercises', 'data', '题目', '小题', '练习']

/** The names of questions that came as an object and not as a list. */
const NUMBERED = /^(?:q|question|第|题目?)?\s?_?\d{1,2}\s?[题问]?$/i

export const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''

const bare = (name: string) => name.replace(/[_\s-]/g, '').toLowerCase()

/** The first of these members that has a value; models write `isCorrect` as `is_correct`, too. */
export function memberOf(from: Question, ...names: string[]): unknown {
  const entries = Object.entries(from).filter(
    ([, value]) => value !== undefined && value !== null && value !== '',
  )
  for (const name of names) {
    const found = entries.find(([key]) => key === name) ?? entries.find(([key]) => bare(key) === bare(name))
    if (found) return found[1]
  }
  return undefined
}

/** A title is the question's own where nothing hangs on it but choices. */
export const questionText = (question: Question): string =>
  textOf(memberOf(question, ...NAMES)) ||
  (Object.entries(question).some(
    ([key, value]) => typeof value === 'object' && value && !/options|choices|选项/.test(key),
  )
    ? ''
    : textOf(question.title))

/** A number as the model counts; nothing when it is none. */
export function countOf(value: unknown): number | undefined {
  const number = Number(textOf(value))
  return Number.isFinite(number) && number > 0 ? number : undefined
}

/** All questions of a reply in their groups; a reply without groups is one. */
export function questionGroups(value: unknown, about: Question = {}, key = ''): QuestionGroup[] {
  if (Array.isArray(value)) {
    const questions = value.flatMap((one: unknown): Question[] => {
      if (isRecord(one)) return isQuestion(one) ? [one] : []
      return textOf(one) ? [{ q: one }] : []
    })
    if (questions.length > 0) return [{ about, key, questions }]
    return value.flatMap((one) => (isRecord(one) ? questionGroups(one) : []))
  }
  if (!isRecord(value)) return []
  const numbered = Object.entries(value).filter(([name, one]) => NUMBERED.test(name) && textOf(one))
  if (numbered.length >= 2) return [{ about, key, questions: numbered.map(([, q]) => ({ q })) }]
  if (isQuestion(value)) return [{ about, key, questions: [value] }]
  const holders = heldBy(value)
  return (holders.length > 0 ? holders : Object.keys(value)).flatMap((name) =>
    typeof value[name] === 'object' ? questionGroups(value[name], value, name) : [],
  )
}

const heldBy = (group: Question) => HOLDERS.filter((name) => typeof group[name] === 'object' && group[name])

const isQuestion = (one: Question) => questionText(one) !== '' && heldBy(one).length === 0
