import { attributeRe, findHeadings, pickAttr, stripBlocks } from './html'
import { ANSWER_LABELS, isQuestionHead, pickLectureItem } from './report'
import { isAnsweredBy, type PageQuestion } from './repeatedPages'

/**
 * A paper and its answer sheet are photos of their own, and each is judged alone. On the one with the questions, the
 * model can't know whether they were answered, or takes those for left out whose answers stand on the sheet.
 */

/** What it writes there as the pupil's answer. */
export const ELSEWHERE = '〔不在这张照片上〕'

const NOT_HERE = /不在[这本]?张?照片/
const isElsewhere = (body: string) => NOT_HERE.test(pickLectureItem(body, ...ANSWER_LABELS))
const isUnknown = ({ verdict, body }: PageQuestion) => verdict === 'unknown' && isElsewhere(body)
const isOpen = (question: PageQuestion) => question.verdict === 'blank' || isUnknown(question)

/** The questions that are answered on another photo. */
export function answeredElsewhere(pages: readonly PageQuestion[][]): Set<PageQuestion> {
  const found = new Set<PageQuestion>()
  for (const page of pages) {
    const open = page.filter(isOpen)
    for (const other of open.length > 0 ? pages : []) {
      if (other === page) continue
      const answers = other.filter((question) => !isOpen(question))
      const sameNumber = open.flatMap((question) => {
        const own = answers.filter((answer) => hasSameNumber(question, answer))
        return own.length > 0
          ? [{ question, isSame: own.some((answer) => isAnsweredBy(question, answer)) }]
          : []
      })
      // Another part of the paper has the same numbers, but other questions.
      if (sameNumber.filter(({ isSame }) => isSame).length * 2 <= sameNumber.length) continue
      for (const { question, isSame } of sameNumber) {
        // One that was left out for sure needs a better proof than an equal A.
        if (isUnknown(question) || (isSame && question.right.length > 1)) found.add(question)
      }
    }
  }
  return found
}

const numbersOf = ({ label }: PageQuestion): string[] => label.match(/\d+/g) ?? [label]

/** A sheet may hold one answer for all parts of a question, or the other way round. */
function hasSameNumber(a: PageQuestion, b: PageQuestion): boolean {
  const [one, other] = [numbersOf(a), numbersOf(b)]
  return one.slice(0, other.length).every((number, at) => number === other[at])
}

/** To be asked when all photos were looked at: what is answered on none of them is not answered. */
export function settleUnanswered(report: string): string {
  let result = ''
  let copied = 0
  for (const { start, element, attributes, text, rawBody } of findHeadings(report)) {
    if (!isQuestionHead(attributes, text) || !isElsewhere(stripBlocks(rawBody))) continue
    if (pickAttr(attributes, 'data-verdict')?.toLowerCase() !== 'unknown') continue
    const end = start + element.length + rawBody.length
    result +=
      report.slice(copied, start) +
      element.replace(attributeRe('data-verdict'), 'data-verdict="blank"') +
      rawBody
        .replace(/〔[^〔〕<>]{0,20}不在[^〔〕<>]{0,20}〕|不在[这本]?张?照片上?/, '〔未作答〕')
        .replace(/(判定(?:\s|<[^<>]{0,80}>|[：:]){0,9})(?:❓\uFE0F?\s?)?(?:存疑|看不清)/u, '$1⬜ 未作答')
    copied = end
  }
  return result + report.slice(copied)
}
