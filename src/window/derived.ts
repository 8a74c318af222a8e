import type { AppSettings } from '../../common/records/settings'
import { currentSettings, useSettings } from './settings'

type Settings = AppSettings | undefined

/** A value made from one part of the settings, made again only when that part is replaced. */
export function derivedFromSettings<Part, Value>(
  pick: (settings: Settings) => Part,
  make: (part: Part) => Value,
) {
  let last: { part: Part; value: Value } | undefined
  const of = (settings: Settings): Value => {
    const part = pick(settings)
    if (!last || last.part !== part) last = { part, value: make(part) }
    return last.value
  }
  return { use: () => useSettings(of), current: () => of(currentSettings()) }
}
