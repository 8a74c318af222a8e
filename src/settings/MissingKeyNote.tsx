import { KeyRound } from 'lucide-react'
import { openSettingsAt } from '../window/openSettings'
import { Button } from '../ui/controls/Button'
import { useChatKeyMissing } from './serviceKeys'
import styles from './MissingKeyNote.module.css'

/** Leads a parent from the first screen to the one thing that is missing. */
export function MissingKeyNote() {
  if (!useChatKeyMissing()) return null
  return (
    <aside data-act="missing-key" className={styles.note}>
      <KeyRound aria-hidden />
      <p>
        <b>还差一步：请家长填写服务密钥。</b>
        填好后才能识别作业、讲解和批改。
      </p>
      <Button look="main" data-act="missing-key-open" onClick={() => openSettingsAt('keys')}>
        去填写
      </Button>
    </aside>
  )
}
