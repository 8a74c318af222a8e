import { parseLectureDiagnosis, stripLectureDiagnosis } from '../../common/lecture/diagnosis'
import {
  ANSWER_LABELS,
  lectureAsked,
  lectureWrongSections,
  pickLectureItem,
} from '../../common/lecture/report'
import { subjectCalled, subjectMeant } from '../../common/assignment/subjects'
import type { Assignment } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { withoutUnderlines } from '../../common/text/underlined'
import { normalizeSubject } from './names'

export const wrongItemId = (assignmentId: string, index: number): string =>
  `${assignmentId}-w${String(index + 1).padStart(2, '0')}`

/** What a wrong question asks, with the tags around the words that it is about if they can be found again. */
function askedIn(heading: string, body: string, underlinedBody = ''): string {
  const plain = lectureAsked(heading, body)
  const asked = lectureAsked(heading, underlinedBody)
  // An underlined label would not be found.
  return withoutUnderlines(asked) === plain ? asked : plain
}

/** What the report calls the subject of a question, where that isn't the subject of its homework. */
function otherSubject(named: string | undefined, subject: string): string | undefined {
  const name = subjectCalled(normalizeSubject(named))
  return name === subjectMeant(subject) ? undefined : name
}

/** The wrong-item book only repeats what the report says, so that the two can never disagree. */
export function buildWrongFromReport(
  reportHtml: string,
  { id, subject, date }: Pick<Assignment, 'id' | 'subject' | 'date'>,
): WrongItem[] {
  // The book puts the newest first: with times of their own, the questions of one report would change places.
  const createdAt = Date.now()
  const underlined = lectureWrongSections(reportHtml.replace(/<(\/?u)>/gi, '&lt;$1&gt;'))
  return lectureWrongSections(reportHtml).map(({ label, heading, body, subject: named }, i) => {
    // The diagnosis is for the program and must not show in what the pupil reads.
    const text = stripLectureDiagnosis(body)
    const studentAnswer = pickLectureItem(text, ...ANSWER_LABELS)
    const right = pickLectureItem(text, '正确答案')
    const diagnosis = parseLectureDiagnosis(body)
    const ownSubject = otherSubject(named, subject)
    return {
      id: wrongItemId(id, i),
      assignmentId: id,
      subject: ownSubject ?? subject,
      ...(ownSubject && { ownSubject }),
      question: label,
      questionText: heading,
      asked: askedIn(heading, body, underlined[i]?.body),
      ...(right && { right }),
      ...(studentAnswer && { studentAnswer }),
      // The first two stand only in reports of an earlier layout. Where no item can be told apart, all of it is the reason.
      reason:
        pickLectureItem(text, '错在哪儿', '这题该从哪里入手', '可能的原因') ||
        text.replace(/^判定[：:]\s*[❌✅⬜❓✓√]?\s*/, ''),
      knowledgePoint: diagnosis.kp[0] ?? '',
      diagnosis,
      date,
      state: 'open',
      createdAt,
    }
  })
}
