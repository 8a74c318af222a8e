import { whenFree } from '../base/busy'
import { deviceId } from '../base/deviceId'
import { errorText } from '../base/log'
import { logInstall, logStartup, startRunningHeartbeat } from '../ledgers/usageLog'
import { getSettings } from '../settings/store'

/** Starts the machine's usage log; nothing waits for it and nothing depends on it. */
export async function bootUsageLog(): Promise<void> {
  // Lets the window come first: the steps below touch several files.
  await new Promise((resolve) => setImmediate(resolve))
  try {
    // Read anew each time, so that a nickname changed later reaches the later entries.
    const context = async () => ({
      machineCode: await whenFree(deviceId),
      nickname: getSettings().nickname.trim(),
    })
    startRunningHeartbeat(context)
    const { machineCode, nickname } = await context()
    await logInstall(machineCode)
    await logStartup(machineCode, nickname)
  } catch (error) {
    console.warn(`[usageLog] 使用台账记录失败（不影响使用）：${errorText(error)}`)
  }
}
