import { settingsPlace } from '../../common/names'
import { forgetBackup } from '../backup/backup'
import { forgetImport, unfinishedImport } from '../backup/exchange'
import { errorText, logLine } from '../base/log'
import { warn } from './warn'

/** Whoever believes that the backup has come looks for his homework in vain. */
export async function noticeUnfinishedImport(): Promise<void> {
  try {
    const unfinished = await unfinishedImport()
    // Before anybody can begin another one.
    await Promise.all([forgetImport(), forgetBackup()])
    if (!unfinished) return
    const { name, partly } = unfinished
    logLine('backup', `上次导入没有做完 ${name}`)
    await warn({
      title: '上次导入没有做完',
      message: partly
        ? '上次导入备份时出了错，备份里的内容只进来了一部分，有些作业和照片还看不到。'
        : '上次导入备份时中途断了，备份里的内容还没有进来。这台电脑上原来的作业都还在。',
      detail: `请打开「${settingsPlace('data')}」，把${name ? `「${name}」` : '那份备份'}再导入一次就好。`,
    })
  } catch (error) {
    logLine('backup', `没能提示导入没有做完：${errorText(error)}`)
  }
}
