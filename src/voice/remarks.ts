/** What a pupil says while he is asked something that is no answer yet. */
import { lexicon, withGaps } from '../../common/text/lexicon'
import { inStandard, SOUNDS } from './commands'

/**
 * Words under `sound` say nothing. `aside` and `muse` are said in passing by whoever thinks, `wait` and `what` ask the
 * teacher for something; each of them may be the answer as well, such as 这个 for "this". `think` and `again` never are.
 * Those under `~` only stand beside the others, and with any other word it is an answer.
 */
const find = lexicon(`
sound  ${[...SOUNDS].join(' ')} 嘛 额 恩 呵 嘻 阿嚏
aside  那个 这个 就是 就是说 就是那个 然后 所以说 怎么说
muse   马上 快了 思考 考虑 回忆 想 想想 想一想 看看 看一看 算算 算一算
wait   等等 等一等 等一下 等一会儿 等一会 稍等 稍等一下 停一下 停一停 停下来 暂停 暂停一下
wait   休息 休息一下 休息一会儿 休息一会 休息会儿 歇一下 歇会儿 歇一会儿 喝水 喝口水 上厕所 上个厕所
what   什么 啥 重复 again pardon 大声点 大声一点 大点声 声音大点 声音大一点 太小声 慢点 慢一点 慢一些 太快
think  想一下 想下 想一会儿 想一会 想会儿 想想看 在想 在算 想着 思考一下 思考下 考虑一下 考虑下 看一下 看下 算一下 算下 写一下 画一下 找一下 回忆一下
think  等下 等我 一点时间 一点儿时间 点时间 别急 先别急 别催 先别催 别说话 先别说话 别吵 先别吵 没想好 没有想好 没想出来 没有想出来
again  再说 再讲 再读 再念 再问 再来 再播 再重复 重说 重讲 重读 重念 重问 重来 重播 重新说 重新讲 重新读 重新念 重新问 重新来
again  听不见 听不到 听不清 听不清楚 听不太清 听不懂 听不明白 声音太小 声音好小
again  没听清 没听清楚 没听见 没听到 没听懂 没听明白 没有听清 没有听清楚 没有听见 没有听到 没有听懂 没有听明白
again  问什么 问啥 问的什么 问的是什么 说什么 说啥 说的什么 说的是什么 是什么题 是什么题目 什么题 什么题目 什么问题 什么意思 啥意思
again  题目是什么 问题是什么
~      老师 对不起 不好意思 你 请 麻烦 麻烦你 我 让 给 先 再 还 在 正在 还在 还得 要 得 好好 仔细 稍微 一下 一点 一点儿 点 一会儿
~      能 能不能 可以 可不可以 帮我 把 题目 问题 题 这题 这道题 刚才 刚刚 刚才的 的 话 说 讲 读 念 去 了 太 一遍 一次 遍 次
~      say it please 好吗 行吗 可以吗 吗 来着 着
`)

export type Remark = 'filler' | 'perhaps' | 'thinking' | 'again'

/** Longer texts are answers, whatever they begin with. */
const LONGEST = 24

const PARTICLE = /^\s*[吧呢啦呀嘛]\P{L}*$/u
const HUM = /^\s*[啊嗯呃唔哦噢唉哎诶欸额恩]/

function kindsOf(text: string) {
  const said = inStandard(text)
  return withGaps(said, find(said)).filter(({ kind }) => kind !== 'sound')
}

/** Whether somebody only looks for the beginning of his sentence: 那个. With 然后呢 he asks for more, unless he gets it. */
export const isBeginning = (text: string, isRead = false): boolean =>
  (isRead || !/[呢？?]/.test(text)) &&
  kindsOf(text).every(({ kind, text: word }) => kind === 'aside' && word !== '怎么说')

/**
 * What an utterance says that is no answer yet but may be one, without the sounds and fillers around it and only once.
 * Said again, it is meant so.
 */
export function bareWord(text: string): string | undefined {
  const words = text.length > LONGEST ? [] : kindsOf(text)
  const fillers = words.filter(({ kind }) => kind === 'aside')
  const others = words.filter(({ kind }) => kind !== 'aside')
  const said = new Set((others.length ? others : fillers).map((word) => word.text.toLowerCase()))
  const isBare = others.length ? said.size === 1 && /muse|wait|what/.test(others[0]!.kind) : said.size > 0
  return isBare ? [...said].join('') : undefined
}

/** What an utterance is besides an answer; nothing for an answer. */
export function remarkOf(text: string): Remark | undefined {
  if (text.length > LONGEST) return undefined
  const kinds = new Set(kindsOf(text).map(({ kind }) => kind))
  // One particle alone may be what a sentence lacks.
  if (kinds.size === 0) return PARTICLE.test(text) ? undefined : 'filler'
  if (kinds.has('?')) return undefined
  if (kinds.has('again') || kinds.has('what')) return 'again'
  if (kinds.has('think') || kinds.has('wait')) return 'thinking'
  if (!kinds.has('aside') && !kinds.has('muse')) return undefined
  // Whoever hums before it is still looking for his words.
  if (!kinds.has('~') && !HUM.test(text)) return 'perhaps'
  return kinds.has('muse') ? 'thinking' : 'filler'
}

/** Whether somebody wants whoever speaks to wait, or to say it again. */
export const isRequest = (text: string): boolean => /again|thinking/.test(remarkOf(text) ?? '')
