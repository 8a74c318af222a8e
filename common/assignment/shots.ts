/** The photos that the companion takes of the work in progress. */
import type { CompanionShot } from '../records/assignment'

/** For one session as well as for an assignment. */
export const MAX_COMPANION_SHOTS = 50
const KEEP_MS = 7 * 24 * 60 * 60_000

/** The newest photos of the last seven days, oldest first. */
export const pruneCompanionShots = (
  shots: readonly CompanionShot[] | null | undefined,
  now = Date.now(),
): CompanionShot[] =>
  (shots ?? [])
    .filter(({ name, at }) => name && Number.isFinite(at) && now - at < KEEP_MS)
    .sort((a, b) => a.at - b.at)
    .slice(-MAX_COMPANION_SHOTS)
