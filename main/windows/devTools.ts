import { app, type BrowserWindow, type Input } from 'electron'

const isToggle = (input: Input): boolean =>
  input.type === 'keyDown' &&
  (input.key === 'F12' || (input.control && input.shift && /^[ij]$/i.test(input.key)))

/** Opens the developer tools by their usual keys, in development runs only. */
export function attachDevTools(window: BrowserWindow): void {
  if (app.isPackaged) return
  window.webContents.on('before-input-event', (event, input) => {
    if (!isToggle(input)) return
    event.preventDefault()
    window.webContents.toggleDevTools()
  })
}
