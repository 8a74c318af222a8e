import type { TokenInput } from '../../common/records/ledger'
import { errorText } from '../base/log'
import { recordToken } from '../ledgers/tokenLog'

type Call = Pick<TokenInput, 'kind' | 'capability' | 'model' | 'audioSeconds' | 'chars'>

/** Writes one call of the speech service into the usage ledger; the service reports no tokens. */
export function recordSpeech(
  call: Call,
  /** By `performance.now`. */
  begun: number,
  outcome: Pick<TokenInput, 'success' | 'error'>,
): void {
  const latencyMs = Math.round(performance.now() - begun)
  recordToken({
    ts: Date.now() - latencyMs,
    provider: 'doubao-voice',
    promptTokens: null,
    completionTokens: null,
    totalTokens: null,
    latencyMs,
    ...call,
    ...outcome,
  })
}

/** Failures count too, so that the ledger shows how often the service fails. */
export async function metered<T>(call: Call, run: () => Promise<T>): Promise<T> {
  const begun = performance.now()
  try {
    const result = await run()
    recordSpeech(call, begun, { success: true })
    return result
  } catch (error) {
    recordSpeech(call, begun, { success: false, error: errorText(error).slice(0, 200) })
    throw error
  }
}
