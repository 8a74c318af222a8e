/** Names homework that somebody typed, said or copied from the class's chat: its subject, title and type. */
import { withoutTitles } from '../../common/assignment/bookTitles'
import { asInList, ownSubject, SUBJECT_NAMES, subjectsIn } from '../../common/assignment/subjects'
import { codeOfTypeId, DEFAULT_TYPE_LABELS, typeForCode, type TypeCode } from '../../common/assignment/types'
import { codeInWords, codesInWords, typeWords } from '../../common/assignment/typeWords'
import { homeworkWords, isTask, withoutTasks } from '../../common/assignment/taskLines'
import type { AssignTypeEntry } from '../../common/records/assignment'
import { cutToWidth } from '../../common/text/cut'
import { lexicon } from '../../common/text/lexicon'
import { isWordEntry, WORD_ROW } from '../../common/text/wordEntry'
import { guessReciteSubjectTitle, isPageMark } from '../assignment/reciteTitle'
import { reciteLineKinds } from '../recite/lines'

interface HomeworkName {
  subject: string
  title: string
  /** Empty when nothing tells it. */
  type: string
}

interface Family {
  subjects: readonly string[]
  types: readonly AssignTypeEntry[]
}

/** What stands before a task, as 今天的数学作业是 does. */
const opening = lexicon<'lead' | 'person' | 'subject' | 'homework'>(`
subject  ${SUBJECT_NAMES.join(' ')} #年级
homework 作业 家庭作业 书面作业 课后作业 课堂作业 周末作业 口头作业 回家作业 寒假作业 暑假作业 国庆作业 假期作业 任务 小任务 清单 homework
lead     今天 今日 今日份 现在 今晚 今早 明天 明晚 昨天 昨晚 本周 本周# 这周 下周 下周# 周# 周日 周末 星期# 星期日 早上 上午 中午 下午 晚上 每天 #点 #:# #:#:#
lead     #月#日 #月#号 #年#月#日 #日 #号 （#） (#) （#.#） （#.#-#.#） 20#/#/# 20#-#-# 20#.#.# 回家 回家后 回到家 回去 放学 放学后 在家 饭后 晚饭后 睡前 前 之前 以前 以后 之后
lead     的 今天有 老师说 妈妈说 爸爸说 亲爱的 尊敬的 你好 您好 家长好 老师好 大家好 早上好 下午好 晚上好
lead     各位 所有人 @所有人 @全体成员 大家 家长们 朋友们 同学们 宝贝们 小朋友 学校 班级 #班 （#）班 通知 提醒 温馨提示 温馨提醒 转发 注意
lead     请 麻烦 督促 记得 别忘了 认真 按时 继续 务必 需要 只需 只有 只要 布置 布置了 留了 完成 做好 以下 以下练习 以下作业 首先 然后 还有 另外
lead     要 还要 也要 要去 得 还得 我想 想要 让 叫 先 再 就 我有 嗯 啊 呃 哦 那个 就是 对了 是 要求 好的 收到 内容 如下 帮我 帮 登记 记一下 一下 来啦 来了
lead     的话 课上 课要 课老师 课学习 课布置 课布置了
person   我 我们 我妈 我爸 他 她 妈妈 爸爸 家长 老师 同学 孩子 孩子们 宝贝
-        现在完成时 现在进行时 现在时 我的 我们的 妈妈的 爸爸的 老师的 我想对 我想象 要的 要点 得数 先秦 先生 再别 再见
-        前# 前面 前后 前鼻 前滚 前置 前测 前半 前言 前天
-        任务单 周末小 周末卷 周末练 每日一 周#卷 周#练
`)

/** Clauses that speak of homework, but give none. An `errand` is homework only where nothing else is. */
const telling = lexicon<'told' | 'errand'>(`
told   了 啦 没有 没作业 没留 没布置 无 已 什么 哪一 哪几 吗 请问 想问 成绩 不够 因为 学过 忘带 没带 很 非常 特别 有点 越来越 不错 有进步 真棒 祝大家
told   不用 天气转 天气变 天气冷 天气原因 下雨 湿滑 降温 添衣 感冒 流感 早点 注意安全 打字 重新发 重新说 发错 模糊 很棒 辛苦 谢谢 配合 加油 慢慢来 不着急 照常
told   ^签字 ^检查 ^转发 ^比较少 ^这些 少一点 字迹 做完拍照 测验 看今天*作业 发一遍
-      测验卷 测验*订正 订正*测验 了解 忘了 发了 留了 布置了 除了 为了 没有写完 没有完成 无理数 无机 无脊椎 哪吒 什么是 很久很久
errand ^带 ^穿 ^交 课带 课*带 课*穿 回执 报名
-      ^带*的 ^穿*的
`)

const amounts = lexicon<'amount'>(`
amount 《 #道 #遍 #页 #篇 #张 #套 #课 #单元 #组 #幅 #首 #题 #章 #节 #回 #版 #期 unit# lesson# module# part# page# p# u# m#
`)

const isWork = (clause: string) => !!codeInWords(clause) || amounts(clause).length > 0 || isRow(clause)

interface Task {
  text: string
  /** The clauses behind it in its sentence. */
  rest: string[]
  /** The subject in the heading above it. */
  subject?: string
  /** The subject of which something was told before, as in 今天数学学了加法. */
  told?: string
  rank: number
}

const SUBJECT = `(?:${SUBJECT_NAMES.join('|')})`
/** 妈妈，语文作业 */
const HEADING = new RegExp(`${SUBJECT}.{0,4}作业`)
const SHORT_NAMES: Readonly<Record<string, string>> = { 语: '语文', 数: '数学', 英: '英语' }

const PICTURE = String.raw`(?:[\u2600-\u27BF\uFE0F\u20E3]|[\u{1F000}-\u{1FAFF}])+`
/** [玫瑰], but not [数学] */
const FACE = String.raw`\[(?!${SUBJECT})\p{Script=Han}{1,4}\]`
/** 1. and 二、 where an item may begin, unlike 第1、2题, 三、四单元 and Unit 3. */
const NUMBER = String.raw`(?<![\da-z第、.~～—/（(-]|[a-z]\s)\d{1,2}[、．.)）\uFE0F](?!\d)|(?<=^|[，。；：:\s]|作业)[一二三四五六七八九十]{1,2}、(?![二三四五六七八九十、]+(?:单元|[课段]))`
/** ①, and （2） behind the item （1）, but not 复习卷（二） */
const BRACKETED = String.raw`[①-⑳]|(?<=[(（][1一][)）][^(（班].{1,99})[(（][\d一二三四五六][)）]`
const MARKS = new RegExp([PICTURE, FACE, NUMBER, BRACKETED].join('|'), 'gimu')

/** 《那一刻，我长大了》 is one piece. */
const OUTSIDE = String.raw`(?![^《“（(\n]{0,60}[》”）)])`
const SENTENCE_END = new RegExp(
  String.raw`\n|(?:[。；！？;!?…]|\.\s|[～~](?![\d第]))${OUTSIDE}|[\s、](?=${SUBJECT}[^，。；！\n])`,
  'g',
)
const CLAUSE_END = new RegExp(String.raw`[，,](?!\s?\d)${OUTSIDE}`, 'g')

/** What follows a subject or 作业 that belongs to the task: 数学练习册, 寒假作业第8页, 课堂作业本. */
const PART_OF_TASK: Partial<Record<string, RegExp>> = {
  subject: /^[\p{L}\p{N}《]/u,
  homework: /^(?:[第本纸单\d一二两三四五]|p\d)/i,
}
/** 家长听写生字 says who is to help, but nothing is cut off 我会算 and 妈妈的账单. */
const NO_TASK = /^(?![背默抄写听读朗看练做算画唱订改预复洗带把]|跟读)\p{L}/u

/** What stands in a clause before its task. */
function openingOf(clause: string): string {
  const words: ReturnType<typeof opening> = []
  let end = 0
  for (const word of opening(clause)) {
    if (/[\p{L}\p{N}《“]/u.test(clause.slice(end, word.at))) break
    words.push(word)
    end = word.at + word.text.length
  }
  if (words.every(({ kind }) => kind === 'person') && NO_TASK.test(clause.slice(end))) return ''
  for (const { kind, text, at } of words.toReversed()) {
    if (!PART_OF_TASK[kind]?.test(clause.slice(at + text.length))) break
    end = at
  }
  const signs = /^(?:[^\p{L}\p{N}《“（(△-]|-(?!\d))*/u.exec(clause.slice(end))![0]
  return clause.slice(0, end + signs.length)
}

/** How likely a clause is to say what is to be done: it may have been told, be an errand, or stand below 作业：. */
function rankOf(clause: string, kind: string | undefined, isAnnounced: boolean): number {
  if (kind) return kind === 'errand' ? 4 : isWork(clause) ? 1 : 0
  const sure = isWork(clause) || surely(clause) ? 5 : subjectsIn(clause).length > 0 ? 3 : 2
  return isAnnounced ? sure + 5 : sure
}

/** The first task of a text, rather one that stands below 今天的作业：. */
function taskIn(text: string, subjects: readonly string[]): Task {
  let found: Task = { text: text.trim().split('\n', 1)[0]!, rest: [], rank: -1 }
  let subject: string | undefined
  let told: string | undefined
  let isAnnounced = false
  for (const sentence of text.replace(MARKS, '\n').split(SENTENCE_END)) {
    const clauses = sentence.split(CLAUSE_END)
    for (const [at, clause] of clauses.entries()) {
      // 王老师： and 书法作业是 say nothing of the task, but 作文：我的妈妈 is one.
      const [label = '', name = ''] = /^([^:：《]{1,30})(?:[:：](?!\d\d)|作业[是有])/.exec(clause) ?? []
      // ‹表扬作业全对的同学：李明、王芳›
      if (/表扬|全对|[没未]交/.test(label)) continue
      const head = isWork(name) && !subjects.includes(name.trim()) ? '' : label
      const before = head + openingOf(clause.slice(head.length))
      const task = clause.slice(before.length).trim()
      const named = subjectNamed(before, subjects) ?? SHORT_NAMES[name.trim()]
      subject = named ?? subject
      // ‹作业：› and ‹作业来啦👇› announce a task, ‹作业拍照发群里› doesn't.
      const isHeading =
        /作业|任务|清单|homework/i.test(before) && (!task || /\P{L}$/u.test(before) || isWork(task))
      if (isHeading || (head && named && !head.includes('老师'))) isAnnounced = true
      if (!/[\p{L}=×÷]/u.test(task)) continue
      const kind = telling(withoutTitles(task).replace(/（.*?）|[:：].*/g, ''))[0]?.kind
      const rank = rankOf(task, kind, isAnnounced)
      if (rank > found.rank) found = { text: task, rest: clauses.slice(at + 1), subject, told, rank }
      if (kind !== 'errand') told = subjectNamed(task, subjects) ?? told
    }
  }
  const heading = found.rank < 3 && HEADING.exec(text)?.[0]
  return heading ? { ...found, text: heading } : found
}

/** 作文：我学会了游泳 is about sport, but no homework of it; 观察日记：豆芽的生长 is science. */
const withoutTopic = (task: string) =>
  task.replace(/(作文|习作|写话|^日记|写日记|篇日记|周记|练笔)[:：].*/, '$1')

const subjectNamed = (text: string, subjects: readonly string[], above = ''): string | undefined =>
  ownSubject(above + text, subjects) ?? subjectsIn(withoutTitles(withoutTopic(text)))[0]?.subject

const MAX_TITLE = 24
/** What ends a task and says nothing of it. */
const TAIL =
  /(?:(?:还?没有?)?[写做][完好]|完成|即可|就行|就可以|并|请|谢谢|哦|哈|吧|写在.{1,6}上|(?:家长)?签[字名]|[（(][^（()）]*签[字名][）)]|(?:明天|明早|周.)(?:带来|检查|交)|[:：.\s])+$/
/** The type tells the rest. */
const BOOK = /^(?:背诵?|预习|学习|抄写?|朗诵|[朗阅熟]?读|看|写?作文)?《([^《》\n]{1,30})》$/
const TOPIC = /^(?:(?:题目|主题|话题)[是为叫:：]?|[是为叫:：])\s?(.{2,16})/

function titleOf({ text, rest }: Task): string {
  const bare = text.replace(TAIL, '') || text
  const task = bare.length < text.length ? bare.replace(/^[把将]/, '') : bare
  const topic = TOPIC.exec(rest[0] ?? '')?.[1]
  const title = (BOOK.exec(task)?.[1] ?? (topic ? `${task}：${topic}` : task)).replace(/\s+/g, ' ').trim()
  const short = cutToWidth(title, MAX_TITLE).trim()
  // An English word isn't cut in two.
  return short.length >= title.length ? short : `${short.replace(/(?<=[a-z] )[a-z]+$/i, '').trim()}…`
}

/** 把木兰诗背下来 is 背木兰诗. */
const LEARNT = /^[把将]([^背默]+)(背诵?|默写)(?:[下出]来|熟|会|完|好|一下|给.{1,4})?$/
const LEARN =
  /^(?:熟读并?|会)?(?:背诵?熟?|默写)(?:的|一下|一背|下来|出来|会|完成?(?![璧整形]))?[:：]?(?:那个|这个)?/
/** Which part of a lesson, which is no name without the lesson. */
const PART = /^(?:$|书$|给|并|的|全|课文|第|这|那|下面|以下|内容|[一二两三\d]{1,2}[首段篇个])/

/** 《古诗三首》 are called by the title that stands below. */
const ONE_TITLE = /《[^》\n]{0,30}[^首则》\n]》/

/** What is to be learnt is called by its title, which may stand elsewhere: 今天学了《四季》，请背给您听. */
function learntTitle(title: string, text: string): string {
  const task = title.replace(LEARNT, '$2$1')
  const what = task.replace(LEARN, '').trim()
  const book = /《([^》\n]{1,30})》/.exec(/^(?:$|给|并)/.test(what) ? text : title)?.[1]
  return book ?? (PART.test(what) ? task : what)
}

/** Four of them, also without signs. */
const VERSES =
  /[，。！？；,.!?;\s](?:(?:\p{Script=Han}{5}[，。！？；,.!?;\s]+){4}|(?:\p{Script=Han}{7}[，。！？；,.!?;\s]+){4})/u
/** Where verses begin, or -1. */
const versesIn = (text: string) => `\n${text}\n`.search(VERSES)

/** 科学小实验 and 思考题 are work; 画蛇添足 and 伯牙鼓琴 only have a character of it. */
const isTaskTitle = (line: string) =>
  isTask(line) && typeWords(line).some(({ text, kind }) => text.length > 1 || kind === 'paper')

const ENGLISH_TASK = /^(?:please|read|write|finish|listen|review|complete)\b|[_=]/im

/** Whether somebody has written out what is to be learnt: a story or poem below its title, verses or English sentences. */
function isText(text: string): boolean {
  if (withoutTasks(text) !== text) return false
  if (versesIn(text) >= 0) return !codesInWords(text).some((code) => code === 'copy' || code === 'recite')
  const [title = '', ...body] = text.split(/\s*\n\s*/)
  // Exercises stand below the number of their page too, but have numbers. 作文：难忘的一件事 is an order.
  const isPage = isPageMark(title) && !/\d/.test(body.join(''))
  if ([isPage ? '' : title.replace(/[:：].*/, ''), ...body].some(isTaskTitle)) return false
  if (!/\p{Script=Han}/u.test(text)) return /[a-z][.!?]/i.test(text) && !ENGLISH_TASK.test(text)
  const below = body.join('')
  const isLong = (below.match(/\p{Script=Han}/gu)?.length ?? 0) > 20
  const isSentence = /\p{Script=Han}[，。！；]/u.test(below) && homeworkWords(below).length === 0
  return /^(?![（(])[^。！？]{0,15}[^。！？：]$/.test(title) && (isLong || isSentence)
}

/** What stands below 朗读课文三遍 or 预习古诗, with or without a title of its own. */
function textToRead(text: string): string {
  const [order = ''] = text.split('\n', 1)
  const below = text.slice(order.length).trim()
  return /预习|[朗跟熟默听声]读|读[一熟课]|读.{1,2}遍/.test(order) && isText(`A\n${below}`) ? below : ''
}

/** 春天 花朵 小鸟, but not 背古诗、练字、口算. */
const isRow = (text: string) => WORD_ROW.test(text) && !isTask(text)

/** English words with their meaning, also below a heading such as Unit 5 Words. */
function isWordList(text: string): boolean {
  const [first = '', ...rest] = text.split(/\s*\n\s*/)
  return (
    rest.length > 0 &&
    rest.every(isWordEntry) &&
    (isWordEntry(first) || (rest.length > 1 && !codeInWords(first)))
  )
}

/** A family may call types by names of its own, such as 🎧听写 or 单元卷/周测. */
const ownNames = ({ id, label }: AssignTypeEntry) =>
  label
    .split(/[/、]/)
    .map((name) => name.replace(/[^\p{L}\p{N}]+/gu, ''))
    .filter((name) => name.length > 1 && !DEFAULT_TYPE_LABELS[codeOfTypeId(id)].includes(name))

function typeOf(text: string, types: readonly AssignTypeEntry[]): string {
  const code = codeInWords(text)
  const [own] = types
    .filter(({ id }) => !code || code === 'other' || codeOfTypeId(id) === code)
    .flatMap((type) => ownNames(type).map((name) => ({ id: type.id, name })))
    .filter(({ name }) => withoutTitles(text).includes(name))
    .sort((a, b) => b.name.length - a.name.length)
  return own?.id ?? (code ? (typeForCode(code, types) ?? code) : '')
}

/** Hardly any of their homework is written on paper: 竖笛练习 isn't, but 音乐练习册 is. */
const PRACTICAL = /体育|音乐|美术|劳动/

type Said = Pick<HomeworkName, 'subject' | 'type'>

/** What a sentence names outright, whatever its other words may mean. */
export function namedIn(said: string, { subjects, types }: Family): Said {
  const { text, subject = '' } = taskIn(said, subjects)
  return { subject: subjectNamed(text, subjects, subject) ?? subject, type: typeOf(text, types) }
}

/** `chosen` is the type if it is known, and `said` what the pupil called a text that a model wrote down for him. */
export function nameHomework(given: string, family: Family, chosen = '', said?: Said): HomeworkName {
  const { subjects, types } = family
  const text = given.trim().slice(0, 10_000)
  const found = withoutTasks(text)
  // 家长签字 below a text says nothing of it.
  const whole = codeInWords(text.replace(found, '')) ? text : found
  const read = textToRead(whole)
  const isLearnt = !read && (isText(whole) || isWordList(whole))
  const below = read || (!isLearnt && whole !== found && found.includes('\n') ? found : '')
  const task = taskIn(text.replace(below, ''), subjects)
  const line = [task.text, ...task.rest].join('，')
  // What he learns by heart may be called 五四运动的意义, also where nothing stands below it; 练习册第5页 is other work.
  const isName =
    codeOfTypeId(said?.type) === 'recite' &&
    (text.includes('\n') || isRow(text) || codeInWords(task.text) === 'other')
  const ofCode = (code: TypeCode) => typeForCode(code, types) ?? code
  // 课外阅读第41页 is done on paper where its questions are to be answered.
  const told = codeInWords(task.text) === 'reading' ? line : task.text
  const written = isLearnt || isName ? '' : isRow(task.text) ? ofCode('copy') : typeOf(told, types)
  const type =
    chosen ||
    written ||
    said?.type ||
    (isLearnt ? ofCode('recite') : typeOf(`${line} ${task.subject ?? ''}`, types))
  const isRecited = codeOfTypeId(type) === 'recite'
  // 每个抄四遍 is about what stands below it.
  const copied = read || (/copy|recite/.test(codeOfTypeId(type)) ? below : '')
  const name = titleOf(task)
  const isPart = PART.test(name.replace(LEARN, ''))
  // 背诵春望 names verses that stand below it without a title, 背乘法口诀 a table, and 背诵第三单元词语 a list.
  const isTitled = isPart
    ? /^[^\s，。！？；,.!?;]{0,15}[^\s，。！？；：,.!?;:]\n/.test(below)
    : reciteLineKinds(below)[0] === 'title' && !/^(?:\d|.*[ \u3000—]\p{Script=Han})/u.test(below)
  const hasTitle = isTitled && versesIn(below) !== 0
  const isNamed = ONE_TITLE.test(task.text) || (!hasTitle && (!isPart || !/[，。！？：,.]/.test(below)))
  const body = isLearnt ? whole : isRecited && !isNamed ? below : ''
  const guess = guessReciteSubjectTitle(body)
  const above = task.subject ?? said?.subject
  const named = isLearnt ? undefined : (subjectNamed(task.text, subjects, above) ?? task.subject)
  const subject =
    named ||
    said?.subject ||
    (body && (scienceIn(isLearnt ? guess.title : `${guess.title} ${name}`) ?? guess.subject)) ||
    surely(task.text) ||
    task.told ||
    subjectNamed(task.rest.filter((part) => !codeInWords(part)).join('，'), subjects) ||
    (copied && guessReciteSubjectTitle(copied).subject) ||
    subjectByWords(task.text) ||
    subjectByWords(line) ||
    (isRecited ? '语文' : '')
  const title = !isRecited ? name : body ? guess.title : learntTitle(name, text)
  const isVague = !chosen && (!type || type === 'paper') && !/[册卷题页]/.test(line)
  const isPractised = isVague && PRACTICAL.test(subject)
  return { type: isPractised ? ofCode('other') : type, subject: asInList(subject, subjects), title }
}

/** Words that hardly stand in the homework of another subject. */
const sure = lexicon(`
数学        口算 笔算 心算 估算 我会算 简算 巧算 速算 计算 竖式 横式 脱式 列式 算式 算理 混合运算 简便运算 运算律 运算定律 四则运算
数学        公式 应用题 数量关系 解决问题 问题解决 数学广角 做一做 找规律 24点 数独 数一数 量一量 一题多解 练习一 练习二 练习三
数学        练习四 练习五 练习六 练习七 练习八 练习九 练习十
-           练习一课 练习一下 练习一遍 练习一首 练习一小时 练习一会 练习二十分 练习三十分 练习十分 练习十五分
数学        加法 减法 乘法 除法 加减 乘除 连加 连减 连乘 连除 乘加 乘减 加几 减几 进位 退位 凑十 破十 口诀 除以 除数
数学        余数 平均分 加数 被减数 一位数 两位数 三位数 多位数 加括号 整数 小数 分数 百分比 百分率 负数 倒数 自然数
数学        近似数 大数 因数 倍数 质数 合数 奇数 偶数 通分 约分 读数 写数 数位 计数器 小棒 数的组成 #以内
-           分数线 打分数 大数据 读数据
数学        钟面 元角分 人民币的认识 认识人民币 时分秒 认识时间 钟表 24时计时 年月日 厘米 分米 毫米 千米 千克 吨的 公顷
数学        立方米 毫升 单位换算 图形 圆形 长度 平移 旋转 轴对称 对称轴 中心对称 位似 对边 对角线 垂线 平行线
数学        平行与垂直 相交线 锐角 钝角 直角 平角 周角 量角器 三角板 三角尺 直尺 圆规 角的 画角 线段 射线 三角形
数学        四边形 长方形 正方形 梯形 菱形 矩形 多边形 内角和 中位线 三边形 边角边 角平分线 垂直平分线 长方体 正方体
数学        圆柱 圆锥 圆心 圆周 圆的 扇形 球体 棱长 周长 面积 体积 容积 观察物体 三视图 展开图 几何 数轴 坐标
数学        位置与方向 勾股 相似三角 相似图 全等 尺规作图 比例 平均数 中位数 众数 方差 可能性 折线 条形 统计图
数学        统计表 概率 排列组合 集合 二项式 利率 利息 折扣 税率 鸡兔同笼 植树问题 行程问题 工程问题 追及 相遇问题
数学        盈亏 抽屉原理 鸽巢 优化问题 七巧板 方程 一元一次 一元二次 二元一次 不等式 分式 整式 多项式 单项式 同类项 因式
数学        根式 根号 代数 有理数 无理数 实数 绝对值 相反数 科学记数法 乘方 平方 立方根 函数 正弦 余弦 正切 抛物线
数学        椭圆 双曲线 数列 向量 导数 微积分 对数 质量单位 时间单位 计量单位 用字母表示数 思考题
-           平方公里 平方千米 面积单位
数学        #+# #×# #÷# #+ #× #÷ 奥数
英语        unit unit# units lesson lesson# module module# starter u# m#u# workbook grammar word words part 新概念
英语        raz 剑桥 牛津 单词 词汇 词组 短语 句型 音标 字母 完形 完型 七选五 语法 时态 过去时 现在时 将来时 进行时
英语        完成时 过去式 第三人称 冠词 介词 代词 语态 从句 不定式 动名词 非谓语 情态动词 不规则动词 比较级 最高级
英语        自然拼读 听力 口语 英文 四线三格
-           声母字母 拼音字母
语文        生字 写生字 一类字 二类字 会写字 会认字 认读字 我会写 我会读 我会认 田字格 写字表 识字表 声母 韵母 整体认读
语文        生词 词语 拼音 四字词 叠词 成语 组词 造句 笔画 笔顺 部首 偏旁 标点 字音 字形 多音字 形近字 近义词 反义词
语文        歇后语 谚语 对联 字典 好词好句 好词佳句 摘抄 摘录 古诗 诗词 唐诗 宋词 诗歌 诗句 首诗 词牌 论语 古文 文言
语文        实词 虚词 三字经 弟子规 千字文 声律启蒙 笠翁对韵 百家姓 增广贤文 日有所诵 节气歌 儿歌 童谣 名著 整本书
语文        好书推荐 快乐读书吧 语文园地 日积月累 识字加油站 口语交际 反问句 陈述句 感叹句 把字句 被字句 缩句 扩句
语文        病句 关联词 比喻 拟人 排比 夸张 修辞 看图写 看图说话 写话 习作 小练笔 记叙文 说明文 议论文 应用文 散文
语文        小说 寓言 童话 神话 民间故事 阅读题 自然段 中心思想 毛笔
物理        浮力 压强 压力 大气压 电路 电流 电压 电阻 电功 电荷 电磁 电场 磁场 静电 串联 并联 欧姆 伏安 滑动变阻器
物理        牛顿 惯性 杠杆 滑轮 斜面 机械效率 简单机械 摩擦力 重力 弹力 弹簧测力计 拉力 合力 受力 二力平衡 万有引力
物理        匀速 加速度 匀变速 平均速度 自由落体 平抛 圆周运动 功率 做功 机械能 动能 势能 动量 机械波 简谐 声音的
物理        声现象 噪声 光的 光现象 反射 折射 透镜 平面镜 小孔成像 热量 比热 内能 热机 物态变化 熔化 汽化 液化 凝华
物理        沸腾 参照物 连通器 密度 力学 热学 电学 小灯泡 天平 浮沉 音调 响度 温度计 测量物体 长度测量 能量守恒
物理        机械运动 分子动理论 半导体 电动机 发电机 焦耳 库仑 光学 楞次 洛伦兹 安培力
化学        酸的 碱的 元素 化学式 方程式 化合价 配平 酸碱 中和反应 氧化 还原反应 氧气 氢气 燃烧 溶液 溶解度 溶质 摩尔 物质的量
化学        离子 电解 盐酸 硫酸 有机物 有机化学 烷烃 乙烯 乙醇 滴定 质量守恒 金属的 纯净物 混合物 原子 分子 化学键
化学        胶体 推断题 除杂 制取 过滤 净化 蒸馏 催化剂 化学反应 化学用语 金属活动 空气的组成 碳酸 乙酸 糖类
化学        同分异构 化学平衡 反应速率 热化学 原电池
-           分子分母 分子和分母
生物        细胞 组织器官 光合 呼吸作用 蒸腾作用 遗传 基因 染色体 dna 变异 进化论 血液 血型 心脏 消化系统 神经调节
生物        神经系统 免疫 激素 生态系统 食物链 种群 群落 显微镜 被子植物 裸子植物 无脊椎 脊椎动物 哺乳动物 减数分裂
生物        有丝分裂 蛋白质 细菌 真菌 病毒 孟德尔 生殖 青春期 生物圈 生物多样性 食物网 种子萌发 叶片结构 内环境 稳态
生物        神经元 反射弧 性状 动物行为 人体 传染病
-           电脑病毒
历史        鸦片 虎门 战争 朝代 王朝 革命 变法 起义 条约 洋务 抗日 五四运动 新文化运动 改革开放 丝绸之路 文艺复兴
历史        启蒙运动 秦始皇 汉武帝 贞观 史料 史实 大事年表 科举 分封制 郡县制 商鞅 夏商 商周 夏朝 商朝 周朝 秦朝
历史        汉朝 隋朝 唐朝 宋朝 元朝 明朝 清朝 秦汉 隋唐 宋元 明清 三国鼎立 时间轴 时间线 年代尺 古代史 近代史
历史        现代史 世界史 世界大战 春秋战国 辛亥 长征 冷战 新中国成立 罗斯福 古希腊 古罗马 殖民 甲午 唐太宗 成吉思汗
历史        康熙 乾隆 郑和 戚继光 林则徐 孙中山 太平天国 义和团 戊戌 北伐 西安事变 抗美援朝 文成公主 安史之乱 大运河
历史        四大发明 明治维新 凡尔赛 北魏 孝文帝 半坡 河姆渡 原始人类 战国七雄 焚书坑儒 张骞 赤壁之战 宋代经济
历史        罢黜百家
-           电池革命
地理        地形 地势 地貌 地球运动 地球仪 自转 公转 昼夜 洋流 气候 季风 降水 气温 天气系统 板块 经纬 经线 纬线 经度
地理        纬度 等高线 等温线 地图 时区 填充图册 填图 省份 省级行政 政区 自然带 山脉 河流 长江 大洲 大洋 人口
地理        城市化 热带 温带 海陆 南北方 东南亚 中东 区位 水循环 岩石圈 大气环流 热力环流 自然资源 国土 高原 青藏
地理        西北地区 北方地区 南方地区 珠江 京津冀 亚洲 非洲 欧洲 北美 南美 南极 巴西 气压带 寒潮 台风 锋面 喀斯特
地理        冰川 交通运输布局 农业分布 工业分布 聚落
-           历史填充图册 思维地图
政治        唯物 辩证法 哲学 价值规律 经济生活 政治生活 市场经济 宏观调控 人民代表大会 人大代表 政协 民主集中 矛盾的
政治        主观题
道德与法治  社会主义核心价值观 宪法 法治 未成年人保护 公民权利 公民的权利 公民义务 公民基本 守法 依法 基本权利 违法
科学        科学 蚕 种子 发芽 绿豆 黄豆 豆芽 蒜苗 凤仙花 水培 月相 月亮的变化 蚂蚁 蜗牛 磁铁 指南针 沉浮 小实验
科学        观察记录单 观察植物 观察动物 观察树叶 观察昆虫 观察天气 观察月亮 气象 火山喷发 降落伞 小车 热气球
-           科学家
体育        跳绳 仰卧起坐 跑步 慢跑 长跑 晨跑 俯卧撑 跳远 跳高 拍球 颠球 运球 投篮 体能 游泳 篮球 足球 羽毛球 乒乓球
体育        排球 太极 拉伸 压腿 踢毽 开合跳 高抬腿 深蹲 广播体操 广播操 体前屈 平板支撑 跑#米 跑#圈 跑#公里 运动服
体育        滚翻 运动鞋 运动一小时 运动#分钟 运动打卡 眼保健操 体测 体育测试 轮滑 呼啦圈 武术 队列
美术        画画 绘画 水彩 彩笔 剪纸 手工 涂色 素描 写生 速写 国画 版画 自画像 折纸 彩纸 卡纸 橡皮泥 泥人 泥塑 黏土
美术        粘土 简笔画 儿童画 蜡笔 油画棒 脸谱 拼贴画
-           写生词 写生活 写生日 写生动 写生物
音乐        唱一首 唱*歌 唱《 演唱 歌曲 歌词 国歌 校歌 练琴 弹琴 小提琴 大提琴 钢琴 电子琴 口风琴 古筝 古琴 吉他
音乐        尤克里里 二胡 琵琶 架子鼓 竖笛 笛子 葫芦丝 合唱 乐理 乐谱 五线谱 简谱 视唱 节奏
-           琵琶行 琵琶半
信息技术    编程 打字 电脑课 scratch python 画图软件 excel
劳动        扫地 拖地 洗碗 做饭 学做 做*菜 炒*菜 家务 叠被 叠衣服 择菜 洗菜 包饺子 洗衣服 洗*袜子 洗红领巾 洗*鞋
劳动        整理*房间 整理*书包 整理*书桌 整理*衣服 整理*衣柜 整理*柜 收拾*房间 收拾*书包 系鞋带 倒垃圾 浇花
`)

/** These are mostly of one subject, unless the text says more. */
const likely = lexicon(`
英语  听读 跟读
语文  课文 日积月累 作文 日记 周记 练笔 阅读 朗读 诵读 读后感 观后感 读书 看书 ^读 ^看 看*课外书 读*书 绘本 课外书 故事
语文  演讲 书法 练字 字帖 习字 写字 生字本 描红 默写 听写 抄写 写#篇 写一封 写封信 写#段 游记 缩写 扩写 仿写 续写
语文  改写 背第#课 抄第#课 读第#课 预习第#课 第#课*背 第#课*抄 第#课*预习 《》 看《》#章 笔记本
-     ^看*视频 ^看*微课 ^看*电影 ^看*新闻 ^看*纪录片 ^看看 ^看一看 ^看一下 ^看图 看《》 第#课时 《》p# 《》#页
-     《》第#页 《》第#课 ^读数
体育  锻炼 户外
美术  画一张 画一幅 画*画 画一个
地理  读图题 读图 印度 日本 美国 俄罗斯 澳大利亚 埃及
数学  思维训练 多少 几个 几天 几只 几本 几元 还剩 一共 相距
`)

/** Two words of English, or a title in it. */
const ENGLISH = /[a-z]{2,20}[\s,.'/—–-]{1,9}[a-z]{2}|《[a-z]{2}/i
const TITLE = /《[^《》]{0,60}》/g
const SCIENCES = /数学|物理|化学|生物|地理/

/** A story may be about seeds, wars or songs, but hardly be called 《分数的初步认识》. */
const scienceIn = (title: string) => sure(title).find(({ kind }) => SCIENCES.test(kind))?.kind

function surely(given: string): string | undefined {
  const task = withoutTopic(given)
  return sure(task.replace(TITLE, '《》'))[0]?.kind ?? scienceIn(task.match(TITLE)?.join('') ?? '')
}

/** The subject that a homework's own words tell; undefined when they could be of any. */
const subjectByWords = (task: string): string | undefined =>
  surely(task) ??
  (WORD_ROW.test(task) ? '语文' : ENGLISH.test(task) ? '英语' : likely(task.replace(TITLE, '《》'))[0]?.kind)
