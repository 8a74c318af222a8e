import { stripTags } from '../../common/lecture/html'
import {
  LECTURE_ITEM_LABELS,
  lectureWrongSections,
  parseLectureDiagnosis,
  pickLectureItem,
  stripLectureDiagnosis,
} from '../../common/lecture/report'
import type { Assignment } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { upToLastEnd } from '../../common/text/markup'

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
      id: `${id}-w${String(i + 1).padStart(2, '0')}`,
      assignmentId: id,
      subject,
      question: label,
      questionText: heading,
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

/** The errors that the check of copied text lists for the program, in their order. */
export function buildCopyErrorsFromReport(reportHtml: string | null | undefined): string[] {
  // An item that broke off has no end of its own, and the next page begins with a heading.
  const parts = (reportHtml ?? '').split(/<h2(?!\w)/i)
  const items = /<li(?!\w)(?:(?!<li(?!\w))[^>])*?data-err[^>]*>([\s\S]*?)<\/li>/gi
  return parts
    .flatMap((part) => [...upToLastEnd(part, 'li').matchAll(items)])
    .map(([, content = '']) => stripTags(content))
    .filter(Boolean)
    .slice(0, COPY_ERRORS_MAX)
}
