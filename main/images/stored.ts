import { createHash } from 'node:crypto'
import fs from 'node:fs'
import path from 'node:path'
import { reach } from '../base/busy'
import { inDataRoot } from '../base/dataRoot'
import { inLine } from '../base/inLine'
import { baseName, isFile, writeUserFile } from '../base/userFiles'

type Folder = 'images' | 'uploads'

/** Only the last component of a name counts; without one this is the folder itself. */
export const storedPath = (folder: Folder, name: string): string => inDataRoot(folder, baseName(name))

export const isStored = (folder: Folder, name: string): boolean => isFile(storedPath(folder, name))

export function readStored(folder: Folder, name: string): Buffer<ArrayBuffer> {
  if (!isStored(folder, name)) throw new Error('文件不在了，可能已经被删除')
  const file = storedPath(folder, name)
  return reach(file, () => fs.readFileSync(file))
}

/** Keeps bytes under a name made of their content, so that the same photo is stored once. */
export async function storeByContent(folder: Folder, bytes: Uint8Array, extension: string): Promise<string> {
  const name = `${createHash('sha1').update(bytes).digest('hex').slice(0, 16)}.${extension}`
  const file = storedPath(folder, name)
  // Anything else there is taken for the content: a photo that was turned keeps its name.
  await inLine(file, async () => {
    if (isLost(file)) await writeUserFile(file, bytes)
  })
  return name
}

/** A power cut can leave nothing or only zeros under a name. */
function isLost(file: string): boolean {
  if (!isFile(file)) return true
  const head = Buffer.alloc(16)
  reach(file, () => {
    const fd = fs.openSync(file, 'r')
    try {
      fs.readSync(fd, head)
    } finally {
      fs.closeSync(fd)
    }
  })
  return head.every((byte) => byte === 0)
}

/** The extension of a file name in lower case, without its point. */
export const extensionOf = (name: string): string => path.extname(baseName(name)).slice(1).toLowerCase()
