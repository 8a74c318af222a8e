import { afterAwake } from '../base/awake'

/**
 * A time limit for a request that something else may end as well. It has a controller of its own, since some versions
 * of Node lose the limit of combined signals to the garbage collector, and the request then hangs for ever.
 */
export function limitRequest(ms: number, ended?: AbortSignal) {
  const controller = new AbortController()
  const limit = afterAwake(ms, () => controller.abort(new DOMException('timeout', 'TimeoutError')))
  const end = () => controller.abort(ended?.reason)
  ended?.addEventListener('abort', end)
  if (ended?.aborted) end()
  return {
    signal: controller.signal,
    /** The limit begins anew, so that it counts silence. */
    renew: limit.renew,
    release: () => {
      limit.end()
      ended?.removeEventListener('abort', end)
    },
  }
}
