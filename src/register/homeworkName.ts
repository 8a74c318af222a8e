/** What a homework is called, and in which subject. */
import { subjectMeant } from '../../common/assignment/subjects'
import { cutToWidth } from '../../common/text/cut'
import { guessReciteSubjectTitle } from '../assignment/reciteTitle'
import { bareLine, firstTask, subjectBeside, subjectOfTask } from './homeworkTasks'
import { scienceByWords, subjectByWords } from './subjectWords'
import { codeInWords } from '../../common/assignment/typeWords'

interface HomeworkName {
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
  return (
    subjectOfTask(task) ??
    own ??
    subjectByWords(task.text) ??
    subjectBeside(task) ??
    subjectByWords(task.line)
  )
}

/** What people say around a task, which a card needs no room for. */
const AROUND: readonly (readonly [RegExp, string])[] = [
  [
    /^(?:老师|我)?(?:今天)?(?:下发|发下|发|布置|带回)[了的]|^还?(?:没有?|未)(?:完成|交|背|写)(?=.+的同学)|^我?还?有(?=一)|^我?还有|^就(?=.{2})|^改成|^每天(?:坚持)?|^(?:孩子(?!的)|回家|只需|需要?|要)+(?=\p{Script=Han}{2})/u,
    '',
  ],
  // 把木兰诗背下来 is 背木兰诗.
  [
    /^[把将]([^，。]{2,20}?)(背诵?|抄写?|默写|预习|朗读|读|写|做|看|改|整理|订正)(?:下来|一?[下遍]|[完好会熟了])+$/,
    '$2$1',
  ],
  [
    /(?<=...)(?:(?:第[^第]{1,4}题)?(?:不用|不需要?|还没)[做写交](?:的|完)*(?:同学.{0,12})?|(?:还?没有?|要|都)[做写](?:[完好]|的)*|已经?\p{L}{1,3}|请?(?:独立|认真|按时)完成|[今明][天晚早][^，]{0,6}(?:检查|听写|截止|交)|完成接龙|发[下去到]{0,3}了|的同学.{0,12}|(?:然后)?(?:请家长.{0,6}|(?:家长)?签字.{0,14})|[写做]在.{1,8}上|在.{0,3}群里?|(?:[今明][天晚])?[做写][完好]了?)$/u,
    '',
  ],
  [/(?<=..)(?:即可|[（(](?![一二三四五六七八九十]+[)）])[^（()）]*\p{Script=Han}{2}[^（()）]*[)）])$/u, ''],
  [/^[把将](?=.{2,}[题页卷书本课字执表单]$)|^一[篇份张](?=..)/, ''],
]
const TOPIC = /(?:题目|主题|话题)(?:是|为|叫|[:：]|(?=《))\s?([^，。；！\s]{2,16})/

function titleOf(text: string): string {
  const found = firstTask(text)
  const task = [...AROUND, ...AROUND].reduce(
    (words, [around, kept]) => words.replace(around, kept),
    found?.text ?? text.trim().split('\n', 1)[0]!,
  )
  const book = /《([^《》\n]{1,30})》$/.exec(task)?.[1]?.trim()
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

const LEARN = /^(?:熟读并?|会)?(?:背诵?熟?|默写)(?:一?下|出来|会)?/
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
  const named = subjectOfTask(
    // Another task of the same line names its own.
    task && isOrder(task.text) ? task : { text: isOrder(order) ? first : '', line: '', before },
  )
  const name = (found: HomeworkName) => ({ ...found, subject: asInList(named ?? found.subject, subjects) })
  if (!isOrder(order)) return name(nameText(lines.slice(at).join('\n')))
  const own = ownSubject(first, subjects)
  // 今天学了《四季》，请背给您听 names the text before the order.
  const clause = task && isOrder(task.text) ? task.text : order
  const isNamed = !/^(?:$|给|并)/.test(clause.replace(LEARN, ''))
  const book = /《([^》\n]{1,30})》/.exec(isNamed ? clause : order)?.[1]?.trim()
  const next = rest[0]?.slice(0, 60) ?? ''
  if (next && bareLine(next) === next.trim() && !codeInWords(next)) {
    const body = nameText(rest.join('\n'))
    return name({ subject: own ?? body.subject, title: book ?? body.title })
  }
  const title = titleOf(first)
  const what = title.replace(LEARN, '').trim()
  return name({ subject: own ?? '语文', title: book ?? (PART.test(what) ? title : what) })
}
