/**
 * A service says by the number for "too many requests" too that nothing is left of a free quota or of a limit that the
 * family has set. Waiting never helps then. Speech names what has run out; its "concurrency" and "qpm" are mere haste.
 */
export const USED_UP =
  /SetLimitExceeded|QuotaExceeded|inference limit|free trial quota|quota exceeded for types:[^"}]{0,200}_lifetime/i
