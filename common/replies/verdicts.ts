/** Finds what a reply says about right and wrong; a sentence that only holds such a word is no verdict. */
import { simplified } from '../text/simplified'
import { findJson } from './json'
import { memberOf, textOf } from './questions'
import { tableAsLines } from './tables'

const GOOD = '(?:合格|正确|准确|对|通过)'
const END = '[的了啦哦呀]{0,2}'
const RIGHT = `(?:很|非常|完全|全部|基本上?|大致|勉强)?${GOOD}${END}|没错|[✅✓✔☑√]\\uFE0F?|right|correct|true|yes|pass|passed`
const WRONG =
  `(?:部分|一半|(?:完全)?不(?:太|够|完全|是很)?|还(?:不|没)|暂不|未|没有?(?:完全)?(?:[答做说写]|回答)?)${GOOD}${END}|` +
  `错误?${END}|有误|[❌✗✘×]\\uFE0F?|wrong|incorrect|false|no|fail|failed|not (?:passed|correct|right)`
/** The judgement is named, as in "判定：" and "【结果】"; "正确答案：" announces something else. */
const LABEL =
  '(?:\\d{1,2}[.、．)）]\\s?)?(?:[^\\s:：]{0,8}(?:判|结果|结论|评|批|[是与]否|对错)[^\\s:：]{0,6}[:：]\\s?|[【\\[][^】\\]]{0,4}(?:判|结果|结论|评|批)[^】\\]]{0,4}[】\\]][:：]?\\s?|第一行[:：]\\s?)'
/** What was judged. "答案是对" may as well tell the answer to a question of true or false. */
const JUDGED =
  '(?:是的[，,！!]\\s?)?(?:你|学生|同学|这次|本次|[这该本]一?[个道]?[题问]?)?的?(?:可以)?(?:(?:回答|作答|判断|判定|理解|[答做说写判算])(?:得|为|是)?|答案)?'
const verdictAfter = (judged: string) =>
  new RegExp(
    // A sign of the same meaning may stand before the word; then nothing, a sign, or the closing bracket of the word.
    `^(?:${LABEL})?(?:[✅✓✔☑√❌✗✘×]\\uFE0F?\\s?(?=${judged}(?:${WRONG}|${RIGHT})))?([【\\[「『（(［“"]?)\\s?${judged}(?:(${WRONG})|(${RIGHT}))\\s?(?:[】\\]」』）)］”"]|(?=$|[。.！!，,、；;：:\\s✅❌✓✗✔✘]))`,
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
  const text = reply.trim()
  if (/^(?:`{3}\w{0,9}\s*)?\{/.test(text)) return verdictInJson(text)
  const lines = tableAsLines(text).split('\n')
  return VERDICTS.reduce<FoundVerdict | null>((found, verdict) => found ?? verdictIn(lines, verdict), null)
}

function verdictIn(lines: string[], verdict: RegExp): FoundVerdict | null {
  for (const [i, line] of lines.entries()) {
    const plain = line
      .slice(0, LINE_MAX)
      .replace(/[*_`#>]/g, '')
      .trim()
    const found = verdict.exec(simplified(plain))
    if (!found) continue
    const behind = (plain + line.slice(LINE_MAX))
      .slice(found[0].length)
      .replace(/^[\s。.！!，,、；;：:✅❌✓✗✔✘\uFE0F]+/u, '')
    return { verdict: found[2] ? 'wrong' : 'right', rest: [behind, ...lines.slice(i + 1)].join('\n').trim() }
  }
  return null
}

function verdictInJson(text: string): FoundVerdict | null {
  const found = findJson(text)?.value
  if (typeof found !== 'object' || !found) return null
  const reply = found as Record<string, unknown>
  const truth = judgementOf(reply)
  const said = memberOf(
    reply,
    'explain',
    'explanation',
    'reason',
    'comment',
    'feedback',
    'text',
    '说明',
    '评语',
    '理由',
  )
  return truth === undefined ? null : { verdict: truth ? 'right' : 'wrong', rest: textOf(said) }
}

/** Whether an object of a reply calls an answer right, under any of the usual names. */
export const judgementOf = (from: Record<string, unknown>): boolean | undefined =>
  truthOf(
    memberOf(
      from,
      'correct',
      'isCorrect',
      'right',
      'isRight',
      'result',
      'verdict',
      'passed',
      'pass',
      'mark',
      '判定',
      '结果',
      '正确',
      '是否正确',
      '对错',
    ),
  )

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
