import { create } from 'zustand'
import type { AppSettings, SettingsPatch } from '../../common/records/settings'
import { bridge } from '../bridge'

/** The settings as last read or saved, keys masked; undefined until they have come. */
const useStore = create<{ settings: AppSettings | undefined }>(() => ({ settings: undefined }))

export const useSettings = <T>(pick: (settings: AppSettings | undefined) => T): T =>
  useStore(({ settings }) => pick(settings))

export const currentSettings = (): AppSettings | undefined => useStore.getState().settings

export function applySettings(settings: AppSettings): void {
  useStore.setState({ settings })
}

export async function loadSettings(): Promise<void> {
  applySettings(await bridge.getSettings())
}

/** Stores the given members only; everything else stays as it is by now. */
export async function saveSettings(patch: SettingsPatch): Promise<AppSettings> {
  const saved = await bridge.saveSettings(patch)
  applySettings(saved)
  return saved
}

/** The pupil's name, or the product's while there is none. */
export const useBrand = (): string => useSettings((settings) => settings?.nickname?.trim() || 'Pelomi')
