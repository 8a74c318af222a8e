import { useStore } from 'zustand'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import type { StreamAsr } from './StreamAsr'
import styles from './LiveCaption.module.css'

type LiveCaptionProps = {
  /** `surface.call.stream` of a voice surface. */
  stream: StreamAsr
  show: boolean
  act?: string
  className?: string
}

/** The pupil's words while he speaks them. */
export function LiveCaption({ stream, show, act = 'stream-caption', className }: LiveCaptionProps) {
  const { caption, degraded } = useStore(stream.state)
  if (!show || degraded) return null
  const { committed, preview } = caption
  const text = committed !== '' || preview !== ''
  return (
    <div role="status" data-act={act} data-text={text ? '1' : '0'} className={cx(styles.caption, className)}>
      <span className={styles.dot} aria-hidden />
      <span className={styles.words}>
        {text ? committed : '正在听你说…'}
        {preview && <span className={styles.preview}>{preview}</span>}
      </span>
      {text && (
        <Button look="plain" size="s" data-act={`${act}-send`} onClick={() => void stream.commitNow()}>
          说完了
        </Button>
      )}
    </div>
  )
}
