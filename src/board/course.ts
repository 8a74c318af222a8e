/** The way through a homework: what each tab answers, and where it goes on from there. */
import type { Assignment } from '../../common/records/assignment'
import type { BoardTab } from '../assignment/features'
import { wasChecked } from '../../common/assignment/checked'
import { isAssignmentDone } from '../../common/assignment/done'
import { isCompanionRunning } from '../companion/rules'
import type { TabKey } from '../pane/boardHost'

export const TAB_QUESTIONS: Readonly<Record<TabKey, string>> = {
  content: '这份作业要做什么？',
  map: '动笔前要弄懂什么？',
  companion: '这次想怎么做？',
  submit: '做完了吗？交上来',
  lesson: '哪里错了，为什么？',
  weak: '这次学会了什么？',
}

const answered: Record<TabKey, (assignment: Assignment) => boolean> = {
  content: ({ content }) => !!content?.trim(),
  map: ({ board }) => !!(board?.knowledgeMap?.trim() || board?.previewBrief?.trim()),
  companion: (assignment) =>
    isAssignmentDone(assignment) ||
    (!isCompanionRunning(assignment.companion) &&
      !!(assignment.companionLog?.length || assignment.practice?.logs?.length)),
  submit: isAssignmentDone,
  lesson: wasChecked,
  weak: () => false,
}

export interface Step {
  tab: BoardTab
  /** The current tab has given its answer, so that going on is what the pupil does next. */
  ready: boolean
  /** The homework is still to be handed in, whatever he looked at already. */
  back?: true
}

/** Leads to handing in, and from there on to looking back at the work. Where a tab leads on by itself there is none. */
export function nextStep(tab: TabKey, tabs: readonly BoardTab[], assignment: Assignment): Step | undefined {
  const ready = answered[tab](assignment)
  const at = (key: TabKey) => tabs.findIndex((one) => one.key === key)
  if (isAssignmentDone(assignment)) {
    // Handed in without photos, it is not checked.
    const checks = assignment.images.after.length > 0 || answered.lesson(assignment)
    const next = tabs.slice(at(tab) + 1).find(({ key }) => (key === 'lesson' && checks) || key === 'weak')
    return next && { tab: next, ready }
  }
  const submit = tabs[at('submit')]
  if (tab === 'submit' || !submit) return undefined
  if (at(tab) < at('submit')) return { tab: tabs[at(tab) + 1]!, ready }
  // Without any answers the tab of the check says so itself.
  return tab === 'lesson' && !assignment.images.after.length
    ? undefined
    : { tab: submit, ready: true, back: true }
}
