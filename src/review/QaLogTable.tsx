import { MathText } from '../rich/MathText'
import { moduleName } from '../window/navigation'
import { BUTTONS } from '../../common/names'
import { useMemo, useState } from 'react'
import type { QaEntry } from '../../common/records/conversation'
import type { Titled } from '../assignment/display'
import { Badge, Counter } from '../ui/controls/Badge'
import { Chip, Chips } from '../ui/controls/Chip'
import { Problem } from '../ui/controls/Note'
import { SearchField } from '../ui/controls/SearchField'
import { Select } from '../ui/controls/Select'
import { CellLink } from './CellLink'
import { DateRange } from './DateRange'
import { ClearFilter, LogTable } from './LogTable'
import { countBy } from './operations'
import { filterQaEntries, qaAssignmentCounts, type QaRow } from './questions'
import { rowClock, rowDay, rowTime } from './times'
import styles from './tables.module.css'

const COLUMNS = [
  { label: '日期', width: 112 },
  { label: '作业名称', width: 240 },
  { label: '来源', width: 112 },
  { label: '问题内容' },
  { label: '具体时间', width: 96 },
]
const ANY = { sourceKey: '', query: '', assignId: '', from: '', to: '' }

type QaLogTableProps = {
  entries: readonly QaEntry[]
  assignments: readonly Titled[]
  loading: boolean
  problem?: string
  onOpenBoard?: (assignmentId: string) => void
  onOpenChat?: (question: QaRow) => void
}

/** Everything that the pupil asked, where and when. */
export function QaLogTable({
  entries,
  assignments,
  loading,
  problem,
  onOpenBoard,
  onOpenChat,
}: QaLogTableProps) {
  const [filter, setFilter] = useState(ANY)
  const change = (patch: Partial<typeof ANY>) => setFilter({ ...filter, ...patch })
  const all = useMemo(() => filterQaEntries(entries, assignments), [entries, assignments])
  const sources = useMemo(() => countBy(all, ({ sourceKey, source }) => [sourceKey, source]), [all])
  const homework = useMemo(() => qaAssignmentCounts(all), [all])
  const rows = useMemo(() => filterQaEntries(entries, assignments, filter), [entries, assignments, filter])
  return (
    <section data-act="qa-block" className={styles.block}>
      <div data-act="qa-tools" className={styles.tools}>
        <div data-act="qa-filter-row" className={styles.filters}>
          <Chips data-act="report-sources">
            <Chip
              data-act="report-source"
              data-source=""
              on={!filter.sourceKey}
              onClick={() => change({ sourceKey: '' })}
            >
              全部来源
            </Chip>
            {sources.map(({ key, label, count }) => (
              <Chip
                key={key}
                data-act="report-source"
                data-source={key}
                title={`只看「${label}」里问的（${count} 条）`}
                on={filter.sourceKey === key}
                onClick={() => change({ sourceKey: key })}
              >
                {label} <Counter calm n={count} />
              </Chip>
            ))}
          </Chips>
          <SearchField
            size="s"
            className={styles.search}
            data-act="report-search"
            placeholder="搜提问内容"
            value={filter.query}
            onValue={(query) => change({ query })}
          />
          <Select
            size="s"
            className={styles.choice}
            aria-label="作业"
            data-act="qa-assign-filter"
            title="只看某一篇作业里问的"
            value={filter.assignId}
            onValue={(assignId) => change({ assignId })}
          >
            <option value="">全部作业</option>
            {homework.map(({ id, title, count }) => (
              <option key={id} value={id}>{`${title}（${count}）`}</option>
            ))}
          </Select>
          <DateRange
            prefix="qa"
            from={filter.from}
            to={filter.to}
            onValue={(from, to) => change({ from, to })}
          />
          <ClearFilter
            prefix="qa"
            filter={filter}
            title="把四个条件一起清掉"
            onClear={() => setFilter(ANY)}
          />
        </div>
        {filter.from && filter.to && filter.from > filter.to && (
          <Problem data-act="qa-date-bad">
            起始日期晚于结束日期，这样一条也筛不出来——把两个日期换过来。
          </Problem>
        )}
      </div>
      <LogTable
        prefix="qa"
        label="提问记录"
        columns={COLUMNS}
        rows={rows}
        filter={filter}
        loading={loading}
        problem={problem}
        empty={
          entries.length > 0
            ? '这个筛选下没有记录，换个条件看看。'
            : `还没有问过问题。在「${moduleName('chat')}」里问，或在作业看板里点某一页的${BUTTONS.ask}，问过之后这里就会记下来。`
        }
      >
        {(row) => <Row key={row.id} row={row} onOpenBoard={onOpenBoard} onOpenChat={onOpenChat} />}
      </LogTable>
    </section>
  )
}

type RowProps = { row: QaRow } & Pick<QaLogTableProps, 'onOpenBoard' | 'onOpenChat'>

function Row({ row, onOpenBoard, onOpenChat }: RowProps) {
  const { id, at, source, text, withImage } = row
  return (
    <tr data-act="qa-item" data-id={id}>
      <td data-act="qa-date" title={rowTime(at)}>
        {rowDay(at)}
      </td>
      <AssignmentCell row={row} onOpenBoard={onOpenBoard} onOpenChat={onOpenChat} />
      <td data-act="qa-source-cell">
        <Badge data-act="qa-source">{source}</Badge>
      </td>
      <td data-act="qa-text" title={text}>
        <MathText text={text} />
        {withImage && <span title="这一问带了作业照片"> 📷</span>}
      </td>
      <td data-act="qa-clock" title={rowTime(at)}>
        {rowClock(at)}
      </td>
    </tr>
  )
}

function AssignmentCell({ row, onOpenBoard, onOpenChat }: RowProps) {
  const { assignmentId, assignmentTitle, sourceKey } = row
  if (assignmentTitle) {
    return (
      <td data-act="qa-assign" title={assignmentTitle}>
        {onOpenBoard && assignmentId ? (
          <CellLink
            data-act="qa-open-board"
            title="打开这份作业的看板"
            onClick={() => onOpenBoard(assignmentId)}
          >
            {assignmentTitle}
          </CellLink>
        ) : (
          assignmentTitle
        )}
      </td>
    )
  }
  if (sourceKey === 'chat' && onOpenChat) {
    return (
      <td data-act="qa-assign">
        <CellLink
          data-act="qa-open-chat"
          title="打开主对话（这一问是在那里问的）"
          onClick={() => onOpenChat(row)}
        >
          主对话
        </CellLink>
      </td>
    )
  }
  return (
    <td data-act="qa-assign" data-off>
      —
    </td>
  )
}
