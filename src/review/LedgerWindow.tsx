/*
 * Shows either the operations or the conversations in an overlay, with a heading and a way to
 * close it. The caller hands over both logs and says which one to show; the window neither reads
 * nor filters them. It also keeps no state of its own, so it stays until the caller stops
 * rendering it.
 */
import type { ComponentProps } from 'react'
import { Overlay } from '../ui/chrome/Overlay'
import { Button } from '../ui/controls/Button'
import { OpLogTable } from './OpLogTable'
import { QaLogTable } from './QaLogTable'
import styles from './LedgerWindow.module.css'

export type Ledger = 'op' | 'qa'

/**
 * Typed as a full Record, so a further kind of ledger won't compile without a title; the choice of
 * table below has no such check.
 */
const TITLES: Readonly<Record<Ledger, string>> = { op: '操作日志', qa: '对话日志' }

type Questions = ComponentProps<typeof QaLogTable>

type LedgerWindowProps = Pick<
  Questions,
  'assignments' | 'loading' | 'problem' | 'onOpenBoard' | 'onOpenChat'
> &
  Pick<ComponentProps<typeof Overlay>, 'level'> & {
    /** Begins the marks of its parts. */
    prefix: string
    ledger: Ledger
    /** The one assignment that it is about, if it is. */
    only?: string
    operations: ComponentProps<typeof OpLogTable>['events']
    questions: Questions['entries']
    /**
     * Called by Escape, a click on the mask and the button alike.
     */
    onClose: () => void
  }

/** One log over the whole window. */
export function LedgerWindow(props: LedgerWindowProps) {
  // `only` is just words for the heading; the logs must already be narrowed to that assignment.
  const { level, prefix, ledger, only, operations, questions, onClose } = props
  const { assignments, loading, problem, onOpenBoard, onOpenChat } = props
  // What both tables take. onOpenChat stays out because only the conversations get it.
  const shared = { assignments, loading, problem, onOpenBoard }
  return (
    <Overlay
      level={level}
      aria-label={TITLES[ledger]}
      onEscape={onClose}
      onMask={onClose}
      mask={{ 'data-act': prefix, 'data-ledger': ledger }}
      className={styles.window}
    >
      <header className={styles.head}>
        <h2 data-act={`${prefix}-title`}>{TITLES[ledger]}</h2>
        <span data-act={`${prefix}-scope`} className={styles.scope}>
          {only && `只看「${only}」`}
        </span>
        <Button look="plain" data-act={`${prefix}-close`} title="关闭（Esc 也行）" onClick={onClose}>
          ✕ 关闭
        </Button>
      </header>
      <div data-act={`${prefix}-body`} className={styles.body}>
        {ledger === 'op' ? (
          <OpLogTable {...shared} events={operations} />
        ) : (
          <QaLogTable {...shared} entries={questions} onOpenChat={onOpenChat} />
        )}
      </div>
    </Overlay>
  )
}
