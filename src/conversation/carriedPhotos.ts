import { LEFT_OUT } from '../../common/images/leftOut'
import { plainMessage } from '../bridge'
import { causeOf, type Cause } from '../window/serviceFailures'

export const STOPPED_BY_PUPIL = '已终止本次请求'

/** Photos that a model refused, while it answered the same question without them. */
const refused = new Set<string>()

/** The model for photos can't be had while another may answer; once that is mended it sees them again. */
const NO_MODEL: readonly (Cause | undefined)[] = ['model', 'right', 'quota']

/** What became of the photos: a busy service, the line, the key and the account have nothing to do with them. */
function refusalOf(message: string): 'photos' | 'model' | undefined {
  if (!/HTTP 4\d\d\b/.test(message)) return undefined
  const cause = causeOf(message)
  if (!cause) return 'photos'
  return NO_MODEL.includes(cause) ? 'model' : undefined
}

const unreadable = (message: string) =>
  `照片没有读出来（${/HTTP 4\d\d/.exec(message)![0]}），请重新拍一张再问`

/**
 * Asks with photos that come along from earlier messages, before those that are the question's `own`. One that the model
 * refuses would block everything that is said after it, so the question is asked once more without them, and it comes
 * along no more. So it is where none of them can go along now. `ask` gets the photos that really do, for its history
 * to say so.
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
    const refusal = refusalOf(message)
    if (hasBegun()) throw error
    if (carried.length && message.includes(LEFT_OUT)) return ask([])
    // Neither the connection nor a setting is to blame for what he has just shown.
    if (refusal === 'photos' && own && !carried.length) throw new Error(unreadable(message), { cause: error })
    if (!carried.length || !refusal) throw error
    const answer = await withCarriedPhotos(fresh, ask, hasBegun, own)
    if (refusal === 'photos') carried.forEach((photo) => refused.add(photo))
    return answer
  }
}
