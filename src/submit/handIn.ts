/** From the pupil's "done" through what his type of homework asks for to the stored record. */
import { late } from '../ui/late'
import type { Assignment } from '../../common/records/assignment'
import { openOverlay } from '../window/overlays'
import { showToast } from '../window/toast'
import { GONE } from '../assignment/actions'
import { markAssignmentDone } from '../assignment/done'
import { isPaperType, knownCode, type Gate, type TypeFeatures } from '../assignment/features'
import { doneGateFor, optionalDoneGateFor } from '../assignment/gates'
import { readAssignment } from '../assignment/stored'
import { endCompanionOf } from '../companion/watch'
import { requestErrorText } from '../window/requestError'

const QuizDialog = late(async () => (await import('../gates/QuizDialog')).QuizDialog)
const VoiceSummaryDialog = late(async () => (await import('../gates/VoiceSummaryDialog')).VoiceSummaryDialog)

/** Passed gates of assignments that could not be stored as done then: nobody has to pass twice. */
const passed = new Map<string, Gate>()

export const needsPhoto = ({ type, images }: Assignment): boolean =>
  isPaperType(type) && images.after.length === 0

async function confirmDone(id: string, gate?: Gate): Promise<void> {
  if (gate) passed.set(id, gate)
  try {
    // The talk took minutes, in which photos may have come.
    const now = await readAssignment(id)
    if (!now) return showToast(GONE)
    if (await markAssignmentDone(now, passed.get(id))) passed.delete(id)
  } catch (error) {
    showToast(`保存失败：${requestErrorText(error)}`)
  }
}

/** Asks for the gate of the type first, if it has one. */
export async function handIn(assignment: Assignment, features: TypeFeatures): Promise<void> {
  const { id, type } = assignment
  endCompanionOf(id)
  const required = doneGateFor(type, features)
  const asked = required === 'quiz' || required === 'summary'
  const gate = asked ? required : optionalDoneGateFor(type, features)
  if (!gate || passed.has(id)) return confirmDone(id)

  const common = {
    assignment,
    optional: !asked,
    onPass: (by?: Gate) => {
      close()
      void confirmDone(id, by)
    },
    onCancel: () => close(),
  }
  const code = knownCode(type)
  const close =
    gate === 'quiz'
      ? openOverlay(
          QuizDialog,
          {
            ...common,
            kind: code === 'recite' || code === 'copy' || code === 'preview' ? code : 'reading',
          },
          'done-gate',
        )
      : openOverlay(VoiceSummaryDialog, { ...common, kind: code === 'essay' ? code : 'paper' }, 'done-gate')
}
