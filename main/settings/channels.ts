import path from 'node:path'
import { app, shell } from 'electron'
import { isStale } from '../base/staleness'
import { handle, handleInLine, handleRead } from '../ipc/handle'
import { maskSettingsForRenderer } from './secrets'
import { getSettings, resolveMaskedSecrets, saveSettings } from './store'

export function registerSettingsChannels(): void {
  // The page sees masks in place of the service keys, in both directions.
  handleRead('settings:get', () => maskSettingsForRenderer(getSettings()))
  handleInLine('settings', 'settings:save', async (from, patch) => {
    // A page from before an import would write its old choices over the imported ones.
    const settings = isStale(from) ? getSettings() : await saveSettings(resolveMaskedSecrets(patch))
    return maskSettingsForRenderer(settings)
  })
  handle('open:volcano-guide', openGuide)
}

/** Takes no path from the page, so that it can open this one file and no other. */
async function openGuide(): Promise<boolean> {
  const folder = app.isPackaged ? process.resourcesPath : path.join(app.getAppPath(), 'assets')
  try {
    return (await shell.openPath(path.join(folder, 'volcano-guide.pdf'))) === ''
  } catch {
    return false
  }
}
