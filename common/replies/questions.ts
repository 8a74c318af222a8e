/** Finds the questions in a reply's JSON, whose members models name and nest as they like. */
import { isRecord } from '../settings/normalize'
import { memberOf, textOf, type Members } from './members'

type Question = Members

interface QuestionGroup {
  /** What the reply says about the whole group, such as its title. */
  about: Question
  /** The name under which the group stands. */
  key: string
  questions: Question[]
}

/** Where the questions stand when an object says more than that. */
const HOLDERS = ['groups', 'questions', 'items', 'exercises', 'data', '题目', '小题', '练习']

/** The names of questions that came as an object and not as a list. */
const NUMBERED = /^(?:q|question|第|题目?)?\s?_?\d{1,2}\s?[题问组]?$/i

/** A title is the question's own where nothing hangs on it but choices. */
export const wordingOf = (question: Question): string =>
  textOf(memberOf(question, 'q')) ||
  (Object.entries(question).some(
    ([key, value]) => typeof value === 'object' && value && !/options|choices|选项/.test(key),
  )
    ? ''
    : textOf(memberOf(question, 'title')))

/** A number as the model counts; nothing when it is none. */
export function countOf(value: unknown): number | undefined {
  const number = Number(textOf(value))
  return Number.isFinite(number) && number > 0 ? number : undefined
}

/** All questions of a reply in their groups; a reply without groups is one. */
export function questionGroups(value: unknown, about: Question = {}, key = ''): QuestionGroup[] {
  const list = listIn(value)
  if (list) {
    const questions = list.flatMap((one: unknown): Question[] => {
      if (isRecord(one)) return isQuestion(one) ? [one] : []
      return textOf(one) ? [{ q: one }] : []
    })
    if (questions.length > 0) return [{ about, key, questions }]
    return list.flatMap((one) => (isRecord(one) ? questionGroups(one) : []))
  }
  if (!isRecord(value)) return []
  if (isQuestion(value)) return [{ about, key, questions: [value] }]
  const holders = heldBy(value)
  return (holders.length > 0 ? holders : Object.keys(value)).flatMap((name) =>
    typeof value[name] === 'object' ? questionGroups(value[name], value, name) : [],
  )
}

function listIn(value: unknown): unknown[] | undefined {
  if (Array.isArray(value)) return value
  const numbered = isRecord(value) ? Object.keys(value).filter((name) => NUMBERED.test(name)) : []
  return numbered.length > 0 ? numbered.map((name) => (value as Question)[name]) : undefined
}

const heldBy = (group: Question) => HOLDERS.filter((name) => typeof group[name] === 'object' && group[name])

const isQuestion = (one: Question) => wordingOf(one) !== '' && heldBy(one).length === 0
