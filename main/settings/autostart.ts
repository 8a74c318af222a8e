import { app } from 'electron'

/** Turns start at login on or off. */
export function applyAutostart(enabled: boolean): void {
  if (!enabled) {
    app.setLoginItemSettings({ openAtLogin: false })
  } else if (app.isPackaged) {
    app.setLoginItemSettings({ openAtLogin: true, path: app.getPath('exe') })
  } else {
    // Without the folder the runtime would start by itself; the quotes keep one with blanks together.
    app.setLoginItemSettings({ openAtLogin: true, path: process.execPath, args: [`"${app.getAppPath()}"`] })
  }
}
