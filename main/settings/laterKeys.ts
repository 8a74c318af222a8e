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
 * Opens the stored keys while the window comes, and ends after the first try. Right after the login Windows may be too
 * busy for it: keys that stay shut are tried again, more and more rarely. `whenOpen` is called when that has worked.
 */
export async function openKeys(whenOpen: () => void, pauseMs = MINUTE_MS): Promise<void> {
  isOpening = true
  try {
    if (await openLeft()) {
      await rereadSettings()
      broadcastDataChanged(['settings'])
      whenOpen()
    }
  } catch (error) {
    logLine('settings', `服务密钥没能打开：${errorText(error)}`)
  } finally {
    isOpening = false
  }
  if (isLeftShut()) setTimeout(() => void openKeys(whenOpen, 2 * pauseMs), pauseMs).unref()
}

/** Has Windows protect the plain keys of an older version, once the computer has come to rest after the login. */
export function protectKeysLater(): void {
  const protect = async () => {
    if (await protectStoredKeys()) await rereadSettings()
  }
  const fail = (error: unknown) => logLine('settings', `服务密钥没能加密保存：${errorText(error)}`)
  setTimeout(() => void protect().catch(fail), MINUTE_MS).unref()
}
