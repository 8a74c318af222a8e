/** How long a session and its photo interval last; the window's address can shorten both for a try. */

const MINUTE = 60_000
export const COMPANION_SHOT_MINUTES = 2
export const COMPANION_SHOT_INTERVAL_MS = COMPANION_SHOT_MINUTES * MINUTE
export const COMPANION_MAX_MINUTES = 120
export const COMPANION_MAX_MS = COMPANION_MAX_MINUTES * MINUTE
const FAST_INTERVAL_MS = 4000

const parameter = (name: string) => new URLSearchParams(location.search).get(name)

export const companionShotIntervalMs = (): number =>
  parameter('fast') === '1' ? FAST_INTERVAL_MS : COMPANION_SHOT_INTERVAL_MS

export function companionMaxMs(): number {
  const own = Number(parameter('cmpmax'))
  return own > 0 && Number.isFinite(own) ? own : COMPANION_MAX_MS
}
