/** What stands before a task in a message and says nothing of it, as 今天的数学作业是 does. */
import { SUBJECT_NAMES } from '../../common/assignment/subjects'
import { typeWords } from '../../common/assignment/typeWords'
import { lexicon, type Word } from '../../common/text/lexicon'
import { sure } from './subjectWords'

/**
 * - `subject`, `homework` and the name of a `class` announce tasks.
 * - What `ends` is over wherever it stands, and so is all behind a `please`: 请孩子….
 * - What `may` end begins other words as well, such as 重要句子 and 老师节, so a task has to begin behind it.
 * - `link` is the same as `may`, and `tie` as what it is tied to; both only stand behind another one.
 */
type Kind = 'subject' | 'class' | 'homework' | 'ends' | 'please' | 'may' | 'tie' | 'link'

const opening = lexicon<Kind>(`
subject   ${SUBJECT_NAMES.join(' ')}
-         道法 数学书 语文书 英语书
homework  作业 家庭作业 书面作业 课后作业 课堂作业 周末作业 口头作业 回家作业 寒假作业 暑假作业 国庆作业 假期作业 任务 清单
homework  homework
ends      今天 今日 今日份 今晚 今早 明天 明日 明晚 明早 昨天 昨晚 近期 最近 本周 这周 下周 上周 上周# 周# 周日 周天 周末 星期#
ends      星期日 星期天 本周# 这周# 下周# 本周日 这周日 下周日 上周日 这周末 下周末 上周末 早上 上午 中午 下午 晚上 每天 每日 #点 #点半 晚#点 晚上#点
ends      早#点 #:# #:#:# #月#日 #月#号 #年#月#日 #日 #号 20#/#/# 20#-#-# 20#.#.# #.#日 #.#作业 #.#-#.#作业
ends      （#.#） (#.#) （#.#-#.#） (#.#-#.#) 回家 回到家 回去 放学 放学回家 到家 在家 晚饭 吃完饭 吃完晚饭 饭后
ends      亲爱的 尊敬的 你好 您好 家长好 老师好 大家好 朋友们好 家长们好 同学们好 孩子们好 早上好 上午好 中午好 下午好 晚上好 早安 周末愉快 辛苦了 谢谢
please    请 麻烦 协助 指导 督促 记得 别忘了 不要忘记 认真 按时 继续 务必 需要 只需 只要 只有 布置 布置了 完成 做好
please    以下 以下练习 以下作业 以下任务 以下内容 下面的练习 本次 首先 然后 还有 另外
may       各位 所有 所有人 @所有人 @全体成员 全体 大家 家长 老师 同学 小朋友 朋友 孩子 宝贝 宝爸 宝妈 妈妈 爸爸 我妈 我爸
may       学校 班级 班 everyone parents hello hi dear today tonight
class     #班 （#）班 (#)班 #年级 #（#）班 初# 高#
may       通知 提醒 提示 公告 重要 温馨 转发 接龙 #接龙 打卡 注意 注意了 收到请回复
may       早读 课前 饭前 睡前 让 叫 需 要 先 再 嗯 啊 呃 额 哦 那个 那个什么 这个 就是 对了 我要 我要写一篇 我想 我得 我先
may       我还有 我还要 我有 我今天 我们要 我们今天 我们明天 要我 让我 让我们 让我们做 叫我们 要求我们 帮我 帮我记 帮我登记
may       登记 记一下 一下 我们 要交的
tie       的 们 前 之前 以前 后 之后 以后
link      是 为 有 就 去 得 要求 说 说了 留了 留的 写了 做了 课 的话 内容 如下 安排 汇总 来啦 来了 一项
`)

/** How much there is to do, or the title of it. */
export const amounts = lexicon<'amount'>(`
amount  《 #道 #遍 #页 #篇 #张 #套 #课 #单元 #组 #幅 #首 #题 #章 #节 #回 #版 #期 unit# lesson# module# part# page#
amount  p# u# m# 道法
`)

/** What a task may begin with besides such amounts and the words that tell its subject or type. */
const others = lexicon<'begin'>(`
begin  ${SUBJECT_NAMES.join(' ')}
begin  写 做 把 将 用 给 陪 订正 学 改 练 推荐 重做 熟读 大声 补 自己 和 跟 交 提交 课本 课后 课外 课文 课题 阅读 书上 补充
begin  第# 小 前# 后# #号卷 #号本 请假 请柬 请帖 请教 先乘除 每日一题 每日一练 周#卷 周#练 周#测 周#报 周#作文 周末卷 周末练 周末小 周末测 周末检测 24点
`)

const LONGEST_WORD = 16

/** How long the first word is where a text begins with a task. */
const beginning = (text: string): number =>
  Math.max(
    ...[typeWords, sure, amounts, others].map((find) => {
      const [word] = find(text.slice(0, LONGEST_WORD))
      return word?.at === 0 ? word.text.length : 0
    }),
  )

/** 补昨天没写完的 begins as tasks do, unlike 我看看啊. */
export const beginsTask = (text: string): boolean => beginning(text) > 0

function isOver(words: readonly Word<Kind>[], behind: string): boolean {
  // 孩子们的 is no surer than 孩子.
  const { kind, text } = words.findLast(({ kind }) => kind !== 'tie')!
  const rest = behind.trimStart()
  // Words of English stand apart.
  if (!/^[\p{L}\p{N}]/u.test(/^[a-z]/i.test(text) ? rest : behind)) return true
  // 数学练习册, 三年级试卷 and 寒假作业第8页 are called so, unlike 数学：练习册.
  if (kind === 'subject' || kind === 'class' || (kind === 'homework' && /^(?:p|第|\d)/i.test(rest)))
    return false
  if (kind === 'ends' || kind === 'please' || beginning(rest) > 0) return true
  return kind !== 'homework' && words.some(({ kind }) => kind === 'please')
}

/** What may stand between an opening and the task, unlike a sign of its own: -3的相反数, △ABC. */
const MARKS = /^(?:[\s，。、；：！？…,.;:!?~～·•*#@&|｜→】）)\]”’》>_/]|[-—–]+(?!\d))*/

/** How much of a clause stands before its task, and whether that announces homework. */
export function openingOf(clause: string) {
  const words: Word<Kind>[] = []
  let end = 0
  let length = 0
  let ofHomework = false
  for (const word of opening(clause)) {
    const { kind, text, at } = word
    if (/[\p{L}\p{N}《“]/u.test(clause.slice(end, at))) break
    if ((kind === 'link' || kind === 'tie') && words.length === 0) break
    // 作业本 is no 作业, and 24点 no time.
    const task = beginning(clause.slice(at))
    if (task > text.length || (task === text.length && kind !== 'subject')) break
    words.push(word)
    end = at + text.length
    if (!isOver(words, clause.slice(end))) continue
    length = end
    ofHomework = words.some(({ kind }) => kind === 'homework')
  }
  const marks = MARKS.exec(clause.slice(length))![0]
  return {
    length: length + marks.length,
    ofHomework,
    ofSubject: words.some(({ kind }) => kind === 'subject'),
  }
}
