import { useStore } from 'zustand'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import styles from './LiveCaption.module.css'
import type { VoiceCall } from './VoiceCall'

type LiveCaptionProps = {
  call: VoiceCall
  /** False where the screen says by itself that it is listening, or that it isn't the pupil's turn. */
  inviting?: boolean
  /** Where an answer is awaited 说完了 ends it; something of it may have been heard before. */
  answer?: { heard: boolean; end: () => void }
  act?: string
  className?: string
}

/** The pupil's words while he speaks them in a call; in between, that it is his turn. */
export function LiveCaption(props: LiveCaptionProps) {
  const { call, inviting = true, answer, act = 'stream-caption', className } = props
  const { phase, quiet } = useStore(call.state)
  const sleeping = useStore(call.sleep.state, (state) => state.sleeping)
  const { caption, degraded } = useStore(call.stream.state)
  const { committed, preview } = caption
  const live = phase === 'on' && !sleeping && !degraded
  const text = live && (committed !== '' || preview !== '')
  const invites = live && inviting && quiet
  if (!text && !invites && !answer?.heard) return null
  return (
    <div role="status" data-act={act} data-text={text ? '1' : '0'} className={cx(styles.caption, className)}>
      {live && <span className={styles.dot} aria-hidden />}
      <span className={styles.words}>
        {text ? committed : invites ? '正在听你说…' : '听到了，没有要补充的就点「说完了」。'}
        {text && preview && <span className={styles.preview}>{preview}</span>}
      </span>
      {(text || answer?.heard) && (
        <Button
          look="quiet"
          size="s"
          data-act={`${act}-send`}
          onClick={answer?.end ?? (() => void call.stream.commitNow())}
        >
          说完了
        </Button>
      )}
    </div>
  )
}
