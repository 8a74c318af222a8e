import { stripTags } from '../../common/lecture/html'
import {
  LECTURE_ITEM_LABELS,
  lectureAsked,
  lectureWrongSections,
  parseLectureDiagnosis,
  pickLectureItem,
  stripLectureDiagnosis,
} from '../../common/lecture/report'
import type { Assignment } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { upToLastEnd } from '../../common/text/markup'

export const wrongItemId = (assignmentId: string, index: number): string =>
  `${assignmentId}-w${String(index + 1).padStart(2, '0')}`

/** The wrong-item book only repeats what the report says, so that the two can never disagree. */
export function buildWrongFromReport(
  reportHtml: string,
  { id, subject, date }: Pick<Assignment, 'id' | 'subject' | 'date'>,
): WrongItem[] {
  // The book puts the newest first: with times of their own, the questions of one report would change places.
  const createdAt = Date.now()
  return lectureWrongSections(reportHtml).map(({ label, heading, body }, i) => {
    // The diagnosis is for the program and must not show in what the pupil reads.
    const text = stripLectureDiagnosis(body)
    const item = (...labels: string[]) => pickLectureItem(text, labels, LECTURE_ITEM_LABELS)
    const studentAnswer = item('你的作答', '你的答案')
    const diagnosis = parseLectureDiagnosis(body)
    return {
      id: wrongItemId(id, i),
      assignmentId: id,
      subject,
      question: label,
      questionText: heading,
      asked: lectureAsked(heading, body),
      ...(studentAnswer && { studentAnswer }),
      // The first two stand only in reports of an earlier layout.
      reason: item('错在哪儿', '这题该从哪里入手', '可能的原因') || extractReasonText(text),
      knowledgePoint: diagnosis.kp[0] ?? '',
      diagnosis,
      date,
      state: 'open',
      createdAt,
    }
  })
}

/** The whole text of a section without its verdict, for one whose items can't be told apart. */
function extractReasonText(sectionText: string): string {
  return stripLectureDiagnosis(sectionText)
    .replace(/\s+/g, ' ')
    .replace(/^判定[：:]\s*[❌✅⬜❓✓√]?\s*/, '')
}

const COPY_ERRORS_MAX = 50

/** An item that only says that there is nothing, as opposed to an error about such a word. */
const FAULT = '(?:错误|错别字|错字|错处|问题|漏项|漏抄|书写不规范|不规范)'
const NO_ERROR = new RegExp(
  `^[（(【\\s]{0,9}(?:(?:本页|这一?页|全文|整页|本次)(?:抄写|内容|书写)?\\s?)?(?:` +
    `(?:暂?无|没有?|未|并无)(?:发现|见|找到|看到)?(?:任何|明显)?的?(?:抄写|书写)?(?:${FAULT}(?:(?:[、，,]|和|或|以及)${FAULT}){0,4})?(?:之处|的?地方)?|` +
    `(?:全部|完全)?正确|全对|none|n/a|no errors?)(?:[，,。；;][^「“"→]{0,30})?[。.！!）)】\\s]{0,9}$`,
  'i',
)

/** The errors that the check of copied text lists for the program, in their order. */
export function buildCopyErrorsFromReport(reportHtml: string | null | undefined): string[] {
  const report = reportHtml ?? ''
  // An item that broke off has no end of its own, and the next page begins with a heading.
  const parts = report.split(/<h2(?!\w)/i)
  const isMarked = /data-(?:copy-errors|err)/i.test(report)
  return parts
    .flatMap(isMarked ? markedItems : itemsUnderErrors)
    .filter((text) => text && !NO_ERROR.test(text))
    .slice(0, COPY_ERRORS_MAX)
}

const itemsIn = (html: string) =>
  [...upToLastEnd(html, 'li').matchAll(/<li(?!\w)((?:(?!<li(?!\w))[^>])*)>([\s\S]*?)<\/li>/gi)].map(
    ({ 1: attributes = '', 2: content = '', index }) => ({ attributes, text: stripTags(content), index }),
  )

/** Some models mark the list and not its items. */
function markedItems(part: string): string[] {
  const list = part.search(/<ul[^<>]*data-copy-errors/i)
  return itemsIn(part).flatMap(({ attributes, text, index }) =>
    /data-err/i.test(attributes) || (list >= 0 && index > list) ? text : [],
  )
}

/** Without the list for the program, what the check lists for the pupil counts. */
const itemsUnderErrors = (part: string): string[] =>
  part
    .split(/<h3(?!\w)/i)
    .filter((section) => /^[^]{0,80}?(?:错别字|错字|漏项|漏抄)[^]{0,40}?<\/h3/i.test(section))
    .flatMap((section) => itemsIn(section).map(({ text }) => text))
