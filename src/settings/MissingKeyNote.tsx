import { KeyRound } from 'lucide-react'
import { useSettingsProblem } from '../window/settings'
import { openSettingsAt } from '../window/openSettings'
import { Button } from '../ui/controls/Button'
import { Problem } from '../ui/controls/Note'
import { useChatKeyMissing } from './serviceKeys'
import styles from './MissingKeyNote.module.css'

/** Leads a parent from the first screen to the one thing that is missing, or says why that can't be told yet. */
export function MissingKeyNote() {
  const missing = useChatKeyMissing()
  const unread = useSettingsProblem()
  if (unread && !missing) {
    return (
      <aside className={styles.note}>
        <Problem data-act="settings-unread">{unread}</Problem>
      </aside>
    )
  }
  if (!missing) return null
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
