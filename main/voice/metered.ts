import type { TokenInput } from '../../common/records/ledger'
import { errorText } from '../base/log'
import { recordToken } from '../ledgers/tokenLog'

type Call = Pick<TokenInput, 'kind' | 'capability' | 'model' | 'audioSeconds' | 'chars'>

/** Writes one call of the speech service into the usage ledger; the service reports no tokens. */
export function recordSpeech(
  call: Call,
  startedAt: number,
  outcome: Pick<TokenInput, 'success' | 'error'>,
): void {
  recordToken({
    ts: startedAt,
    provider: 'doubao-voice',
    promptTokens: null,
    completionTokens: null,
    totalTokens: null,
    latencyMs: Date.now() - startedAt,
    ...call,
    ...outcome,
  })
}

/** Failures count too, so that the ledger shows how often the service fails. */
export async function metered<T>(call: Call, run: () => Promise<T>): Promise<T> {
  const startedAt = Date.now()
  try {
    const result = await run()
    recordSpeech(call, startedAt, { success: true })
    return result
  } catch (error) {
    recordSpeech(call, startedAt, { success: false, error: errorText(error).slice(0, 200) })
    throw error
  }
}
