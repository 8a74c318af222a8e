import { app } from 'electron'
import { whenFolded } from './folding'

/** Leaves the page the time to say that the application is restarting. */
const DELAY_MS = 600

/** A new process, because requests in flight and queued writes still belong to the old data. */
export const restartSoon = (delayMs = DELAY_MS): void =>
  void setTimeout(() => void whenFolded(restart), delayMs)

export type Copied = { ok: boolean; message?: string }

let copying: Promise<Copied> | undefined

/** Notes a backup or an import, which a restart would cut off half-way. */
export async function noteCopying<T extends Copied>(work: Promise<T>): Promise<T> {
  copying = work
  try {
    return await work
  } finally {
    copying = undefined
  }
}

/** Ends with the one that runs, if any, and answers what came of it. */
export const copyingDone = async (): Promise<Copied | undefined> => copying

function restart(): void {
  try {
    app.relaunch()
    app.exit(0)
  } catch {
    app.quit()
  }
}
