import { app } from 'electron'

/** Windows ends a program's name at its first blank, unless it stands in quotes. */
const quoted = (file: string) => (file.includes(' ') ? `"${file}"` : file)

/** Turns start at login on or off. */
export function applyAutostart(enabled: boolean): void {
  if (!enabled) {
    app.setLoginItemSettings({ openAtLogin: false })
  } else if (app.isPackaged) {
    app.setLoginItemSettings({ openAtLogin: true, path: quoted(app.getPath('exe')) })
  } else {
    // Without the folder the runtime would start by itself.
    const [path, args] = [quoted(process.execPath), [quoted(app.getAppPath())]]
    app.setLoginItemSettings({ openAtLogin: true, path, args })
  }
}
