import type { AssignmentBoard } from '../../common/records/assignment'

/** What a board starts from when something is stored on it before any analysis. */
export const emptyBoard = (): AssignmentBoard => ({
  summary: '',
  knowledgeMap: '',
  lessonPlan: '',
  weakPoints: [],
  generatedAt: Date.now(),
})
