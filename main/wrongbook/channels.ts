/*
 * Binds the wrong:master channel to askWrongMaster, folding its positional arguments into one
 * request object.
 */
import { handle } from '../ipc/handle'
import { askWrongMaster } from './master'

export function registerWrongBookChannels(): void {
  handle('wrong:master', (from, reqId, ask, role, images, studied) =>
    askWrongMaster(from, { reqId, ask, role, images, studied }),
  )
}
