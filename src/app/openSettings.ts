/** Any screen may send the pupil or a parent to a category of the settings. */
import { lazy } from 'react'
import { openOverlay } from './overlays'

const SettingsDialog = lazy(() =>
  import('../settings/SettingsDialog').then((module) => ({ default: module.SettingsDialog })),
)

/** The categories that other screens name. */
export const SETTINGS_SECTIONS = { camera: 'camera' } as const

export function openSettingsAt(category = ''): void {
  openOverlay(SettingsDialog, { category }, 'settings')
}
