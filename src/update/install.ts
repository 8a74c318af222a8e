/** The one step from "there is a new version" to its start: download, install, restart. */
import { bridge, canUse, plainMessage } from '../bridge'

/** The page gets a moment to say what happens before the application ends. */
const INSTALL_DELAY_MS = 180

type DownloadAnswer = { ok: true } | { ok: false; error: string }

export async function downloadUpdate(onPercent: (percent: number) => void): Promise<DownloadAnswer> {
  if (!canUse('updateDownload') || !canUse('updateInstall')) {
    return { ok: false, error: '当前环境不支持自动升级，请改用下面的手动下载安装包。' }
  }
  try {
    const answer = await bridge.updateDownload(({ percent }) =>
      onPercent(Math.min(99, Math.max(0, Math.round(percent || 0)))),
    )
    return answer.ok ? answer : { ok: false, error: answer.error || '下载更新失败，请稍后再试。' }
  } catch (error) {
    return { ok: false, error: plainMessage(error) }
  }
}

/** Ends the application when it answers ok. `link` is what the way by hand is called beside it. */
export async function installUpdate(link: string): Promise<DownloadAnswer> {
  try {
    await new Promise((resolve) => setTimeout(resolve, INSTALL_DELAY_MS))
    if (await bridge.updateInstall()) return { ok: true }
    return { ok: false, error: `自动安装没能启动，请点「${link}」完成升级。` }
  } catch (error) {
    return { ok: false, error: plainMessage(error) }
  }
}
