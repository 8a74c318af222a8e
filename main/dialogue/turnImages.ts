import { toDataUrls } from '../images/modelImage'
import { ops, runOperation } from '../operations/ops'
import { toImageList } from './payload'

/**
 * The images of one turn, ready for a model. Six photos take a second and more, so a stop must already reach the
 * turn here, where it has no time limits and no log of its own yet.
 */
export function turnImages(images: unknown, reqId?: string): Promise<string[]> {
  const preparing = new AbortController()
  ops.add(preparing, 'dialog', reqId)
  return runOperation(preparing, async (signal) => {
    const urls = await toDataUrls(toImageList(images))
    signal.throwIfAborted()
    return urls
  })
}
