/** A first guess at what typed or pasted homework is called, until a model has read it or where none answers. */
import { asInList, ownSubject, SUBJECT_NAMES, subjectsIn } from '../../common/assignment/subjects'
import { codeOfTypeId } from '../../common/assignment/types'
import { codeInWords, withoutTitles } from '../../common/assignment/typeWords'
import { cutToWidth } from '../../common/text/cut'
import { lexicon } from '../../common/text/lexicon'
import { guessReciteSubjectTitle, isWrittenOut, MAX_TITLE } from '../assignment/reciteTitle'
import { typeInFamily, type Family } from './familyNames'

/** Words that are hardly used in another subject. */
const subjectWords = lexicon(`
英语  unit u# 单词 词组 音标 字母 听力 口语 语法 跟读
数学  口算 计算 竖式 应用题 方程 函数 公式 口诀 分数 小数 加法 减法 乘法 除法 位数 负数 有理数
数学  比例 几何 图形 角形 方形 方体 面积 周长 体积 统计 钟表
语文  生字 生词 词语 课文 拼音 古诗 古文 成语 多音字 组词 造句 字典 故事 日积月累 阅读
物理  电路 浮力 压强 密度 牛顿 欧姆
化学  化学式 方程式 元素
生物  细胞 光合作用
历史  朝代 战争
地理  地图 填图册 气候
科学  实验 观察
体育  跳绳 跑 踢 游泳 仰卧起坐 运动 锻炼 拍球 打*球
音乐  唱 琴 笛 筝
美术  画画 画一 手工
劳动  洗 扫地 拖地 家务 做*菜 整理房间
`)

const SUBJECT = `(?:${SUBJECT_NAMES.join('|')})`
/** Much may be told before ‹今天的作业：›, and nothing but homework stands behind it. */
const ANNOUNCED = new RegExp(`(?:(?:作业|${SUBJECT})[:：]|作业是(?!什么))([^]*)`)
/** Where another task begins: 1. or ① or 📖, and 数学 in ‹语文抄词语 数学口算一页›. */
const BEGINS = new RegExp(
  String.raw`(?<![第\da-z]|[a-z] )\d{1,2}[.、．)）](?!\d)|[①-⑳]|\d\uFE0F\u20E3|\p{Extended_Pictographic}|\s(?=${SUBJECT})`,
  'giu',
)
/** 《那一刻，我长大了》 and 56，57页 are one piece. */
const PIECE = /(?:《[^《》\n]*》|(?<=\d)[，,](?=\d)|[^\n，,。；;！!？?])+/g
const LABEL = /^[^:：《]{1,30}[:：](?!\d\d)/
/** What stands before a task. 语文 does in ‹语文 抄写生字›, but not in 语文练习册. */
const OPENING = new RegExp(
  String.raw`^(?:@所有人|@全体成员|[^\p{L}\p{N}《“]|(?:${SUBJECT}|作业)(?=今天|老师|(?:作业)?(?:[^\p{L}\p{N}《]|$))|今[天日晚]|明天|各位|家长们?|同学们?|孩子们?|(?:老师|爸爸|妈妈)说?|督促|请|让|我们|我(?=今|要)|要(?!求)|完成|认真|的|先)+`,
  'u',
)
/** 口算一页（家长签字） */
const SIGNED = /[（(].{0,4}签字[)）]/g
/** ‹无作业› and ‹晚上好› */
const NO_TASK = /^(?:无|没有|[无没].*作业|.{0,3}好|有问题.*|)$/

/** The first piece of a text that says something to do. */
function taskIn(text: string): string {
  const [, announced] = ANNOUNCED.exec(text) ?? []
  const pieces = (announced ?? text).replace(SIGNED, '').replace(BEGINS, '\n').match(PIECE) ?? []
  const tasks = pieces
    // 作文：我的妈妈 is a task as a whole.
    .map((piece) => piece.replace(LABEL, (label) => (codeInWords(label) ? label : '')))
    .map((piece) => piece.replace(OPENING, '').trim())
    .filter((task) => !NO_TASK.test(task))
  const isTask = (task: string) => announced || codeInWords(task)
  return tasks.find(isTask) ?? tasks[0] ?? text.split('\n', 1)[0]!
}

function likelySubject(task: string, code: string): string {
  // 作文：我学会了游泳 is no sport.
  const [word] = code === 'essay' ? [] : subjectWords(task)
  if (word) return word.kind
  if (/[a-z]{2}/i.test(task)) return '英语'
  return ['paper', 'other', ''].includes(code) ? '' : '语文'
}

/** What is learnt by heart goes by its own name, but without its verb 背诵第三段 would be none. */
const learntTitle = (task: string) =>
  /《([^《》]+)》/.exec(task)?.[1] ?? task.replace(/^背[诵熟会]?(?![诵熟会课第给并一\d]|.?$)/, '')

/** An order to learn what stands below it. */
const LEARN_BELOW = /^[^《\n]*背[诵熟会下一][^《\n]*\n/

/** All are empty where nothing tells them. `chosen` is the type if it is known. */
export function nameHomework(
  given: string,
  family: Family,
  chosen = '',
): { subject: string; type: string; title: string } {
  const text = given.trim().slice(0, 10_000)
  const below = text.replace(LEARN_BELOW, '')
  const isText = codeOfTypeId(chosen) === 'recite' && text.includes('\n') && !text.includes('背诵')
  if (isText || isWrittenOut(below)) {
    const { subject, title } = guessReciteSubjectTitle(below)
    const type = chosen || typeInFamily('recite', '', family)
    return { subject: asInList(subject, family.subjects), type, title }
  }
  const task = taskIn(text)
  const plain = withoutTitles(task)
  const above = text.slice(0, text.indexOf(task))
  const code = chosen ? codeOfTypeId(chosen) : (codeInWords(plain) ?? '')
  const subject =
    ownSubject(above + task, family.subjects) ??
    subjectsIn(plain)[0]?.subject ??
    subjectsIn(above).at(-1)?.subject ??
    likelySubject(plain, code)
  // 竖笛练习 isn't done on paper, but 音乐练习册 is.
  const isPractical = /体育|音乐|美术|劳动/.test(subject) && !/[页册卷]/.test(plain)
  const type = chosen || typeInFamily(isPractical ? 'other' : code, plain, family)
  const title = codeOfTypeId(type) === 'recite' ? learntTitle(task) : task
  return { subject: asInList(subject, family.subjects), type, title: cutToWidth(title, MAX_TITLE) }
}
