import { errorText, logLine } from '../base/log'
import { broadcastDataChanged } from '../base/windows'
import { protectStoredKeys } from './secrets'
import { isLeftShut, openLeft } from './secureStore'
import { rereadSettings } from './store'

const MINUTE_MS = 60_000

/**
 * Right after the login Windows may be too busy to open the stored keys, and nobody should wait for his window while the
 * plain ones of an older version are protected. Both come a minute later; keys that stay shut are tried again, more and
 * more rarely.
 */
export function seeToKeysLater(waitMs = MINUTE_MS): void {
  setTimeout(() => {
    seeToKeys()
      .catch((error: unknown) => logLine('settings', `服务密钥没能补读：${errorText(error)}`))
      .finally(() => isLeftShut() && seeToKeysLater(2 * waitMs))
  }, waitMs).unref()
}

async function seeToKeys(): Promise<void> {
  const isOpen = await openLeft()
  const isProtected = await protectStoredKeys()
  if (isOpen || isProtected) await rereadSettings()
  if (isOpen) broadcastDataChanged(['settings'])
}
