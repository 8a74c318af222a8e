/** What the words near two numbers say about the sign between them. */
import { lexicon } from '../../common/text/lexicon'

type Told = 'score' | 'ratio' | 'compared' | 'time' | 'less'

/** `compared` gives way to words of time: 9:45 比 9:30 晚, but 时间的比是 3:20. */
const words = lexicon<Told>(`
score     比分 以# 赢 输 胜 负于 告负 战平 打平 打成 领先 落后 击败 战胜 不敌 上半场 下半场 全场 本场 场比赛 场球
-         胜利 胜负 输入 输出 以#为 以#个
ratio     前项 后项 比是 比为 的比 之比 比例 比值 化简 度比 量比 数比 积比 长比 最简比 配制 配成 配比
-         的比赛 的比较 的比方
compared  比 按# =
-         比赛 比如 比较 比方 比划
time      早 晚 迟 上午 下午 中午 凌晨 时候 时刻 时针 分针 秒针 钟面 钟表 时钟 闹钟 几点 放学 上学 出发 到校 到家 到站 到达
time      开始 结束 进行 开门 关门 校门 起床 睡 吃饭 下课 上课 开车 开会 集合 现在是 截止
less      减 差 得负 结果小于 结果是 不够 不够减 等于 得多少 得几 是多少 是几 算一算 算算 算出 算式 列式 计算 口算 笔算 的值 的结果 是负 写成
-         减少 减轻 减速 减慢 差不多 相差 误差 差点 差# 差别 时差 差事 出差
`)

const told = (clause: string, kinds: readonly Told[]) =>
  words(clause).some(({ kind }) => kinds.includes(kind))

/** 3:20 is a time unless something is compared, counted or divided. */
export function isRatio(clause: string): boolean {
  if (told(clause, ['ratio', 'score'])) return true
  return told(clause, ['compared']) && !told(clause, ['time'])
}

export const isScore = (clause: string): boolean => told(clause, ['score'])

export const isSubtracted = (clause: string): boolean => told(clause, ['less'])

/** What is counted comes in amounts from 3 to 5, and isn't calculated. */
export const isCounted = (behind: string): boolean =>
  /^(?:分钟|小时|[个只位人名本页题道段句行字词遍次天周年月岁度米克元份组步种班级])/.test(behind)
