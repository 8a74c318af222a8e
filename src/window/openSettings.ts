/** Any screen may send the pupil or a parent to a category of the settings. */
import { late } from '../ui/late'
import { openOverlay } from './overlays'

const SettingsDialog = late(async () => (await import('../settings/SettingsDialog')).SettingsDialog)

/** The categories that other screens name. */
export const SETTINGS_SECTIONS = { camera: 'camera', parent: 'parent' } as const

export function openSettingsAt(category = ''): void {
  openOverlay(SettingsDialog, { category }, 'settings')
}

/** Asks for the settings from anywhere in the window; its detail is a category, or empty. */
const OPEN_SETTINGS_EVENT = 'vesko:open-settings'

/** Answers the function that ends the subscription. */
export function watchSettingsRequests(): () => void {
  const open = (event: Event) => {
    const category: unknown = (event as CustomEvent).detail
    openSettingsAt(typeof category === 'string' ? category : '')
  }
  SettingsDialog.soon()
  window.addEventListener(OPEN_SETTINGS_EVENT, open)
  return () => window.removeEventListener(OPEN_SETTINGS_EVENT, open)
}
