/** What an utterance is to somebody who is being talked to; every place that listens decides by this. */
import { utteranceOf, withoutPunctuation, type StopCommand, type Kind } from './commands'

export type Meaning = 'question' | 'noise' | 'nothing' | StopCommand

/** What was going on when the pupil began to speak. */
export interface Moment {
  /** Something was being read to him. */
  reading?: boolean
  /** So few characters may be a scrap of it that came back to the microphone. */
  scrap?: number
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

/** It may be the result of what is being explained. */
const NUMBER = /[\d一二三四五六七八九十]/

/** The answer to such a question is a word, whatever it would mean to the tutor otherwise: stop 是什么意思？ */
const FOR_A_WORD = /意思|怎么说|[英汉中][语文]|翻译|[反近同]义词|哪个[字词]/
/** A nod answers such a question: 写好了吗？ */
const YES_OR_NO = /[吗吧]|(.)不\1|有没有/
/** So does this sound, unless he hums at his work again. */
const isHummedYes = (text: string) => /^[嗯昂]+$/.test(withoutPunctuation(text))

/** A sound, a nod or a command, which is neither a question nor a tale. */
export const asksNothing = (text: string): boolean =>
  !!text && /sound|nod|yes|done|hush|stop/.test(utteranceOf(text).kind ?? '')

export function meaningOf(text: string, moment: Moment = {}): Meaning {
  const { reading = false, busy = false, question = '', examined = false, scrap = 0 } = moment
  if (!text) return reading || busy ? 'noise' : 'nothing'
  const isAsked = !!moment.byButton || !!question
  const isYes = YES_OR_NO.test(question)
  const { kind, hums } = utteranceOf(text)
  const meant = (isQuestion: boolean) => (isQuestion ? 'question' : 'noise')
  switch (kind) {
    case 'sound':
      return meant(isYes && !!moment.justAsked && (!reading || examined) && isHummedYes(text))
    case 'pause': {
      const asks = /[呢？?]/.test(text)
      // He points at something, asks for more that he doesn't get yet, or answers.
      const points = text.includes('这') && (!hums || asks || isAsked)
      return meant(points || (!reading && asks) || (!hums && (isAsked || examined)))
    }
    case 'nod':
    case 'yes':
      // 都会了 may be all that there is to tell.
      return meant(isYes || (examined && kind === 'yes') || (!reading && (isAsked || !busy)))
    case 'done':
      return isAsked ? 'question' : 'stop_output'
    case 'hush':
    case 'stop':
      if (isAsked && FOR_A_WORD.test(question)) return 'question'
      return kind === 'stop' ? 'stop_output' : 'stop_speech'
    case undefined: {
      const isScrap = withoutPunctuation(text).length <= scrap && !NUMBER.test(text)
      return meant(!isScrap || !reading || isAsked)
    }
    default:
      return 'question'
  }
}

/** What an utterance is to a teacher who waits for an answer. */
export interface Reply {
  /** None for an answer. */
  remark?: 'filler' | 'perhaps' | 'thinking' | 'again'
  /** It may be the answer all the same. Said again it is meant so, unless he only thinks. */
  word?: string
}

const REMARKS: Partial<Record<Kind, Reply['remark']>> = {
  sound: 'filler',
  pause: 'perhaps',
  nod: 'filler',
  yes: 'perhaps',
  thinking: 'thinking',
  hush: 'thinking',
  stop: 'thinking',
  again: 'again',
}

/** Without a question she waits for a tale: 都会了 is one, 好的 isn't. */
export function replyOf(text: string, question?: string): Reply {
  const { kind, word, hums } = utteranceOf(text)
  if (!kind) return {}
  const remark = kind === 'pause' && hums ? 'filler' : REMARKS[kind]
  if (question === undefined) return kind === 'yes' ? {} : { remark: remark ?? 'filler' }
  const isYes = YES_OR_NO.test(question)
  // It says yes, or he still thinks.
  if (isYes && isHummedYes(text)) return { remark: 'perhaps', word: withoutPunctuation(text) }
  if (kind === 'done' || (isYes && /nod|yes/.test(kind))) return {}
  if (kind === 'sound' || (kind === 'again' && !FOR_A_WORD.test(question))) return { remark }
  // 停 is what one does at a red light, and 准备好了 is what "ready" means.
  return { remark, word: word || (remark === 'again' ? '' : withoutPunctuation(text)) }
}

/** Whether an utterance says how a text shall be, to somebody who changes it. */
export function isInstruction(text: string, written: string, isAsked: boolean): boolean {
  const { kind } = utteranceOf(text)
  if (!kind) return true
  // Who is content changes nothing, unless he was asked.
  if (asksNothing(text)) return isAsked
  // 重来 does, but a word to the teacher is not the beginning of a text.
  return kind === 'again' && !!written
}
