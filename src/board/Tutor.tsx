import { createContext, useContext, useMemo, useState, type ReactNode } from 'react'
import type { Assignment } from '../../common/records/assignment'
import type { FocusTarget } from '../rich/focusTarget'
import { TutorWindow } from '../tutor/TutorWindow'
import { ErrorBoundary } from '../ui/errors/ErrorBoundary'
import { mistakesScript } from './panes/lessonRequests'

type Talk = {
  /** Where it is; the report follows. */
  follow: FocusTarget | null
  play: () => void
}

const TutorContext = createContext<Talk>({ follow: null, play: () => {} })

export const useTutor = (): Talk => useContext(TutorContext)

/**
 * The talk about the mistakes goes on while the pupil looks at other tabs, waits out of sight while he is in another
 * room, and ends with the board.
 */
export function TutorRoom({ assignment, children }: { assignment: Assignment; children: ReactNode }) {
  const script = mistakesScript(assignment)
  /** How often it was asked for since it is open; 0 while it isn't. */
  const [calls, setCalls] = useState(0)
  // A new report ends the talk; the next one waits until it is asked for.
  if (calls > 0 && !script) setCalls(0)
  const [follow, setFollow] = useState<FocusTarget | null>(null)
  const talk = useMemo(() => ({ follow, play: () => setCalls((before) => before + 1) }), [follow])
  return (
    <TutorContext value={talk}>
      {children}
      {calls > 0 && script && (
        <ErrorBoundary where="讲解">
          <TutorWindow
            // A script that was written anew starts a new player.
            key={script.generatedAt}
            script={script}
            calls={calls}
            onFollow={setFollow}
            onClose={() => setCalls(0)}
          />
        </ErrorBoundary>
      )}
    </TutorContext>
  )
}
