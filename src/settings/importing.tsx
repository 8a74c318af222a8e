/** Bringing a backup in. Until the page has loaded anew, nothing of what it remembers may be written. */
import { openOverlay } from '../window/overlays'
import { bridge, plainMessage } from '../bridge'
import { Overlay } from '../ui/chrome/Overlay'
import { Note } from '../ui/controls/Note'
import { Busy } from '../ui/controls/Spinner'
import { pauseSaving } from './draft'
import styles from './importing.module.css'

const RELOAD_AFTER_MS = 1200

/** Answers why it was refused; on success the page loads anew. */
export async function importBackup(folder: string): Promise<string> {
  const resume = pauseSaving()
  const show = (done: boolean) => openOverlay(Importing, { done }, 'importing')
  const close = show(false)
  const refused = await bridge.importData(folder).then(
    (answer) => (answer.ok ? '' : answer.message || '导入失败'),
    (error: unknown) => plainMessage(error) || '导入失败',
  )
  if (refused) {
    close()
    resume()
  } else {
    show(true)
    setTimeout(() => location.reload(), RELOAD_AFTER_MS)
  }
  return refused
}

const stay = () => {}

/** Lies over the whole page, so that nobody goes on working in data that is about to be replaced. */
const Importing = ({ done }: { done: boolean }) => (
  <Overlay level="update" aria-label="正在导入数据" onEscape={stay} onMask={stay} className={styles.box}>
    {done ? (
      <Note tone="right" data-act="set-import-ok">
        导入成功，正在重新加载生效…
      </Note>
    ) : (
      <Busy>正在导入备份，照片多时要等一会儿。请不要关闭软件。</Busy>
    )}
  </Overlay>
)
