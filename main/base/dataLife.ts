import { createHash } from 'node:crypto'

let life = new AbortController()

/**
 * Aborted when other data is about to take the place of the present. Work that takes its time and stores what it made
 * asks for it when it begins: under the same number there may be other homework by then.
 */
export const dataLife = (): AbortSignal => life.signal

export function endDataLife(): void {
  const ended = life
  life = new AbortController()
  ended.abort(new Error('正在导入备份，这件事没有做完'))
}

/** The key of work by what was sent for it: a photo that was turned keeps its name. */
export const keyOf = (...sent: string[]): string => {
  const hash = createHash('sha1')
  for (const text of sent) hash.update(text)
  return hash.digest('hex')
}

/** Remembers by a key what was paid for and isn't stored yet, for as long as the data lives. */
export function unsavedWork<T>(): () => Map<string, T> {
  let of = life
  let work = new Map<string, T>()
  return () => {
    if (of !== life) work = new Map()
    of = life
    return work
  }
}
