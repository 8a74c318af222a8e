/** Finds out whether a text is there to be learned by heart, what it is called, and in which subject. */
import { SUBJECT_NAMES } from '../../common/assignment/subjects'
import { cutToWidth } from '../../common/text/cut'

const SENTENCES = /\n|[。！？].*[。！？]/
/** Stands in messages about homework, and hardly in poems and stories. */
const ASKS = new RegExp(
  String.raw`作[业文]|背[诵熟下《]|抄|默写|听写|预习|练|阅读|家长|请|完成|复习|检查|签字|订正|打卡|homework|单元|\d\s?[页题遍张篇]|[=×÷]|${SUBJECT_NAMES.join('|')}`,
  'i',
)

export const isWrittenOut = (text: string): boolean => SENTENCES.test(text) && !ASKS.test(text)

export const MAX_TITLE = 24
/** Stands above a title: 第12页, P36, 唐·李白, [宋]苏轼. */
const NO_TITLE =
  /^(?:【?第?\s*\d+\s*页|p\s?\d+|[（(〔[]?(?:先秦|[汉晋唐宋元明清]代?|现代|当代)[)）〕\]·・ ])/i
const NUMBERING = /^(?:第.{1,3}[课首篇] ?|\d{1,2}(?:[.、]\s?(?!\d)| )|[①-⑳])/
const AUTHOR = /(?<=\p{Script=Han}{2}) \p{Script=Han}{2,3}$/u

export function guessReciteSubjectTitle(text: string): { subject: string; title: string } {
  const lines = text.split('\n').map((line) => line.trim())
  const first = lines.find((line) => line && !NO_TITLE.test(line))?.replace(NUMBERING, '') ?? ''
  const isShort = cutToWidth(first, MAX_TITLE) === first
  // A poem may stand in one line with its title: 赠汪伦 李白乘舟将欲行，忽闻岸上踏歌声。
  const [start = ''] = isShort
    ? [first.replace(AUTHOR, '')]
    : first.split(/[，。！？；]|(?<=\p{Script=Han}) /u)
  const title = /《([^《》]+)》/.exec(first)?.[1] ?? start
  const letters = text.match(/[a-z]/gi)?.length ?? 0
  const subject = letters > text.length / 2 ? '英语' : /[=×÷]/.test(text) ? '数学' : '语文'
  return { subject, title: cutToWidth(title, MAX_TITLE).replace(/[，。；,.;]$/, '') }
}
