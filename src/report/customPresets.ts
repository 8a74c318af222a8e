/** The family's own questions, as the settings keep them. */
import type { ReportPreset } from '../../common/records/settings'
import { oneByOne } from '../../common/order/oneByOne'
import { saveSettings, settingsThere } from '../window/settings'
import { CUSTOM_PRESET_GROUP, mergePresets } from './presets'

export const customOf = (presets: readonly ReportPreset[]): ReportPreset[] =>
  presets.filter(({ group }) => group === CUSTOM_PRESET_GROUP)

const inTurn = oneByOne()

/** Two quick changes both count, each made from the list that the one before has left. */
export const changeCustomPresets = (change: (list: ReportPreset[]) => readonly ReportPreset[]) =>
  inTurn(async () => {
    const list = customOf(mergePresets((await settingsThere())?.reportPresets))
    await saveSettings({ reportPresets: [...change(list)] })
  })
