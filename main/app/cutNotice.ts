import { BUTTONS, settingsPlace } from '../../common/names'
import { forgetBackup, wasBackupCut } from '../backup/backup'
import { forgetImport, unfinishedImport, type UnfinishedImport } from '../backup/exchange'
import { errorText, logLine } from '../base/log'
import { cutUnderway, noteUnderway } from '../parent/underway'
import { warn } from './warn'

/**
 * Tells of what ended with the application. Whoever believes that a backup has come in looks for his homework in vain, and
 * whoever believes that he has one may need it one day. Parents who wait for photos think that nothing was done.
 */
export async function noticeWhatWasCut(): Promise<void> {
  try {
    const unfinished = await unfinishedImport()
    const isBackupCut = wasBackupCut()
    const sending = await cutUnderway()
    // Before anybody can begin another one. Whatever can't be cleared away: nobody else would tell.
    await Promise.allSettled([forgetImport(), forgetBackup(), sending && noteUnderway([])])
    if (unfinished) await tellOfImport(unfinished)
    if (isBackupCut) await tellOfBackup()
    if (sending) await tellOfSending(sending)
  } catch (error) {
    logLine('backup', `没能提示上次没有做完的事：${errorText(error)}`)
  }
}

function tellOfImport({ name, partly }: UnfinishedImport): Promise<void> {
  logLine('backup', `上次导入没有做完 ${name}`)
  return warn({
    title: '上次导入没有做完',
    message: partly
      ? '上次导入备份时出了错，备份里的内容只进来了一部分，有些作业和照片还看不到。'
      : '上次导入备份时中途断了，备份里的内容还没有进来。这台电脑上原来的作业都还在。',
    detail: `请打开「${settingsPlace('data')}」，把${name ? `「${name}」` : '那份备份'}再导入一次就好。`,
  })
}

function tellOfBackup(): Promise<void> {
  logLine('backup', '上次备份没有做完')
  return warn({
    title: '上次备份没有做完',
    message: '上次备份还没做完，软件就关掉了。那份备份缺了一部分内容，不能用来恢复。',
    detail: `请打开「${settingsPlace('data')}」，再备份一次，等显示「已备份到」再关软件。`,
  })
}

function tellOfSending(titles: string): Promise<void> {
  logLine('parent', `上次没有发完 ${titles}`)
  return warn({
    title: '照片没有全部发给家长',
    message: `「${titles}」的作答照片还没发完，软件就关掉了。`,
    detail: `请打开这份作业，再点一次「${BUTTONS.sendToParents}」。`,
  })
}
