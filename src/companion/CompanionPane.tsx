import { useEffect } from 'react'
import { useStore } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import { useCompanionRecord } from './records'
import { PhotoRecord } from './PhotoRecord'
import { ReciteRecord } from './ReciteRecord'
import { SessionRecord } from './SessionRecord'
import { StartCard } from './StartCard'
import { useCompanionRuns } from './session'
import { flowOf } from '../assignment/features'
import { Button } from '../ui/controls/Button'
import { Problem } from '../ui/controls/Note'
import { companion } from './watch'
// Comes with the button that opens it, so that nobody waits for it then.
import './WorkAlongStage'
import styles from './CompanionPane.module.css'

/** Where the pupil begins to work, alone or with the coach, and sees what came of it. */
export function CompanionPane({ assignment: given }: { assignment: Assignment }) {
  const assignment = useCompanionRecord(given)
  const running = useCompanionRuns(given.id)
  // A board over another room shows homework that nobody has selected.
  useEffect(() => companion.settle(given), [given])
  const recite = flowOf(given.type) === 'recite'
  return (
    <div
      data-act="companion-pane"
      data-running={running ? '1' : '0'}
      data-mode={running ? assignment.companion?.mode : 'off'}
      className={styles.pane}
    >
      <StartCard assignment={assignment} running={running} />
      {running && <Troubles />}
      <SessionRecord assignment={assignment} running={running} />
      {recite && <ReciteRecord assignment={assignment} />}
      {(!recite || !!assignment.companionShots?.length) && <PhotoRecord assignment={assignment} />}
    </div>
  )
}

function Troubles() {
  const { status, error } = useStore(companion.camera.state)
  const askError = useStore(companion.talk.state, (state) => state.askError)
  return (
    <>
      {status === 'error' && (
        <div className={styles.trouble}>
          <Problem data-act="companion-cam-error">{error}</Problem>
          <Button size="s" onClick={() => void companion.openCamera()}>
            重试
          </Button>
        </div>
      )}
      {askError && <Problem data-act="companion-ask-error">{askError}</Problem>}
    </>
  )
}
