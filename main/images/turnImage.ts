import { readBytes } from '../base/files'
import { inLine } from '../base/inLine'
import { writeUserFile } from '../base/userFiles'
import { imageExists, imagePath } from './images'
import { loadSharp, TOLERANT } from './sharp'

/** The quality of what is written back; turning a photo several times must not show. */
const QUALITY = 94

/**
 * Turns a stored picture by a quarter, clockwise for 1, in its own file. It becomes a JPEG whatever its name says.
 * Answers false when the file can't be written; fails when the picture can't be read.
 */
export async function turnImage(name: string, direction: number): Promise<boolean> {
  if (!imageExists(name)) return false
  const file = imagePath(name)
  const sharp = await loadSharp()
  const turned = await sharp(await readBytes(file), TOLERANT)
    .autoOrient()
    .rotate(direction > 0 ? 90 : -90)
    .flatten({ background: '#fff' })
    .jpeg({ quality: QUALITY })
    .toBuffer()
  try {
    await inLine(file, () => writeUserFile(file, turned))
    return true
  } catch {
    return false
  }
}
