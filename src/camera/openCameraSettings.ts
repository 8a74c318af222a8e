import { lazy } from 'react'
import { openOverlay } from '../window/overlays'

const CameraSettingsDialog = lazy(async () => ({
  default: (await import('./CameraSettingsDialog')).CameraSettingsDialog,
}))

export const openCameraSettings = (): void => void openOverlay(CameraSettingsDialog, {}, 'camera-settings')
