/** What is to be done according to a text that was typed, spoken or copied from the class's chat. */
import { withoutTitles } from '../../common/assignment/bookTitles'
import { SUBJECT_NAMES, subjectsIn } from '../../common/assignment/subjects'
import { codeInWords } from '../../common/assignment/typeWords'
import { lexicon } from '../../common/text/lexicon'
import { withoutItemNumbers } from './listItems'
import { subjectByWords, sure } from './subjectWords'
import { amounts, beginsTask, openingOf } from './taskOpening'

/**
 * Clauses that speak of homework, but give none: what has happened, what is asked, why, and that there is nothing. An
 * `aside` has nothing to do with it: weather, health, praise and good wishes. An `errand` such as 明天带水彩笔 is
 * homework only where nothing else is to be done.
 */
const telling = lexicon<'told' | 'aside' | 'errand'>(`
told  了 啦 没有 没作业 没留 没布置 无 已 什么 哪 吗 请问 想问 问今天 成绩 不够 不理想 因为 因病 因故 由于 学过 忘带 没带 学校将
told  ^家长签字 ^签字 ^考
-     了解 忘了 发了 留了 布置了 除了 为了 没有写完 没有完成 没有背 无理数 无机 无脊椎 有无 哪吒 已学 什么是 学过的
told  已学完
-     ^考试卷 ^考卷 ^考点 ^加油站
aside 防护 感谢支持 ^打扰 天气转 天气变 天气冷 天气热 降温 升温 ^下雨 ^下雪 ^刮风 湿滑 添衣 多穿 保暖 感冒 流感 发烧 嗓子 ^洗手 勤洗手 多喝水 带伞 带雨伞 带雨衣 戴口罩
aside 很 非常 特别 有点 越来越 挺好 挺不错 比较少 比较多 比较难 真乖 真棒 不错 有进步 进步真 祝大家 祝孩子 祝同学 祝各位 先别
-     很*的 很久很久 非常*的 非常规 非常用 特别*的 特别行政区 有点*的
aside 反馈了 辛苦 配合 ^加油 不着急 慢慢来 早点休息 早点睡 晚安
aside 我打字 打字说 打字发 重新打 再打 打一遍 说一遍 再说一次 重新说 重新发 重发 再发一遍 发文字 发错 模糊 不清楚 看不清 听不清 没拍 拍不清
aside 随时找 随时问 私信 注意安全 看这里 ^班级群 ^（班级群 刚发的 刚刚发的 发晚了 发迟了 ^补充一下 忘了说 忘说了 ^表扬 ^来自 ^（来自 接孩子 放学早 放学晚 ^不多 ^作业不多 ^作业不少 ^就这些 ^等下 ^等一下 长话短说 说得少
errand ^带 ^穿 课带 课穿 回执 报名
-      ^带*的 ^穿*的
`)

/** What stands behind a task and says nothing more of it. */
const closing = lexicon<'tail'>(`
tail  即可 就行 就可以 就行了 写完 做完 写好 做好 完成 独立完成 认真完成 按时完成 签字 家长签字 请*签字 给*签字 让*签字 找*签字 并 请 谢谢 哈 哦 吧 啦
-     读书吧 没写完 没做完 没完成 未完成 抄写在*上
tail  写在*上 做在*上 发*群里 明天*检查 明早*检查 明天交 明早交 后天交 今晚交 周#交 下周#交 明天上交 明天带来 周#带来
`)

const TEXT_READ = 10_000
const LINE_READ = 200

export interface Task {
  /** Its first clause, without what stands before it. */
  text: string
  /** All of its item, from there on. */
  line: string
  /** Everything before it, such as a heading that names the subject. */
  before: string
}

interface Clause extends Task {
  /** Right below a heading everything is a task. */
  isHeaded: boolean
  /** 今天的作业： stands before it, which ends everything that was told until then. */
  isAnnounced: boolean
}

/** 语：, 数： and 英： head the lists of a class. */
const SHORT_NAMES: Readonly<Record<string, string>> = {
  语: '语文',
  数: '数学',
  英: '英语',
  物: '物理',
  化: '化学',
  生: '生物',
  史: '历史',
  地: '地理',
  政: '政治',
}

/** [数学] and [选做] are no pictures. */
const MARKED = new RegExp(`^(?:${SUBJECT_NAMES.join('|')})$|[做题业]$`)

const ENDS = /[，。；！？\n]/
const endOf = (text: string) => text.split(ENDS).at(-1)!

/** 抄写✏️第3课 and 练习册第3课📖第8页 go on behind the picture, unlike 大家都很专心👏口算一页 and 口算一页👍谢谢. */
const isWithin = (before: string, behind: string): boolean =>
  givesTask(before) &&
  (bareLine(before).length <= 4 || amounts(behind.slice(0, 9).replace(/^\s*第?/, ''))[0]?.at === 0)

/** Without the pictures of a chat, and with a sign between the subjects of one line: 数学口算 语文抄词语. */
function tidied(text: string): string {
  const given = text
    .slice(0, TEXT_READ)
    .replace(/\r\n?/g, '\n')
    .replace(/\[(\p{Script=Han}{1,4})\]/gu, (_, name: string) => (MARKED.test(name) ? ` ${name} ` : ' '))
    .replace(/(\d)\uFE0F?\u20E3/g, '$1、')
  const plain = withoutItemNumbers(given)
    .replace(/(?:[\u2600-\u27BF\uFE0F]|[\u{1F000}-\u{1FAFF}])+/gu, (picture, at: number, whole: string) =>
      isWithin(endOf(whole.slice(Math.max(0, at - 20), at)), whole.slice(at + picture.length)) ? ' ' : '。',
    )
    .replace(/(^|[\s；;。])([语数英物化生史地政])([:：])/g, (_, gap: string, name: string, colon: string) =>
      [gap, SHORT_NAMES[name], colon].join(''),
    )
  return subjectsIn(plain)
    .slice(1)
    .filter(({ at }) => /[^\S\n]|、/.test(plain[at - 1]!))
    .reduceRight((done, { at }) => `${done.slice(0, at - 1)}；${done.slice(at)}`, plain)
}

/** What belongs together, such as 《那一刻，我长大了》, 第1,3题 or 第3课～第5课, or else the sign that ends a clause. */
const CUT = new RegExp(
  [
    String.raw`《[^《》\n]{0,60}》|“[^“”\n]{0,60}”|（[^（）\n]{0,60}）|\([^()\n]{0,60}\)`,
    String.raw`#\s?(?:单元|[页课题章节天回])?\s?[～~]\s?(?:第|p|unit)?\s?#`.replaceAll(
      '#',
      '[\\d一二三四五六七八九十]+',
    ),
    String.raw`\d+(?:\s?[:：，,．/]\s?\d+)+|p\.\s?\d+`,
    String.raw`([，。；！？,;!?:：\n～~]|…{1,9}|\.(?:\s|$))`,
  ].join('|'),
  'gi',
)
const ITEM_END = /[；;\n]/

const tellingIn = (text: string) => telling(withoutTitles(text).replace(/（[^（）]*）/g, ''))
const isTold = (text: string) => tellingIn(text).some(({ kind }) => kind !== 'errand')
const isErrand = (text: string) =>
  codeInWords(text) === 'other' && tellingIn(bareLine(text)).some(({ kind }) => kind === 'errand')
const dropErrands = (text: string) =>
  text.replace(/[^，。；！？：:\n]+/g, (clause) => (isErrand(clause) ? '' : clause))
const isRemark = (text: string) => telling(text).some(({ kind }) => kind === 'aside')
const isTask = (text: string) => !!codeInWords(text) || amounts(text).length > 0
const givesTask = (text: string) => isTask(text) && !isTold(text)
/** 做完拍照 */
const isEnding = (text: string) => closing(text)[0]?.at === 0

/** Whether a label names a task: 作文, but not 我打字说一遍. */
const isNamed = (label: string) => !isTold(label) && (isTask(label) || !!subjectByWords(label))

/** The item that a clause begins. */
function itemAt(text: string, at: number, clause: string): string {
  const rest = text.slice(at, at + LINE_READ)
  const end = rest.slice(clause.length).search(ITEM_END)
  return end < 0 ? rest : rest.slice(0, clause.length + end)
}

/** 妈妈，语文作业: nothing stands below the heading, so it is all that he has to say. */
function headingAsTask(text: string, isAnnounced: boolean): Clause {
  const from = subjectsIn(text).at(-1)?.at ?? 0
  const heading = text.slice(from).trim()
  return { text: heading, line: heading, before: text.slice(0, from), isHeaded: false, isAnnounced }
}

function clausesOf(text: string): Clause[] {
  const clauses: Clause[] = []
  let isHeaded = false
  let isAnnounced = false
  let from = 0
  const ends = [...text.matchAll(CUT)].filter(([, sign]) => sign)
  for (const { index, 1: sign = '' } of [...ends, { index: text.length, 1: '' }]) {
    const { length, ofHomework, ofSubject } = openingOf(text.slice(from, index))
    const isHeading = ofHomework || ofSubject
    const at = from + length
    const clause = text.slice(at, index).trim()
    const isLabel = /[:：]/.test(sign)
    const isOfTask = isLabel ? isNamed(clause) : isTask(clause)
    // 作文：我的妈妈 is one task, but 李老师： and 必做： say nothing of it.
    if (isLabel && isOfTask && !/[:：]/.test(clause) && text[index + 1] !== '\n') continue
    from = index + sign.length
    isAnnounced ||= ofHomework && !ofSubject && (!clause || isOfTask)
    if (!clause || (isLabel && !isOfTask)) {
      // Between 作业： and ① stands nothing that would end the heading.
      if (clause || isHeading) isHeaded = isHeading
      const isLast = !/[\p{L}\p{N}]/u.test(text.slice(index))
      if (ofSubject && !clause && isLast) clauses.push(headingAsTask(text.slice(0, at), isAnnounced))
      continue
    }
    clauses.push({
      text: clause,
      line: itemAt(text, at, clause),
      before: text.slice(0, at),
      isHeaded: isHeaded || (ofHomework && isOfTask),
      isAnnounced,
    })
    isHeaded &&= isTold(clause)
  }
  return clauses
}

/** The first task of a text; nothing when all of it are greetings and headings. */
export function firstTask(text: string): Task | undefined {
  const clauses = clausesOf(tidied(text))
  const given = clauses.filter((clause) => !isTold(clause.text) && (clause.isHeaded || isTask(clause.text)))
  // 明天带水彩笔。口算一页
  const work = given.filter(({ text }) => !isErrand(text))
  const tasks = work.length > 0 ? work : given
  // 天气转凉，请注意添衣。亚洲地形图填图
  const ofSubject = clauses.find(({ text }) => !isTold(text) && sure(text).length > 0)
  const first = tasks.find(({ isAnnounced }) => isAnnounced) ?? tasks[0]
  // 周五亲子运动会。语文作业：练字一页. What the school does may only be told before the homework.
  const isAside = first && !first.isHeaded && codeInWords(first.text) === 'other'
  return (
    (isAside ? tasks.find(({ isHeaded }) => isHeaded) : undefined) ??
    first ??
    ofSubject ??
    clauses.find(({ text }) => beginsTask(text) && !isRemark(text) && !isEnding(text)) ??
    clauses.find(({ text }) => !isRemark(text)) ??
    clauses[0]
  )
}

/** 明天美术课带剪刀 says nothing of the homework that it is told with. */
export const withoutErrands = ({ text, line, before }: Task): Task => ({
  text,
  line: text + dropErrands(line.slice(text.length)),
  before: dropErrands(before),
})

const subjectsOutsideTitles = (text: string) => subjectsIn(withoutTitles(text))

/** A message without the clauses that only tell something, such as of another lesson: they say nothing of its task. */
export const withoutTold = (text: string): string =>
  withoutTitles(text)
    .split(ENDS)
    .filter((clause) => !isTold(clause))
    .join('，')

/** The first subject that a sentence names, but not in the title of a book. */
export const subjectNamed = (text: string): string | undefined => subjectsOutsideTitles(text).at(0)?.subject

/** The subject that is named beside a task, as in 复习第一单元，明天考语文, but not with a task of its own. */
export const subjectBeside = ({ line }: Task): string | undefined =>
  line
    .split(/[，。；！（）]/, 10)
    .filter((part) => /[考测]/.test(part) || !codeInWords(part))
    .map(subjectNamed)
    .find(Boolean)

/** The subject named in a task or, nearest to it, before. */
export const subjectOfTask = ({ text, before }: Task): string | undefined =>
  subjectNamed(text) ?? subjectsOutsideTitles(before).at(-1)?.subject

/** What is left of a line without greetings and headings. */
export function bareLine(line: string): string {
  const text = withoutItemNumbers(line)
  return text.slice(openingOf(text.slice(0, LINE_READ)).length).trim()
}

/** A task without the words that only end it. */
export function withoutClosing(task: string): string {
  let end = task.length
  for (const { text, at } of closing(task).reverse()) {
    if (at + text.length < end || at < 2) break
    end = at
  }
  return task.slice(0, end).trim()
}
