/** Finds what a reply says about right and wrong; a sentence that only holds such a word is no verdict. */
import { isRecord } from '../settings/normalize'
import { simplified } from '../text/simplified'
import { readJson } from './json'
import { plainLines } from './lines'
import { memberOf, textOf, type Members } from './members'

const GOOD = '(?:合格|正确|准确|对|通过)'
const END = '[的了啦哦呀]{0,2}'
const RIGHT = `(?:很|非常|完全|全部|基本上?|大致|勉强)?${GOOD}${END}|没错|[✅✓✔☑√]\\uFE0F?|right|correct|true|yes|pass|passed`
const WRONG =
  `(?:部分|一半|(?:完全)?不(?:太|够|完全|是很)?|还(?:不|没)|暂不|未|没有?(?:完全)?(?:[答做说写]|回答)?)${GOOD}${END}|` +
  `错误?${END}|有误|[❌✗✘×]\\uFE0F?|wrong|incorrect|false|no|fail|failed|not (?:passed|correct|right)`
/** The judgement is named, as in "判定：" and "【结果】"; "正确答案：" announces something else. */
const LABEL =
  '(?:[^\\s:：]{0,8}(?:判|结果|结论|评|批|[是与]否|对错)[^\\s:：]{0,6}[:：]\\s?|[【\\[][^】\\]]{0,4}(?:判|结果|结论|评|批)[^】\\]]{0,4}[】\\]][:：]?\\s?|第一行[:：]\\s?)'
/** What was judged. "答案是对" may as well tell the answer to a question of true or false. */
const JUDGED =
  '(?:是的[，,！!]\\s?)?(?:你|学生|同学|这次|本次|[这该本]一?[个道]?[题问]?)?的?(?:可以)?(?:(?:回答|作答|判断|判定|理解|[答做说写判算])(?:得|为|是)?|答案)?'
const verdictAfter = (judged: string) =>
  new RegExp(
    // A sign of the same meaning may stand before the word; then nothing, a sign, or the closing bracket of the word.
    `^(?:${LABEL})?(?:[✅✓✔☑√❌✗✘×]\\uFE0F?\\s?(?=[【\\[「『（(［“"]?${judged}(?:${WRONG}|${RIGHT})))?([【\\[「『（(［“"]?)\\s?${judged}(?:(${WRONG})|(${RIGHT}))\\s?(?:[】\\]」』）)］”"]|(?=$|[。.！!，,、；;：:\\s✅❌✓✗✔✘]))`,
    'iu',
  )
/** The word itself counts before a sentence: "你说得对，但少了一步" may stand above "不合格". */
const VERDICTS = [verdictAfter('(?:回答|答案|作答|判断|[答做])?'), verdictAfter(JUDGED)]

export type Verdict = 'right' | 'wrong'

interface FoundVerdict {
  verdict: Verdict
  /** The reply without the verdict, for the pupil to read. */
  rest: string
}

const LINE_MAX = 400

/** The first line that is a verdict or begins with one; null when there is none, and it has to be asked again. */
export function findVerdict(reply: string): FoundVerdict | null {
  const json = /^\W*(?:\w{1,10}\s*)?\{/.test(reply) ? readJson(reply) : null
  if (isRecord(json)) return verdictInJson(json)
  const lines = plainLines(reply)
  return VERDICTS.reduce<FoundVerdict | null>((found, verdict) => found ?? verdictIn(lines, verdict), null)
}

const BEFORE = /^\s*(?:[-+•]\s|\d{1,2}[.、．)）]\s?|[①-⑩]\s?)?/

function verdictIn(lines: string[], verdict: RegExp): FoundVerdict | null {
  for (const [i, line] of lines.entries()) {
    // The marks go for comparing only: formulas are written with the same signs.
    const signs = [...line.slice(0, LINE_MAX).matchAll(/[^*_`#>\\]/g)]
    const plain = signs.map(([sign]) => sign).join('')
    const start = BEFORE.exec(plain)![0].length
    const found = verdict.exec(simplified(plain.slice(start)))
    if (!found) continue
    const behind = line
      .slice(signs[start + found[0].length - 1]!.index + 1)
      .replace(/^[\s*_`。.！!，,、；;：:✅❌✓✗✔✘\uFE0F]+/u, '')
    const rest = [behind, ...lines.slice(i + 1)].join('\n').trim()
    // Asked for in front, it stands at the end as well.
    const before = lines.slice(0, i).filter((said) => /[。.！!]\s*$/.test(said))
    return { verdict: found[2] ? 'wrong' : 'right', rest: rest || before.join('\n') }
  }
  return null
}

function verdictInJson(reply: Members): FoundVerdict | null {
  const truth = judgementOf(reply)
  const judged = memberOf(reply, 'correct')
  const said = textOf(memberOf(reply, 'explain')) || (findVerdict(textOf(judged))?.rest ?? '')
  return truth === undefined ? null : { verdict: truth ? 'right' : 'wrong', rest: said }
}

/** Whether an object of a reply calls an answer right, under any of the usual names. */
export const judgementOf = (from: Record<string, unknown>): boolean | undefined =>
  truthOf(memberOf(from, 'correct'))

/** A yes or no in JSON, which models also write as a word or a number. */
export function truthOf(value: unknown): boolean | undefined {
  if (typeof value === 'boolean') return value
  if (value === 1 || value === 0) return value === 1
  if (typeof value !== 'string') return undefined
  const word = value.trim()
  if (/^(?:1|是|y)$/i.test(word)) return true
  if (/^(?:0|否|n)$/i.test(word)) return false
  const found = word.startsWith('{') ? null : findVerdict(word)
  return found ? found.verdict === 'right' : undefined
}
