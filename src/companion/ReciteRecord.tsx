/*
 * Lists the recitation logs kept in the assignment's practice, with the total time and the
 * characters read aloud above them. The totals and the figures in each row come from the same
 * reciteStats, once over all logs and once over a single one. Whether the last run is still going
 * is not in the log, so it is taken from the workbench overlay of this assignment.
 */
import type { Assignment, ReciteLog } from '../../common/records/assignment'
import { durationText, shotTimeLabel } from '../../common/time/labels'
import { isAssignmentDone } from '../../common/assignment/done'
import { RECITE_OVERLAY } from '../recite/openWorkbench'
import { readAloudCharsText, reciteStats } from '../recite/stats'
import { List, ListRow } from '../ui/controls/List'
import { useOverlayOpen } from '../window/overlays'
import { companionStartLabel, RECITE_WORKBENCH_LABEL } from './modes'
import styles from './CompanionPane.module.css'

/** The runs of the recitation workbench. */
export function ReciteRecord({ assignment }: { assignment: Assignment }) {
  const { id, type, practice } = assignment
  const logs = practice?.logs ?? []
  const { ms, readChars } = reciteStats(logs)
  // A run that broke off with the application has no end either.
  const going = useOverlayOpen(RECITE_OVERLAY + id)
  // A stored end wins. Without one, just the last row may count as going, and only while the
  // workbench is open: of three logs without an end, the third gets 还在背 and the first two show
  // their start alone.
  const endOf = ({ endedAt }: ReciteLog, last: boolean) =>
    endedAt ? ` → ${shotTimeLabel(endedAt)}` : going && last ? ' → 还在背' : ''
  return (
    <section data-act="recite-record" className={styles.record}>
      <header>
        <h3>背诵记录</h3>
        <span>
          共 {logs.length} 次 · 合计 {ms ? durationText(ms) : '0 秒'}
        </span>
      </header>
      {readChars > 0 && <p data-act="recite-read-fact">{readAloudCharsText(readChars)}</p>}
      {logs.length === 0 ? (
        <p className={styles.empty}>
          {isAssignmentDone(assignment)
            ? '这份作业没有背诵记录。'
            : `还没背过：选「${RECITE_WORKBENCH_LABEL}」再点「${companionStartLabel(type)}」，结束这里就有一条记录。`}
        </p>
      ) : (
        <List>
          {logs.map((log, at) => (
            <ListRow
              key={log.at}
              data-act={`recite-rec-${at}`}
              lead={<span className={styles.number}>{at + 1}</span>}
              title="背诵"
              meta={shotTimeLabel(log.at) + endOf(log, at === logs.length - 1)}
            >
              <Facts log={log} />
            </ListRow>
          ))}
        </List>
      )}
    </section>
  )
}

/** Logs of the earliest kind have no statistics. */
function Facts({ log }: { log: ReciteLog }) {
  // The cast admits undefined so that stored logs without stats are caught before reciteStats
  // reads them.
  if (log.kind !== 'recite' || !(log.stats as ReciteLog['stats'] | undefined)) return null
  const { ms, peeks } = reciteStats([log])
  return (
    <span className={styles.facts}>
      用时 {durationText(ms)} · 翻开 {peeks} 次
    </span>
  )
}
