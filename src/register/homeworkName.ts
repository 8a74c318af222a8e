/** What a homework is called, and in which subject. */
import { withoutTitles } from '../../common/assignment/bookTitles'
import { asInList, subjectMeant } from '../../common/assignment/subjects'
import { isRow, withoutTasks } from '../../common/assignment/taskLines'
import { codeInWords } from '../../common/assignment/typeWords'
import { cutToWidth } from '../../common/text/cut'
import { guessReciteSubjectTitle } from '../assignment/reciteTitle'
import {
  bareLine,
  firstTask,
  subjectBeside,
  subjectOfTask,
  withoutClosing,
  withoutErrands,
  withoutTold,
  type Task,
} from './homeworkTasks'
import { scienceByWords, subjectByWords, sure } from './subjectWords'

interface HomeworkName {
  subject: string
  title: string
}

const MAX_TITLE = 24

function ownSubject(text: string, subjects: readonly string[]): string | undefined {
  const found = firstTask(text)
  if (!found) return undefined
  const task = withoutErrands(found)
  const named = (task: Task) =>
    subjectOfTask(task) ??
    // A family may have subjects of its own.
    subjects.find((name) => `${task.before}${task.text}`.includes(name) && subjectMeant(name) === name)
  return (
    named({ ...task, before: withoutTold(task.before) }) ??
    // 今天体育课跑了步。口算一页
    sure(withoutTitles(task.text))[0]?.kind ??
    named(task) ??
    subjectByWords(task.text) ??
    subjectBeside(task) ??
    subjectByWords(task.line) ??
    // 明天数学课带学具。练习册第5页
    named(found)
  )
}

/** The type tells the rest. */
const BOOK = /^(?:背诵?|预习|学习|抄写?|朗诵|[朗阅熟]?读|看|写?作文)?《([^《》\n]{1,30})》$/
const TOPIC = /(?:题目|主题|话题)(?:是|为|叫|[:：]|(?=《))\s?([^，。；！\s]{2,16})/

function titleOf(text: string): string {
  const found = firstTask(text)
  const written = found?.text ?? text.trim().split('\n', 1)[0]!
  const bare = withoutClosing(written)
  // Without its verb, as in 把练习册写完, it says nothing.
  const task = bare.length < written.trim().length ? bare.replace(/^[把将]/, '') : bare
  const book = BOOK.exec(task)?.[1]?.trim()
  const topic = TOPIC.exec(found?.line.slice(found.text.length) ?? '')?.[1]
  const title = (book ?? (topic ? `${task}：${topic}` : task)).replace(/\s+/g, ' ').replace(/\s?[:：]$/, '')
  return shortened(title)
}

function shortened(title: string): string {
  const short = cutToWidth(title, MAX_TITLE).trim()
  if (short.length >= title.length) return short
  // An English word isn't cut in two.
  return `${short.replace(/(?<=[a-z] )[a-z]+$/i, '').trim()}…`
}

/** Names a task such as 口算一页. The subject stays empty when nothing tells it. */
export const nameTask = (text: string, subjects: readonly string[]): HomeworkName => ({
  subject: asInList(ownSubject(text, subjects) ?? '', subjects),
  title: titleOf(text),
})

const LEARN = /^(?:熟读并?|会)?(?:背诵?熟?|默写)(?:一?[下背]|出来|会)?/
/** 把木兰诗背下来 is 背木兰诗. */
const LEARNT = /^[把将]([^背默]+)(背诵?|默写)(?:[下出]来|熟|会|完|好|一下|给.{1,4})?$/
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
  const found = firstTask(written)
  const task = found && isOrder(found.text) ? found : undefined
  const at = Math.max(
    0,
    task ? task.before.split('\n').length - 1 : lines.findIndex((line) => bareLine(line)),
  )
  const [first = '', ...rest] = lines.slice(at).filter((line) => line.trim())
  const order = bareLine(first)
  const before = lines.slice(0, at).join('\n')
  // The words of a text that stands there name no subject.
  const named = subjectOfTask(
    // Another task of the same line names its own.
    withoutErrands(task ?? { text: isOrder(order) ? first : '', line: '', before }),
  )
  const name = (guess: HomeworkName) => ({ ...guess, subject: asInList(named ?? guess.subject, subjects) })
  // Behind 昨天的听写有进步 stands a task as well.
  if (!task && !isOrder(order)) return name(nameText(lines.slice(at).join('\n')))
  const own = ownSubject(first, subjects)
  // 今天学了《四季》，请背给您听 names the text before the order.
  const clause = task?.text ?? order
  const isNamed = !/^(?:$|给|并)/.test(clause.replace(LEARN, ''))
  const next = rest[0]?.slice(0, 60) ?? ''
  // 背一背 may stand above 《静夜思》.
  const below = /^《.*》$/.test(next) ? next : ''
  const book = /《([^》\n]{1,30})》/.exec(isNamed ? clause : order + below)?.[1]?.trim()
  // 早点休息 is no text.
  const isText = rest.length > 1 || /[，。,.=]/.test(next)
  // The first word is no name for a list.
  const isList = rest.length > 1 && withoutTasks(rest.join('\n')).split('\n').every(isRow)
  if (isText && !isList && bareLine(next) === next.trim() && !codeInWords(next)) {
    const body = nameText(rest.join('\n'))
    return name({ subject: own ?? body.subject, title: book ?? body.title })
  }
  const title = titleOf(first).replace(LEARNT, '$2$1')
  const what = title.replace(LEARN, '').trim()
  return name({ subject: own ?? '语文', title: book ?? (PART.test(what) ? title : what) })
}
