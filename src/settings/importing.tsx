/** Bringing a backup in. Until the page has loaded anew, nothing of what it remembers may be written. */
import { settingsPlace } from '../../common/names'
import { openOverlay } from '../window/overlays'
import { bridge, plainMessage } from '../bridge'
import { Overlay } from '../ui/chrome/Overlay'
import { Button } from '../ui/controls/Button'
import { Note } from '../ui/controls/Note'
import { Busy } from '../ui/controls/Spinner'
import { pauseSaving } from './draft'
import styles from './importing.module.css'

const RELOAD_AFTER_MS = 1200

/** Answers why it was refused; on success the page loads anew. */
export async function importBackup(folder: string): Promise<string> {
  const resume = pauseSaving()
  const show = (state: ImportingProps) => openOverlay(Importing, state, 'importing')
  const close = show({ done: false })
  let added: string[] = []
  const refused = await bridge.importData(folder).then(
    (answer) => {
      if (!answer.ok) return answer.message || '导入失败'
      added = answer.added ?? []
      return ''
    },
    (error: unknown) => plainMessage(error) || '导入失败',
  )
  if (refused) {
    close()
    resume()
  } else {
    show({ done: true, added })
    if (added.length === 0) setTimeout(reload, RELOAD_AFTER_MS)
  }
  return refused
}

const reload = () => location.reload()

const stay = () => {}

type ImportingProps = {
  done: boolean
  /** Children who are listed now. Nothing of theirs shows until somebody switches to them. */
  added?: string[]
}

/** Lies over the whole page, so that nobody goes on working in data that is about to be replaced. */
const Importing = ({ done, added = [] }: ImportingProps) => (
  <Overlay level="update" aria-label="正在导入数据" onEscape={stay} onMask={stay} className={styles.box}>
    {added.length > 0 ? (
      <>
        <Note tone="right" data-act="set-import-ok">
          {`导入成功，这台电脑上多了${added.map((name) => `「${name}」`).join('、')}。要看新用户的作业，请到「${settingsPlace('users')}」切换。`}
        </Note>
        <Button look="main" data-act="set-import-reload" onClick={reload}>
          知道了
        </Button>
      </>
    ) : done ? (
      <Note tone="right" data-act="set-import-ok">
        导入成功，正在重新加载生效…
      </Note>
    ) : (
      <Busy>正在导入备份，照片多时要等一会儿。请不要关闭软件。</Busy>
    )}
  </Overlay>
)
