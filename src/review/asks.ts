/** Tells what a pupil asks from what he only says: that he is done, what he plans, and his answers to the tutor. */
import type { QaEntry } from '../../common/records/conversation'
import { lexicon } from '../../common/text/lexicon'
import { simplified } from '../../common/text/simplified'

/**
 * A word that asks makes a question of any line. Words that tell only matter where a mere topic asks as well. Those
 * under `-` look like one that asks.
 */
const find = lexicon<'asks' | 'tells'>(`
asks   ? 吗 么 呢 什么 啥 干嘛 怎 咋 为何 哪 谁 几 多少 多久 多大 多长 多高 多远 多重 还是 是否
-      这么 那么 多么 要么 没什么 什么都 几乎 好几 着呢 还早呢 我还是 还是我
asks   讲 说说 说一下 说重点 说简单 解释 介绍 举个 举例 换个 再说一 翻译 总结 列个 推荐 制定 分析 读一下 念一下
tells  别讲 不用讲 不要讲 讲完 讲得 我翻译 翻译完 翻译好 我总结 总结完
asks   帮 教我 教教 提示 提醒我 告诉我 想问 问你 问一 请问 想学 检查一 你检查 你看 看看 看下 看一下 批改 验算
tells  不用提示 不要提示 不用提醒 不用帮 不要帮 别帮 我帮 再问你 我看 我看看 我看一下
asks   出一 出# 出个 出几 考我 考考 听写 抽背 写一句 写一篇 写一段 写个 造句 改成 改为 扩句 缩句 仿写 解方程 求 化简
-      要求 听写完 听写好
asks   不会 不懂 没懂 不明白 没明白 看不明白 没看明白 不理解 没听懂 没思路 卡住 不清楚 弄不清 分不清 记不住 背不下 想不出 想不起 写不出 算不出 做不出
-      不会错 不会忘 不会再
asks   下一句 上一句 给点 给个 给我点 给我个 再来 区别 公式 how what why when where who which
asks   #+# #-# #×# #÷# #/# #x
tells  #+#=# #-#=# #×#=# #÷#=# #/#=#
tells  我 你 了 是 因为 所以 原来 应该 可能 等于 大于 小于 相等 同时 选 不 没 嗯 哦 啊 哈 谢 拜 晚安 good 打开 关掉 返回 继续
tells  ^先 ^再 ^别 ^好 ^对 ^行 ^停 ^用 今天 昨天
tells  #厘米 #分米 #毫米 #米 #千米 #元 #度 #克 #千克 #吨 #个 #只 #分钟 #小时 #天 #岁 #倍 #% #分之#
`)

/** 对不对, 有没有 */
const EITHER_WAY = /(.)[不没]\1/

/**
 * Without a word that asks, a line to the companion is a remark, and one behind a question of the tutor's answers it.
 * Elsewhere a mere topic asks, too: 鸡兔同笼.
 */
export function asks({ text, kind, withImage, answers }: QaEntry): boolean {
  if (withImage) return true
  const said = simplified(text)
  const kinds = new Set(find(said.normalize('NFKC').replaceAll('*', '×')).map((word) => word.kind))
  if (kinds.has('asks') || EITHER_WAY.test(said)) return true
  return kind !== 'workbench' && !answers && !kinds.has('tells') && /\p{L}/u.test(said)
}
