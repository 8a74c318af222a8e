/** Tells what a pupil asks from what he only says: that he is done, what he plans, and his answers to the tutor. */
import type { QaEntry } from '../../common/records/conversation'
import { lexicon } from '../../common/text/lexicon'
import { parseChineseNumerals } from '../../common/text/numerals'
import { simplified } from '../../common/text/simplified'

/**
 * A word that asks makes a question of any line. Words that tell only matter where a mere topic asks as well, or
 * hold one that asks. Those under `-` look like another one.
 */
const find = lexicon<'asks' | 'tells'>(`
asks   ? 吗 么 啥 怎 咋 啷 点解 如何 哪 谁 几 多少 多久 多大 多长 多高 干嘛 还是 是否 了没有 的呢 那*呢 如果*呢 接下来呢 然后呢
-      这么 那么 多么 要么 什么都 怎么又 怎么这么 几何 几乎 好几 没几 再写几 我还是 还是算 我知道怎么 我明白怎么 我知道哪 我知道错哪
asks   不会 不懂 不太懂 没懂 没看懂 没听懂 没搞懂 不明白 不太明白 没明白 没看明白 没听明白 不理解 不太理解 不清楚 拿不准 分不清 搞混
asks   不出 不下去 想不起 没想出 想不好 记不住 记不得 难懂 背不下 没思路 没跟上 跟不上 太快 卡住 卡在 卡壳 晕 老是 老把 总是 答案不
-      好了吧 多了吧 行了吧 算了吧 没有不会 不会再 不会忘 不出去 不出门
asks   讲 说说 说一下 说重点 简单点 简单一点 换个 举个 再细 慢一点 再说一 再念一 再出一 来一 来个 下一句 解释一 解释下 翻译一 翻译成 总结一 听写一 读一下
asks   检查一 你检查 你看 看看 看下 看一下 考我 考考
tells  讲的 讲完 讲得 讲过 讲了 没讲 别讲 不用讲 不要讲 不用你讲 演讲 我换个 我总结 我检查 再检查 先检查 我再检查 我再 我看 先看 再看 去看 让我看
asks   帮我 帮帮 教我 教教 给我 替我 发我 给点 给个 提示 提醒我 告诉我 想问 问你 问一 请问 有个问题 有道题
asks   想学 想知道 我想练习 我想复习 要答案 说答案 给答案 直接 对吧 了吧 ^请 ^老师这 ^老师第 的错因 how what why when where who which can please me translate
tells  妈*我 爸*我 奶*我 爷*我 师给我 再给我# 不用*我 不用提示 再问你 我直接 不想学
asks   #+# #-# #×# #÷# #/#
tells  #+#=# #-#=# #×#=# #÷#=# #/#=#
tells  我 你 了 是 因为 所以 原来 应该 可能 等于 大于 小于 相等 同时 选 不 没 没什么 没啥 真棒 真多 吧 嗯 哦 啊 哈 哇 喂 嗨 嘻 哼 谢 拜 晚安 上好 午好 收到 讨厌
tells  ^先 ^再 ^别 ^好 ^对 ^行 ^停 ^乘以 ^除以 今天 昨天 周末 等会 等一 下次 再说 有点 妹妹 弟弟 打开 关掉 关闭 退出 返回 继续
-      我的 但是 不同 一元一 一元二 选择题 选项 不等式 可能性 真分数 对称 行程
`)

/** 二十五, 三分之二, 12 平方厘米, 60 千米每小时 */
const AMOUNT =
  /^(?:负|大?约|大概|一共)?\d[\d.又分之比]*(?:小时|分钟|(?:平方|立方|[千毫厘分]){0,2}[米克元角度吨升个只种倍天岁人页遍%]?)(?:每.{1,2})?$/

/** 对不对, 有没有, 这样写行不, 写完了没 */
const EITHER_WAY = /(.)[不没]\1|.{3}[不没][\s\p{P}]*$/u

/** A mere topic: 鸡兔同笼. Who answers beside a page in English answers. */
const isTopic = (said: string): boolean =>
  /\p{Script=Han}/u.test(said) && !AMOUNT.test(parseChineseNumerals(said))

/**
 * Without a word that asks, a line to the companion is a remark, and one behind a question of the tutor's answers it.
 * Elsewhere a topic asks as well.
 */
export function asks({ text, kind, withImage, answers, refused }: QaEntry): boolean {
  if (refused) return false
  if (withImage) return true
  const said = simplified(text).normalize('NFKC').replaceAll('*', '×')
  const kinds = new Set(find(said).map((word) => word.kind))
  if (kinds.has('asks') || EITHER_WAY.test(said)) return true
  return kind !== 'workbench' && !answers && !kinds.has('tells') && isTopic(said)
}
