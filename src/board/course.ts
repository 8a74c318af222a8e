/** The way through a homework: what each tab answers, and where it goes on from there. */
import type { Assignment } from '../../common/records/assignment'
import type { BoardTab } from '../assignment/features'
import { isAssignmentDone } from '../assignment/records'
import type { TabKey } from '../pane/boardHost'

export const TAB_QUESTIONS: Readonly<Record<TabKey, string>> = {
  content: '这份作业要做什么？',
  map: '动笔前要弄懂什么？',
  companion: '现在怎么开始做？',
  submit: '做完了吗？交上来',
  lesson: '哪里错了，为什么？',
  weak: '这次学会了什么？',
}

const answered: Record<TabKey, (assignment: Assignment) => boolean> = {
  content: ({ content }) => !!content?.trim(),
  map: ({ board }) => !!(board?.knowledgeMap?.trim() || board?.previewBrief?.trim()),
  companion: (assignment) => !!assignment.companionLog?.length || isAssignmentDone(assignment),
  submit: isAssignmentDone,
  lesson: ({ board, homeworkMark }) => !!(board?.lectureReport?.trim() || homeworkMark?.questions.length),
  weak: () => false,
}

/** Once the work is done, only looking back at it is left. `ready` says that the current tab has given its answer, so that going on is what the pupil does next. */
export function nextStep(
  tab: string,
  tabs: readonly BoardTab[],
  assignment: Assignment,
): { tab: BoardTab; ready: boolean } | undefined {
  const done = isAssignmentDone(assignment)
  const rest = tabs.slice(tabs.findIndex(({ key }) => key === tab) + 1)
  const next = rest.find(({ key }) => !done || key === 'lesson' || key === 'weak')
  return next && { tab: next, ready: answered[tab as TabKey]?.(assignment) ?? false }
}
