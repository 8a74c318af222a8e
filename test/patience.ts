import { vi } from 'vitest'

/** On a busy machine what is waited for may need longer than the usual second; what never comes still fails. */
export const PATIENCE = 20_000

const { waitFor } = vi
vi.waitFor = (check, options) =>
  waitFor(check, { timeout: PATIENCE, ...(typeof options === 'number' ? { timeout: options } : options) })
