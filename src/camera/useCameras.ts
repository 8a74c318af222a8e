import { useEffect, useState } from 'react'

type CameraChoice = { id: string; label: string }

/** The cameras of this computer. Their names come only once one has been allowed, so `allowed` asks again. */
export function useCameras(allowed: boolean): readonly CameraChoice[] {
  const [cameras, setCameras] = useState<readonly CameraChoice[]>([])
  useEffect(() => {
    let here = true
    const read = async () => {
      try {
        const devices = await navigator.mediaDevices.enumerateDevices()
        const found = devices.filter(({ kind }) => kind === 'videoinput')
        if (here)
          setCameras(
            found.map(({ deviceId, label }, at) => ({ id: deviceId, label: label || `摄像头 ${at + 1}` })),
          )
      } catch {
        // The list stays as it was.
      }
    }
    void read()
    return () => {
      here = false
    }
  }, [allowed])
  return cameras
}

export function cameraChoices(cameras: readonly CameraChoice[], chosen: string): CameraChoice[] {
  const choices = [{ id: '', label: '系统默认（交给电脑挑）' }]
  for (const camera of cameras) if (choices.every(({ id }) => id !== camera.id)) choices.push(camera)
  if (choices.every(({ id }) => id !== chosen))
    choices.push({ id: chosen, label: '上次选的设备（这次没检测到）' })
  return choices
}
