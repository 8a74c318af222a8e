import { late } from '../ui/late'
import { openOverlay } from '../window/overlays'

const CameraSettingsDialog = late(async () => (await import('./CameraSettingsDialog')).CameraSettingsDialog)

export const openCameraSettings = (): void => void openOverlay(CameraSettingsDialog, {}, 'camera-settings')
