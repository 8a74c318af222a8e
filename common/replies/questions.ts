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

/** A number as the model counts; nothing when it is none. */
export function countOf(value: unknown): number | undefined {
  const number = Number(textOf(value))
  return Number.isFinite(number) && number > 0 ? number : undefined
}

/** All questions of a reply in their groups; a reply without groups is one. */
export function questionGroups(given: unknown, about: Question = {}, key = ''): QuestionGroup[] {
  const value = listIn(given)
  if (Array.isArray(value)) {
    const questions = value.flatMap((one: unknown): Question[] => {
      if (isRecord(one)) return isQuestion(one) ? [one] : []
      return textOf(one) ? [{ q: one }] : []
    })
    if (questions.length > 0) return [{ about, key, questions }]
    return value.flatMap((one) => (isRecord(one) ? questionGroups(one) : []))
  }
  if (!isRecord(value)) return []
  if (isQuestion(value)) return [{ about, key, questions: [value] }]
  const holders = heldBy(value)
  return (holders.length > 0 ? holders : Object.keys(value)).flatMap((name) =>
    typeof value[name] === 'object' ? questionGroups(value[name], value, name) : [],
  )
}

/** A list may come as an object that counts its elements. */
const listIn = (value: unknown): unknown =>
  isRecord(value) && Object.keys(value).every((name) => /^\d+$/.test(name)) ? Object.values(value) : value

const heldBy = (group: Question) => HOLDERS.filter((name) => typeof group[name] === 'object' && group[name])

const isQuestion = (one: Question) => textOf(memberOf(one, 'q')) !== '' && heldBy(one).length === 0
