/*
 * Offers two buttons that open the same ledger window, one for operations and one for questions.
 * The operations are read over the bridge at each press, while assignments and questions come from
 * useReportRecords. A question picked in the window leads to the chat or to the history of its
 * day.
 */
import { useState } from 'react'
import type { OpEntry } from '../../common/records/ledger'
import { openBoard } from '../board/openBoard'
import { bridge } from '../bridge'
import { mainMessages } from '../chat/mainMessages'
import { isMainChatLoaded } from '../chat/mainStorage'
import { LedgerWindow, type Ledger } from '../review/LedgerWindow'
import type { QaRow } from '../review/questions'
import { Button } from '../ui/controls/Button'
import { switchModule } from '../window/navigation'
import { requestErrorText } from '../window/requestError'
import { showToast } from '../window/toast'
import { useReportRecords } from './records'
import { reportTalk } from './ReportTalk'

/** What the chat no longer holds is seen in the window for past days. */
function openQuestion({ id, date }: QaRow): void {
  // As long as the chat isn't loaded, nobody can tell whether the message is there, so it counts
  // as there. A row without a date leads to the chat too, having no day to open.
  const isThere = !isMainChatLoaded() || mainMessages().some((message) => message.id === id)
  if (isThere || !date) switchModule('chat')
  else void bridge.openHistory(date).catch((error: unknown) => showToast(requestErrorText(error)))
}

/** The buttons that show the counted records themselves. */
export function ReportLedgers() {
  const [ledger, setLedger] = useState<Ledger>()
  // Undefined means still being read, unlike an empty log.
  const [operations, setOperations] = useState<readonly OpEntry[]>()
  const { assignments, entries, state, problem } = useReportRecords()
  const openOperations = async () => {
    // Rows of an earlier press are dropped first, so the window opens as loading and doesn't show
    // an old log.
    setOperations(undefined)
    setLedger('op')
    try {
      setOperations(await bridge.opLog())
    } catch (error) {
      // A failed read closes the window, and the reason is said by reportTalk instead.
      setLedger(undefined)
      reportTalk.say(`操作日志没有读出来：${requestErrorText(error)}`)
    }
  }
  // Loading and problem depend on the ledger that is open: operations wait for their own read,
  // questions for the state of the records.
  return (
    <>
      <Button
        look="plain"
        size="s"
        data-act="report-oplog"
        title="全屏打开操作记录台账"
        onClick={() => void openOperations()}
      >
        操作日志
      </Button>
      <Button
        look="plain"
        size="s"
        data-act="report-qalog"
        title="全屏打开对话记录台账"
        onClick={() => setLedger('qa')}
      >
        对话日志
      </Button>
      {ledger && (
        <LedgerWindow
          level="modal"
          prefix="report-fs"
          ledger={ledger}
          assignments={assignments}
          operations={operations ?? []}
          questions={entries}
          loading={ledger === 'op' ? !operations : state !== 'ready'}
          problem={ledger === 'qa' ? problem : ''}
          onOpenBoard={(id) => void openBoard(id)}
          onOpenChat={openQuestion}
          onClose={() => setLedger(undefined)}
        />
      )}
    </>
  )
}
