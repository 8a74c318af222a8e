import fs from 'node:fs'
import path from 'node:path'
import { reachLater, whenFree } from '../base/busy'

/** Stands in a backup from its beginning to its end: one that was cut off would pass for a whole one. */
const MARKER = '备份没有做完.txt'
const WORDS = '这份备份还没有做完，或者中途断了，里面缺了一部分内容，不能用来导入。\r\n'

const markerIn = (folder: string) => path.join(folder, MARKER)

export async function markUnfinished(folder: string): Promise<void> {
  const marker = markerIn(folder)
  await fs.promises.mkdir(folder, { recursive: true })
  await whenFree(() => reachLater(marker, () => fs.promises.writeFile(marker, WORDS, { flush: true })))
}

/** Fails where the mark has gone, and the first files with it: somebody deleted the folder, or pulled out the stick. */
export async function markFinished(folder: string): Promise<void> {
  const marker = markerIn(folder)
  await whenFree(() => reachLater(marker, () => fs.promises.rm(marker)))
}

/** Also for the folder of all its users, or of one of them. */
export const isUnfinished = (folder: string): boolean =>
  [folder, path.dirname(folder), path.dirname(path.dirname(folder))].some((one) =>
    fs.existsSync(markerIn(one)),
  )
