import {
  createContext,
  useContext,
  useEffect,
  useEffectEvent,
  useMemo,
  useState,
  type ReactNode,
} from 'react'
import type { Assignment } from '../../common/records/assignment'
import type { FocusTarget } from '../rich/focusTarget'
import { openLecture } from '../tutor/openLecture'
import { mistakesScript } from './panes/lecture'

type Lecture = {
  /** Where it is; the report follows. */
  follow: FocusTarget | null
  play: () => void
}

const LectureContext = createContext<Lecture>({ follow: null, play: () => {} })

export const useLecture = (): Lecture => useContext(LectureContext)

/** The lecture about the mistakes goes on while the pupil looks at other tabs, and ends with the board. */
export function LectureRoom({ assignment, children }: { assignment: Assignment; children: ReactNode }) {
  const script = mistakesScript(assignment)
  const [open, setOpen] = useState(false)
  const [follow, setFollow] = useState<FocusTarget | null>(null)
  const written = script?.generatedAt
  const start = useEffectEvent(
    () => script && openLecture({ script, onFollow: setFollow, onClose: () => setOpen(false) }),
  )
  useEffect(() => {
    // A script that was written anew starts a new player.
    if (open && written) return start()
  }, [open, written])
  const lecture = useMemo(() => ({ follow, play: () => setOpen(true) }), [follow])
  return <LectureContext value={lecture}>{children}</LectureContext>
}
