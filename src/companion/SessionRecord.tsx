/*
 * Lists the sessions of an assignment, the current one among them, with start, end, length and
 * photo count. The rows are not simply the stored log: the session state on the assignment is made
 * into an entry and merged in at each render. An empty list tells the pupil how to begin, or just
 * says that there is no record if the assignment is done.
 */
import type { Assignment, CompanionLogEntry } from '../../common/records/assignment'
import { durationText, shotTimeLabel } from '../../common/time/labels'
import { flowOf } from '../assignment/features'
import { isAssignmentDone } from '../../common/assignment/done'
import { Badge } from '../ui/controls/Badge'
import { List, ListRow } from '../ui/controls/List'
import { useCompanionNow } from './hooks'
import { companionModeLabel, companionStartLabel, RECITE_WORKBENCH_LABEL } from './modes'
import { toCompanionLogEntry, upsertCompanionLog } from './rules'
import styles from './CompanionPane.module.css'

/** When the pupil worked on it, and for how long. */
export function SessionRecord({ assignment, running }: { assignment: Assignment; running: boolean }) {
  const { type, companion: state, companionLog } = assignment
  const now = useCompanionNow()
  // While the session has no end, the present time stands in for it, so the row's length grows:
  // begun at 10:00 and drawn at 10:25, it shows 25 minutes. Nothing is written back here.
  const entries = upsertCompanionLog(companionLog, toCompanionLogEntry(state, state?.endedAt ?? now))
  // A start time identifies a session, as it does for the row's key. The running flag is needed
  // too: a session that has ended can still be the one in the state.
  const isLive = ({ startedAt }: CompanionLogEntry) => running && startedAt === state?.startedAt
  const start = companionStartLabel(type)
  return (
    <section data-act="companion-record" className={styles.record}>
      <header>
        <h3>陪伴记录</h3>
        <span>共 {entries.length} 次 · 按时间排列</span>
        {running && <Badge tone="accent">陪伴中</Badge>}
      </header>
      {entries.length === 0 && isAssignmentDone(assignment) ? (
        <p className={styles.empty}>这份作业没有陪伴记录。</p>
      ) : entries.length === 0 ? (
        <p className={styles.empty}>
          {`还没开始：选上面一档，再点「${start}」—— ${companionModeLabel('silent', type)}屏幕变黑、只记录不出声；`}
          {flowOf(type) === 'recite'
            ? `${RECITE_WORKBENCH_LABEL}带你先朗读、再遮起来背。`
            : `${companionModeLabel('coach', type)}可以随时开口问。`}
        </p>
      ) : (
        <List>
          {entries.map((entry, at) => {
            const { startedAt, endedAt, shots, plannedMinutes } = entry
            const live = isLive(entry)
            return (
              <ListRow
                key={startedAt}
                data-act={`companion-rec-${at}`}
                data-live={live ? '1' : '0'}
                lead={<span className={styles.number}>{at + 1}</span>}
                title={companionModeLabel(entry.mode, type)}
                meta={`${shotTimeLabel(startedAt)} → ${live ? '还在写' : shotTimeLabel(endedAt)}`}
              >
                <span className={styles.facts}>
                  用时 {durationText(endedAt - startedAt)} · {shots} 张
                  {plannedMinutes ? ` · 计划 ${plannedMinutes} 分钟` : ''}
                </span>
              </ListRow>
            )
          })}
        </List>
      )}
    </section>
  )
}
