/*
 * Lists logged operations as a table that can be narrowed by kind of operation and by day. The
 * filter held here runs over the events to give the rows, and LogTable splits those into pages and
 * draws each through Row. The choices of the select come from the unfiltered events, so they don't
 * shrink as the rows do.
 */
import { useMemo, useState } from 'react'
import { isPageView, type OpEntry } from '../../common/records/ledger'
import type { Titled } from '../assignment/display'
import { Badge } from '../ui/controls/Badge'
import { Select } from '../ui/controls/Select'
import { CellLink } from './CellLink'
import { DateRange } from './DateRange'
import { ClearFilter, LogTable } from './LogTable'
import { countBy, filterOpEvents, opActionLabel, type OpRow } from './operations'
import { rowClock, rowDay, rowTime } from './times'
import styles from './tables.module.css'

/**
 * In the order of the cells that Row writes; a column added or moved here has to change there too.
 */
const COLUMNS = [
  { label: '日期时间', width: 176 },
  { label: '作业名称' },
  { label: '操作' },
  { label: '触发', width: 96 },
  { label: '结果', width: 88 },
]
const TONES = { ok: 'right', partial: 'star', fail: 'wrong' } as const
/**
 * An empty string means that this condition is off. ClearFilter relies on that: it appears as soon
 * as one of the values isn't empty, and clearing puts this object back.
 */
const ANY = { action: '', from: '', to: '' }

type OpLogTableProps = {
  events: readonly OpEntry[]
  /** Whose titles the rows may use. */
  assignments: readonly Titled[]
  /**
   * Matters only while there are no rows: then the table stays blank, or shows the problem,
   * instead of claiming that nothing was recorded.
   */
  loading: boolean
  problem?: string
  /**
   * Without it the titles are plain text and not links.
   */
  onOpenBoard?: (assignmentId: string) => void
}

/** What was done, when, by whom and with which result. */
export function OpLogTable({ events, assignments, loading, problem, onOpenBoard }: OpLogTableProps) {
  const [filter, setFilter] = useState(ANY)
  // Counted over all events, so the numbers in the select stay the same whichever action or days
  // are chosen.
  const actions = useMemo(() => countBy(events, ({ action }) => [action, opActionLabel(action)]), [events])
  // Each change makes a new filter object, which brings new rows here and, as its JSON differs,
  // the first page in LogTable. Choosing only a first day gives { action: '', from: '2026-05-02',
  // to: '' }.
  const rows = useMemo(() => filterOpEvents(events, assignments, filter), [events, assignments, filter])
  return (
    <section data-act="op-block" className={styles.block}>
      <div data-act="op-filter-row" className={styles.filters}>
        <Select
          size="s"
          className={styles.choice}
          aria-label="操作"
          data-act="op-action-filter"
          title="只看某一种操作"
          value={filter.action}
          onValue={(action) => setFilter({ ...filter, action })}
        >
          <option value="">全部操作</option>
          {actions.map(({ key, label, count }) => (
            <option key={key} value={key}>{`${label}（${count}）`}</option>
          ))}
        </Select>
        <DateRange
          prefix="op"
          from={filter.from}
          to={filter.to}
          onValue={(from, to) => setFilter({ ...filter, from, to })}
        />
        <ClearFilter
          prefix="op"
          filter={filter}
          title="把这几样条件一起清掉"
          onClear={() => setFilter(ANY)}
        />
      </div>
      <LogTable
        prefix="op"
        label="操作记录"
        columns={COLUMNS}
        rows={rows}
        filter={filter}
        loading={loading}
        problem={problem}
        empty={
          events.length > 0
            ? '这个筛选下没有操作记录，换个条件看看。'
            : '还没有操作记录。登记作业、生成知识大纲或讲课脚本之后，这里会一条条记下来。'
        }
      >
        {(row) => <Row key={row.id} row={row} onOpenBoard={onOpenBoard} />}
      </LogTable>
    </section>
  )
}

/**
 * The title is a link only if there is a handler, the row has an assignment and that one isn't
 * gone. A missing or gone assignment also sets data-off; the `|| undefined` there leaves the
 * attribute out otherwise. The detail is written into the cell for page views alone, while other
 * rows carry it in the tooltip.
 */
function Row({ row, onOpenBoard }: { row: OpRow } & Pick<OpLogTableProps, 'onOpenBoard'>) {
  const { at, assignmentId, assignmentTitle, gone, action, actionLabel, trigger, result, detail } = row
  return (
    <tr data-act="op-item" data-action={action} data-trigger={trigger}>
      <td data-act="op-at" title={rowTime(at)}>
        {rowDay(at)} {rowClock(at)}
      </td>
      <td data-act="op-assign" title={assignmentTitle} data-off={gone || !assignmentId || undefined}>
        {onOpenBoard && assignmentId && !gone ? (
          <CellLink
            data-act="op-open-board"
            title="打开这份作业的看板"
            onClick={() => onOpenBoard(assignmentId)}
          >
            {assignmentTitle}
          </CellLink>
        ) : (
          assignmentTitle
        )}
      </td>
      <td data-act="op-action" data-detail={detail ?? ''} title={detail ?? actionLabel}>
        {actionLabel}
        {detail && isPageView(row) && ` · ${detail}`}
      </td>
      <td data-act="op-trigger">{row.triggerLabel}</td>
      <td data-act="op-result" data-result={result}>
        <Badge tone={TONES[result]}>{row.resultLabel}</Badge>
      </td>
    </tr>
  )
}
