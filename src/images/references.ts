/**
 * A picture is either a data URL, which lives in the page only, or the name of a stored file. Stored ones are shown
 * through the `appimg` scheme, whose pixels a canvas may not read: their bytes come from the bridge.
 */
import { THUMB_SIDE } from '../../common/images/sides'
import type { ChatMessage } from '../../common/records/conversation'
import { bridge } from '../bridge'
import { revisionOf, useRevision } from './revisions'

/** The most pictures of one chat message or page question. */
export const MAX_MESSAGE_IMAGES = 6

export const isDataUrl = (reference: string): boolean => reference.startsWith('data:')

const NAME = /^[A-Za-z0-9._-]+$/

/** The stored file that an address or a name means; none for pictures from elsewhere. */
export function storedImageName(address: string | null | undefined): string | undefined {
  const text = address?.trim() ?? ''
  const name = /^appimg:\/\/([^/?#]*)/i.exec(text)?.[1]
  if (name === undefined) return NAME.test(text) ? text : undefined
  try {
    const decoded = decodeURIComponent(name)
    return NAME.test(decoded) ? decoded : undefined
  } catch {
    return undefined
  }
}

/** The address that loads a rewritten file anew; revision 0 is the file as it came. */
function cacheBustedImageUrl(url: string, revision: number): string {
  const name = revision ? storedImageName(url) : undefined
  return name ? `appimg://${name}?r=${revision}` : url
}

/** No others: by the address of a file on another computer, Windows would sign in there to show the picture. */
const HAS_ADDRESS = /^(?:data|blob|appimg|appfile):/i

const addressOf = (reference: string, revision: number) =>
  cacheBustedImageUrl(HAS_ADDRESS.test(reference) ? reference : `appimg://${reference}`, revision)

/** The address of a picture in its latest state. Components take `useImageUrl`, which follows later turns. */
export const imageUrl = (reference: string): string =>
  addressOf(reference, revisionOf(storedImageName(reference)))

/** The address of a picture; the component draws anew when the picture is turned anywhere in the page. */
export const useImageUrl = (reference: string): string =>
  addressOf(reference, useRevision(storedImageName(reference)))

/** The address of a smaller version, for a place where the picture is not shown large. */
export const smallUrl = (url: string, side = THUMB_SIDE): string =>
  url.startsWith('appimg:') ? `${url}${url.includes('?') ? '&' : '?'}side=${side}` : url

export function messageImages(message: Pick<ChatMessage, 'images' | 'image'> | null | undefined): string[] {
  if (message?.images?.length) return message.images
  return message?.image ? [message.image] : []
}

/** Adds as many pictures as fit; `dropped` tells how many did not. */
export function addAttachments(
  current: readonly string[],
  incoming: readonly unknown[],
  limit = MAX_MESSAGE_IMAGES,
): { list: string[]; dropped: number } {
  const pictures = incoming.filter((entry): entry is string => typeof entry === 'string' && entry !== '')
  const taken = pictures.slice(0, Math.max(0, limit - current.length))
  return { list: [...current, ...taken], dropped: pictures.length - taken.length }
}

/** Stores the pictures that live in the page only. One that can't be stored stays a data URL, so nothing is lost. */
export async function storeDataUrls(references: readonly string[]): Promise<string[]> {
  const stored: string[] = []
  for (const reference of references) {
    stored.push(isDataUrl(reference) ? await bridge.saveImage(reference).catch(() => reference) : reference)
  }
  return stored
}

/** The neighbour in a row of pictures; none at its ends. */
export function stepIndex(index: number, direction: number, count: number): number | undefined {
  const next = index + (direction > 0 ? 1 : -1)
  return index >= 0 && index < count && next >= 0 && next < count ? next : undefined
}
