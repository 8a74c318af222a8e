/*
 * Lays a box in the proportions of the camera picture around its children and covers it according
 * to the stream's status: a badge while live, a spinner while starting, an error with a retry
 * button. It keeps no state of its own.
 */
import type { CSSProperties, ComponentProps } from 'react'
import { cameraAspectRatio } from '../../common/camera/view'
import type { CameraView } from '../../common/records/settings'
import { Badge } from '../ui/controls/Badge'
import { Button } from '../ui/controls/Button'
import { Empty } from '../ui/controls/Empty'
import { Busy } from '../ui/controls/Spinner'
import { RETRY } from './CameraStream'
import type { useCameraStream } from './useCameraStream'
import styles from './CameraStage.module.css'

/**
 * Other div attributes go to the stage element, but className and style are set after them, so a
 * caller's own values for these two have no effect.
 */
type CameraStageProps = ComponentProps<'div'> & {
  stream: ReturnType<typeof useCameraStream>
  view: CameraView
}

/** The largest place of the camera's shape that its surroundings have, with what there is to say about the camera. */
export function CameraStage({ stream, view, children, ...rest }: CameraStageProps) {
  const { status, error, retry, width, height } = stream
  // The view matters because a quarter turn swaps the sides of the frame. The fallback gives the
  // box a shape when no ratio can be told.
  const ratio = cameraAspectRatio(width, height, view) ?? '4 / 3'
  return (
    <div className={styles.room}>
      <div {...rest} className={styles.stage} style={{ '--ratio': ratio } as CSSProperties}>
        {children}
        {status === 'on' && (
          <Badge tone="accent" className={styles.live}>
            实时画面
          </Badge>
        )}
        {status === 'starting' && (
          <div className={styles.over}>
            <Busy>摄像头启动中…</Busy>
          </div>
        )}
        {status === 'error' && (
          <div className={styles.over}>
            <Empty art={null} title={error || '摄像头打不开'}>
              <Button onClick={retry}>{RETRY}</Button>
            </Empty>
          </div>
        )}
      </div>
    </div>
  )
}
