/**
 * How the pages call what other rooms and the main process send somebody to. Tabs, buttons and settings take their own
 * names from here, so that no sentence names one that is called otherwise.
 */
import { codeOfTypeId, normalizeTypeValue, type TypeCode } from './assignment/types'

const TABS = {
  content: '作业登记',
  map: '知识大纲',
  companion: '开始做作业',
  submit: '作业上交',
  lesson: '作后检查',
  weak: '归纳总结',
} as const

export type TabKey = keyof typeof TABS

const START_NAMES: Readonly<Record<TypeCode, string>> = {
  paper: '开始答题',
  preview: '开始预习',
  recite: '开始背诵',
  copy: '开始抄写',
  essay: '开始写作',
  reading: '开始阅读',
  other: '开始做作业',
}

/** What stands in place of "作业" in the other names. */
const TYPE_WORDS: Readonly<Record<TypeCode, string>> = {
  paper: '试卷练习',
  preview: '预习',
  recite: '背诵',
  copy: '抄写',
  essay: '作文',
  reading: '阅读',
  other: '作业',
}

/** What a tab of the board is called for homework of that type. */
export function tabName(tab: TabKey, type: string): string {
  const code = codeOfTypeId(normalizeTypeValue(type))
  return tab === 'companion' ? START_NAMES[code] : TABS[tab].replace('作业', TYPE_WORDS[code])
}

export const ROOMS = { wrong: '错题库', kb: '盘一盘' } as const

export const BUTTONS = {
  recognize: '内容识别',
  generate: '手动生成',
  done: '确认该作业已完成',
  undone: '更改为未完成状态',
  sendToParents: '把作后照片发送到家长微信端',
  mark: '开始批改',
  markAgain: '重新批改',
  endRecitation: '结束背诵',
  download: '下载',
  collect: '★ 收藏',
  collected: '其他收藏',
  continue: '继续生成',
  ask: '答疑',
  quickMark: '卷面快批',
  readModels: '重新读取',
  addParent: '再绑一位家长',
  testConnection: '测试连接',
  costs: '火山引擎费用中心',
  switchUser: '切换到这个用户',
} as const

/** The categories of the settings. */
export const SETTINGS = {
  users: '用户管理',
  dict: '科目与类型',
  camera: '摄像头设置',
  autoexec: '功能启用配置',
  model: '大模型配置',
  prompt: '提示词配置',
  keys: '服务密钥',
  parent: '家长小程序',
  autostart: '是否开机启动',
  data: '数据备份、导入',
  usage: '用量·Token 消耗',
  update: '检查更新',
  reward: '积分抽奖',
} as const

export const settingsPlace = (category: keyof typeof SETTINGS): string => `设置 → ${SETTINGS[category]}`

/** Single settings. */
export const SETTING = { speechKey: '豆包语音 API', markingKey: '卷面批改', deepModel: '深度推理' } as const

/** Neither the line nor a setting is to blame, but something in the question; stored conversations hold it. */
export const NOT_ACCEPTED = '服务没有接受这次提问'
