import { registerOperationChannels } from '../operations/channels'
import { refuseUnbound } from './handle'
import { registerPageLog } from './pageLog'

/** Binds every request channel, once, before the first window opens. */
export function registerIpc(): void {
  registerPageLog()
  registerOperationChannels()
  refuseUnbound()
}
