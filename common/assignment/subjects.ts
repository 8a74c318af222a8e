/** What people and models call a school subject. */
import { simplified } from '../text/simplified'

/** The usual name, then the others. The first ten are what a family begins with. */
const NAMES = `数学 算术 奥数 math maths mathematics
语文 中文 国语 chinese
英语 英文 外语 english
物理 physics
化学 chemistry
生物 生物学 biology
历史 history
地理 geography
政治 思政 思想政治 politics
科学 自然科学 science
道德与法治 道德与法制 道法 思想品德 品德与社会 品德与生活 思品 品德
信息技术 信息科技 信息课 电脑课
美术 绘画 art
音乐 music
体育 体育与健康 pe
劳动 劳动技术 劳技`

const CALLED = NAMES.split('\n').map((line) => line.split(' '))
const MEANT = new Map(CALLED.flatMap((names) => names.map((name) => [name, names[0]!] as const)))

/** Stands in records and in replies where nobody could tell the subject. */
export const UNKNOWN_SUBJECT = '未识别'

export const DEFAULT_SUBJECTS: readonly string[] = CALLED.slice(0, 10).map(([name]) => name!)

/** The Chinese names by which a sentence means a subject; 绘画 and 中文 mostly say something else in it. */
export const SUBJECT_NAMES = [...MEANT.keys()].filter(
  (name) => /^\p{Script=Han}{2,}$/u.test(name) && !/^(?:绘画|中文)$/.test(name),
)

/** The subject of a single name such as 英文; undefined when it is none that we know. */
export const subjectCalled = (name: string): string | undefined => MEANT.get(name.toLowerCase())

const STAGE = /^(?:小学|初中|高中|中学|[一二三四五六七八九1-9]年级|[初高][一二三]|[七八九][上下]|[上下]册)/
const ADDED =
  /(?:作业|试卷|思维|阅读|写作|听力|口语|练习|学科|课程|课|[上下]册|必修[一二三四五\d]?|选修[一二三四五\d]?)$/

/** The subject that names such as 小学数学 or 语文作业 mean; a name that means none of them stays as it is. */
export function subjectMeant(name: string): string {
  const given = simplified(name).trim()
  let bare = given.slice(0, 40).replace(/[（(][^（()）]*[）)]$/, '')
  for (let before = ''; before !== bare && !subjectCalled(bare);) {
    before = bare
    bare = bare.replace(STAGE, '').replace(ADDED, '').trim()
  }
  return subjectCalled(bare) ?? given
}

/**
 * What the subject of a record is called since the family renamed it: 数学 may have become 小学数学, or the other way
 * round. Where several names would do, it stays as it was.
 */
export function nameByNow(subject: string, subjects: readonly string[]): string {
  if (!subject || subjects.includes(subject)) return subject
  const alike = subjects.filter((name) => name.includes(subject) || subject.includes(name))
  return alike.length === 1 ? alike[0]! : subject
}

/** The name that the family gave a subject: rather 小学数学 than 奥数 for 数学. */
export function asInList(subject: string, subjects: readonly string[]): string {
  if (subjects.includes(subject)) return subject
  const meant = subjects.filter((name) => subjectMeant(name) === subject)
  return meant.find((name) => name.includes(subject)) ?? meant[0] ?? nameByNow(subject, subjects)
}

/** The Chinese names that stand in a sentence, each with its place. */
const IN_TEXT = new RegExp(
  [...SUBJECT_NAMES]
    .sort((a, b) => b.length - a.length)
    .join('|')
    // 科学家, 劳动者, 体育馆 and 音乐节 are no subjects, but 数学家庭作业 has one.
    .replace(/.+/, '(?:$&)(?!家[^庭长]|家$|[者馆节])'),
  'g',
)

/** The subjects named in a text, in their order. */
export const subjectsIn = (text: string): { subject: string; at: number }[] =>
  [...text.matchAll(IN_TEXT)].map(({ 0: name, index }) => ({ subject: MEANT.get(name)!, at: index }))

/** Kinds of work by which families call subjects as well, and the subject that each is mostly of. */
export const WORK_OF: Readonly<Record<string, string>> = {
  阅读: '语文',
  作文: '语文',
  写作: '语文',
  听力: '英语',
  口语: '英语',
}

/** 英语阅读理解 is work in 英语. */
const isWorkIn = (text: string, name: string) =>
  name in WORK_OF && subjectsIn(text.slice(0, text.indexOf(name))).length > 0

/** The longest name of the family's own that stands in a text, so that 奥数 and 新概念英语 aren't taken for 数学 and 英语. */
export const ownSubject = (text: string, subjects: readonly string[]): string | undefined =>
  subjects
    .filter((name) => subjectCalled(name) !== name && text.includes(name) && !isWorkIn(text, name))
    .sort((a, b) => b.length - a.length)[0]
