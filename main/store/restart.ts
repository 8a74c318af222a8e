import { app } from 'electron'
import { whenFolded } from './folding'

/** Leaves the page the time to say that the application is restarting. */
const DELAY_MS = 600

/** A new process, because requests in flight and queued writes still belong to the old data. */
export const restartSoon = (delayMs = DELAY_MS): void =>
  void setTimeout(() => void whenFolded(restart), delayMs)

function restart(): void {
  try {
    app.relaunch()
    app.exit(0)
  } catch {
    app.quit()
  }
}
