import fs from 'node:fs'
import path from 'node:path'
import { app } from 'electron'

export const MAX_BYTES = 1024 * 1024

let file = ''

function logFile(): string {
  if (!file) {
    const dir = path.join(app.getPath('userData'), 'logs')
    fs.mkdirSync(dir, { recursive: true })
    file = path.join(dir, 'main.log')
  }
  return file
}

/** Appends one line to the main log and echoes it; never disturbs the work that is being logged. */
export function logLine(tag: string, msg: string): void {
  const line = `[${new Date().toISOString()}] [${tag}] ${msg}`
  try {
    const target = logFile()
    const size = fs.statSync(target, { throwIfNoEntry: false })?.size ?? 0
    if (size > MAX_BYTES) makeRoom(target)
    fs.appendFileSync(target, `${line}\n`)
  } catch {
    // A log that cannot be written is no reason to stop anything.
  }
  console.log(line)
}

function makeRoom(target: string): void {
  try {
    fs.renameSync(target, `${target}.old`)
  } catch {
    // Another program holds it. It grows until the next line.
  }
}

/** Size of an image data address in KB, for log lines. */
export function imgKB(dataUrl: string | null | undefined): number {
  return Math.round((dataUrl?.length ?? 0) / 1024)
}

/** The same for all images of a turn. */
export const imagesKB = (dataUrls: readonly (string | undefined)[]): number =>
  dataUrls.map(imgKB).reduce((sum, kb) => sum + kb, 0)

/** The text of whatever was thrown. */
export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error)
}
