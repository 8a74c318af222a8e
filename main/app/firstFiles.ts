import { dialog } from 'electron'
import { finishExchange } from '../backup/exchange'
import { FileBusy, whenFree } from '../base/busy'
import { setDataRoot } from '../base/dataRoot'
import { deviceId } from '../base/deviceId'
import { diskErrorText } from '../base/diskError'
import { errorText, logLine } from '../base/log'
import { findLink } from '../parent/link'
import { isQuitting } from '../operations/quitting'
import { leaveShut } from '../settings/secureStore'
import { getSettings } from '../settings/store'
import { ensureUserLayout } from '../users/users'

const AGAIN = '再试一次'

/**
 * Opens the files that everything else rests on: without them the pupil would see an empty application, and what he did
 * in it would belong to nobody. Answers false when the user would rather not wait any longer.
 */
export async function openFirstFiles(): Promise<boolean> {
  leaveShut()
  const forParents = [findLink(), whenFree(deviceId)]
  for (;;) {
    try {
      await whenFree(openUserFolder)
      break
    } catch (error) {
      logLine('boot', `⚠️ 数据文件打不开：${errorText(error)}`)
      if (isQuitting() || !(await wantsToTryAgain(error))) return false
    }
  }
  // Homework goes on without the parents' phones, and whatever concerns them says then what is wrong.
  for (const { reason } of (await Promise.allSettled(forParents)) as { reason?: unknown }[]) {
    if (reason) logLine('boot', `⚠️ 家长联动的文件打不开：${errorText(reason)}`)
  }
  return !isQuitting()
}

/** Before every other read or write of user data, or older data could no longer move in. */
function openUserFolder(): void {
  finishExchange()
  // The nickname of a single-user version lives on as the first user's.
  const dir = ensureUserLayout(getSettings().nickname.trim())
  setDataRoot(dir)
  logLine('boot', `当前用户数据目录：${dir}`)
}

async function wantsToTryAgain(error: unknown): Promise<boolean> {
  try {
    const { response } = await dialog.showMessageBox({
      type: 'warning',
      title: 'Pelomi 暂时打不开',
      message: diskErrorText(error),
      detail: [
        `作业和设置都还在。关掉正在扫描或同步的软件，或者等几分钟，再点「${AGAIN}」。`,
        ...(error instanceof FileBusy ? [`打不开的文件：${error.file}`] : []),
      ].join('\n'),
      buttons: [AGAIN, '退出'],
      defaultId: 0,
      cancelId: 1,
    })
    return response === 0
  } catch (problem) {
    logLine('boot', `没能提示数据文件打不开：${errorText(problem)}`)
    return false
  }
}
