import { errorText, logLine } from '../base/log'
import { broadcastDataChanged } from '../base/windows'
import { protectStoredKeys } from './secrets'
import { isLeftShut, openLeft } from './secureStore'
import { rereadSettings } from './store'

const MINUTE_MS = 60_000

let isOpening = false

/** Work that needs a key had better wait. */
export const areKeysOpening = (): boolean => isOpening

/**
 * Opens the stored keys while the window comes. Right after the login Windows may be too busy for it: keys that stay shut
 * are tried again, more and more rarely. `goOn` is called when there are new ones, and when waiting is no longer worth it.
 */
export async function openKeys(goOn: () => void, pauseMs = MINUTE_MS): Promise<void> {
  isOpening ||= pauseMs === MINUTE_MS
  try {
    if (await openLeft()) {
      await rereadSettings()
      broadcastDataChanged(['settings'])
    }
  } catch (error) {
    logLine('settings', `服务密钥没能打开：${errorText(error)}`)
  }
  const isShut = isLeftShut()
  // What waits for a key now would fail, and the next try comes soon.
  isOpening = isShut && pauseMs === MINUTE_MS
  if (!isOpening) goOn()
  if (isShut) setTimeout(() => void openKeys(goOn, 2 * pauseMs), pauseMs).unref()
}

/** Has Windows protect the plain keys of an older version, once the computer has come to rest after the login. */
export function protectKeysLater(): void {
  const protect = async () => {
    if (await protectStoredKeys()) await rereadSettings()
  }
  const fail = (error: unknown) => logLine('settings', `服务密钥没能加密保存：${errorText(error)}`)
  setTimeout(() => void protect().catch(fail), MINUTE_MS).unref()
}
