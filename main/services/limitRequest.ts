/**
 * A time limit for a request that something else may end as well. It has a controller of its own, since some versions
 * of Node lose the limit of combined signals to the garbage collector, and the request then hangs for ever.
 */
export function limitRequest(ms: number, ended?: AbortSignal) {
  const controller = new AbortController()
  const timer = setTimeout(() => controller.abort(new DOMException('timeout', 'TimeoutError')), ms)
  const end = () => controller.abort(ended?.reason)
  ended?.addEventListener('abort', end)
  if (ended?.aborted) end()
  return {
    signal: controller.signal,
    /** The limit begins anew, so that it counts silence. */
    renew: () => void timer.refresh(),
    release: () => {
      clearTimeout(timer)
      ended?.removeEventListener('abort', end)
    },
  }
}
