import { attributeRe, findHeadings, pickAttr, stripBlocks } from './html'
import { numberValue } from '../text/numerals'
import { ANSWER_LABELS, pickLectureItem } from './report'
import { plain, resultOf } from './results'

/**
 * Phrases that stand for a conclusion without its working. 第三组 and 还有一个 do so where nothing else stands in their
 * sentence: 第三组对边也平行 names what it speaks of.
 */
const LECTURE_FILLER_RE =
  /同理可得|同理可证|类似地|显然|易知|由上可得|逐一验证[^。；]{0,16}结果一致|结果一致[^。；]{0,8}$|(?:^|[。；！，,✔✓✘✗])\s*(?:第三组|还有一个)(?:[，,也同样理是一可以成立符合满足对]{0,6})(?=$|[。；！✔✓✘✗])/

const warning = (contradiction: string) =>
  `<p>\u26a0\ufe0f 这一题${contradiction}，已标为「存疑」，暂不计入错题库，请复核。</p>`
const OTHER_CONCLUSION = warning('的结论与解题过程对不上')
const SAME_ANSWER = warning('判成了错误，可是你的作答和正确答案一样')
const CALLED_RIGHT = warning('判成了错误，可是原因里说你答对了')

/** Whether a question's conclusion agrees with its own working, as far as the text shows. */
export function verifyLectureSection(body: string | null | undefined): { ok: boolean; reasons: string[] } {
  const reasons: string[] = []
  const text = body ?? ''
  if (LECTURE_FILLER_RE.test(pickLectureItem(text, '解题思路'))) {
    reasons.push('解题思路里出现无主语 / 无内容的填充句')
  }
  const mismatch = lectureCountMismatch(text)
  if (mismatch) reasons.push(mismatch)
  return { ok: reasons.length === 0, reasons }
}

/** A longer one tells what was wrong. */
const PLAIN_VERDICT = /^[❌✗×\s]*(?:回答)?(?:错误?|不正确|不对)?[。.]?$/u
/** Who says that the result is right names what else was wrong: 结果正确，步骤有误; 选对了，没有写出依据. */
const RIGHT_BUT =
  /(?:答案|作答|结果|得数|数值)[^，,。；与和同不没未]{0,3}(?:正确|对)|[选答做算]对|(?:没有?|未|漏|缺)[^，,。；]{0,4}(?:过程|步骤|答句|「答」|单位|理由|依据|化简)/
/** 学生答对了，没有错误: the reason for a mistake that is none. */
const SAYS_RIGHT =
  /^(?:学生|孩子|你)?的?(?:(?:回答|作答|答案)是?|答)(?:完全)?(?:正确|对)[的了]?(?:[，,](?:没有?|无)(?:错误?|问题))?[。！!]?$/

/**
 * Whether a wrong answer is the right one. Words aren't compared: a report may silently correct what was misspelt; and
 * 60 isn't 60 千米. Where the report tells what else was wrong, it means what it says.
 */
function isRightAnswer(body: string): boolean {
  const [right, answer] = [pickLectureItem(body, '正确答案'), pickLectureItem(body, ...ANSWER_LABELS)]
  const [one, other] = [resultOf(right), resultOf(answer)]
  if (!one || !other || one.kind !== other.kind || one.value !== other.value) return false
  const isSame =
    one.kind === 'number'
      ? plain(right) === plain(answer.replace(/^答[：:]/, ''))
      : one.kind === 'letter' || one.kind === 'mark'
  return isSame && !RIGHT_BUT.test(reasonIn(body))
}

const reasonIn = (body: string) => pickLectureItem(body, '可能的原因')

/** A tick behind it says that a result was looked at again, and closes no candidate. */
const CHECKED_AGAIN =
  /(?:^|[。；！？\s✔✓✘✗])(?:代入|反过来|再)?(?:验算|检验|检查|核对|验证|所以|因此)[^。；！？✔✓✘✗]{0,80}[✔✓]/g
const COUNT = /(第?)\s*(\d+|[一二两三四五六七八九十]{1,3})\s*[个组处种项条位]/g

/** Compares only where candidates were ticked: other numbers are no counts. One count that agrees is enough. */
function lectureCountMismatch(body: string): string | null {
  const way = pickLectureItem(body, '解题思路').replace(CHECKED_AGAIN, '')
  const marks = way.match(/[✔✓]/g)?.length ?? 0
  const counts = [...pickLectureItem(body, '正确答案').matchAll(COUNT)].flatMap(([, nth, count]) =>
    nth ? [] : count!,
  )
  // Written in numerals, it may be a word of the answer as well.
  const claim = Number(counts.findLast((count) => /\d/.test(count)))
  if (marks === 0 || !Number.isFinite(claim) || counts.some((count) => numberValue(count) === marks))
    return null
  return `正确答案写 ${claim} 个，解题思路的候选清单只有 ${marks} 条 ✔`
}

function doubtOf(body: string): string {
  const isPlain = PLAIN_VERDICT.test(pickLectureItem(body, '判定'))
  if (isPlain && SAYS_RIGHT.test(reasonIn(body))) return CALLED_RIGHT
  if (isPlain && isRightAnswer(body)) return SAME_ANSWER
  return verifyLectureSection(body).ok ? '' : OTHER_CONCLUSION
}

/**
 * Turns every "wrong" that the report's own working doesn't bear out into "unknown", and says so. A false one
 * would spread into the wrong-item book and all that is built on it.
 */
export function applyLectureVerification(html: string | null | undefined): {
  html: string
  downgraded: number
} {
  const report = html ?? ''
  const headings = findHeadings(report)
  let downgraded = 0
  const sections = headings.map(({ element, attributes, rawBody }) => {
    const isBad = pickAttr(attributes, 'data-verdict')?.toLowerCase() === 'bad'
    const doubt = isBad ? doubtOf(stripBlocks(rawBody)) : ''
    if (!doubt) return element + rawBody
    downgraded++
    return element.replace(attributeRe('data-verdict'), 'data-verdict="unknown"') + rawBody + doubt
  })
  return { html: report.slice(0, headings[0]?.start) + sections.join(''), downgraded }
}
