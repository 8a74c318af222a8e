/*
 * Opens the update check, the download, the installation and the install record to callers over
 * IPC; download progress goes back to whoever asked for that download.
 */
import { handle, handleRead } from '../ipc/handle'
import { loadInstallRecord } from './installRecord'
import { checkForUpdate } from './updateCheck'
import { downloadAppUpdate, installAppUpdate } from './updater'

export function registerUpdateChannels(): void {
  handle('update:check', () => checkForUpdate())
  handleRead('update:records', () => loadInstallRecord())
  handle('update:download', (from) =>
    downloadAppUpdate((progress) => from.send('update:download-progress', progress)),
  )
  handle('update:install', () => installAppUpdate())
}
