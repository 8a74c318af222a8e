import type { Cover, ImageEdit } from '../../common/images/edit'
import { readBytes } from '../base/files'
import { imagePath } from './images'
import { loadSharp, TOLERANT } from './sharp'

const number = (value: number) => Number(value).toFixed(1)

function shape(cover: Cover): string {
  if (cover.kind === 'area')
    return `<rect x="${number(cover.x)}" y="${number(cover.y)}" width="${number(cover.w)}" height="${number(cover.h)}" fill="#fff"/>`
  // A point alone would draw nothing; a line to itself draws its round end.
  const points = [...cover.points, ...cover.points.slice(-1)].map(({ x, y }) => `${number(x)},${number(y)}`)
  return `<polyline points="${points.join(' ')}" stroke-width="${number(cover.width)}" fill="none" stroke="#fff" stroke-linecap="round" stroke-linejoin="round"/>`
}

/** A stored picture, covered and cut, as JPEG data URL. The file stays as it is. */
export async function editImage(name: string, { covers = [], crop, steps, limit = Infinity }: ImageEdit) {
  const sharp = await loadSharp()
  const bytes = await readBytes(imagePath(name))
  const { width, height } = (await sharp(bytes).metadata()).autoOrient
  const part = crop ?? { x: 0, y: 0, w: width, h: height }
  let result = ''
  for (const [side, quality] of steps) {
    const scale = Math.min(1, side / Math.max(part.w, part.h))
    const w = Math.max(1, Math.round(part.w * scale))
    const h = Math.max(1, Math.round(part.h * scale))
    const image = sharp(bytes, TOLERANT).autoOrient().flatten({ background: '#fff' })
    if (crop) image.extract({ left: part.x, top: part.y, width: part.w, height: part.h })
    if (scale < 1) image.resize(w, h, { fit: 'fill' })
    if (covers.length > 0) {
      const view = [part.x, part.y, part.w, part.h].map(number).join(' ')
      const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="${w}" height="${h}" viewBox="${view}" preserveAspectRatio="none">${covers.map(shape).join('')}</svg>`
      image.composite([{ input: Buffer.from(drawing) }])
    }
    const jpeg = await image.jpeg({ quality: Math.round(quality * 100) }).toBuffer()
    result = `data:image/jpeg;base64,${jpeg.toString('base64')}`
    if (result.length <= limit) break
  }
  return result
}
