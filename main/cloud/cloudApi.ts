import { cloudService } from '../../resources/build-settings.json'
import { limitRequest } from '../services/limitRequest'

/** Address of the maker's cloud service, as the build sets it; without one the local settings serve. */
export const CLOUD_API_BASE = (process.env.CLOUD_API_BASE || cloudService).replace(/\/+$/, '')

const TIME_LIMIT_MS = 8000

/** Sends one JSON request. A reply of any status counts as an answer as long as it is JSON. */
export async function req(path: string, init: { method?: string; body?: unknown } = {}): Promise<unknown> {
  const { signal, release } = limitRequest(TIME_LIMIT_MS)
  try {
    const response = await fetch(CLOUD_API_BASE + path, {
      method: init.method ?? 'GET',
      headers: { 'Content-Type': 'application/json' },
      body: init.body === undefined ? undefined : JSON.stringify(init.body),
      signal,
    })
    const text = await response.text()
    try {
      return JSON.parse(text) as unknown
    } catch {
      throw new Error(`服务端返回了非 JSON（HTTP ${response.status}）`)
    }
  } finally {
    release()
  }
}
