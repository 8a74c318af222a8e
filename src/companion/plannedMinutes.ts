/** Understands how long a pupil says the work will take. */
import { SUBJECT_NAMES } from '../../common/assignment/subjects'
import { lastQuestion, ownSentences } from '../../common/replies/lastQuestion'
import { EXERCISE_HEROES } from '../../common/text/heroes'
import { lexicon, withGaps } from '../../common/text/lexicon'
import { parseChineseNumerals } from '../../common/text/numerals'

/**
 * Durations, and what people say around them. A clause with an `aside` tells of other time than the plan, and so does one
 * about a `break`, with the words behind it that name no `work`. Beside words of an `exercise` nothing is a plan. Behind
 * `left` a duration is what remains of some time. `around` words say nothing, an `amount` of homework counts nothing, and
 * before any further word a number counts something else.
 */
const find = lexicon(`
hours     #小时 #个小时 #.#小时 #.#个小时 #个多小时 #个来小时 #来个小时 #钟头 #个钟头 #个钟 #h
halves    #个半小时 #小时半 #个小时半 #个半钟头 #个半钟
half      半小时 半个小时 半个多小时 半个来小时 半个钟头 半个钟
quarters  #刻 #刻钟
minutes   #分钟 #多分钟 #来分钟 #个分钟 #min #mins
points    #分
number    #
around    #到 #至 #或 #或者 #是 #- #~ #～ #— #分钟到 #分钟至 #小时到 #个小时到 半小时到 半个小时到 不是#分钟
around    不是#小时 不是#个小时 不是半小时 不要#分钟 不要半小时 不要#小时 大概 大约 约 差不多 可能 应该 也许
around    需要 最多 至少 左右 上下 以内 之内 内 不到 不超过 超过 时间 今天 这次 老师 我 你 它 想 要 得 用 花
around    给 就 够 够了 能 会 可以 行 好 那 先 嗯 呃 额 的 了 吧 啊 哦 呀 呢 嘛 吗 1共 1定 1下 还要 还 才 又 觉得
around    感觉 希望 争取 尽量 保证 全部 总共 一共 一定 这些 这份 这个 我们 开始 现在 把 是 可以吗 行吗 1会 1会儿
around    1起 1直 1般 1样 1些 有1点 多1点 快1点 1点点 1点儿 1半 不用多久 比昨天 比上次 和昨天1样 跟昨天1样
around    吃完 吃好 吃饱 吃过 喝完 喝好 喝过 玩完 玩好 玩够 睡醒 睡好 睡够 休息完 休息好 休息够 休息过 回来了 回来啦
around    上完厕所 上好厕所 上过厕所 上了厕所 厕所上完 厕所回来 下课了
work      写 做 作业
amount    #页 #面 #题 #大题 #小题 #道 #遍 #张 #篇 #课 #单元 #段 #首 #句 #份 #本 #套 #科 #门 #项 #样 #组 #幅 #天 #字 #词 #个
amount    第# 、# p#到# p#-# p# 练习# 抄#行 写#行 背#行 每*#遍
left      还有 还剩 还差 剩下 只剩 就剩
plan      计划 打算 预计 估计 准备 写完 做完 背完 抄完 读完 完成 搞定 弄完 做好 写好
parts     再 然后 接着 加 和 零 口算 作文 ${SUBJECT_NAMES.join(' ')}
mended    不对 说错了 讲错了 错了 算了 还是 不不 哦不 ，不， 太长 太短 太久 太多
changed   改成 换成 改到 不够 写不完 做不完 来不及 更多时间 更长时间
aside     #点 每 各 1页# 1张# 1道# 1题# 1门# 1科# 1篇# 1遍# 1课# 昨天 前天 上次 已经 刚才 花了 过了 过去 过# 过半小时 过半个小时 节课 考试 考了 得了
aside     扣了 晚了 #分钟前 #小时前 #分钟后 #小时后 半小时后 #分钟了 #小时了 给了 走了 写了 做了 用了 读了 背了 抄了 看了 练了 学了 想了
break     休息 歇 躺 电话 找 玩 回来 回家 到家 出门 上课 下课 睡 吃 喝 厕所 等 洗澡 电影 电视 动画
exercise  #分之 #加# #减# #+# #-#= #×# #÷# #= = 等于 答案 对不对 是不是 多少 多久 多远 多长 几分 几个 怎么 什么
exercise  千米 公里 速 行驶 汽车 火车 走路 骑车 算出 都不用 跑 爬 加热 路程 #个人 零件 ${EXERCISE_HEROES}
`)

/** Whoever says more than that says something else too. */
const LONGEST = 80
const MAX_MINUTES = 12 * 60

/** How many minutes a unit has, and how many more are said with it. */
const UNITS: Readonly<Record<string, readonly [each: number, more: number]>> = {
  hours: [60, 0],
  halves: [60, 30],
  half: [0, 30],
  quarters: [15, 0],
  minutes: [1, 0],
  points: [1, 0],
}

const minutesOf = (kind: string, text: string): number => {
  const [each, more] = UNITS[kind] ?? [1, 0]
  return Math.round(parseFloat(text) * each || 0) + more
}

/** The words of each clause. */
const clausesOf = (text: string) =>
  text.split(/[，。！？；,!?;…]/).map((clause) =>
    withGaps(clause, find(clause)).map((word, at, { [at + 1]: next }) =>
      // 一百个零件
      word.kind === 'number' && next?.kind === '?' && next.at === word.at + word.text.length
        ? { ...word, kind: 'exercise' }
        : word,
    ),
  )

const isTime = ({ kind }: { kind: string }) => kind in UNITS
const isCount = (word: { kind: string }) => isTime(word) || word.kind === 'number'
const holds = (words: readonly { kind: string }[], ...kinds: string[]) =>
  words.some(({ kind }) => kinds.includes(kind))

/**
 * The minutes that a pupil says he will need; nothing rather than a doubtful number. A number without a unit may also
 * answer something else that he was asked: unless `bare` it needs a word that tells.
 */
export function parsePlannedMinutes(text: string, bare = true): number | undefined {
  if (text.length > LONGEST) return undefined
  const plain = parseChineseNumerals(text.replace('俩', '两个'))
  // 五十分钟，不对，六十分钟
  const mended = find(plain).findLast(({ kind }) => kind === 'mended' || kind === 'changed')
  const clauses = clausesOf(mended ? plain.slice(mended.at + mended.text.length) : plain)
  let isBreak = false
  const words = clauses
    .filter((clause) => {
      isBreak = holds(clause, 'break') || (isBreak && !holds(clause, 'work', 'plan', 'parts', 'amount'))
      return !isBreak && !holds(clause, 'aside')
    })
    .flat()
  const all = clauses.flat()
  const has = (kind: string) => holds(words, kind)
  const saysMore = holds(all, '?')
  const isLeft = words.some((word, at) => isTime(word) && words[at - 1]?.kind === 'left')
  if (holds(all, 'exercise') || isLeft || (saysMore && has('points'))) return undefined
  const counts = words.filter(isCount)
  const [first, second] = counts
  if (!first) return undefined
  const total = counts.reduce((sum, { kind, text: count }) => sum + minutesOf(kind, count), 0)
  if (!counts.some(isTime)) {
    const isPlan = !saysMore && (counts.length === 1 || has('parts')) && (bare || has('plan'))
    return isPlan && minutesOf(first.kind, first.text) >= 5 && total <= 600 ? total : undefined
  }
  // 一小时二十
  const isOne =
    counts.length === 1 || (counts.length === 2 && first.kind === 'hours' && second!.kind !== 'hours')
  return (isOne || has('parts') || has('amount')) && total > 0 && total <= MAX_MINUTES ? total : undefined
}

const HOW_LONG = '(?:多久|多长时间|多少时间|几分钟|多少分钟)'
const DONE = '(?:[写做背抄读][完好]|完成|搞定)'
/** 你打算写多久, 多长时间能做好, 给自己定几分钟 */
const ASKS_FOR_PLAN = new RegExp(
  [
    `(?:计划|打算|准备|预计|估计|想用|给自己|约定|[定估]个|这一?份|${DONE})[^。！？?]{0,20}(?:${HOW_LONG}|几点)`,
    `${HOW_LONG}[^。！？?]{0,12}${DONE}`,
    `[写做]${HOW_LONG}`,
  ].join('|'),
)
/** No number answers them: 你打算写多久？可以告诉我吗？嗯？ */
const YES_OR_NO = /(?:吗|吧|好不好|行不行|^[嗯哼诶]+)[？?]/
/** Their time is worked out, not planned. */
const HEROES = new RegExp(EXERCISE_HEROES.replaceAll(' ', '|'))
const OTHERS = /[他她]/
/** 18:05 开始做饭，18:50 做好，用了多长时间？ */
const PAST = new RegExp(`了${HOW_LONG}`)
/** Asked how far he is, a pupil may ask for more time; a bare number still counts something else. */
const PROGRESS = /时间到|[写做背抄读](?:完|好|到哪|得怎么样|得如何)|进度|还[要需]多久/
/** More time, counted from now on. */
const MORE = /还[要得需有剩差]|剩下|再[给写做用要来]?(?:我)?[\d一二两三四五六七八九十半]/
/** More time than was planned. */
const LONGER = /多给|延长|加[\d一二两三四五六七八九十半]/

/**
 * The plan that words of the pupil make after what the coach has said last: "十五" may be the result of a sum. What is
 * said `first` in a session answers its opening line, whatever an earlier one ended with. `elapsed` are the minutes that
 * he has worked already, `planned` those of his plan until now.
 */
export function plannedAfter(
  coach: string,
  text: string,
  { first, elapsed, planned }: { first: boolean; elapsed: number; planned?: number | null },
): number | undefined {
  const isLonger = LONGER.test(text)
  const isMore = isLonger || MORE.test(text)
  const question = lastQuestion(coach)
  const sentences = ownSentences(coach)
  const asks = (what: RegExp, ...sentences: string[]) =>
    !HEROES.test(coach) &&
    sentences.some((sentence) => what.test(sentence) && !OTHERS.test(sentence) && !PAST.test(sentence))
  const from = sentences.findLastIndex((sentence) => /[？?]/.test(sentence) && !YES_OR_NO.test(sentence))
  const asked = first || asks(ASKS_FOR_PLAN, ...sentences.slice(Math.max(0, from)))
  const asksHowFar = asks(PROGRESS, question)
  // 十五分钟 answers the exercise, and so does 两小时 behind a hint.
  const isOther = !asked && (question ? !asksHowFar || !isMore : !!planned && !isMore)
  if (isOther && !find(text).some(({ kind }) => kind === 'plan' || kind === 'changed')) return undefined
  const minutes = parsePlannedMinutes(text, asked)
  const counted = isLonger ? Math.max(elapsed, planned ?? 0) : isMore ? elapsed : 0
  return minutes && minutes + counted
}

/** Nothing else is said with it: 对，按 20 分钟算，路程是… works out an exercise. */
const AGREES = /^好[的呀]?[，,]\s*(?:那|就|那就)?按\s*(\d+)\s*分钟来[。！!]?$/

/** The plan to which the coach has agreed by 好，按 30 分钟来: the pupil relies on it, whatever was asked before. */
export function plannedTogether(text: string, reply: string): number | undefined {
  const minutes = parsePlannedMinutes(text)
  const agreed = AGREES.exec(parseChineseNumerals(reply.trim()))?.[1]
  return minutes === Number(agreed) ? minutes : undefined
}
