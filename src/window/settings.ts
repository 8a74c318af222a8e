import { create } from 'zustand'
import type { AppSettings, SettingsPatch } from '../../common/records/settings'
import { bridge, canUse } from '../bridge'
import { keepReading } from './keepReading'

/** The settings as last read or saved, keys masked; undefined until they have come. */
const useStore = create<{ settings: AppSettings | undefined; problem: string }>(() => ({
  settings: undefined,
  problem: '',
}))

export const useSettings = <T>(pick: (settings: AppSettings | undefined) => T): T =>
  useStore(({ settings }) => pick(settings))

export const currentSettings = (): AppSettings | undefined => useStore.getState().settings

export function applySettings(settings: AppSettings): void {
  useStore.setState({ settings })
}

const reading = keepReading({
  what: '设置',
  read: () => bridge.getSettings(),
  take: applySettings,
  tell: (problem) => useStore.setState({ problem }),
})

export const loadSettings = async (): Promise<void> => void (await reading.refresh())

/** Why there are none yet. */
export const useSettingsProblem = (): string => useStore(({ problem }) => problem)

/** For what is stored by the settings, once they have come: their defaults must not count because a file is busy. */
export function settingsThere(): Promise<AppSettings | undefined> {
  return new Promise((resolve) => {
    const look = () => {
      const settings = currentSettings()
      if (!settings && canUse('getSettings')) return
      end()
      resolve(settings)
    }
    const end = useStore.subscribe(look)
    look()
  })
}

/** Stores the given members only; everything else stays as it is by now. */
export async function saveSettings(patch: SettingsPatch): Promise<AppSettings> {
  const saved = await bridge.saveSettings(patch)
  applySettings(saved)
  return saved
}

/** The pupil's name, or the product's while there is none. */
export const useBrand = (): string => useSettings((settings) => settings?.nickname?.trim() || 'Pelomi')
