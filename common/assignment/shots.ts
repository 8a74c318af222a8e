/** The photos that the companion takes of the work in progress. */
import type { CompanionShot } from '../records/assignment'

/** For one session as well as for an assignment. */
export const MAX_COMPANION_SHOTS = 50
export const COMPANION_SHOT_DAYS = 7

/** The newest photos, oldest first. */
export const newestShots = (shots: readonly CompanionShot[] | null | undefined): CompanionShot[] =>
  (shots ?? [])
    .filter(({ name, at }) => name && Number.isFinite(at))
    .sort((a, b) => a.at - b.at)
    .slice(-MAX_COMPANION_SHOTS)
