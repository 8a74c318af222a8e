import { useNavigation } from '../app/navigation'
import { bridge } from '../bridge'
import { useDay } from '../home/day'
import { Companion } from './Companion'
import { companionRecords } from './records'

/** The one companion of the window. */
export const companion = new Companion(companionRecords)

/**
 * Ends a session when the pupil turns to other homework or another room. A list that could not be read or belongs to
 * another day tells nothing: only what he picks himself counts.
 */
export function watchCompanion(): () => void {
  let seen = ''
  const look = () => {
    const { assignments, selectedId } = useDay.getState()
    const { runningId } = companion
    if (runningId && !assignments.some(({ id }) => id === runningId)) void endWhenDeleted(runningId)
    const selected = assignments.find(({ id }) => id === selectedId)
    if (!selected || selected.id === seen) return
    seen = selected.id
    companion.settle(selected)
  }
  look()
  const ends = [
    useDay.subscribe(look),
    useNavigation.subscribe(({ module }, before) => {
      if (module !== before.module) companion.stop()
    }),
    bridge.onWindowAway(() => companion.stop()),
  ]
  const stop = () => companion.stop()
  window.addEventListener('pagehide', stop)
  return () => {
    ends.forEach((end) => end())
    window.removeEventListener('pagehide', stop)
    stop()
  }
}

/** A list without the assignment may be that of another day, or one that could not be read. */
async function endWhenDeleted(id: string): Promise<void> {
  if ((await bridge.getAssignment(id).catch(() => undefined)) === null) companionRecords.lose(id)
}

/** The pupil picked an assignment himself. */
export function turnTo(assignmentId: string): void {
  if (companion.runningId && companion.runningId !== assignmentId) companion.stop()
}
