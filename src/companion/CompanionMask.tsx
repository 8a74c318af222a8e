/*
 * Covers the window during a silent session with the time worked, a stop button and the photo
 * tally. The figures are worked out from the session state on the assignment and the time that the
 * clock hook gives. Camera errors come from the camera's own store instead, so the message and its
 * retry button follow the camera and not the record.
 */
import { COMPANION_SHOT_DAYS, MAX_COMPANION_SHOTS } from '../../common/assignment/shots'
import { useStore } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import { durationText } from '../../common/time/labels'
import { Overlay } from '../ui/chrome/Overlay'
import { Button } from '../ui/controls/Button'
import styles from './CompanionMask.module.css'
import { useCompanionNow } from './hooks'
import { STOP_WORK } from './modes'
import { COMPANION_MAX_MINUTES, COMPANION_SHOT_MINUTES } from '../assignment/sessionLimits'
import { companionShotsFull, companionStats } from './rules'
import { companion } from './watch'

/**
 * Turns the elapsed minutes into the milliseconds that durationText is given: 25 minutes go in as
 * 1,500,000.
 */
const MINUTE = 60_000
/**
 * Serves as both the Escape and the mask handler, so that neither a key nor a stray click leaves
 * the quiet screen; the pupil leaves it with the stop button.
 */
const nothing = () => {}

/** A dark, quiet screen: the pupil looks at the desk, not here. */
export function CompanionMask({ assignment }: { assignment: Assignment }) {
  const { companion: state } = assignment
  const { elapsedMin, planned, shots } = companionStats(state, useCompanionNow())
  const cameraError = useStore(companion.camera.state, ({ error }) => error)
  return (
    <Overlay
      level="confirm"
      whole
      onEscape={nothing}
      onMask={nothing}
      mask={{ className: styles.night }}
      data-act="companion-mask"
      aria-label="独立做作业中"
      className={styles.quiet}
    >
      <h2>静默中…</h2>
      <p className={styles.time}>
        已写 {durationText(elapsedMin * MINUTE)}
        {planned ? ` · 计划 ${planned} 分钟` : ''}
      </p>
      <Button
        size="l"
        data-act="companion-stop-mask"
        className={styles.stop}
        onClick={() => companion.stop()}
      >
        {STOP_WORK}
      </Button>
      {cameraError && (
        <div className={styles.missing}>
          <p data-act="companion-mask-camera">{cameraError}</p>
          <Button
            size="s"
            data-act="companion-mask-retry"
            className={styles.retry}
            onClick={() => void companion.openCamera()}
          >
            重试
          </Button>
        </div>
      )}
      <p className={styles.note}>
        {`开工一张、之后每 ${COMPANION_SHOT_MINUTES} 分钟自动记一张，仅作过程记录 · 已记 ${shots} / ${MAX_COMPANION_SHOTS} 张`}
        {companionShotsFull(state) && '（已满：新的一张会顶掉最早那张）'}
        {` · 照片保留 ${COMPANION_SHOT_DAYS} 天 · 最长陪 ${COMPANION_MAX_MINUTES} 分钟`}
      </p>
    </Overlay>
  )
}
