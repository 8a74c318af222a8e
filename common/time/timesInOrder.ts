const DAY_MS = 24 * 3_600_000
const HALF_YEAR_MS = 180 * DAY_MS

/**
 * When things happened that stand in their order. The computer's clock may have been wrong for a while: a time that is
 * still to come, lies well before the one in front of it or half a year back tells nothing. Clocks are mostly set right
 * soon after the start, so that the next time counts for it.
 */
export function timesInOrder(stamps: readonly (number | undefined)[], now: number): number[] {
  let latest = now - HALF_YEAR_MS
  const known = stamps.map((stamp) => {
    const at = stamp || now
    return at > now || at < latest - DAY_MS ? undefined : (latest = Math.max(latest, at))
  })
  let next = now
  return known
    .reverse()
    .map((at) => (next = at ?? next))
    .reverse()
}
