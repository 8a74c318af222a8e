import { editPixels } from './encode'
import { readPicture } from './readPicture'

/** How large a photo may travel, in characters of its Base64 text. */
export interface PhotoLimit {
  limit: number
  /** The share of both sides that stays and the quality, tried in turn. */
  steps: readonly (readonly [scale: number, quality: number])[]
}

export const base64Of = (dataUrl: string): string => dataUrl.slice(dataUrl.indexOf(',') + 1)

/** A stored photo as data URL within the limit; nothing when even the last step leaves it too large. */
export async function shrinkPhoto(
  name: string,
  { limit, steps }: PhotoLimit,
): Promise<{ photo: string; shrunk: boolean } | undefined> {
  const photo = await readPicture(name)
  if (base64Of(photo).length <= limit) return { photo, shrunk: false }
  const picture = await createImageBitmap(await (await fetch(photo)).blob())
  const side = Math.max(picture.width, picture.height)
  const small = await editPixels({
    source: picture,
    steps: steps.map(([scale, quality]) => [side * scale, quality]),
    limit: limit + 'data:image/jpeg;base64,'.length,
  })
  return base64Of(small).length <= limit ? { photo: small, shrunk: true } : undefined
}
