import { app } from 'electron'
import { aroundImport } from '../backup/import'
import { watchSleep } from '../base/awake'
import { whenFree } from '../base/busy'
import { onDamaged } from '../base/damaged'
import { errorText, logLine } from '../base/log'
import { broadcast, broadcastDataChanged } from '../base/windows'
import { migrateLegacyConversation } from '../conversations/legacy'
import { registerIpc } from './registry'
import { holdQueue, releaseQueue, startQueue } from '../jobs/queue'
import { recordToken } from '../ledgers/tokenLog'
import { startParentLink } from '../parent/poller'
import { registerImageProtocol, registerUploadProtocol } from '../schemes/schemes'
import { trustSystemRoots } from '../services/systemRoots'
import { onUsage } from '../services/usage'
import { quitApp } from '../operations/quitting'
import { applyAutostart } from '../settings/autostart'
import { openKeys, protectKeysLater } from '../settings/laterKeys'
import { getSettings } from '../settings/store'
import {
  backfillAsked,
  backfillLectureLabels,
  backfillWrongItemIds,
  realignWrongItems,
  renewDiagnoses,
} from '../store/repairs'
import { dropShotsInTime } from '../store/companionShots'
import { foldInQuietTimes } from '../store/folding'
import { queue } from '../store/queue'
import { assignments } from '../store/tables'
import { storeSelfTest } from './storeSelfTest'
import { checkAndRecordStartup } from '../update/installRecord'
import { wakeWordSelfTest } from '../voice/wakeWordSelfTest'
import { setAppMenu } from '../windows/appMenu'
import { createWindow } from '../windows/mainWindow'
import { createTray } from '../windows/tray'
import { noticeDamage } from './damageNotice'
import type { SelfTests } from './selfTests'
import { openFirstFiles } from './firstFiles'
import { noticeWhatWasCut } from './cutNotice'
import { bootUsageLog } from './usage'

/**
 * Everything between the host's readiness and the open window, in this order. Only small steps are waited for:
 * the window must not depend on repairs, ledgers or the queue.
 */
export async function ready(tests: SelfTests): Promise<void> {
  watchSleep()
  onDamaged.push(noticeDamage)
  if (!(await openFirstFiles())) return quitApp()
  // After a school year it holds a hundred megabytes, and the first page asks for it. Changes wait until it is there.
  void queue(() => assignments.readAhead())
  onUsage(recordToken)
  // Afterwards it begins anew: a backup made while a job ran holds it as running, and nothing else would ever end it.
  aroundImport.push({ before: () => holdQueue('正在导入备份，这次没有做完'), after: releaseQueue })
  // Where the backup has it switched on, this computer starts the application from now on, too.
  aroundImport.push({ after: () => applyAutostart(getSettings().autostart) })
  registerIpc()
  registerImageProtocol()
  registerUploadProtocol()
  void bootUsageLog()
  void checkAndRecordStartup(app.getVersion())

  if (tests.recording !== undefined) return void hearRecording(tests.recording)
  if (tests.store) return void storeSelfTest()

  // Before the window, whose first load reads today's conversation.
  await whenFree(migrateLegacyConversation).catch((error: unknown) => logLine('boot', errorText(error)))
  void openKeys(() => {
    // Jobs that a killed process left running start again, with nothing left in memory.
    startQueue()
    broadcast('parent:changed')
    // Lets the window come first.
    setImmediate(startParentLink)
  })
  protectKeysLater()
  foldInQuietTimes()
  applyAutostart(getSettings().autostart)
  setAppMenu()
  // A first frame has no time for old records.
  createWindow().once('ready-to-show', () => {
    void noticeWhatWasCut()
    void repairStoredData()
  })
  createTray()
  // While the page loads, and before anything above that waits can ask a service.
  trustSystemRoots()
}

async function hearRecording(file: string): Promise<void> {
  await wakeWordSelfTest(file)
  app.quit()
}

async function repairStoredData(): Promise<void> {
  const [lists, labels] = await Promise.all([backfillWrongItemIds(), backfillLectureLabels()])
  if (lists > 0) logLine('boot', `错题清单补回 ${lists} 份作业（清单曾被写丢，按错题库反查补回）`)
  if (labels.nav > 0 || labels.wrong > 0) {
    logLine('boot', `讲评题号补正：导航 ${labels.nav} 份作业、错题库 ${labels.wrong} 条（旧数据按报告重算）`)
  }
  const moved = await realignWrongItems()
  if (moved > 0) logLine('boot', `错题日期与科目补正 ${moved} 条（作业改过日期或科目）`)
  const asked = await backfillAsked()
  if (asked > 0) logLine('boot', `错题补记「这道题在问什么」${asked} 条（旧数据按报告重算）`)
  const renewed = await renewDiagnoses()
  if (renewed > 0) logLine('boot', `错题的知识点与错因补正 ${renewed} 条（旧数据按报告重算）`)
  if (moved + asked + renewed > 0) broadcastDataChanged(['wrong'])
  dropShotsInTime()
}
