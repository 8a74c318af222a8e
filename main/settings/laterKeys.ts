import { errorText, logLine } from '../base/log'
import { broadcastDataChanged } from '../base/windows'
import { protectStoredKeys } from './secrets'
import { isLeftShut, openLeft, startIsOver } from './secureStore'
import { rereadSettings } from './store'

const MINUTE_MS = 60_000

/**
 * Opens the stored keys while the window comes. Right after the login Windows may be too busy for it: keys that stay shut
 * are tried again, more and more rarely. `goOn` is called when they are there, or waiting is no longer worth it.
 */
export async function openKeys(goOn: () => void, pauseMs = MINUTE_MS): Promise<void> {
  try {
    if (await openLeft()) await rereadSettings()
  } catch (error) {
    logLine('settings', `服务密钥没能打开：${errorText(error)}`)
  }
  if (isLeftShut()) {
    setTimeout(() => void openKeys(goOn, 2 * pauseMs), pauseMs).unref()
    // What waits for a key now would fail, and the next try comes soon.
    if (pauseMs === MINUTE_MS) return
  }
  startIsOver()
  broadcastDataChanged(['settings'])
  goOn()
}

/** Has Windows protect the plain keys of an older version, once the computer has come to rest after the login. */
export function protectKeysLater(): void {
  const protect = async () => {
    if (await protectStoredKeys()) await rereadSettings()
  }
  const fail = (error: unknown) => logLine('settings', `服务密钥没能加密保存：${errorText(error)}`)
  setTimeout(() => void protect().catch(fail), MINUTE_MS).unref()
}
