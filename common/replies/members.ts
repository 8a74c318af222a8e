/** Finds what was asked for in a reply's JSON: models put objects around it and give its members other names. */
import { isRecord } from '../settings/normalize'

export type Members = Record<string, unknown>

/** Beside the name that the prompt asks for, the best known first. */
const OTHER_NAMES = {
  answer: 'answers correctAnswer solution 答案 标准答案 参考答案 正确答案',
  blocks: 'answers results items 作答',
  content: '内容 作业内容',
  cores: 'core words keywords coreWords tokens 核心词',
  correct: 'isCorrect right isRight result verdict passed pass mark 判定 结果 正确 是否正确 对错',
  description: 'desc 描述 说明',
  explain: 'explanation reason comment feedback text 说明 评语 批语 点评 理由',
  heading: 'title 标题',
  hint: 'tip tips 提示',
  i: 'index no id 序号 位置',
  imageIndexes: 'imageIndex imageIndices indexes indices images photos 照片序号 图片序号 照片 图片',
  isDone: 'done completed finished 是否完成 已完成',
  level: '难度',
  no: 'number id 题号 序号',
  node: '节点',
  options: 'choices 选项',
  part: '部分',
  point: 'knowledge knowledgePoint topic 考点 知识点',
  q: 'question stem text content prompt questionText 题目 题干 问题 题面 问',
  reason: 'explanation why note 理由 原因',
  reply: 'message response 回复',
  requirement: 'requirements 要求',
  solve: 'solution steps process reasoning 解答 解题过程',
  subject: '学科 科目',
  text: 'content script 正文 内容',
  title: 'name 标题',
  type: '类型 题型 作业类型',
  whyWrong: 'errorReason cause whyWrongText reasonWhy 可能的原因 错因',
  wrongAt: 'errorLocation where wrongWhere 错在哪儿 错在哪里',
} as const
export type MemberName = keyof typeof OTHER_NAMES

/** Models write `isDone` as `is_done` and `IsDone`, too. */
const bare = (name: string) => name.replace(/[_\s-]/g, '').toLowerCase()
const NAMES = new Map(
  Object.entries(OTHER_NAMES).map(([name, others]) => [name, [name, ...others.split(' ')].map(bare)]),
)

/** The member of that name that says something, also when all others of its names say nothing. */
export function memberOf(from: Members, name: MemberName): unknown {
  const said = new Map<string, unknown>()
  for (const [key, value] of Object.entries(from)) {
    if (value !== undefined && value !== null && value !== '') said.set(bare(key), value)
  }
  return said.get(NAMES.get(name)!.find((known) => said.has(known)) ?? '')
}

/** The innermost objects with one of these members, in their order, whatever lists and objects stand around them. */
export function rowsWith(value: unknown, ...names: MemberName[]): Members[] {
  if (typeof value !== 'object' || !value) return []
  const inner = Object.values(value).flatMap((one) => rowsWith(one, ...names))
  if (inner.length > 0 || !isRecord(value)) return inner
  const keys = new Set(Object.keys(value).map(bare))
  return names.some((name) => NAMES.get(name)!.some((known) => keys.has(known))) ? [value] : []
}

export const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value).trim() : ''
