import { attributeRe, findHeadings, stripBlocks } from './html'
import { mayBeOneNumber } from './questionNumber'
import { ANSWER_LABELS, isQuestionHead, pickLectureItem } from './report'

/**
 * A paper and its answer sheet are photos of their own, and each is judged alone. On the one with the questions, the
 * model can't know whether they were answered, or takes those for left out whose answers stand on the sheet.
 */

/** What it writes there as the pupil's answer. */
export const ELSEWHERE = '〔不在这张照片上〕'

const NOT_HERE = /〔?不在这张照片上?〕?/
export const isElsewhere = (body: string) => NOT_HERE.test(pickLectureItem(body, ...ANSWER_LABELS))

/** An answer whose question nobody registered can't be judged; that it was given is certain. */
const isUnasked = (body: string) => !isElsewhere(body) && /存疑/.test(pickLectureItem(body, '正确答案'))

/** To be asked when all photos were looked at: what is answered on none of them is not answered. */
export function settleUnanswered(report: string): string {
  let result = ''
  let copied = 0
  const headings = findHeadings(report)
  const answered = headings.filter(({ rawBody }) => isUnasked(stripBlocks(rawBody)))
  for (const { start, element, attributes, text, rawBody } of headings) {
    if (!isQuestionHead(attributes, text) || !isElsewhere(stripBlocks(rawBody))) continue
    if (answered.some((one) => mayBeOneNumber(one.text, text))) continue
    const end = start + element.length + rawBody.length
    result +=
      report.slice(copied, start) +
      element.replace(attributeRe('data-verdict'), 'data-verdict="blank"') +
      rawBody
        .replace(NOT_HERE, '〔未作答〕')
        .replace(/(判定(?:\s|<[^<>]{0,80}>|[：:]){0,9})存疑/, '$1⬜ 未作答')
    copied = end
  }
  return result + report.slice(copied)
}
