import type { Assignment } from '../../common/records/assignment'
import type { OpResult } from '../../common/records/ledger'
import { bridge } from '../bridge'
import { markParentSummaryDirty } from './summaryDirty'

type Operation = {
  action: string
  detail?: string
  result?: OpResult
  assignment?: Pick<Assignment, 'id' | 'title' | 'subject'>
}

/** Notes what the pupil did. A missing entry hurts nobody. */
export function noteOperation({ action, detail = '', result = 'ok', assignment }: Operation): void {
  const about = assignment && {
    assignmentId: assignment.id,
    assignmentTitle: assignment.title || '',
    subject: assignment.subject || '',
  }
  void bridge
    .opAppend({ at: Date.now(), ...about, action, result, trigger: 'manual', detail })
    .catch(() => {})
    // The parents are told what he looked at, which may be the last thing that he does.
    .then(() => assignment && markParentSummaryDirty(assignment.id))
}
