import { useMemo, type ReactNode } from 'react'
import type { WrongItem, WrongState } from '../../../common/records/study'
import {
  hasWrongTrend,
  MIN_TREND_ITEMS,
  wrongByAssignment,
  wrongBySubject,
  wrongByWeek,
  wrongCounts,
} from '../../assignment/wrongStats'
import { Button } from '../../ui/controls/Button'
import { useFolded } from './folded'
import { ProgressRing } from './ProgressRing'
import { StatRow } from './StatRow'
import { WeeklyTrendBars } from './WeeklyTrendBars'
import styles from './charts.module.css'

type WrongBookChartsProps = {
  /** In every state. */
  items: readonly WrongItem[]
  /** Of the homework by id; nothing while they aren't known. */
  titles?: ReadonlyMap<string, string>
  today: string
  subject: string
  assignmentId: string
  /** Whether there is anything that 回到全部 would take back. */
  narrowed: boolean
  defaultFolded: boolean
  /** Each gets an empty text when its choice is taken back. */
  onPickSubject: (subject: string) => void
  onPickSource: (assignmentId: string) => void
  onPickState: (state: WrongState) => void
  onPickWeek: (from: string, to: string) => void
  onResetAll: () => void
}

/** Where the mistakes come from; a press on any part shows the questions behind it. */
export function WrongBookCharts(props: WrongBookChartsProps) {
  const { items, narrowed, defaultFolded, onResetAll } = props
  const [folded, fold] = useFolded(defaultFolded)
  if (items.length === 0) return null
  return (
    <aside
      data-act="wb-charts"
      data-folded={folded || undefined}
      aria-label="错题图表"
      className={styles.charts}
    >
      <header className={styles.head}>
        <span>
          当前筛选范围内 · <span className={styles.total}>共 {items.length} 条</span>
        </span>
        {narrowed && (
          <Button
            size="s"
            className={styles.reset}
            data-act="wbc-reset"
            title="清掉学科 / 作业的下钻，看回全部"
            onClick={onResetAll}
          >
            回到全部
          </Button>
        )}
        <Button
          look="plain"
          size="s"
          data-act="wbc-fold"
          aria-expanded={!folded}
          title={folded ? '展开图表看板' : '收起图表看板（多露几条错题）'}
          onClick={fold}
        >
          {folded ? '展开看板' : '收起看板'}
        </Button>
      </header>
      {!folded && <Cards {...props} />}
    </aside>
  )
}

function Cards(props: WrongBookChartsProps) {
  const { items, titles, today, subject, assignmentId } = props
  const { onPickState, onPickSubject, onPickSource, onPickWeek } = props
  const subjects = useMemo(() => wrongBySubject(items), [items])
  const sources = useMemo(() => titles && wrongByAssignment(items, titles), [items, titles])
  const weeks = useMemo(() => wrongByWeek(items, today), [items, today])
  const mostOf = (rows: readonly { total: number }[]) => Math.max(1, ...rows.map(({ total }) => total))
  return (
    <div className={styles.cards}>
      <ChartCard act="progress" title="复习进度">
        <ProgressRing tally={wrongCounts(items)} onPickState={onPickState} />
      </ChartCard>
      <ChartCard act="subject" title="学科分布">
        {subjects.map((row) => (
          <StatRow
            key={`${row.subject} ${row.rest}`}
            act="wbc-subject-row"
            name={row.subject}
            counts={row}
            most={mostOf(subjects)}
            on={subject === row.subject && !row.rest}
            onPick={row.rest ? undefined : onPickSubject}
            value={row.subject}
          />
        ))}
      </ChartCard>
      <ChartCard act="trend" title="按周分布">
        {hasWrongTrend(items, weeks) ? (
          <WeeklyTrendBars weeks={weeks} onPickWeek={onPickWeek} />
        ) : (
          <p data-act="wbc-trend-note" className={styles.note}>
            {items.length < MIN_TREND_ITEMS
              ? `攒够 ${MIN_TREND_ITEMS} 条再看趋势（现在 ${items.length} 条）`
              : '时间只落在同一段，还看不出趋势'}
          </p>
        )}
      </ChartCard>
      {sources && (
        <ChartCard act="source" title="哪份作业错题最多">
          {sources.map((row) => (
            <StatRow
              key={row.assignmentId}
              act="wbc-source-row"
              name={row.title}
              counts={row}
              most={mostOf(sources)}
              on={assignmentId === row.assignmentId}
              onPick={onPickSource}
              value={row.assignmentId}
              long
            />
          ))}
        </ChartCard>
      )}
    </div>
  )
}

const ChartCard = ({ act, title, children }: { act: string; title: string; children: ReactNode }) => (
  <section data-act={`wbc-card-${act}`} className={styles.card}>
    <h3>{title}</h3>
    {children}
  </section>
)
