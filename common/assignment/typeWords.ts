/** Words that say in which way a homework is worked on. */
import { lexicon } from '../text/lexicon'
import type { TypeCode } from './types'

const typeWords = lexicon<TypeCode>(`
recite   背 读背 读、背 读*并背 recite
-        背影 背后 背包 背景
preview  预习
copy     抄 作文*抄 copy 默 听写 dictation 练字 写字 习字 描红 字帖 书法 生字本 田字格 写*生字 写*词语 写*单词 写*拼音 生字#行 生字#遍 词语#遍 单词#遍 每个写
-        幽默
essay    作文 习作 日记 周记 写话 练笔 读后感 观后感 读书笔记 仿写 续写 写#篇 写#段
reading  读 看书 课外书 朗诵 口语 配音 听*录音 read listen
paper    阅读理解 阅读练习 阅读#篇 说明文阅读 读拼音写 看拼音写 卷 题 页 p# 练习 练一练 一练 天天练 课课练 口算 计算 竖式 填空 完形 听力
paper    测试 测验 小测 学案 学习单 课时 周报 报纸 订正 改错 作业本 同步 活动手册 填图册
-        题目 主题 问卷
other    手抄报 小报 贺卡 手工 画 剪 制作 平台 观察 采访 实践 实验 整理 准备 复习 带 听 唱 舞 琴 跳绳 运动 家务 讲*故事 看*视频
`)

/** The text without titles such as 《背影》, whose words tell neither subject nor type; 《英语练习册》 does. */
export const withoutTitles = (text: string): string =>
  text.replace(/《[^《》]*》/g, (title) => (/练|作业|手册|周报/.test(title) ? title : '《》'))

/** The way in which a text says to work, as "背诵《春晓》" does: of "预习第三课，抄写生字" the first. */
export function codeInWords(text: string): TypeCode | undefined {
  const codes = typeWords(withoutTitles(text)).map(({ kind }) => kind)
  // 卷 and 听 say less than 抄 and 背.
  return (
    codes.find((code) => code !== 'paper' && code !== 'other') ??
    (codes.includes('paper') ? 'paper' : codes[0])
  )
}
