import { leftOut } from '../../common/images/leftOut'
import { logLine } from '../base/log'
import { toDataUrls } from '../images/modelImage'
import { ops, runOperation } from '../operations/ops'
import { toImageList } from './payload'

interface TurnPhoto {
  /** As the page named it. */
  raw: string
  /** Ready for a model. */
  url: string
}

/**
 * The images of one turn. Six photos take a second and more, so a stop must already reach the turn here, where it has
 * no time limits and no log of its own yet. One that is gone or damaged is left out; only a turn that brings nothing
 * else fails for it. Of photos that are `carried` on from an earlier one the page hears, and asks without them.
 */
export function turnPhotos(images: unknown, reqId?: string, carried = false): Promise<TurnPhoto[]> {
  const preparing = new AbortController()
  ops.add(preparing, 'dialog', reqId)
  return runOperation(preparing, async (signal) => {
    const list = toImageList(images)
    const urls = await toDataUrls(list)
    signal.throwIfAborted()
    const photos = list.flatMap((raw, at) => (urls[at] === undefined ? [] : [{ raw, url: urls[at] }]))
    if (photos.length < list.length) {
      logLine('chat', `有 ${list.length - photos.length} 张照片打不开，没有带上`)
      if (carried) throw leftOut(list.flatMap((_, at) => (urls[at] === undefined ? [at + 1] : [])))
    }
    if (list.length > 0 && photos.length === 0) throw new Error('照片没有读出来，请重新拍一张再问')
    return photos
  })
}

export const turnImages = async (...turn: Parameters<typeof turnPhotos>): Promise<string[]> =>
  (await turnPhotos(...turn)).map(({ url }) => url)
