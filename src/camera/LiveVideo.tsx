/*
 * Shows the running camera in a video element and applies the view by CSS, leaving the stream's
 * pixels alone.
 */
import { useEffect, useRef } from 'react'
import { CAMERA_OBJECT_FIT, cameraViewTransform } from '../../common/camera/view'
import type { CameraView } from '../../common/records/settings'
import type { useCameraStream } from './useCameraStream'
import styles from './CameraSettingsDialog.module.css'

type LiveVideoProps = { stream: ReturnType<typeof useCameraStream>; view: CameraView }

/** The video itself, turned on the screen only. */
export function LiveVideo({ stream: { camera, width, height }, view }: LiveVideoProps) {
  const video = useRef<HTMLVideoElement>(null)
  // The camera holds the element only while it is mounted; the cleanup takes it back.
  useEffect(() => {
    camera.attach(video.current)
    return () => camera.attach(null)
  }, [camera])
  // Lying across, the video is as wide as the stage is high.
  const across = view.rotate % 180 !== 0 && width && height
  // For 1920 × 1080 lying across, the width becomes about 178% and the height about 56%, so that
  // the turned picture fits an upright stage.
  return (
    <video
      ref={video}
      muted
      playsInline
      data-act="camset-video"
      className={styles.video}
      style={{
        objectFit: CAMERA_OBJECT_FIT,
        transform: `translate(-50%, -50%) ${cameraViewTransform(view)}`,
        ...(across && { width: `${(width / height) * 100}%`, height: `${(height / width) * 100}%` }),
      }}
    />
  )
}
