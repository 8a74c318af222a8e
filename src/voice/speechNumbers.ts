/** What the words near two numbers say about the sign between them. */
import { lexicon } from '../../common/text/lexicon'

type Told = 'score' | 'won' | 'ratio' | 'compared' | 'time' | 'less'

/** `compared` gives way to words of time: 9:45 比 9:30 晚, but 时间的比是 3:20. */
const words = lexicon<Told>(`
score     比分 以# 负于 告负 战平 打平 打成 不敌 惜败 逆转 点球
-         以#为 以#个 所以# 可以# 难以# 以为
won       赢 输 胜 领先 落后 击败 半场 本场 场比赛 场球 #局 这局 这一局 每局 上局 首局 末局 决胜局
-         胜利 胜负 胜任 名胜 运输 输入 输出
ratio     前项 后项 比是 比为 的比 之比 比例 比值 化简 度比 量比 数比 积比 长比 最简比 配制 配成 配比 混合 写成分数 糖水 盐水 蜂蜜水 兑
-         的比较 的比方 兑换 兑现 兑奖
compared  比 按# =
-         比赛 比如 比较 比方 比划
time      早 晚 迟 上午 下午 中午 凌晨 时候 时刻 时针 分针 秒针 钟面 钟表 时钟 闹钟 几点 放学 上学 出发 到校 到家 到站 到达 回 分钟 小时
time      开始 结束 进行 开门 关门 校门 起床 睡 吃饭 下课 上课 开车 开会 集合 现在是 截止 的比赛 以后 之后 经过 用时
less      减 差 负数 得负 结果小于 结果是 不够 不够减 等于 得多少 得几 是多少 是几 算 列式 的值 的结果 是负 写成 个位 十位 百位 数轴 试试
-         减少 减轻 减速 减慢 差不多 相差 误差 差点 差# 差别 时差 差事 出差 打算 预算
`)

const told = (clause: string, kinds: readonly Told[]) =>
  words(clause).some(({ kind }) => kinds.includes(kind))

/** Whether it was won or when it was: the nearest word tells, and of two about as near the one behind. */
function isWon(before: string, behind: string): boolean {
  const telling = (text: string) => words(text).filter(({ kind }) => kind === 'won' || kind === 'time')
  const last = telling(before).at(-1)
  const next = telling(behind)[0]
  const isNext = next && (!last || next.at <= before.length - last.at - last.text.length + 2)
  return (isNext ? next : last)?.kind === 'won'
}

/** 3:20 is a time unless something is compared, counted or divided. */
export function isRatio(before: string, pair: string, behind: string): boolean {
  const clause = before + pair + behind
  if (told(clause, ['ratio', 'score']) || isWon(before, behind)) return true
  return told(clause, ['compared']) && !told(clause, ['time'])
}

export const isScore = (clause: string): boolean => told(clause, ['score', 'won'])

export const isSubtracted = (clause: string): boolean => told(clause, ['less'])

/** What is counted comes in amounts from 3 to 5, and isn't calculated. */
export const isCounted = (behind: string): boolean =>
  /^(?:分钟|小时|之间|的数|[个只位人名本页题道段句行字词遍次天周年月岁度米克元份组步种班级块张支杯条颗件瓶盒袋包根把双层课节])/.test(
    behind,
  )
