import { settingsPlace } from '../../common/names'
import { forgetImport, unfinishedImport } from '../backup/begunImport'
import { errorText, logLine } from '../base/log'
import { warn } from './warn'

/** Half of a backup looks like lost homework to whoever doesn't know that the rest never came. */
export async function noticeUnfinishedImport(): Promise<void> {
  try {
    const name = await unfinishedImport()
    if (name === undefined) return
    logLine('backup', `上次导入没有做完 ${name}`)
    await warn({
      title: '上次导入没有做完',
      message: '上次导入备份时中途断了，备份里的内容可能只进来了一部分，有些作业和照片还看不到。',
      detail: `请打开「${settingsPlace('data')}」，把${name ? `「${name}」` : '那份备份'}再导入一次，就完整了。`,
    })
    await forgetImport()
  } catch (error) {
    logLine('backup', `没能提示导入没有做完：${errorText(error)}`)
  }
}
