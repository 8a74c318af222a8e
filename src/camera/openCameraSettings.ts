/*
 * Opens the camera settings in an overlay, their module coming by a dynamic import.
 */
import { late } from '../ui/late'
import { showOverlay } from '../window/overlays'

const CameraSettingsDialog = late(async () => (await import('./CameraSettingsDialog')).CameraSettingsDialog)

export const openCameraSettings = (): void => void showOverlay(CameraSettingsDialog, {}, 'camera-settings')
