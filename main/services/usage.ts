import type { TokenInput } from '../../common/records/ledger'

let record: (entry: TokenInput) => void = () => {}

/** Start-up hands in the usage ledger here, since the foundation knows no feature. */
export function onUsage(write: (entry: TokenInput) => void): void {
  record = write
}

/** Reports one call to the usage ledger; a failed write never reaches the call. */
export function reportUsage(entry: TokenInput): void {
  try {
    record(entry)
  } catch {
    // The ledger is for information only.
  }
}
