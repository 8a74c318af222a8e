import { lazy } from 'react'
import { openOverlay } from '../app/overlays'

const CameraSettingsDialog = lazy(async () => ({
  default: (await import('./CameraSettingsDialog')).CameraSettingsDialog,
}))

export const openCameraSettings = (): void => void openOverlay(CameraSettingsDialog, {}, 'camera-settings')
