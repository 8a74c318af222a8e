/** What an utterance is to somebody who is being talked to; every place that listens decides by this. */
import { lexicon, withGaps } from '../../common/text/lexicon'
import {
  inStandard,
  isAlsoReply,
  isFillerOnly,
  matchStopCommand,
  saysDone,
  withoutPunctuation,
  type StopCommand,
} from './commands'
import { bareWord, isBeginning, isRequest, remarkOf, type Remark } from './remarks'

export type Meaning = 'question' | 'noise' | 'nothing' | StopCommand

/** What was going on when the pupil began to speak. */
export interface Moment {
  /** Something was being read to him. */
  reading?: boolean
  /** No reading comes back to the microphone, where it is heard in scraps. */
  clear?: boolean
  /** An answer was on its way to him. */
  busy?: boolean
  /** He had the floor. */
  byButton?: boolean
  /** What he had been asked, as far as it was read to him. */
  question?: string
  /** That was a moment ago. */
  justAsked?: boolean
  /** He is being examined: the shortest word may be an answer. */
  examined?: boolean
}

/** Whoever listens says these to show it. Alone they ask nothing; `~` stands beside them. */
const listeners = lexicon(`
yes  对 对的 对呀 对啊 是 是的 是啊 是呀 可以 没错 yes
nod  好 好的 好吧 好嘞 好呀 好啊 行 ok okay 嗯
nod  知道了 明白了 懂了 会了 听懂了 知道啦 明白啦 懂啦 会啦 知道 明白 了解 原来如此 原来是这样 这样啊 是这样啊 这样子 收到 谢谢 没问题
sound  啊 呃 唔 哦 噢 唉 哎 诶 哈 嘿 嘻 咳 阿嚏
~    老师 我 都 已经 那 就 呀 嘛 吧 啦
`)

/** So few characters over a reading that comes back are a scrap of it, unless they ask for something. */
const SCRAP = 2
const asks = lexicon(`
ask  为什么 为啥 怎么 哪 谁 多少 几 不懂 不会 不对 不是 错了 没懂 不明白
`)

/** The answer to such a question is a word, whatever it would mean to the tutor otherwise: stop 是什么意思？ */
const FOR_A_WORD = /意思|怎么说|[英汉中][语文]|翻译|[反近同]义词|哪个[字词]/
/** A nod answers such a question: 写好了吗？ */
const YES_OR_NO = /[吗吧]|(.)不\1|有没有/
/** So does this sound, unless he hums at his work again. */
const HUMMED_YES = /^[嗯昂]+$/

/** `yes` may also be what he thinks of a sentence that he is to judge, and `sound` says nothing to anybody. */
const nodOf = (text: string): 'yes' | 'nod' | 'sound' | undefined => {
  const said = inStandard(text)
  const kinds = withGaps(said, listeners(said)).map(({ kind }) => kind)
  return kinds.includes('?')
    ? undefined
    : (['yes', 'nod', 'sound'] as const).find((kind) => kinds.includes(kind))
}

/** A nod or a command, which is neither a question nor a tale. */
export const asksNothing = (text: string): boolean => !!nodOf(text) || !!matchStopCommand(text)

export function meaningOf(text: string, moment: Moment = {}): Meaning {
  const { reading = false, clear = false, busy = false, byButton = false } = moment
  const { question = '', examined = false } = moment
  if (!text) return reading || busy ? 'noise' : 'nothing'
  if (isFillerOnly(text)) {
    const isYes = (!reading || examined) && moment.justAsked && HUMMED_YES.test(withoutPunctuation(text))
    return isYes && YES_OR_NO.test(question) ? 'question' : 'noise'
  }
  const nod = nodOf(text)
  const replies = byButton || !!question
  const isIdle = remarkOf(text) === 'filler' || (!replies && !examined && isBeginning(text, reading))
  if (nod === 'sound' || (!nod && isIdle)) return 'noise'
  const command = matchStopCommand(text)
  const isReply = replies && (isAlsoReply(text) || FOR_A_WORD.test(question))
  if (command && !isReply) return command
  if (!reading && (replies || !busy)) return 'question'
  if (nod) return YES_OR_NO.test(question) ? 'question' : 'noise'
  const isScrap = reading && !clear && !replies && !examined && withoutPunctuation(text).length <= SCRAP
  const isWish = asks(text).length > 0 || isRequest(text)
  return isScrap && !isWish ? 'noise' : 'question'
}

/** What an utterance is to a teacher who waits for an answer. */
export interface Reply {
  /** None for an answer. */
  remark?: Remark
  /** It may be the answer all the same. Said again, it is meant so. */
  word?: string
}

/** Without a question she waits for a tale, which no single word is. */
export function replyOf(text: string, question?: string): Reply {
  const isTale = question === undefined
  const word = isTale ? undefined : bareWord(text)
  const remark = remarkOf(text)
  // It says yes, or he still thinks.
  if (!isTale && YES_OR_NO.test(question) && HUMMED_YES.test(withoutPunctuation(text)))
    return { remark: 'perhaps', word: withoutPunctuation(text) }
  if (remark || !asksNothing(text)) return { remark, word }
  const isDone = !!matchStopCommand(text) && saysDone(text)
  const nod = nodOf(text)
  if (isTale) return { remark: nod || isDone ? 'filler' : 'thinking' }
  if (isDone || (nod && YES_OR_NO.test(question))) return {}
  const remarks = { yes: 'perhaps', nod: 'filler', sound: 'filler', '': 'thinking' } as const
  return { remark: remarks[nod ?? ''], word: withoutPunctuation(text) }
}

/** Whether an utterance says how a text shall be, to somebody who changes it. */
export function isInstruction(text: string, written: string, isAsked: boolean): boolean {
  // Who is content changes nothing, unless he was asked.
  if (asksNothing(text)) return isAsked
  const remark = remarkOf(text)
  // Nor is a word to the teacher the beginning of a text.
  return remark !== 'thinking' && (!remark || !!written)
}
