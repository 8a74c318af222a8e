import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { bridge } from '../bridge'
import { useHere } from '../ui/layers/here'
import { CameraStream } from './CameraStream'
import { useCameraView } from './useCameraView'

/** The camera of the settings, open as long as its picture is `seen`. */
export function useCameraStream(hiRes: boolean, seen: boolean) {
  const [camera] = useState(() => new CameraStream())
  const { deviceId } = useCameraView()
  const on = useHere() && seen
  useEffect(() => {
    if (!on) return
    const open = () => void camera.start(deviceId, hiRes)
    open()
    // A window closed to the tray sees nobody until the pupil comes back to it.
    const end = bridge.onWindowAway(() => {
      camera.close()
      window.addEventListener('focus', open, { once: true })
    })
    return () => {
      end()
      window.removeEventListener('focus', open)
      camera.close()
    }
  }, [camera, deviceId, hiRes, on])
  return { camera, ...useStore(camera.state), retry: () => void camera.start(deviceId, hiRes) }
}
