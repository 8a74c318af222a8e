import { currentModule, useNavigation } from '../window/navigation'
import { bridge } from '../bridge'
import { isDeleted } from '../assignment/actions'
import { useDay } from '../assignment/day'
import { isAssignmentDone } from '../../common/assignment/done'
import { Companion } from './Companion'
import { companionRecords } from './records'

/** The one companion of the window. */
export const companion = new Companion(companionRecords)

/**
 * Ends a session when the pupil turns to another room, and looks after the assignment that is shown. A list that could
 * not be read or belongs to another day tells nothing: of other homework only what he picks himself counts.
 */
export function watchCompanion(own = companion): () => void {
  let seen = ''
  /** The running homework while it was still to be done: whoever goes over finished homework isn't sent away. */
  let undone = ''
  const look = () => {
    const { assignments, heads = [], selectedId } = useDay.getState()
    const { runningId } = own
    if (runningId && !assignments.some(({ id }) => id === runningId)) void endWhenDeleted(own, runningId)
    const running = heads.find(({ id }) => id === runningId)
    if (running && !isAssignmentDone(running)) undone = runningId
    else if (running && undone === runningId) {
      undone = ''
      own.stop()
    }
    const selected = assignments.find(({ id }) => id === selectedId)
    if (!selected || selected.id === seen) return
    // He went on with what he has just registered.
    if (seen === runningId && assignments.some(({ id }) => id === seen)) own.stop()
    seen = selected.id
    own.settle(selected)
  }
  const stop = () => own.stop()
  look()
  const ends = [
    useDay.subscribe(look),
    useNavigation.subscribe(({ module }, before) => {
      if (module !== before.module) stop()
    }),
    bridge.onWindowAway(stop),
  ]
  window.addEventListener('pagehide', stop)
  return () => {
    ends.forEach((end) => end())
    window.removeEventListener('pagehide', stop)
    stop()
  }
}

/** Before anything else needs the microphone that its coach holds. */
export function endCompanionOf(assignmentId: string): void {
  if (companion.runningId === assignmentId) companion.stop()
}

/** The board that lay over another room is closed, and nothing there tells any more that somebody listens. */
export function leaveBoardOf(assignmentId: string): void {
  if (currentModule() !== 'home' || useDay.getState().selectedId !== assignmentId)
    endCompanionOf(assignmentId)
}

async function endWhenDeleted({ records }: Companion, id: string): Promise<void> {
  if (await isDeleted(id)) records.lose(id)
}
