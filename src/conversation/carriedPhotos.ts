import { plainMessage } from '../bridge'
import { causeOf } from '../window/causes'

export const STOPPED_BY_PUPIL = '已终止本次请求'

/** Photos that a model refused, while it answered the same question without them. */
const refused = new Set<string>()

/** Whether the request itself was at fault, and neither the line, the service nor the account. */
const isRefusal = (message: string) => /HTTP 4\d\d\b/.test(message) && !causeOf(message)

/**
 * Asks with photos that come along from earlier messages, before those that are the question's `own`. One that the model
 * refuses would block everything that is said after it, so what fails before its first word is asked once more without
 * them, and it comes along no more.
 */
export async function withCarriedPhotos<T>(
  photos: string[],
  ask: (photos: string[]) => Promise<T>,
  hasBegun: () => boolean,
  own = 0,
): Promise<T> {
  const from = photos.length - own
  const carried = photos.slice(0, from).filter((photo) => !refused.has(photo))
  const fresh = photos.slice(from)
  try {
    return await ask([...carried, ...fresh])
  } catch (error) {
    const message = plainMessage(error)
    if (!carried.length || hasBegun() || message.includes(STOPPED_BY_PUPIL)) throw error
    const answer = await ask(fresh)
    if (isRefusal(message)) carried.forEach((photo) => refused.add(photo))
    return answer
  }
}
