/** Words that say in which way a homework is worked on. */
import { lexicon } from '../text/lexicon'
import { withoutTitles } from './bookTitles'
import type { TypeCode } from './types'

export type Way = TypeCode | 'asked' | 'seen'

export const WAYS = `
recite   背 默背 熟记 记单词 把*背 读背 读、背 读*并背 读成诵 牛背诵 recite
-        背影 背景 背后 背心 背包 背带 背脊 背叛 背负 背离 背着 背篓 背光 背起 背上 背面 背部 背书包 靠背 椅背 脊背 捶背
-        驼背 违背 沉默 默默 抄袭 牛背 背要直 书写工 书写整
recite   背后面 背上册 背上面 背起来 背面积
preview  预习 preview
copy     抄 把*抄 作文*抄 日记*抄 誊 copy 默 把*默 听写 练字 练写 练*页字 练*张字 练*行字 硬笔 毛笔 大字 书法 描红 字帖
copy     dictation 习字 写字 生字本 组词本 拼音本 写*生字 写*生词 写*词语 写*类字 写*单词 写*字母 写*拼音 写*声母 写*韵母
copy     生字#行 生字#遍 生词#遍 词语#遍 单词#遍 田字格 生字*写 生词*写 词语*写 单词*写 每个写 各写 书写
essay    写《》 读书心得 作文 习作 日记 周记 写话 练笔 游记 读后感 读书笔记 观后感 感想 心得 缩写 扩写 仿写 续写 改写 小论文 演讲稿 议论文
essay    记叙文 应用文 征文 写#篇 写一封 写封信 写#段 看图写 写*故事 写*感受 编*故事 用英语写 write*letter 用英文写
-        作文书 作文素材 改写错 西游记 老残游记
reading  阅读 看书 看*课外书 read listen 读 朗诵 默读 拼读 听读 配音 口语 绘本打卡 听*录音 听磁带 用英语说
reading  读作业 语文阅读#分钟 语文阅读半小时 语文阅读#小时
-        读音 读数 读题 读写 读作 读者 读表 读报告 解读 导读 read*and
paper    写《》第 写《》p# 写《》#页 阅读理解 阅读短文 阅读题 阅读测 阅读练习 阅读训练 阅读专 阅读部分 阅读材料 阅读#篇 同步阅读 语文阅读
paper    完形*阅读 阅读*完形
paper    读图题 文言文阅读 现代文阅读 说明文阅读 记叙文阅读 议论文阅读 古诗阅读 看拼音 看拼音写 看拼音默写 读拼音写 卷 题 页 p# 练习 专练 专项 每小时*千米 每分钟*米
paper    训练 周练 检测 测验 小测 达标 过关 口算 计算 竖式 脱式 解决问题 完形 填空 听力 周报 报纸 画出 订正 改错
paper    改正 改过来 改病句 作业本 作业纸 作业单 作业#张 学案 学习单 同步 配套 课时 课课练 天天练 一练 做一做 练一练
paper    活动手册 填充图册 填图册
-        卷尺 花卷 题目 题材 主题 话题 标题 问题 课题 试卷袋 每周
asked    回答 答题 问答题 文后 后面*题 下面*题 后面*问题 下面*问题 answer
other    手抄报 小报 海报 贺卡 春联 承诺书 回执 问卷 思维导图 画 ppt 平台 专题学习 手工 橡皮泥 黏土 制作 自制 剪 捏
other    泥塑 摆 拼 模型 做一个 做个 做一张 做一份 做饭 学做 学会 学骑 做*菜 做*伞 做*灯 做*玩具 做*书签 做*机器人
other    做*蛋糕 观察 采访 讨论 实践 活动 整理 填写 实验 统计 搜集 收集 采集 测量 量一量 调查 查资料 查阅 准备 复习
other    欣赏 绘制 讲给 讲*故事 养 家务 打扫 收拾 扫地 拖地 洗 叠 种 浇 运动 锻炼 跑 跳绳 跳远 仰卧 俯卧 体前屈
other    开合跳 平板支撑 踢毽 游泳 *球 舞 下棋 骑车 散步 听 唱 琴 笛 鼓 葫芦丝 带 带*练习册
other    带*作业本 带*课本 春游 秋游 观看 看*视频 看*微课 看*电影 看*新闻 看*纪录片 看*动画
-        幽默 养成 营养 培养 带*字旁 带*字的 带括号 活动园 活动单 听课 听一听 实验班 实验小学 实验中学 种类 地球 全球 月球 气球
-        星球 画线 拼音 连带 拼写
seen     ^看 课外书 《》*章 《》*回
-        ^看图 ^看过来 ^看这里 ^看看 ^看一看 ^看一下 ^看谁 ^看到 ^看见
`

/** The words of a text that say in which way to work. */
export const typeWords = lexicon<Way>(WAYS)

/** 卷 and 看 say less than 抄 and 背, and count in this order when nothing else is said. */
const LESS = ['paper', 'asked', 'other', 'seen'] as const

/** All ways of working that a text speaks of, in its order. */
export const codesInWords = (text: string) => typeWords(withoutTitles(text)).map(({ kind }) => kind)

/** The way in which a text says to work, as "背诵《春晓》" does. */
export function codeInWords(text: string): TypeCode | undefined {
  const kinds = codesInWords(text)
  // What a homework begins with says what it is: of "预习第三课，抄写生字" the first counts.
  const kind =
    kinds.find((found) => !LESS.some((less) => less === found)) ?? LESS.find((less) => kinds.includes(less))
  // What is read to answer questions about it is done on paper.
  if (kind === 'asked' || (kind === 'reading' && kinds.includes('asked'))) return 'paper'
  return kind === 'seen' ? 'reading' : kind
}
