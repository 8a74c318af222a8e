/** Finds the choices of a question in a reply's JSON, where models keep them apart from it. */
import { isRecord } from '../settings/normalize'
import { memberOf, textOf, type Members } from './members'

const LETTERED = /^[（(]?[A-H]\s?[)）.、．:：]/i

/** Several choices in one text: A. 4　B. 5 */
const NEXT = /\n|[\s,，;；]{1,8}(?=[（(]?[B-H]\s?[)）.、．:：])/

/** The choices as they were given: as texts, in one text, under their letters, or as `{"label": "A", "text": "3"}`. */
function givenChoices(given: unknown): string[] {
  if (isRecord(given)) return Object.entries(given).map(([letter, text]) => `${letter}. ${textOf(text)}`)
  if (!Array.isArray(given)) return textOf(given).split(NEXT)
  return given.map((choice) =>
    isRecord(choice) ? Object.values(choice).map(textOf).join('. ') : textOf(choice),
  )
}

/** Each with the letter by which an answer names it. */
export function choicesOf(question: Members): string[] {
  const choices = givenChoices(memberOf(question, 'options')).filter(Boolean)
  return choices.some((choice) => LETTERED.test(choice))
    ? choices
    : choices.map((choice, at) => `${String.fromCharCode(65 + at)}. ${choice}`)
}

const bare = (text: string) => text.replace(/[\s()（）.、．:：]/g, '')

/** The question as it is put to the pupil and to whoever judges his answer: "选 B" says nothing without the choices. */
export function questionWithChoices(question: Members): string {
  const text = textOf(memberOf(question, 'q'))
  const choices = choicesOf(question)
  const told = choices.every((choice) => bare(text).includes(bare(choice)))
  return told ? text : [text, ...choices].join('\n')
}
