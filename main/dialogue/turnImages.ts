import { LEFT_OUT } from '../../common/images/leftOut'
import { logLine } from '../base/log'
import { toDataUrls } from '../images/modelImage'
import { ops, runOperation } from '../operations/ops'
import { toImageList, type Photos } from './payload'

export interface TurnPhoto {
  /** As the page named it. */
  raw: string
  /** Ready for a model; nothing where it is gone or damaged. */
  url?: string
}

/**
 * The images of one turn. Six photos take a second and more, so a stop must already reach the turn here, where it has
 * no time limits and no log of its own yet. One that can't be opened keeps its place among the others, for the model to
 * hear of it; only a turn without any other fails. Where all were `carried` on from an earlier one, the page asks without.
 */
export function turnPhotos(images: unknown, reqId?: string, carried = false): Promise<TurnPhoto[]> {
  const preparing = new AbortController()
  ops.add(preparing, 'dialog', reqId)
  return runOperation(preparing, async (signal) => {
    const list = toImageList(images)
    const urls = await toDataUrls(list)
    signal.throwIfAborted()
    const gone = urls.filter((url) => url === undefined).length
    if (gone) logLine('chat', `有 ${gone} 张照片打不开，没有带上`)
    if (gone && gone === list.length) throw new Error(carried ? LEFT_OUT : '照片没有读出来，请重新拍一张再问')
    return list.map((raw, at) => ({ raw, url: urls[at] }))
  })
}

export const turnImages = async (...turn: Parameters<typeof turnPhotos>): Promise<Photos> =>
  (await turnPhotos(...turn)).map(({ url }) => url)
