/** What is to be done according to a text that was typed, spoken or copied from the class's chat. */
import { withoutTitles } from '../../common/assignment/bookTitles'
import { SUBJECT_NAMES, subjectsIn } from '../../common/assignment/subjects'
import { codeInWords } from '../../common/assignment/typeWords'
import { lexicon } from '../../common/text/lexicon'
import { subjectByWords } from './subjectWords'

/**
 * What stands before a task and says nothing of it. `homework` announces tasks, and a `subject` does so unless its task
 * follows at once, as in 数学练习册. A `link` only stands behind one of the others.
 */
const opening = lexicon(`
subject   ${SUBJECT_NAMES.join(' ')}
-         道法 数学书 语文书 英语书
homework  作业 家庭作业 书面作业 课后作业 课堂作业 周末作业 口头作业 回家作业 任务 清单 homework today's*homework
-         作业本 作业册 作业纸 作业单 作业题 作业网 作业帮 家庭作业本 课堂作业本 课后作业本 寒假作业第 暑假作业第 任务单
when      今天 今日 今日份 今晚 今早 明天 明日 明晚 明早 昨天 昨晚 近期 最近 本周 这周 下周 上周 周# 周日 周天 周末 星期#
when      星期日 星期天 早上 上午 中午 下午 晚上 寒假 暑假 国庆 假期 每天 每日 之前 以前 前 #点 #点半 #:# #:#:#
when      #月#日 #月#号 #年#月#日 #日 #号 #/#/# #-#-# #.#.# #.#日 #.#作业 #.#-#.# （#.#） (#.#)
-         周#卷 周#练 周#测 周#报 周#作文 周末卷 周末练习 每日一题 每日一练 24点 前#
who       各位 所有 所有人 @所有人 @全体成员 全体 大家 家长 老师 同学 小朋友 朋友 孩子 宝贝 宝爸 宝妈 妈妈 爸爸 我妈 我爸 们
who       学校 班级 班 #班 （#）班 (#)班 #年级 #（#）班 初# 高# everyone parents boys*and*girls
-         孩子的 妈妈的 爸爸的 朋友的 妈妈和 爸爸和 家长会 家长签字 同学会 大家庭
greeting  亲爱的 尊敬的 你好 您好 家长好 老师好 大家好 早上好 上午好 中午好 下午好 晚上好 早安 周末愉快 辛苦了 谢谢
greeting  hi hello dear good*morning good*afternoon good*evening
notice    通知 提醒 提示 公告 重要 温馨 转发 接龙 #接龙 打卡 注意 注意了 收到请回复
please    请 麻烦 让 叫 督促 记得 别忘了 不要忘记 认真 按时 继续 务必 需 需要 要 只需 只要 只有 布置 布置了 完成 做好
please    回家 回去 在家 以下 以下练习 以下作业 以下任务 以下内容 本次 先 再 首先 然后 还有 另外 一篇 一份 一张
-         请假 请柬 让我们荡起双桨 要点 要闻 先秦 再见 再别康桥
spoken    嗯 啊 呃 额 哦 那个 那个什么 这个 就是 对了 我要 我要写一篇 我想 我得 我先 我还有 我还要 我有 我今天 我们要
spoken    我们今天 我们明天 让我 让我们 让我们做 叫我们 要求我们 帮我 帮我记 帮我登记 登记 记一下 一下
-         我有一
list      #、 #． #） #) （#） (#) ① ② ③ ④ ⑤ ⑥ ⑦ ⑧ ⑨ ⑩
link      是 为 有 的 就 去 得 要求 说 说了 留了 写了 做了 我们 课 的话 内容 如下 安排 汇总 来啦 来了 一项
-         为什么 有理数 有机 有余数 有趣 有关 有氧 的地得 就业 得数 课本 课文 课时 课后 课外 课课练 课堂 课件 课内 课题 课前
`)

/** Clauses that speak of homework, but give none: what has happened, what is asked, why, and that there is nothing. */
const telling = lexicon<'told'>(`
told  了 啦 没有 没作业 没留 没布置 无 已 什么 哪 吗 请问 想问 问今天 成绩 不够 不理想 因为 因病 因故 由于 学过 忘带 没带 学校将
told  ^家长签字 ^签字
-     了解 忘了 发了 留了 布置了 除了 为了 没有写完 没有完成 没有背 无理数 无机 无脊椎 有无 哪吒 已学 什么是 学过的
told  已学完
`)

/** How much there is to do, or the title of it. */
const amounts = lexicon<'amount'>(`
amount  《 #道 #遍 #页 #篇 #张 #套 #课 #单元 #组 #幅 #首 #题 #章 #节 #回 #版 #期 unit# lesson# module# part# page#
amount  p# u# m# 道法
`)

/** What stands behind a task and says nothing more of it. */
const closing = lexicon<'tail'>(`
tail  即可 就行 就可以 写完 做完 写好 做好 完成 独立 认真 按时 签字 家长签字 请家长签字 并 请 谢谢 哈 哦 吧 啦
tail  写在*上 做在*上 发*群里 明天*检查 明早*检查 明天交 明早交 今晚交 周#交 明天带来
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

/** Without the pictures of a chat, and with a sign between the subjects of one line: 数学口算 语文抄词语. */
function tidied(text: string): string {
  const plain = text
    .slice(0, TEXT_READ)
    .replace(/\r\n?/g, '\n')
    .replace(/\[\p{Script=Han}{1,4}\]/gu, ' ')
    .replace(/(\d)\uFE0F?\u20E3/g, '$1、')
    .replace(/[\u2190-\u21FF\u2600-\u27BF\uFE0F]|[\u{1F000}-\u{1FAFF}]/gu, ' ')
    .replace(/(^|[\s；;。])([语数英物化生史地政])([:：])/g, (_, gap: string, name: string, colon: string) =>
      [gap, SHORT_NAMES[name], colon].join(''),
    )
  return subjectsIn(plain)
    .slice(1)
    .filter(({ at }) => /[^\S\n]|、/.test(plain[at - 1]!))
    .reduceRight((done, { at }) => `${done.slice(0, at - 1)}；${done.slice(at)}`, plain)
}

/** What belongs together, such as 《那一刻，我长大了》 or 第1、3题, or else the sign that ends a clause. */
const CUT = new RegExp(
  [
    String.raw`《[^《》\n]{0,60}》|“[^“”\n]{0,60}”|（[^（）\n]{0,60}）|\([^()\n]{0,60}\)`,
    String.raw`\d+(?:\s?[:：，,.、．/]\s?\d+)+|(?:unit|lesson|module|page|part|第)\s?\d+`,
    String.raw`([①-⑳]|\d{1,2}[、．.)）]|[，。；！？,;!?:：\n～~]|\.(?:\s|$))`,
  ].join('|'),
  'gi',
)
const ITEM_END = /[；;\n①-⑳]|\d{1,2}[、．)）]\D/

const isTold = (text: string) => telling(withoutTitles(text).replace(/（[^（）]*）/g, '')).length > 0
const isTask = (text: string) => !!codeInWords(text) || amounts(text).length > 0

/** How much of a clause stands before its task, and whether that announces homework. */
function openingOf(clause: string) {
  const kinds = new Set<string>()
  let length = 0
  let end = 0
  for (const { kind, text, at } of opening(clause)) {
    if (/[\p{L}\p{N}《“]/u.test(clause.slice(end, at)) || (kind === 'link' && !kinds.size)) break
    end = at + text.length
    kinds.add(kind)
    // 数学练习册 is called so, unlike 数学：练习册.
    if (kind !== 'subject' || !/^[\p{L}\p{N}]/u.test(clause.slice(end))) length = end
  }
  const marks = /^[^\p{L}\p{N}《“（(]*/u.exec(clause.slice(length))![0]
  return {
    length: length + marks.length,
    ofHomework: kinds.has('homework'),
    ofSubject: kinds.has('subject'),
  }
}

/** The item that a clause begins. */
function itemAt(text: string, at: number, clause: string): string {
  const rest = text.slice(at, at + LINE_READ)
  const end = rest.slice(clause.length).search(ITEM_END)
  return end < 0 ? rest : rest.slice(0, clause.length + end)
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
    const isOfTask = isTask(clause) || (isLabel && !!subjectByWords(clause))
    // 作文：我的妈妈 is one task, but 李老师： and 必做： say nothing of it.
    if (isLabel && isOfTask && !/[:：]/.test(clause) && text[index + 1] !== '\n') continue
    from = index + sign.length
    isAnnounced ||= ofHomework && !ofSubject && (!clause || isOfTask)
    if (!clause || (isLabel && !isOfTask)) {
      // Between 作业： and ① stands nothing that would end the heading.
      if (clause || isHeading) isHeaded = isHeading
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
  const tasks = clauses.filter((clause) => !isTold(clause.text) && (clause.isHeaded || isTask(clause.text)))
  const first = tasks.find(({ isAnnounced }) => isAnnounced) ?? tasks[0]
  // 请带好圆规。数学作业：口算一页. What is to be brought may only be told before the homework.
  const isAside = first && !first.isHeaded && codeInWords(first.text) === 'other'
  return (isAside ? tasks.find(({ isHeaded }) => isHeaded) : undefined) ?? first ?? clauses[0]
}

const subjectsOutsideTitles = (text: string) => subjectsIn(withoutTitles(text))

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
export const bareLine = (line: string): string =>
  line.slice(openingOf(line.slice(0, LINE_READ)).length).trim()

/** A task without the words that only end it. */
export function withoutClosing(task: string): string {
  let end = task.length
  for (const { text, at } of closing(task).reverse()) {
    if (at + text.length < end || at < 2) break
    end = at
  }
  return task.slice(0, end).trim()
}
