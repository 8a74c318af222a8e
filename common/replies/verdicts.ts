/** Reads what a reply says about right and wrong where the prompts want it: in its first words. */
import { withoutSigns } from '../text/signs'
import { simplified } from '../text/simplified'
import { isMarkedCare } from './care'
import { memberOf } from './members'
import { withoutWrapping } from './wrapping'

export type Verdict = 'right' | 'wrong'

interface FoundVerdict {
  verdict: Verdict
  /** The reply without the verdict, for the pupil to read. */
  rest: string
  /** It says the opposite as well, so that it is worth to ask once more. */
  isContrary?: true
}

/** By itself in the first line: 合格。 没关系，不合格。 **判定：合格** */
const ASKED = /^[^\n{]*?(?<!\p{L})(?:(?<right>合格)|不合格)(?![\p{L}？?])/u
/** The first word, as in quizzes and reports: [对], ❌ 错误, 回答正确，… */
const SAID =
  /^[^\p{L}\p{N}{]{0,4}(?:回答|[答做])?(?:(?<right>正确|对|(?:right|correct|true|yes)\b)|不正确|不对|错误?|(?:wrong|incorrect|false|no)\b)了?(?!\p{L})/iu
const SIGN = /^(?:(?<right>[✅✓✔√])|[❌✗✘×])/u
/** Models judge before they think, and take it back: 所以合格。 改判[错] */
const LATER = /(?:^|所以|[是判为：:])\s*[[【]?(?:(?<right>合格|对(?=[\]】]))|不合格|错(?=[\]】]))(?!\p{L})/gmu

const verdictOf = ({ groups }: RegExpExecArray): Verdict => (groups?.right ? 'right' : 'wrong')

/** Null where none stands in its place: then it has to be asked for again. */
export function findVerdict(reply: string): FoundVerdict | null {
  if (isMarkedCare(reply)) return null
  const text = withoutSigns(withoutWrapping(reply))
  const plain = simplified(text)
  const asked = ASKED.exec(plain)
  const first = SAID.exec(plain) ?? asked ?? SIGN.exec(plain)
  if (!first) return null
  const end = first[0].length
  const rest = text.slice(end).replace(/^[\s。.！!，,；;：:\]】）)」”"]+/, '')
  const last = [...plain.slice(end).matchAll(LATER)].at(-1) ?? first
  const next = (/^\p{L}/u.test(rest) && SAID.exec(simplified(rest))) || first
  const isContrary = [last, next, asked ?? first].some((one) => verdictOf(one) !== verdictOf(first))
  return {
    verdict: verdictOf(last),
    rest,
    ...(isContrary && { isContrary }),
  }
}

/** No answer was given, so that the question is to be put once more: [再问], or by the name of that case [不判] */
export const asksAgain = (reply: string): boolean =>
  /^[^\n{]*?(?<!\p{L})(?:再问|不判)(?!\p{L})/u.test(simplified(withoutWrapping(reply)))

/** Whether an object of a reply calls an answer right, under any of the usual names. */
export const judgementOf = (from: Record<string, unknown>): boolean | undefined =>
  truthOf(memberOf(from, 'correct'))

/** A yes or no in JSON, which models also write as a word or a number. */
export function truthOf(value: unknown): boolean | undefined {
  if (typeof value === 'boolean') return value
  const word = String(value).trim()
  if (/^(?:1|是|y)$/i.test(word)) return true
  if (/^(?:0|否|n)$/i.test(word)) return false
  const found = typeof value === 'string' && findVerdict(value)
  return found ? found.verdict === 'right' : undefined
}
