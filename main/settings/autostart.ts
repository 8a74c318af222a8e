import { app } from 'electron'

/** Turns start at login on or off. Electron itself adds the program's path, and all quotes. */
export function applyAutostart(openAtLogin: boolean): void {
  // Without the folder the runtime of a development run would start by itself.
  app.setLoginItemSettings({ openAtLogin, args: app.isPackaged ? [] : [app.getAppPath()] })
}
