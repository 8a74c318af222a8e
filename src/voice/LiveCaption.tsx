import { useStore } from 'zustand'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import styles from './LiveCaption.module.css'
import type { VoiceCall } from './VoiceCall'

type LiveCaptionProps = {
  call: VoiceCall
  /** False where the screen says by itself that it is listening, or that it isn't the pupil's turn. */
  inviting?: boolean
  act?: string
  className?: string
}

/** The pupil's words while he speaks them in a call; in between, that it is his turn. */
export function LiveCaption({ call, inviting = true, act = 'stream-caption', className }: LiveCaptionProps) {
  const { phase, quiet } = useStore(call.state)
  const sleeping = useStore(call.sleep.state, (state) => state.sleeping)
  const { caption, degraded } = useStore(call.stream.state)
  const { committed, preview } = caption
  const text = committed !== '' || preview !== ''
  if (phase !== 'on' || sleeping || degraded || !(text || (inviting && quiet))) return null
  return (
    <div role="status" data-act={act} data-text={text ? '1' : '0'} className={cx(styles.caption, className)}>
      <span className={styles.dot} aria-hidden />
      <span className={styles.words}>
        {text ? committed : '正在听你说…'}
        {preview && <span className={styles.preview}>{preview}</span>}
      </span>
      {text && (
        <Button look="plain" size="s" data-act={`${act}-send`} onClick={() => void call.stream.commitNow()}>
          说完了
        </Button>
      )}
    </div>
  )
}
