import { app } from 'electron'

/** Turns start at login on or off. Without the quotes Windows would cut a path at its first blank. */
export function applyAutostart(enabled: boolean): void {
  if (!enabled) {
    app.setLoginItemSettings({ openAtLogin: false })
  } else if (app.isPackaged) {
    app.setLoginItemSettings({ openAtLogin: true, path: `"${app.getPath('exe')}"` })
  } else {
    // Without the folder the runtime would start by itself.
    app.setLoginItemSettings({
      openAtLogin: true,
      path: `"${process.execPath}"`,
      args: [`"${app.getAppPath()}"`],
    })
  }
}
