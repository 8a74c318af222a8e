import { useEffect, useEffectEvent, useRef, useState, type ReactNode, type RefObject } from 'react'
import { MAX_DIGITAL_ZOOM } from '../../common/camera/view'
import type { CameraView } from '../../common/records/settings'
import { ownPresses } from '../ui/chrome/presses'
import { Button } from '../ui/controls/Button'
import { contained } from '../ui/stage/contained'
import { useZoomPan } from '../ui/stage/useZoomPan'
import { FITTED, isFitted } from '../ui/stage/zoom'
import type { CameraStream } from './CameraStream'
import { drawCameraFrame } from './drawCameraFrame'
import styles from './CameraViewfinder.module.css'

type CameraViewfinderProps = {
  camera: CameraStream
  cfg: CameraView
  /** The beginning of its `data-act` names. */
  actPrefix: string
  /** Shows the whole frame and leaves all presses to what lies above. */
  locked?: boolean
  cropMode?: boolean
  onToggleCrop?: () => void
  /** Presses draw on what lies above; the right button and two fingers still move the picture. */
  draws?: boolean
  /** Two fingers went down, which ends what the first one drew. */
  onPinch?: () => void
  /** The camera plays in a video that its owner keeps. */
  shared?: boolean
  /** Gets the canvas with the shown part. */
  picture?: RefObject<HTMLCanvasElement | null>
  zoomTip?: string
  /** Lies over the picture, under the buttons. */
  children?: ReactNode
}

const REDRAW_MS = 100
const LEAST_SIDE = 960

const clampDigital = (k: number) => Math.min(MAX_DIGITAL_ZOOM, Math.max(1, k))

/** Where the shown part begins on one axis, from the middle of the frame moved by a part of it. */
const partStart = (full: number, part: number, shift: number): number =>
  Math.min(Math.max(Math.round((0.5 - shift) * full - part / 2), 0), Math.max(0, full - part))

/** The live picture of the camera. Its zoom is for the eyes only: photos always show the whole frame. */
export function CameraViewfinder({
  camera,
  cfg,
  actPrefix,
  locked = false,
  cropMode = false,
  onToggleCrop,
  draws = false,
  onPinch,
  shared = false,
  picture,
  zoomTip = '放大画面（放大后拍出来不变，只是看得更清楚）',
  children,
}: CameraViewfinderProps) {
  const stage = useRef<HTMLDivElement>(null)
  const source = useRef<HTMLVideoElement>(null)
  const ownPicture = useRef<HTMLCanvasElement>(null)
  const shown = picture ?? ownPicture
  const [whole] = useState(() => document.createElement('canvas'))
  const { view, setView, zoomBy } = useZoomPan(stage, {
    clamp: locked ? () => 1 : clampDigital,
    pans: !locked && !draws,
    onPinch,
    rests: true,
    wheelBy: (deltaY) => (deltaY < 0 ? 1.25 : 0.8),
  })
  // A finger could otherwise move the whole frame, and it would jump when it is zoomed.
  if ((locked || view.k === 1) && !isFitted(view)) setView(FITTED)

  useEffect(() => {
    if (shared) return
    camera.attach(source.current)
    return () => camera.attach(null)
  }, [camera, shared])
  const redraw = useEffectEvent(() => {
    const { video } = camera
    const canvas = shown.current
    if (!video || !canvas) return
    const { k, x, y } = view
    const side = Math.max(LEAST_SIDE, Math.round(canvas.clientWidth * (window.devicePixelRatio || 1)))
    if (!drawCameraFrame(whole, video, cfg, Math.round(side * k))) return
    const part = { w: Math.max(1, Math.round(whole.width / k)), h: Math.max(1, Math.round(whole.height / k)) }
    const area = contained({ x: 0, y: 0, w: canvas.clientWidth, h: canvas.clientHeight }, part)
    const left = partStart(whole.width, part.w, k > 1 ? x / (area.w * k) : 0)
    const top = partStart(whole.height, part.h, k > 1 ? y / (area.h * k) : 0)
    if (canvas.width !== part.w || canvas.height !== part.h)
      Object.assign(canvas, { width: part.w, height: part.h })
    canvas.getContext('2d')?.drawImage(whole, left, top, part.w, part.h, 0, 0, part.w, part.h)
  })
  useEffect(() => {
    let timer: number
    const next = () => {
      const start = performance.now()
      redraw()
      // Without a graphics card a frame may take longer than the pause; half of the time belongs to the pupil's presses.
      timer = window.setTimeout(next, Math.max(REDRAW_MS, performance.now() - start))
    }
    timer = window.setTimeout(next, REDRAW_MS)
    return () => clearTimeout(timer)
  }, [])

  return (
    <div className={styles.finder}>
      {!shared && <video ref={source} muted playsInline className={styles.source} />}
      <div
        ref={stage}
        data-locked={locked ? '1' : '0'}
        className={styles.stage}
        onContextMenu={(event) => event.preventDefault()}
      >
        <canvas
          ref={shown}
          data-act={`${actPrefix}-cam-canvas`}
          width={960}
          height={540}
          className={styles.picture}
        />
        {children}
      </div>
      {(!locked || onToggleCrop) && (
        <div data-act={`${actPrefix}-zoom`} className={styles.bar} {...ownPresses}>
          {!locked && (
            <>
              <Button
                look="plain"
                size="s"
                data-act={`${actPrefix}-zoom-out`}
                aria-label="缩小画面"
                title="缩小画面"
                disabled={view.k <= 1}
                onClick={() => zoomBy(1 / 1.5)}
              >
                －
              </Button>
              <Button
                look="plain"
                size="s"
                data-act={`${actPrefix}-zoom-reset`}
                title="恢复 100%"
                onClick={() => setView(FITTED)}
              >
                {`${Math.round(view.k * 100)}%`}
              </Button>
              <Button
                look="plain"
                size="s"
                data-act={`${actPrefix}-zoom-in`}
                aria-label="放大画面"
                title={zoomTip}
                disabled={view.k >= MAX_DIGITAL_ZOOM}
                onClick={() => zoomBy(1.5)}
              >
                ＋
              </Button>
            </>
          )}
          {onToggleCrop && (
            <Button
              look="plain"
              size="s"
              data-act={`${actPrefix}-crop-toggle`}
              data-on={cropMode ? '1' : '0'}
              title="开启后在取景框里画框，拍照时只留框内"
              onClick={onToggleCrop}
            >
              {cropMode ? '取消裁剪' : '裁剪'}
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
