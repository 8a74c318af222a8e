/** What the screens show of an assignment, and what its background work means for them. */
import { tabName } from '../../common/names'
import type { Assignment, AssignmentBoard, AssignTypeEntry } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import { rewritesContent } from '../../common/assignment/plan'
import { codeOfTypeId } from '../../common/assignment/types'
import { shortDateTime } from '../../common/time/labels'
import { subjectLabelOf, TYPE_LABELS, typeIconOf, typeLabelOf } from './dictionary'
import { isAssignmentDone } from '../../common/assignment/done'

/** The most photos in each of the two lists of an assignment. */
export const MAX_ASSIGNMENT_PHOTOS = 6

/** Those of the new photos that still fit beside the ones already there. */
export const capPhotos = (there: readonly string[] | undefined, added: readonly string[] = []): string[] =>
  added.slice(0, Math.max(0, MAX_ASSIGNMENT_PHOTOS - (there?.length ?? 0)))

/** Homework that was registered as done has the same photos in both lists. */
export const photoCount = ({ images }: Pick<Assignment, 'images'>): number =>
  new Set([...images.before, ...images.after]).size

export const sortByCreated = (list: readonly Assignment[]): Assignment[] =>
  [...list].sort((a, b) => (a.createdAt || 0) - (b.createdAt || 0) || a.id.localeCompare(b.id))

export interface DayMark {
  date: string
  allDone: boolean
}

/** The days that have assignments, newest first. */
export function datesWithDoneFlag(list: readonly Pick<Assignment, 'date' | 'studyStatus'>[]): DayMark[] {
  const days = new Map<string, boolean>()
  for (const assignment of list) {
    const { date } = assignment
    if (date) days.set(date, (days.get(date) ?? true) && isAssignmentDone(assignment))
  }
  return [...days].map(([date, allDone]) => ({ date, allDone })).sort((a, b) => (a.date < b.date ? 1 : -1))
}

type Jobs = readonly Job[] | null | undefined

export const isJobActive = (job: Job | null | undefined): boolean =>
  job?.status === 'queued' || job?.status === 'running'

/** The job to show for an assignment: what runs, else what waits longest, else what ended last. */
export function pickTargetJob({ id }: Pick<Assignment, 'id'>, jobs: Jobs): Job | undefined {
  const own = (jobs ?? []).filter((job) => job.targetId === id)
  const queued = own.filter((job) => job.status === 'queued')
  return (
    own.find((job) => job.status === 'running') ??
    queued.sort((a, b) => (a.createdAt || 0) - (b.createdAt || 0))[0] ??
    own.sort((a, b) => (b.updatedAt || 0) - (a.updatedAt || 0))[0]
  )
}

/** Photos that were never there are no failure that trying again could mend. */
export const lacksPhotos = (error = ''): boolean => /还没有上传.*照片/.test(error)

/** Whether the photos of the homework are being read, or will be. */
const isContentAwaited = (jobs: Jobs, id: string): boolean =>
  (jobs ?? []).some((job) => job.targetId === id && isJobActive(job) && rewritesContent(job))

type ContentGateState = 'ok' | 'running' | 'empty'

/** Whether there is homework content that can be asked about. */
export function contentGateState(assignment: Assignment, jobs: Jobs): ContentGateState {
  const { id, content, contentRecognized, images } = assignment
  const hasContent = !!content?.trim()
  if (contentRecognized && hasContent) return 'ok'
  if (isContentAwaited(jobs, id)) return 'running'
  // Text that is there counts, whoever wrote it: after a failed recognition it is often the pupil's own.
  return images.before.length === 0 || hasContent ? 'ok' : 'empty'
}

export const noAskableContentText = (type: string): string =>
  `这份作业还没有可问的内容：先在「${tabName('content', type)}」把题目登记进来，登记好就能在这儿问了`

/** Backups and earlier versions may bring records that lack some of it. */
type Named = Partial<Pick<Assignment, 'subject' | 'title' | 'type'>>

export type Titled = Named & { id: string }

/** ‹八年级化学 练习› names its subject too. */
const GRADE_RE = /^(?:小学|初中|高中|[一二三四五六七八九]年级|[初高][一二三])\s?/

/** 语文-第3课 */
export function assignmentHeading({ subject = '', title = '', type }: Named): string {
  const [s, t] = [subject.trim(), title.trim()]
  if (!t) return s || TYPE_LABELS[codeOfTypeId(type)]
  return !s || t.replace(GRADE_RE, '').startsWith(s) ? t : `${s}-${t}`
}

export const titleOrHeading = (assignment: Named): string =>
  assignment.title?.trim() || assignmentHeading(assignment)

/** What each homework is called, by its id; what is missing was deleted. */
export const titlesOf = (assignments: Iterable<Titled>): Map<string, string> =>
  new Map([...assignments].map((assignment) => [assignment.id, titleOrHeading(assignment)]))

interface BoardHeader {
  icon: string
  typeLabel: string
  subject: string
  title: string
  generatedText: string
}

export function boardHeader(assignment: Assignment, types: readonly AssignTypeEntry[]): BoardHeader {
  const type = assignment.type.trim() || 'other'
  const at = shortDateTime(assignment.board?.generatedAt)
  return {
    icon: typeIconOf(type, types),
    typeLabel: typeLabelOf(type, types),
    subject: subjectLabelOf(assignment.subject),
    title: assignmentHeading(assignment),
    generatedText: at && `${at} 生成`,
  }
}

export function lectureReportOf(board: AssignmentBoard | undefined): {
  kind: 'report' | 'none'
  html: string
} {
  const html = board?.lectureReport?.trim() ?? ''
  return { kind: html ? 'report' : 'none', html }
}
