import { app } from 'electron'
import { whenFolded } from './folding'

/** Leaves the page the time to say that the application is restarting. */
const DELAY_MS = 600

/** A new process, because requests in flight and queued writes still belong to the old data. */
export const restartSoon = (delayMs = DELAY_MS): void =>
  void setTimeout(() => void whenFolded(restart), delayMs)

let copying: Promise<unknown> | undefined

/** Notes a backup or an import, which a restart would cut off half-way. */
export function noteCopying<T>(work: Promise<T>): Promise<T> {
  copying = work
  return work
}

export const copyingDone = (): Promise<unknown> => Promise.allSettled([copying])

function restart(): void {
  try {
    app.relaunch()
    app.exit(0)
  } catch {
    app.quit()
  }
}
