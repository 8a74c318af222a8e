/** Finds the questions in a reply's JSON, whose members models name and nest as they like. */
import { isRecord } from '../settings/normalize'
import { lexicon, withGaps } from '../text/lexicon'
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

/** How a question is put changes nothing: 什么是质数 is 质数是什么, and apple 是什么意思 is apple 的中文是什么. */
const find = lexicon<'~' | 'meaning' | 'english'>(`
~        请 请问 请你 说出 写出 说说 说 用 的 是 什么 哪个 哪种 哪一个 哪个字 哪个词 哪 怎么 怎么拼 呢 吗 一下 等于 多少 几
meaning  意思 中文 汉语 含义 中文怎么说 中文意思
english  英文 英语 英语单词 英文单词 英语怎么说 英文怎么说
-        为什么 怎么读 怎么写 几倍
`)
/** In quotation marks stands what the question is about: 「的」. */
const QUOTED = /([「『“"《][^」』”"》]{1,40}[」』”"》])/

/** What is asked, without the words and marks around it; 3+5 and 3×5 differ. */
function bare(question: string): string {
  const parts = question.split(QUOTED).map((part, at) => {
    if (at % 2) return part
    return withGaps(part, find(part))
      .map(({ kind, text }) => (kind === '~' ? '' : kind === '?' ? text : `<${kind}>`))
      .join('')
  })
  return parts.join('').replace(/[\s，。、？！：；,?!:;“”"'「」『』]/g, '')
}

/** Each question once: a model may ask the same one twice, and its one answer would pass a check. */
export function withoutRepeats<T>(questions: readonly T[], wording: (question: T) => string): T[] {
  const asked = questions.map((question) => bare(wording(question)))
  return questions.filter((_, at) => asked.indexOf(asked[at]!) === at)
}
