/** What is to be done according to a text that was typed, spoken or copied from the class's chat. */
import { withoutTitles } from '../../common/assignment/bookTitles'
import { subjectsIn } from '../../common/assignment/subjects'
import { codeInWords } from '../../common/assignment/typeWords'
import { subjectByWords } from './subjectWords'

const SUBJECT = String.raw`(?:语文|数学|英语|英文|物理|化学|生物|历史|地理|政治|道德与法治|思想品德|科学|信息技术|信息科技|美术|音乐|体育|劳动)`
const DAY = String.raw`(?:今[天日晚早]|近期|最近|明[天日晚早]|昨[天日晚]|[本这下]?周[一二三四五六日天末](?!卷|练|测|报|作文)|星期[一二三四五六日天]|\d{4}\s?[年./-]\s?\d{1,2}\s?[月./-]\s?\d{1,2}\s?[日号]?|\d{1,2}月\d{1,2}[日号]?|\d{1,2}-\d{1,2}(?=\s+\d{1,2}[:：])|\d{1,2}\.\d{1,2}(?=\s|作业|日|[-~—至到]\s?\d|$)|\d{1,2}[:：]\d{2}(?::\d{2})?|(?:早上|上午|中午|下午|晚上)(?!好)|\d{1,2}点半?(?=之?前))`
const PEOPLE = String.raw`(?:家长|同学|小朋友|朋友|宝贝|孩子|宝爸|宝妈|爸爸妈妈|大家|老师|您|你)(?:朋友)?们?`
const WORK = String.raw`(?:(?:家庭|书面|课后|课堂|周末|口头|回家)?作业|任务)`
const STOP = String.raw`\s*(?:[:：，,。.！!~～、]+\s*|\s+|$)`

/** What stands before a task and says nothing of it; each is taken from the beginning as long as one fits. */
const BEFORE = [
  // Who writes, whom to, and when.
  String.raw`#?接龙[:：\s]+`,
  String.raw`(?:妈妈|爸爸|老师)[\s，,]+`,
  String.raw`孩子(?=[今明])`,
  String.raw`(?:[一二三四五六七八九]年级|[初高][一二三])(?=${SUBJECT})`,
  String.raw`@[^\s@，,。：:]{1,20}\s*`,
  String.raw`[\p{L}]{1,6}(?:老师|主任|妈妈|爸爸)(?:\s?[-—(（]\s?${SUBJECT}\s?[)）]?)?\s*[:：，,]`,
  `${DAY}(?:之前|以前|前|起|的)?`,
  String.raw`(?:hi|hello|嗨)?\s?(?:尊敬的|亲爱的|辛苦)?(?:各位|所有|全体)?${PEOPLE}(?:和同学们)?[，,]?(?:[早中下晚]上?午?好|[您你大]?家?好|上午好|周末愉快|辛苦了?|注意了?)?${STOP}`,
  String.raw`(?:[早中下晚]上?午?好|您好|大家好|周末愉快|收到请回复|(?:(?:hi|hello|dear|good (?:morning|afternoon|evening)),?\s?)?(?:everyone|everybody|boys and girls|parents))${STOP}`,
  String.raw`(?:温馨|学校|重要|放假)*(?:通知|提示|提醒|转发|公告)了?${STOP}`,
  // 理综作业提醒：, 本周劳动清单：, but not 一课一练：.
  String.raw`(?!道法)[^\s，。！,:：]{0,16}(?:作业|任务|清单|安排|布置|通知|提醒|提示|接龙|打卡)(?:如下|内容|忘记发了)?(?:[（(][^）)\n]{1,12}[)）])?\s*[:：]\s*`,
  // Only a heading: 英语作业 above the list, but not in 英语作业本第3页.
  String.raw`(?:[一二三四五六七八九]年级|[初高][一二三])?(?:[（(]?\d{1,2}[)）]?班)?的?${SUBJECT}(?:老师)?(?:课)?(?:的话|的)?(?:今[日天])?${WORK}?(?:如下|内容|清单)?(?:是|为|要|就|[:：]\s*|—{1,2}|\s+|$|(?=\d{1,2}[、．.]\D)|(?<=作业|任务)(?:[，,]|(?=练习|口算|课|书本|第|\d+页|[写抄背读做])|(?=[（(【]))|(?=${DAY}))`,
  String.raw`(?:的|有|份|本次)?${WORK}(?:内容|清单|布置|安排|汇总|公示|来[啦了])?(?:如下|是|有)?(?:[:：，,～~！!]+\s*|(?<=有)|\s+|$|(?=[（(【]|是|${DAY}))`,
  String.raw`上(?=第.{1,3}课)`,
  String.raw`(?:以下|如下|下列)[^:：，。\n]{0,8}[:：]\s*`,
  // 没抄的同学看这里
  String.raw`(?:${SUBJECT}课?)?(?:没有?|未)[^，。\s]{1,6}的(?:同学|孩子|小朋友)(?=请|看这里)(?:看这里)?`,
  String.raw`[a-z' ]{0,20}homework[a-z ]{0,14}[:：]\s*`,
  String.raw`[^\s，。,:：《》]{0,12}(?<!主要)(?:内容|计划|安排|清单)$`,
  // Spoken words around it.
  String.raw`(?:是(?!否)|嗯+|啊+|呃+|额|哦|那个(?:什么)?|这个|什么|就是|然后|对了|还有|首先|先)[，,、\s]*`,
  String.raw`(?:转发?|班长|(?:[\p{L}]{1,4})?课代表|班主任)[:：]`,
  String.raw`(?:各班(?:同学)?注意[:：，,]?|布置的)`,
  String.raw`我?(?:已经)?[写做]完[^，。\s]{0,8}了[，,]?(?:现在|接下来)(?:要|想)?(?:写|做)?`,
  String.raw`我(?:们)?今?天?(?:想要?|要|得|需要|有)(?:写|做)?(?:${WORK}[，,]?)?(?:是|要)?`,
  String.raw`(?:我们?)?(?:${SUBJECT})?老师(?:今天)?(?:说了?|让|叫|要求|(?:布置|留|发)了?)(?:我们|大家)?(?:今天|明天|回家)?(?:要|去)?`,
  String.raw`(?:你)?帮我(?:登记|记|写|加)(?:一下|上|一?个)?(?:新的?)?(?:${WORK}[，,：:])?`,
  String.raw`(?:请|让|叫|督促|提醒)+(?:大家|各位|每位|${PEOPLE})?(?:同学|家长|孩子)?们?(?:认真|按时|今晚|继续|务必|回家)*`,
  String.raw`(?:完成|要|做好|(?:做|写)(?=[^，。]{0,4}(?:口算|练习|卷|作业)))(?!形)(?:一下)?`,
]
const HEAD = new RegExp(`^(?:${BEFORE.join('|')})`, 'iu')

/**
 * Clauses that speak of homework, but give none: what has happened, what is asked, why, that there is nothing, and what
 * becomes of it.
 */
const ASIDE =
  /^(?:无$|没有$|.{0,8}(?:没有?|无)[^，]{0,4}作业|.{0,6}有.{0,4}作业$|.{0,20}(?:(?<!为|[发留置][下去到]{0,2})了(?!解)|[啦啊呀]$|得(?:比较|不|很))|.{0,8}学习?[过完]|.{0,14}没带|.{0,12}(?:是什么|哪一?[页课项]|哪些$|吗$)|[^，]{0,12}已经?(?:完成|[做写]完)|.{0,12}(?:成绩|不太|不够|不理想)|(?!订正|改).{0,10}(?:测验|考试|测试)$|学校(?:将|定|决定)|为(?!主题)|由于|因为?|.{0,6}签字|.{0,4}(?:带[回来]|准备好|抽背)$|[^，]{0,12}[:：]$)/
/** A text may open with a heading of any length. */
const LINE_READ = 200
const LINES_READ = 30
const TEXT_READ = 10_000

const NUMBER =
  /^(?:[①-⑳]|[一二三四五六七八九十]{1,2}[、．]|[（(]\s?\d{1,2}\s?[)）]|\d{1,2}(?:[、．)）]|\.(?!\d))|[-—•·*])\s*/

/** How much there is to do, or the title of it. */
const AMOUNT =
  /《|[\d一二两三四五六七八九十百]\s?(?:道|遍|页|篇|张|套|课|单元|组|幅|首|题|章|节)|\b(?:unit|lesson|module|part|page|p)\s?\d/i

/** 必做： or 妈妈帮我登记：, but not 作文： or 第二题：, which belong to the task. */
function withoutLabel(text: string): string {
  const label = /^(?!道法)([^，。；！？:：《》\n]{1,20})[:：](?=.*\p{L}{2})/u.exec(text)
  return !label || codeInWords(label[1]!) || AMOUNT.test(label[1]!) || subjectByWords(label[1]!)
    ? text
    : text.slice(label[0].length)
}

/** The line without marks of its number, pictures of the chat, greetings, days, and headings. */
export function bareLine(line: string): string {
  let text = line
    .slice(0, LINE_READ)
    .replace(/\[[\p{Script=Han}]{1,4}\]/gu, ' ')
    .replace(/[\p{Extended_Pictographic}\uFE0F]/gu, (sign) => (/[\d©®]/.test(sign) ? sign : ' '))
    .replace(/(\d)\s?\u20E3/g, '$1、')
    .trim()
  for (let rounds = 0; rounds < 20 && text; rounds++) {
    const label = /^(?:[【（([]|#(?=[^#\n]{1,20}#))([^】）)\]#]{1,20})[】）)\]#]\s*/.exec(text)
    const headed = label && !bareLine(label[1]!) ? text.slice(label[0].length) : text
    const next = withoutLabel(headed.replace(HEAD, ''))
      .replace(NUMBER, '')
      .replace(/^[\s，,。.、:：；;！!]+/, '')
    if (next === text) break
    text = next
  }
  return text
}

/** A sign that ends a clause; in 第1,3题 and 3.5 it doesn't. */
const CLAUSE =
  /(?<=.{4})(?=然后|还有)|[。；！？;!?①-⑳]|(?<!\d)，|，(?!\d)|,(?!\d)|\.(?=\s|$)|(?<!\b(?:[Uu]nit|[Ll]esson|[Mm]odule|[Pp]age))\s(?=\d{1,2}(?:[、．]|\.(?!\d)))|[:：](?=\s?(?:[①-⑳]|\d{1,2}[、．]))/
/** 《那一刻，我长大了》 is one name. */
const NAMES = /《[^《》\n]{1,40}》|“[^“”\n]{1,40}”|（[^（）\n]{1,40}）/g

function firstClause(text: string): string {
  const end = text.replace(NAMES, (name) => '名'.repeat(name.length)).search(CLAUSE)
  return (end < 0 ? text : text.slice(0, end)).trim()
}

/** The next item of a list in one line. */
const ITEM = /[；;①-⑳]|(?<!\d)\d{1,2}(?:[、．)）]|\.(?!\d))(?!\d)/

export interface Task {
  /** Its first clause, without what stands before it. */
  text: string
  /** All of its line. */
  line: string
  /** Everything before it, such as a heading that names the subject. */
  before: string
}

/** What a list of homework begins with: its items need no other sign. */
const LISTED = new RegExp(
  String.raw`(?:作业|任务|道法|${SUBJECT})[^，。\n]{0,12}[:：\n是为—]\s*(?:[①-⑳]|\d{1,2}[、．.)）])?\s*$`,
)
/** 今天的作业： ends everything that was told before. */
const ALL_LISTED =
  /(?:^|[，。！\s])(?:[今本][天日晚周]|周末)?的?作业(?:如下|是|为)?[:：\n]?\s*(?:[①-⑳]|\d{1,2}[、．.)）])?\s*$/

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

/** 数学订正卷子 语文抄词语 */
const SUBJECTS_IN_LINE = new RegExp(String.raw`^.{0,60}${SUBJECT}.{2,60}[^\S\n]${SUBJECT}.*$`, 'gm')
const SPACE_BEFORE_SUBJECT = new RegExp(String.raw`(?<=${SUBJECT}.{2,60})[^\S\n]+(?=${SUBJECT})`, 'g')

/** Writes out 语：, 数： and 英：, which head the lists of a class, and parts 1、抄词语2、口算 of one line. */
const withBreaks = (text: string) =>
  text
    .replace(
      /(^|[\s；;。])([语数英物化生史地政])(?=[:：])/g,
      (_, gap: string, name: string) => gap + SHORT_NAMES[name]!,
    )
    .replace(SUBJECTS_IN_LINE, (line) => line.replace(SPACE_BEFORE_SUBJECT, '；'))
    .replace(/^.{0,20}1[、．.].*$/gm, (line) =>
      line.replace(/(?<=\p{Script=Han})(?<!第)(?=[2-9][、．.](?!第)\p{Script=Han})/gu, '；'),
    )

/** The first task of a text; nothing when all of it are greetings and headings. */
export function firstTask(text: string): Task | undefined {
  const found: { task?: Task; told?: Task; first?: Task } = {}
  for (const clause of clausesOf(withBreaks(text.slice(0, TEXT_READ)))) {
    const before = clause.before.slice(-40)
    if (ASIDE.test(withoutTitles(clause.text))) found.first ??= clause
    else if (LISTED.test(before) && (!found.task || ALL_LISTED.test(before))) return clause
    else if (!found.task) {
      const code = codeInWords(clause.text)
      // 请带好圆规。作业：口算一页. What is to be brought or watched may only be told before the homework.
      if (code === 'other') found.told ??= clause
      else if (code || AMOUNT.test(clause.text)) found.task = found.told ?? clause
      found.first ??= clause
    }
  }
  return found.task ?? found.told ?? found.first
}

function* clausesOf(text: string): Generator<Task> {
  const lines = text.trim().split(/\r\n?|\n/, LINES_READ)
  for (const [at, line] of lines.entries()) {
    const whole = bareLine(line)
    for (let rest = whole; rest;) {
      const clause = firstClause(rest)
      const start = Math.max(0, line.lastIndexOf(clause))
      // Another item of the same line tells nothing of this one.
      const next = whole.slice(whole.indexOf(clause) + clause.length).search(ITEM)
      const item = next < 0 ? whole : whole.slice(0, whole.indexOf(clause) + clause.length + next)
      if (clause)
        yield { text: clause, line: item, before: [...lines.slice(0, at), line.slice(0, start)].join('\n') }
      rest = bareLine(rest.slice(Math.max(1, clause.length + 1)))
    }
  }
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
