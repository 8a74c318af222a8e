import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { CameraStream } from './CameraStream'
import { useCameraView } from './useCameraView'

/** The camera of the settings, open as long as the component is there. */
export function useCameraStream(hiRes = false) {
  const [camera] = useState(() => new CameraStream())
  const { deviceId } = useCameraView()
  useEffect(() => {
    void camera.start(deviceId, hiRes)
    return () => camera.close()
  }, [camera, deviceId, hiRes])
  return { camera, ...useStore(camera.state), retry: () => void camera.start(deviceId, hiRes) }
}
