/** What a homework is called, and in which subject. */
import { subjectMeant } from '../../common/assignment/subjects'
import { cut } from '../../common/text/cut'
import { guessReciteSubjectTitle } from '../assignment/reciteTitle'
import { bareLine, firstTask, subjectOfTask } from './homeworkTasks'
import { scienceByWords, subjectByWords } from './subjectWords'
import { codeInWords } from '../../common/assignment/typeWords'

export interface HomeworkName {
  subject: string
  title: string
}

const MAX_TITLE = 24

/** The name that the family gave the subject. */
const asInList = (subject: string, subjects: readonly string[]): string =>
  subjects.includes(subject) ? subject : (subjects.find((name) => subjectMeant(name) === subject) ?? subject)

function ownSubject(text: string, subjects: readonly string[]): string | undefined {
  const task = firstTask(text)
  if (!task) return undefined
  // A family may have subjects of its own.
  const own = subjects.find(
    (name) => `${task.before}${task.text}`.includes(name) && subjectMeant(name) === name,
  )
  return subjectOfTask(task) ?? own ?? subjectByWords(task.text) ?? subjectByWords(task.line)
}

function titleOf(text: string): string {
  const task = firstTask(text)?.text ?? text.trim().split('\n', 1)[0]!
  const book = /《([^《》\n]{1,30})》$/.exec(task)?.[1]?.trim()
  const title = (book ?? task).replace(/\s+/g, ' ')
  const short = cut(title, MAX_TITLE).trim()
  return short.length < title.length ? `${short}…` : short
}

/** Names a task such as 口算一页. The subject stays empty when nothing tells it. */
export const nameTask = (text: string, subjects: readonly string[]): HomeworkName => ({
  subject: asInList(ownSubject(text, subjects) ?? '', subjects),
  title: titleOf(text),
})

const LEARN = /^(?:熟读并?|会)?(?:背诵?熟?|默写)(?:一?下|出|会)?/
/** Which part of a lesson, which is no name without the lesson. */
const PART = /^(?:$|书$|全|课文|第|这|那|下面|以下|内容|[一二两三\d]{1,2}[首段篇个])/
const isOrder = (line: string) => codeInWords(line) === 'recite' || LEARN.test(line)

/** A text to be learnt is named by its title, not by words somewhere in it. */
function subjectOfText(text: string, title: string): string | undefined {
  const signs = text.match(/[\d+×÷=]/g)?.length ?? 0
  const letters = text.match(/\p{L}/gu)?.length ?? 0
  return signs > letters ? '数学' : scienceByWords(title)
}

function nameText(text: string): HomeworkName {
  const guess = guessReciteSubjectTitle(text)
  return { subject: subjectOfText(text, guess.title) ?? guess.subject, title: guess.title }
}

/**
 * Names what is to be learnt by heart. Its text may stand there, with or without the order to learn it above, or the
 * order alone, as in 背Unit 3单词.
 */
export function nameRecitation(text: string, subjects: readonly string[]): HomeworkName {
  const written = text.trim()
  const lines = written.split(/\r\n?|\n/)
  const task = firstTask(written)
  const at = Math.max(
    0,
    task && isOrder(task.text)
      ? task.before.split(/\r\n?|\n/).length - 1
      : lines.findIndex((line) => bareLine(line)),
  )
  const [first = '', ...rest] = lines.slice(at).filter((line) => line.trim())
  const order = bareLine(first)
  const before = lines.slice(0, at).join('\n')
  // The words of a text that stands there name no subject.
  const named = subjectOfTask({ text: isOrder(order) ? first : '', line: '', before })
  const name = (found: HomeworkName) => ({ ...found, subject: asInList(named ?? found.subject, subjects) })
  if (!isOrder(order)) return name(nameText(lines.slice(at).join('\n')))
  const own = ownSubject(first, subjects)
  const book = /《([^》\n]{1,30})》/.exec(order)?.[1]?.trim()
  const next = rest[0]?.slice(0, 60) ?? ''
  if (next && bareLine(next) === next.trim() && !codeInWords(next)) {
    const body = nameText(rest.join('\n'))
    return name({ subject: own ?? body.subject, title: book ?? body.title })
  }
  const title = titleOf(first)
  const what = title.replace(LEARN, '').trim()
  return name({ subject: own ?? '语文', title: book ?? (PART.test(what) ? title : what) })
}
