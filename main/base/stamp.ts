import fs from 'node:fs'
import type { FileHandle } from 'node:fs/promises'

/* A stamp tells the content of a file from any other that may come to stand under the name. */

const textOf = (stat: fs.BigIntStats) => `${stat.ino}:${stat.size}:${stat.mtimeNs}`

/** The stamp of what stands under the name now; null when there is nothing or it can't be told. */
export function stampOf(file: string): string | null {
  try {
    const stat = fs.statSync(file, { bigint: true, throwIfNoEntry: false })
    return stat ? textOf(stat) : null
  } catch {
    return null
  }
}

export async function stampLater(file: string): Promise<string | null> {
  try {
    return textOf(await fs.promises.stat(file, { bigint: true }))
  } catch {
    return null
  }
}

export const stampOfOpen = async (handle: FileHandle): Promise<string> =>
  textOf(await handle.stat({ bigint: true }))

/** Null for a file changed just now: it can change again within the same tick of its clock, unseen. */
export const settledStamp = (stat: fs.BigIntStats): string | null =>
  Math.abs(Date.now() - Number(stat.mtimeMs)) > 100 ? textOf(stat) : null

export function settledStampOf(file: string): string | null {
  try {
    return settledStamp(fs.statSync(file, { bigint: true }))
  } catch {
    return null
  }
}

/** Gives a new file a time that has passed: whoever changes it next can't give it the same one. */
export async function stampNew(handle: FileHandle): Promise<{ stamp: string; size: number }> {
  const past = Date.now() / 1000 - 1
  await handle.utimes(past, past)
  const stat = await handle.stat({ bigint: true })
  return { stamp: textOf(stat), size: Number(stat.size) }
}
