/** Finds what a reply says about right and wrong; a sentence that only holds such a word is no verdict. */
import { isRecord } from '../settings/normalize'
import { kindsIn, lexicon } from '../text/lexicon'
import { simplified } from '../text/simplified'
import { readJson } from './json'
import { plainLines } from './lines'
import { memberOf, textOf, type Members } from './members'

const GOOD = '(?:合格|正确|准确|对|通过)'
const END = '[的了啦哦呀]{0,2}'
const HEDGE = '(?:基本上?|大致|大体上?|勉强)'
const RIGHT =
  `(?:很|非常|完全|全部|${HEDGE})?${GOOD}${END}|是(?:对|正确)的|没错|没有?(?:任何|什么)?(?:错误?|问题)|无误|` +
  `(?<=是否[^:：]{1,6}[:：]\\s?)是|[✅✓✔☑√]\\uFE0F?|right|correct|true|yes|pass|passed`
const WRONG =
  `(?:部分|一半|(?:完全)?不(?:太|够|完全|是很)?|还(?:不|没)|暂时?不|未|还?没有?(?:完全)?(?:[答做说写]|回答)?)${GOOD}${END}|` +
  `(?:还|暂时?)?(?:不能?|算不上)(?:算|判定?|视|评)?(?:作|为|是)?合格|` +
  `错误?${END}|有误|(?<=是否[^:：]{1,6}[:：]\\s?)否|[❌✗✘×]\\uFE0F?|wrong|incorrect|false|no|fail|failed|not (?:passed|correct|right)`
/** The judgement is named, as in "判定：" and "【结果】"; "正确答案：" announces something else. */
const LABEL =
  '(?:[^\\s:：]{0,8}(?:判|结果|结论|评|批|更正|[订修纠]正|复核|[是与]否|对错)[^\\s:：]{0,6}[:：]\\s?|[【\\[][^】\\]]{0,4}(?:判|结果|结论|评|批)[^】\\]]{0,4}[】\\]][:：]?\\s?|第一行[:：]\\s?|答[:：]\\s?(?=\\S{0,3}合格))'
const POLITE =
  '(?:(?:嗯+|是的|好的|恭喜你?|很?遗憾|(?:很|真|太)?可惜|很好|不错|太?棒了?|真棒|[还就]差一点点?|没关系|不要紧|别(?:着急|灰心|担心|难过)|加油)[，,。！!]\\s?|(?:很|真)?(?:可惜|遗憾)(?=回?[答做说写]))?'
/** What was judged. "答案是对" may as well tell the answer to a question of true or false. */
const JUDGED =
  '(?:你|我|学生|同学|这次|本次|[这该本]一?[个道]?小?[题问]?)?的?(?:可以|只能|先|全部?|都)?(?:(?:回答|作答|判断|判定|理解|[答做说写判算])(?:得|为|是)?|答案(?:是(?=(?:完全|不|很)?(?:正确|错误?|对|准确)的))?)?'
/** Signs of joy, and a verdict that is taken back at once: "不合格 → 合格". */
const DECORATION = '(?:(?![✅✔☑❌✖])\\p{Extended_Pictographic}\\uFE0F?\\s?){0,3}'
const STRUCK = '(?:不?合格\\s?(?:→|->|=>)\\s?)?'
const AT_START = new RegExp(
  // A sign of the same meaning may stand before the word; then nothing, a sign, or the closing bracket of the word.
  `^${DECORATION}${POLITE}${STRUCK}(${LABEL})?([✅✓✔☑√❌✗✘×]\\uFE0F?\\s?(?=[【\\[「『（(［“"]?${JUDGED}(?:${WRONG}|${RIGHT})))?([【\\[「『（(［“"]?)\\s?${JUDGED}(?:(${WRONG})|(${RIGHT}))\\s?(?:[】\\]」』）)］”"]|(?=$|[。.！!，,、；;：:（(~～—–…\\s✓✗✘\\p{Extended_Pictographic}]))`,
  'iu',
)
const AT_END = new RegExp(
  `^(.{0,60}?)([“"「【\\[]?)(?:(${WRONG})|(${RIGHT}))[”"」】\\]]?(?:吧|的|才对)?$`,
  'iu',
)
/** What leads from the reasons to the verdict at the end of a line, and that it is `judged`. */
const leading = lexicon(`
so     所以 因此 因而 故 综上 综上所述 总之 应 应该 应当 其实
judged 最终 最后 更正 订正 修正 纠正 结论 结果 复核 复查 核对 判 判定 判断 评定 改判 重判 改 改为 改成 变为 变成 重新 为准
~      总体 总的 来说 来看 说 看 上 整体 综合 本题 这题 这道题 这一题 这问 这一问 他 你 我 觉得 想 先 该生 学生 同学 但 但是 不过 可是 回答 答案 仍 仍然 还 还是 依然 可 可以 只能 视 算 认定
~      给 为 是 作 的 了 后 之后 以 这次 那么 那 一下 正确 就 现 现在 认为 得 前面 写 请 此 审题
`)
/** What a line takes back at its end. */
const TAKEN_BACK =
  /^\s*(?:(?:不?合格|[✅❌]|正确|错误|[对错])[。！!，,]\s?)?(?:等等|等一下|稍等)[，,…。.]{0,6}/

/** The word that was asked for, or a sign, as opposed to praise and blame. */
const ASKED = /合格|通过|pass|fail|[✅☑❌]/i
const SIGN = /^\P{L}/u
const POINT = /^\s*[✅✓✔☑√❌✗✘×]/
const HEDGED = new RegExp(HEDGE)
const BUT = /^[^。！!\n]{0,60}?(?:但|不过|可是|然而|只是|却)/
const NEXT_BUT = /^\s*(?:但|不过|可是|然而|只是)/
/** A part of the sentence that is judged otherwise: "答案正确，过程错误". */
const OTHERWISE = {
  right:
    /(?:^|[，,；;、])(?![^，,；;。]{0,20}[没无避免改纠])[^，,；;。]{0,20}(?:错误?|有误|不(?:合格|正确|对|完整)|不够?准确)了?的?(?=$|[，,；;。！!])/,
  wrong: /^[，,；;、](?![^，,；;。]{0,20}[才就要])[^，,；;。]{0,6}(?:正确|对)的?(?=$|[，,；;。！!])/,
}
/** "如果写上单位，就合格了" judges nothing. */
const SUPPOSED = /如果|要是|假如|只要|的话|下次/
/** The model looks at the answer again, which is more than to tell the pupil to do so. */
const ANEW =
  /更正|[订修纠]正|改判|重判|等等|等一下|稍等|我来?(?:再|重新)|(?:再|重新)(?:看|检查|核对|算|读|想)[了过]|刚才|判错|复核|核对后|最终|^\W{0,3}不对[，,。]|抱歉/

/** The line goes on to take its verdict back: "合格。哦不，不合格". */
const NO_WAIT =
  /(?<=^|[。.！!，,；;…—\s])(?:[哦噢啊呃额]?，?\s?不对?|等等|等一下|稍等|更正|[说写]错了)[，,：:。….！!\s]{1,6}(?=\S)/u

export type Verdict = 'right' | 'wrong'

interface FoundVerdict {
  verdict: Verdict
  /** The reply without the verdict, for the pupil to read. */
  rest: string
  /** Its first words say the opposite: 合格 / 不对，应该等于 15. */
  isContrary?: true
}

interface Said {
  verdict: Verdict
  /** In the very words asked for, 合格 or [对]: the reasons for it may end in "所以错误". */
  isAsked: boolean
  /** It is a verdict and no mere praise or blame. */
  isSure: boolean
  /** Nothing else stands in the line, or the line leads to it. */
  isWhole: boolean
  /** A sign that stands before one point of several: ✅ 列式对了. */
  isPart: boolean
  /** Its line goes on with 不对 and names no other: 对。不对，应该等于 24. */
  isTakenBack: boolean
  before: string
  behind: string
}

const LINE_MAX = 400
/** What models call the second line. */
const EXPLAINS = /^(?:说明|理由|原因|点评|评语|讲解|解释)[:：]\s?/

/**
 * The verdict of a reply; null when there is none or it can't be told from the opposite one, and it has to be asked for
 * again. Models judge before they think: what they say after a second look counts.
 */
export function findVerdict(reply: string): FoundVerdict | null {
  const json = /^\W*(?:\w{1,10}\s*)?\{/.test(reply) ? readJson(reply) : null
  if (isRecord(json)) return verdictInJson(json)
  const lines = plainLines(reply).map((line) => line.replace(/~~[^~]{1,40}~~/g, ''))
  let found: (Said & { line: number; from: number }) | undefined
  let isUnclear = false
  let anew = -1
  for (const [line, text] of lines.entries()) {
    if (!text.trim()) continue
    if (found && ANEW.test(text.slice(0, LINE_MAX))) anew = line
    const said = saidIn(text, lines[line + 1] ?? '')
    if (!said) continue
    const isOther = found && said.verdict !== found.verdict
    const isAsSure = found?.isAsked ? said.isAsked : said.isSure
    const counts =
      !found ||
      found.isTakenBack ||
      (said.isSure && !found.isSure) ||
      (isOther && (isAsSure ? said.isWhole || (anew >= 0 && !said.isPart) : said.isWhole && anew === line))
    if (counts) {
      isUnclear = false
      found = { ...said, line, from: isOther && anew >= 0 ? anew : 0 }
    } else if (isOther && !found!.isSure && said.isWhole) isUnclear = true
  }
  if (!found || isUnclear) return null
  const { verdict, line, from, before, behind, isTakenBack } = found
  const rest = [behind, ...lines.slice(line + 1)].join('\n').trim().replace(EXPLAINS, '')
  // Asked for in front, it stands at the end as well.
  const reasons = [...lines.slice(from, line).filter((one) => /[。.！!]\s*$/.test(one)), before]
  const [why = '', next = ''] = [behind, ...lines.slice(line + 1)].filter((one) => one.trim())
  const isContrary = isTakenBack || (isPlain(why) && (saidAtStart(why, next)?.verdict ?? verdict) !== verdict)
  return {
    verdict,
    rest: rest || reasons.filter(Boolean).join('\n'),
    ...(isContrary && { isContrary }),
  }
}

/** No point of several, each of which may be right or wrong: 1. 正确, ✅ 列式, 做对的：列式. */
const isPlain = (line: string) => !/^(?:\P{L}|[^，,。！!]{1,6}[:：])/u.test(line.trim())

function saidIn(line: string, next: string): Said | undefined {
  const [first, last] = [saidAtStart(line, next), saidAtEnd(line)]
  const isFinal =
    first?.isAsked &&
    !first.isTakenBack &&
    !last?.isAsked &&
    (first.verdict === last?.verdict || !ANEW.test(line.slice(0, LINE_MAX)))
  return isFinal ? first : (last ?? first)
}

/** The marks go for comparing only: formulas are written with the same signs. */
const MARKS = /[*_`#>\\]/g
const LAST_SENTENCE = /[^。！!；;]{1,200}$/
const LAST_STOP = /[\s*_`。.！!~～）)]{1,9}$/

function saidAtEnd(line: string): Said | undefined {
  const text = line.slice(-LINE_MAX).replace(LAST_STOP, '')
  const sentence = LAST_SENTENCE.exec(text)?.[0] ?? ''
  if (SUPPOSED.test(sentence)) return undefined
  const clauses = sentence.split(/[，,（(]/)
  for (const [at, clause] of [sentence, ...clauses.reverse()].entries()) {
    const plain = simplified(clause.replace(MARKS, '').replace(/^\s*[（(][^（()）]{1,20}[）)]/, '')).trim()
    const [, lead = '', bracket = '', wrong, right] = AT_END.exec(plain) ?? []
    const word = wrong ?? right
    const kinds = kindsIn(lead, leading(lead))
    if (!word || kinds.includes(' ? ')) continue
    const isSure = /[【[]/.test(bracket) || ASKED.test(word)
    // Mere praise or blame counts only where the line leads to it.
    if (!isSure && (POINT.test(line) || !/ (?:so|judged) /.test(kinds))) continue
    // Before its reasons it has to be said to be one: 最后判定为合格，因为…
    if (at > 1 && !(isSure && kinds.includes(' judged '))) continue
    const from = line.lastIndexOf(clause)
    const before = line.slice(0, from).replace(TAKEN_BACK, '')
    return {
      verdict: wrong ? 'wrong' : 'right',
      isAsked: isSure,
      isSure: isSure || kinds.includes(' judged '),
      isWhole: true,
      isPart: false,
      isTakenBack: false,
      before: before.replace(/[，,；;：:\s]{1,9}$/, '').trim(),
      behind: at > 1 ? line.slice(from + clause.length + 1).trim() : '',
    }
  }
  return undefined
}

const BEFORE = /^\s*(?:[-+•]\s|\d{1,2}[.、．)）]\s?|[①-⑩]\s?)?/

function saidAtStart(line: string, next: string): Said | undefined {
  const signs = [...line.slice(0, LINE_MAX).matchAll(/[^*_`#>\\]/g)]
  const plain = signs.map(([sign]) => sign).join('')
  const start = BEFORE.exec(plain)![0].length
  const found = AT_START.exec(simplified(plain.slice(start)))
  if (!found) return undefined
  const [whole, label, sign, bracket, wrong, right = ''] = found
  const verdict = wrong ? 'wrong' : 'right'
  const rest = plain.slice(start + whole.length)
  const again = NO_WAIT.exec(rest)
  const other = again && saidAtStart(rest.slice(again.index + again[0].length), next)
  if (other) return other
  const isWhole = !/[\p{L}\p{N}]/u.test(rest)
  const isAsked = /[【[]/.test(bracket!) || ASKED.test((sign ?? '') + (wrong ?? right))
  const isSure = isAsked || !!(label || sign || bracket)
  const hasBut = BUT.test(rest) || (!/\S{2}/.test(rest) && NEXT_BUT.test(next))
  if (verdict === 'right' && hasBut && (!isSure || HEDGED.test(right))) return undefined
  if (!isSure && !(hasBut && wrong) && OTHERWISE[verdict].test(rest)) return undefined
  return {
    verdict,
    isAsked,
    isSure,
    isWhole,
    isPart: !isWhole && SIGN.test(wrong ?? right),
    isTakenBack: !!again && verdict === 'right',
    before: '',
    behind: line
      .slice(signs[start + whole.length - 1]!.index + 1)
      .replace(/^[\s*_`。.！!，,、；;：:—–✅❌✓✗✔✘\uFE0F]+/u, ''),
  }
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
