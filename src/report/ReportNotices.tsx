/*
 * Renders the messages that stand between the talk and the input, with a button where something
 * can be done. The records store supplies failed or partial reading, while the state of
 * `reportTalk` supplies the notice, the error and the reason why the earlier talk is not there.
 * Several can show at once, since each condition is checked by itself.
 */
import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import { Button } from '../ui/controls/Button'
import { Note, Problem } from '../ui/controls/Note'
import { single } from '../ui/controls/single'
import { useWrongBook } from '../wrongbook/items'
import { readReportRecords, unreadRecords, useReportRecords } from './records'
import styles from './ReportRoom.module.css'
import { reportTalk } from './ReportTalk'

type ReportNoticesProps = {
  /** The notice after which all records may still have the answer. */
  narrow: string
  /**
   * Offered only while the current notice equals `narrow` as a string, so any other notice takes
   * the button away. An empty `narrow` never matches, because an empty notice is not rendered at
   * all.
   */
  onWiden: () => void
}

/** What went wrong or is missing, each with what can be done about it. */
export function ReportNotices({ narrow, onWiden }: ReportNoticesProps) {
  const { state, problem, operations } = useReportRecords()
  const unread = unreadRecords(
    operations,
    useWrongBook(({ loaded }) => loaded),
  )
  const { notice, error, unread: earlier } = useStore(reportTalk.state)
  return (
    <>
      {/* A question that met the same failure says it already. */}
      {state === 'failed' && !error && (
        <Failure act="report-unread" again="重新读取" onAgain={readReportRecords}>
          {problem}
        </Failure>
      )}
      {state === 'ready' && unread.length > 0 && (
        <Note data-act="report-partly">{unread.join('、')}暂时没有读出来，现在回答不会算上。</Note>
      )}
      {earlier && <Note data-act="report-earlier">{earlier}</Note>}
      {notice && (
        <div className={styles.failure}>
          <Note data-act="report-notice">{notice}</Note>
          {notice === narrow && (
            <Button size="s" data-act="report-widen" onClick={single(onWiden)}>
              翻全部记录再问
            </Button>
          )}
        </div>
      )}
      {error && (
        <Failure act="report-error" again="重试" onAgain={() => void reportTalk.goOn()}>
          {error}
        </Failure>
      )}
    </>
  )
}

type FailureProps = { act: string; again: string; onAgain: () => void; children: ReactNode }

/**
 * The button gets its own `data-act` from `act`: "report-error" gives "report-error-again".
 */
const Failure = ({ act, again, onAgain, children }: FailureProps) => (
  <div className={styles.failure}>
    <Problem data-act={act}>{children}</Problem>
    <Button size="s" data-act={`${act}-again`} onClick={single(onAgain)}>
      {again}
    </Button>
  </div>
)
