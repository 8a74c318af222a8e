import { plainMessage } from '../bridge'

export const STOPPED_BY_PUPIL = '已终止本次请求'

/**
 * Asks with photos that come along from an earlier question. One that the model refuses would block everything that is
 * said after it, so what fails before its first word is asked once more without them.
 */
export async function withCarriedPhotos<T>(
  photos: string[],
  ask: (photos: string[]) => Promise<T>,
  hasBegun: () => boolean,
): Promise<T> {
  try {
    return await ask(photos)
  } catch (error) {
    if (!photos.length || hasBegun() || plainMessage(error).includes(STOPPED_BY_PUPIL)) throw error
    return ask([])
  }
}
