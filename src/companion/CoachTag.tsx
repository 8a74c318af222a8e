import { Badge } from '../ui/controls/Badge'
import { useRunningAssignment } from './hooks'
import { companionModeLabel, companionStartLabel, STOP_WORK } from './modes'
import { useCompanionSession } from './session'

/** The sign in the top bar that a coach sees and hears the pupil. */
export function CoachTag() {
  const coaching = useCompanionSession(({ mode }) => mode === 'coach')
  const assignment = useRunningAssignment()
  if (!coaching || !assignment) return null
  const { type } = assignment
  const label = companionModeLabel('coach', type)
  const start = companionStartLabel(type)
  return (
    <Badge
      data-act="coach-tag"
      tone="accent"
      title={`${label}进行中（到「${start}」页点「${STOP_WORK}」结束）`}
    >
      {label}中...
    </Badge>
  )
}
