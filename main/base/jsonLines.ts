import fs from 'node:fs'
import path from 'node:path'
import { reach } from './busy'

/** Adds one line; when a crash cut the last one short, it is ended first, so that only that one is lost. */
export function appendJsonLine(file: string, value: unknown): void {
  fs.mkdirSync(path.dirname(file), { recursive: true })
  const handle = reach(file, () => fs.openSync(file, 'a+'))
  try {
    const { size } = fs.fstatSync(handle)
    const last = Buffer.alloc(1)
    const cut = size > 0 && fs.readSync(handle, last, 0, 1, size - 1) === 1 && last[0] !== 0x0a
    fs.writeSync(handle, `${cut ? '\n' : ''}${JSON.stringify(value)}\n`)
  } finally {
    fs.closeSync(handle)
  }
}

/** The records of a JSON Lines file in their order; lines that don't parse are passed over. */
export function parseJsonLines(text: string): object[] {
  const records: object[] = []
  for (const line of text.split('\n')) {
    if (!line.trim()) continue
    try {
      const value = JSON.parse(line) as unknown
      if (typeof value === 'object' && value !== null) records.push(value)
    } catch {
      // A crash cut this line short.
    }
  }
  return records
}
