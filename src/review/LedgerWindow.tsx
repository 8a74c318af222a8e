import type { Assignment } from '../../common/records/assignment'
import type { QaEntry } from '../../common/records/conversation'
import type { OpEntry } from '../../common/records/ledger'
import { titleOrHeading } from '../assignment/display'
import { Overlay } from '../ui/chrome/Overlay'
import { Button } from '../ui/controls/Button'
import { OpLogTable } from './OpLogTable'
import { QaLogTable } from './QaLogTable'
import styles from './LedgerWindow.module.css'

export type Ledger = 'op' | 'qa'

const TITLES: Readonly<Record<Ledger, string>> = { op: '操作日志', qa: '对话日志' }

type LedgerWindowProps = {
  ledger: Ledger
  assignment: Assignment
  operations: readonly OpEntry[]
  questions: readonly QaEntry[]
  loading: boolean
  onClose: () => void
}

/** One log of one assignment over the whole window. */
export function LedgerWindow(props: LedgerWindowProps) {
  const { ledger, assignment, operations, questions, loading, onClose } = props
  const only = [assignment]
  return (
    <Overlay
      level="confirm"
      aria-label={TITLES[ledger]}
      onEscape={onClose}
      onMask={onClose}
      mask={{ 'data-act': 'weak-fs', 'data-ledger': ledger }}
      className={styles.window}
    >
      <header className={styles.head}>
        <h2 data-act="weak-fs-title">{TITLES[ledger]}</h2>
        <span data-act="weak-fs-scope" className={styles.scope}>
          只看「{titleOrHeading(assignment)}」
        </span>
        <Button look="plain" data-act="weak-fs-close" title="关闭（Esc 也行）" onClick={onClose}>
          ✕ 关闭
        </Button>
      </header>
      <div data-act="weak-fs-body" className={styles.body}>
        {ledger === 'op' ? (
          <OpLogTable events={operations} assignments={only} loading={loading} />
        ) : (
          <QaLogTable entries={questions} assignments={only} loading={loading} />
        )}
      </div>
    </Overlay>
  )
}
