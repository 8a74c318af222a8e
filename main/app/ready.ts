import { app } from 'electron'
import { onImported } from '../backup/backup'
import { onDamaged } from '../base/damaged'
import { setDataRoot } from '../base/dataRoot'
import { errorText, logLine } from '../base/log'
import { migrateLegacyConversation } from '../conversations/legacy'
import { registerIpc } from './registry'
import { startQueue } from '../jobs/queue'
import { recordToken } from '../ledgers/tokenLog'
import { openTokenWithKeys } from '../parent/link'
import { startParentLink } from '../parent/poller'
import { registerImageProtocol, registerUploadProtocol } from '../schemes/schemes'
import { onUsage } from '../services/usage'
import { applyAutostart } from '../settings/autostart'
import { getSettings } from '../settings/store'
import { resetStaleJobs } from '../store/jobs'
import { backfillLectureLabels, backfillWrongItemIds } from '../store/repairs'
import { queue } from '../store/queue'
import { assignments } from '../store/tables'
import { storeSelfTest } from './storeSelfTest'
import { checkAndRecordStartup } from '../update/installRecord'
import { ensureUserLayout } from '../users/users'
import { kwsSelfTest } from '../voice/kwsSelfTest'
import { setAppMenu } from '../windows/appMenu'
import { createWindow } from '../windows/mainWindow'
import { createTray } from '../windows/tray'
import { noticeDamage } from './damageNotice'
import type { SelfTests } from './selfTests'
import { bootUsageLog } from './usage'

/**
 * Everything between the host's readiness and the open window, in this order. Only small steps are waited for:
 * the window must not depend on repairs, ledgers or the queue.
 */
export function ready(tests: SelfTests): void {
  openTokenWithKeys()
  openUserFolder()
  onDamaged.push(noticeDamage)
  // After a school year it holds a hundred megabytes, and the first page asks for it. Changes wait until it is there.
  void queue(() => assignments.readAhead())
  onUsage(recordToken)
  // A backup made while a job ran holds it as running, and nothing else here would ever end it.
  onImported.push(startQueue)
  registerIpc()
  registerImageProtocol()
  registerUploadProtocol()
  // A self-test may run beside the open application, which polls already.
  void bootUsageLog().then(tests.any ? undefined : startParentLink)
  recordVersion()

  if (tests.recording !== undefined) return void hearRecording(tests.recording)
  if (tests.store) return void storeSelfTest()

  // Before the window, whose first load reads today's conversation.
  migrateLegacyConversation()
  void resumeJobs()
  applyAutostart(getSettings().autostart)
  setAppMenu()
  // A first frame has no time for old records.
  createWindow().once('ready-to-show', () => void repairStoredData())
  createTray()
}

async function hearRecording(file: string): Promise<void> {
  await kwsSelfTest(file)
  app.quit()
}

/** Before every other read or write of user data, or older data could no longer move in. */
function openUserFolder(): void {
  try {
    // The nickname of a single-user version lives on as the first user's.
    const dir = ensureUserLayout(getSettings().nickname.trim())
    setDataRoot(dir)
    logLine('boot', `当前用户数据目录：${dir}`)
  } catch (error) {
    console.warn(`[users] 用户布局初始化失败（退回机器根）：${errorText(error)}`)
  }
}

async function repairStoredData(): Promise<void> {
  const [lists, labels] = await Promise.all([backfillWrongItemIds(), backfillLectureLabels()])
  if (lists > 0) logLine('boot', `错题清单补回 ${lists} 份作业（清单曾被写丢，按错题库反查补回）`)
  if (labels.nav > 0 || labels.wrong > 0) {
    logLine('boot', `讲评题号补正：导航 ${labels.nav} 份作业、错题库 ${labels.wrong} 条（旧数据按报告重算）`)
  }
}

function recordVersion(): void {
  try {
    checkAndRecordStartup(app.getVersion())
  } catch (error) {
    console.warn(`[installRecord] 启动记录失败：${errorText(error)}`)
  }
}

/** Jobs that a killed process left running start again, with nothing left in memory. */
async function resumeJobs(): Promise<void> {
  try {
    await resetStaleJobs()
    startQueue()
  } catch (error) {
    console.warn(`[jobs] 复位失败：${errorText(error)}`)
  }
}
