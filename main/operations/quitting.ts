import { app } from 'electron'
import { stopAllOps } from './ops'

let quitting = false

/** While this is false, closing the main window only hides it. */
export const isQuitting = (): boolean => quitting

/** Every road to quitting comes through here first. */
export function beginQuitting(): void {
  quitting = true
  stopAllOps()
}

export function quitApp(): void {
  beginQuitting()
  app.quit()
}
