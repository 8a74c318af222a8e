// Notices when a page's script has stopped answering, and when it answers again.
import type { EventEmitter } from 'node:events'
import type { WebContents } from './contents'

const ASK_MS = 10_000
const PATIENCE_MS = 30_000

export function watchResponse(window: EventEmitter & { webContents: WebContents }): () => void {
  const { webContents } = window
  let asked = 0
  let responsive = true
  const timer = setInterval(() => {
    if (asked && responsive && Date.now() - asked > PATIENCE_MS) {
      responsive = false
      window.emit('unresponsive')
    }
    if (asked || !webContents.connected) return
    asked = Date.now()
    webContents.tell({ kind: 'ping' }, null)
  }, ASK_MS).unref()
  const answered = () => {
    asked = 0
    if (!responsive) window.emit('responsive')
    responsive = true
  }
  webContents.on('host-pong', answered)
  // A new document owes no answer to a question that the old one got.
  webContents.on('did-navigate', answered)
  return () => clearInterval(timer)
}
