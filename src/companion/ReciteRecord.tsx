import type { ReciteLog, RecitePractice } from '../../common/records/assignment'
import { durationText, shotTimeLabel } from '../../common/time/labels'
import { readAloudCharsText, reciteStats } from '../recite/stats'
import { List, ListRow } from '../ui/controls/List'
import styles from './CompanionPane.module.css'

/** The runs of the recitation workbench. */
export function ReciteRecord({ practice }: { practice: RecitePractice | undefined }) {
  const logs = practice?.logs ?? []
  const { ms, readChars } = reciteStats(logs)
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
          还没背过：选「帮我背诵」再点「开始做作业」，会一段一段带你背，结束这里就有一条记录。
        </p>
      ) : (
        <List>
          {logs.map((log, at) => (
            <ListRow
              key={log.at}
              data-act={`recite-rec-${at}`}
              lead={<span className={styles.number}>{at + 1}</span>}
              title="背诵"
              meta={`${shotTimeLabel(log.at)} → ${log.endedAt ? shotTimeLabel(log.endedAt) : '还在背'}`}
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
  if (log.kind !== 'recite' || !(log.stats as ReciteLog['stats'] | undefined)) return null
  const { ms, flips, peeks } = reciteStats([log])
  return (
    <span className={styles.facts}>
      用时 {durationText(ms)} · 翻开 {flips + peeks} 次
    </span>
  )
}
