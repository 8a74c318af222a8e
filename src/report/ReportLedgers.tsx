import { useState } from 'react'
import { openBoard } from '../board/openBoard'
import { LedgerWindow, type Ledger } from '../review/LedgerWindow'
import { Button } from '../ui/controls/Button'
import { switchModule } from '../window/navigation'
import { useReportRecords } from './records'

/** The buttons that show the counted records themselves. */
export function ReportLedgers() {
  const [ledger, setLedger] = useState<Ledger>()
  const { assignments, ops, entries, state } = useReportRecords()
  return (
    <>
      <Button
        look="plain"
        size="s"
        data-act="report-oplog"
        title="全屏打开操作记录台账"
        onClick={() => setLedger('op')}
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
          operations={ops}
          questions={entries}
          loading={state === 'loading'}
          onOpenBoard={(id) => void openBoard(id)}
          onOpenChat={() => switchModule('chat')}
          onClose={() => setLedger(undefined)}
        />
      )}
    </>
  )
}
