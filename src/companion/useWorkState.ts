import type { Assignment } from '../../common/records/assignment'
import { isAssignmentDone } from '../../common/assignment/done'
import { useCompanionRuns } from './session'

const STATES = {
  doing: { tone: 'accent', word: '作业中' },
  done: { tone: 'right', word: '已完成' },
  todo: { tone: 'star', word: '未完成' },
} as const

/** How far the pupil is with an assignment, as its badges say it. */
export function useWorkState(assignment: Assignment) {
  const running = useCompanionRuns(assignment.id)
  const state = running ? 'doing' : isAssignmentDone(assignment) ? 'done' : 'todo'
  return { state, ...STATES[state] } as const
}
