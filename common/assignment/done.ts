import type { Assignment } from '../records/assignment'

export const isAssignmentDone = ({ studyStatus }: Pick<Assignment, 'studyStatus'>): boolean =>
  studyStatus === 'submitted' || studyStatus === 'summarized'

/** Only recitations are ticked off by hand; a stray tick on other homework says nothing. */
export const isTickedOff = ({ type, meta }: Pick<Assignment, 'type' | 'meta'>): boolean =>
  type === 'recite' && meta?.checked === true
