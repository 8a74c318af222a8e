/** Finds the choices of a question in a reply's JSON, where models keep them apart from it in many ways. */
import { isRecord } from '../settings/normalize'
import { memberOf, textOf, type Members } from './members'
import { wordingOf } from './questions'

const LETTER = /^[（(]?[A-H][)）.、．:：]?$/i
const LETTERED = /^[（(]?[A-H]\s?[)）.、．:：]/i
/** Several choices in one line: A. 4　B. 5 */
const NEXT = /\n|[\s,，;；]{1,8}(?=[（(]?[B-H]\s?[)）.、．:：])/

export const isLettered = (line: string): boolean => LETTERED.test(line)

/** One choice that came as an object, such as `{"label": "A", "text": "3"}` or `{"A": "3"}`. */
function choiceOf(choice: unknown): string {
  if (!isRecord(choice)) return textOf(choice)
  const entries = Object.entries(choice).map(([name, value]) => [name, textOf(value)] as const)
  const [name, only] = entries.length === 1 ? entries[0]! : []
  if (name && only) return LETTER.test(name) ? `${name}. ${only}` : only
  const texts = entries.map(([, text]) => text).filter(Boolean)
  const letter = texts.find((text) => LETTER.test(text))
  const words = texts.find((text) => text !== letter) ?? ''
  return letter && words && !LETTERED.test(words) ? `${letter.replace(/\W/g, '')}. ${words}` : words
}

const byLetter = (choices: Members) =>
  Object.entries(choices).map(([letter, text]): unknown => ({ [letter]: text }))

/** Each with the letter by which an answer names it. */
export function choicesOf(question: Members): string[] {
  const own = Object.fromEntries(Object.entries(question).filter(([name]) => /^[A-H]$/.test(name)))
  const given = memberOf(question, 'options') ?? own
  const list = Array.isArray(given) ? given : isRecord(given) ? byLetter(given) : textOf(given).split(NEXT)
  const choices = list.map(choiceOf).filter(Boolean)
  return choices.some((choice) => LETTERED.test(choice) || LETTER.test(choice))
    ? choices
    : choices.map((choice, at) => `${String.fromCharCode(65 + at)}. ${choice}`)
}

const bare = (text: string) => text.replace(/[\s()（）.、．:：]/g, '')

/** The question as it is put to the pupil and to whoever judges his answer: "选 B" says nothing without the choices. */
export function questionWithChoices(question: Members): string {
  const text = wordingOf(question)
  const choices = choicesOf(question)
  const told = choices.every((choice) => bare(text).includes(bare(choice)))
  return choices.length < 2 || told ? text : [text, ...choices].join('\n')
}
