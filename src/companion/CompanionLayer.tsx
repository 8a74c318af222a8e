/*
 * Lays the muted camera video over the window while an assignment runs, adding the mask in silent
 * mode, or live captions and, when open, the stage in coach mode.
 */
import { useEffect } from 'react'
import { late } from '../ui/late'
import { LiveCaption } from '../voice/LiveCaption'
import styles from './CompanionLayer.module.css'
import { CompanionMask } from './CompanionMask'
import { useRunningAssignment } from './hooks'
import { useCompanionSession } from './session'
import { stayAwake } from './stayAwake'
import { companion } from './watch'

const WorkAlongStage = late(async () => (await import('./WorkAlongStage')).WorkAlongStage)

/**
 * Kept at module level so that its identity holds: React detaches and reattaches a ref callback
 * that is new at each render.
 */
const attachCamera = (video: HTMLVideoElement | null) => companion.camera.attach(video)

/** What a running session lays over the window, wherever the pupil is. */
export function CompanionLayer() {
  const { mode, stage } = useCompanionSession()
  const assignment = useRunningAssignment()
  const runs = Boolean(assignment)
  // Depends on the boolean, so a rewritten assignment doesn't restart it; what stayAwake returns
  // is the effect's cleanup.
  useEffect(() => (runs ? stayAwake() : undefined), [runs])
  if (!assignment) return null
  return (
    <>
      <video ref={attachCamera} muted playsInline aria-hidden className={styles.video} />
      {mode === 'silent' && <CompanionMask assignment={assignment} />}
      {mode === 'coach' && stage && <WorkAlongStage assignment={assignment} />}
      {mode === 'coach' && (
        <LiveCaption
          call={companion.talk.voice.call}
          act="companion-stream-caption"
          className={styles.caption}
        />
      )}
    </>
  )
}
