/*
 * Lists the bag's questions in a window where they can be filtered, added, edited, marked, asked
 * about and deleted. The items come from the parent and are never changed here: actions leave
 * through the props, and the table follows when new items come in. Subjects are counted from the
 * items, the filter is fitted to those subjects, and the rows come from items and filter. Adding
 * and editing share one AskBagItemDialog, which lies over the list.
 */
import { INTO_BAG } from '../selection/askBag'
import { useMemo, useState } from 'react'
import type { AskBagItem, AskBagState } from '../../common/records/study'
import { MathText } from '../rich/MathText'
import { DateRange } from '../review/DateRange'
import { ClearFilter, LogTable } from '../review/LogTable'
import { timeOf } from '../review/operations'
import { rowClock, rowDay, rowTime } from '../review/times'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { useModalWindowMode } from '../ui/chrome/windowMode'
import { Badge } from '../ui/controls/Badge'
import { Button } from '../ui/controls/Button'
import { Problem } from '../ui/controls/Note'
import { SearchField } from '../ui/controls/SearchField'
import { Select } from '../ui/controls/Select'
import { single } from '../ui/controls/single'
import { askConfirm } from '../window/overlays'
import { AskBagItemDialog } from './AskBagItemDialog'
import { inWords } from '../rich/inWords'
import styles from './AskBagLedger.module.css'
import {
  ASKBAG_STATE_LABELS,
  bagSubjectCounts,
  filterBagItems,
  namedSubjects,
  NO_FILTER,
  NO_SUBJECT,
  withKnownSubject,
} from './contents'

/**
 * Must stay in the order of the cells in Row. The fixed widths add up to 176 + 176 + 88 + 320 =
 * 760; the description has none of its own.
 */
const COLUMNS = [
  { label: '疑问描述' },
  { label: '创建时间', width: 176 },
  { label: '掌握时间', width: 176 },
  { label: '状态', width: 88 },
  { label: '操作', width: 320 },
]

/**
 * Resolves to the reason for a failure, or to an empty string once stored. Because onUpdate takes
 * the item followed by these same parameters, the dialog's arguments can be spread into either
 * function.
 */
type Save = (text: string, subject: string) => Promise<string>

type AskBagLedgerProps = {
  items: readonly AskBagItem[]
  loading: boolean
  /** Why they are not what is stored by now. */
  problem: string
  onClose: () => void
  onAsk: (item: AskBagItem) => void
  onSetState: (item: AskBagItem, state: AskBagState) => void
  onRemove: (item: AskBagItem) => void
  onAdd: Save
  onUpdate: (item: AskBagItem, ...change: Parameters<Save>) => Promise<string>
}

/** Every question of the bag as a list, with all that can be done with it. */
export function AskBagLedger(props: AskBagLedgerProps) {
  // Takes out what the ledger itself uses. Row receives the whole props by spreading and picks its
  // three callbacks from there.
  const { items, loading, problem, onClose, onAdd, onUpdate } = props
  const mode = useModalWindowMode()
  // Three cases: undefined shows no dialog, 'new' opens an empty one, and an item opens it for
  // editing. The item is kept as it was at the click, so the dialog starts from that state.
  const [edited, setEdited] = useState<AskBagItem | 'new'>()
  // Counted from all items, not from the filtered rows, so the numbers in the subject menu don't
  // shrink while a search is active.
  const subjects = useMemo(() => bagSubjectCounts(items), [items])
  // The raw choice. It may name a subject that no question has any more, for instance after the
  // last one was edited or deleted, so the controls and the rows read the derived filter below
  // instead.
  const [chosen, setFilter] = useState(NO_FILTER)
  const filter = useMemo(() => withKnownSubject(chosen, subjects), [chosen, subjects])
  const rows = useMemo(() => filterBagItems(items, filter), [items, filter])
  // Patches the derived filter, not the raw choice, so an adjusted subject doesn't come back with
  // the next change. For example, { query: '密度' } replaces the query and keeps subject and dates.
  // Two calls in one event would start from the same filter and the later one would win; values
  // that change together belong in one patch, as from and to do.
  const change = (patch: Partial<typeof NO_FILTER>) => setFilter({ ...filter, ...patch })
  // Relies on unset filter fields being falsy. With 12 items of which 3 match, the head then reads
  // 共 3 条（全部 12 条）; without a filter the total is left out.
  const filtered = Object.values(filter).some(Boolean)
  return (
    <>
      <ModalDialog
        title="疑问台账"
        window={mode}
        width="xl"
        mask={{ 'data-act': 'agbl-fs' }}
        data-act="agbl-wrap"
        head={{ 'data-act': 'agbl-title' }}
        pill={{ title: '疑问台账', restoreAct: 'agbl-restore' }}
        more={
          !loading && (
            <span data-act="agbl-count">
              共 {rows.length} 条{filtered && `（全部 ${items.length} 条）`}
            </span>
          )
        }
        onClose={onClose}
        bodyClass={styles.body}
      >
        <div data-act="agbl-body" className={styles.filters}>
          <SearchField
            size="s"
            className={styles.search}
            data-act="agbl-search"
            placeholder="搜疑问内容"
            value={filter.query}
            onValue={(query) => change({ query })}
          />
          <Select
            size="s"
            className={styles.choice}
            aria-label="科目"
            data-act="agbl-subject"
            title="只看这个科目下的疑问"
            value={filter.subject}
            onValue={(subject) => change({ subject })}
          >
            <option value="">全部科目</option>
            {subjects.map(
              ({ subject, count }) =>
                subject !== NO_SUBJECT && (
                  <option key={subject} value={subject}>{`${subject}（${count}）`}</option>
                ),
            )}
          </Select>
          <DateRange
            prefix="agbl"
            label="创建日期"
            which="创建的"
            from={filter.from}
            to={filter.to}
            onValue={(from, to) => change({ from, to })}
          />
          <ClearFilter
            prefix="agbl"
            filter={filter}
            title="把这几样条件一起清掉"
            onClear={() => setFilter(NO_FILTER)}
          />
          <span className={styles.space} />
          <Button
            size="s"
            data-act="agbl-add"
            title="手写一条疑问，或对着麦克风说一句"
            onClick={() => setEdited('new')}
          >
            ＋ 登记
          </Button>
        </div>
        {problem && <Problem data-act="agbl-err">{problem}</Problem>}
        {filter.from && filter.to && filter.from > filter.to && (
          <Problem data-act="agbl-range-bad">起始日期比结束日期晚了，这样筛不出东西。</Problem>
        )}
        <LogTable
          prefix="agbl"
          label="疑问"
          columns={COLUMNS}
          rows={rows}
          filter={filter}
          loading={loading}
          empty={
            items.length
              ? '这个筛选下没有疑问记录，换个条件看看。'
              : `袋子里还是空的 —— 在别处选中没懂的那句话，点「${INTO_BAG}」扔进来。`
          }
        >
          {(item) => <Row key={item.id} {...props} item={item} onEdit={() => setEdited(item)} />}
        </LogTable>
      </ModalDialog>
      {edited && (
        <AskBagItemDialog
          item={edited === 'new' ? undefined : edited}
          subjects={namedSubjects(subjects)}
          onClose={() => setEdited(undefined)}
          onSubmit={(...change) => (edited === 'new' ? onAdd(...change) : onUpdate(edited, ...change))}
        />
      )}
    </>
  )
}

/**
 * The callbacks still need the item and are called with it from inside the row, whereas onEdit is
 * already bound to it by the ledger.
 */
type RowProps = Pick<AskBagLedgerProps, 'onAsk' | 'onSetState' | 'onRemove'> & {
  item: AskBagItem
  onEdit: () => void
}

/**
 * One line of the table. The two state buttons exclude each other: an open question can be
 * mastered, a mastered one reopened, and asking is offered just for open ones.
 */
function Row({ item, onAsk, onSetState, onRemove, onEdit }: RowProps) {
  const { id, text, state, createdAt, masteredAt } = item
  // Any state other than 'mastered' is treated as open, in the badge as well as in the buttons.
  const mastered = state === 'mastered'
  // Creation time passes through timeOf before it is formatted; masteredAt goes to the formatters
  // directly and may be missing, in which case the cell shows a dash.
  const made = timeOf(createdAt)
  // The confirmation takes a plain string, so the question is put through inWords here, while the
  // cell renders it with MathText.
  const remove = async () => {
    const sure = await askConfirm({
      title: '删掉这条疑问？',
      text: `「${inWords(text)}」删掉之后找不回来了。`,
      okText: '删除',
      danger: true,
    })
    // Nothing is awaited here: the row stays until the parent passes items without it.
    if (sure) onRemove(item)
  }
  return (
    <tr data-act="agbl-item" data-id={id} data-state={state}>
      <td data-act="agbl-text" title={inWords(text)} className={styles.text}>
        <div>
          <MathText text={text} />
        </div>
      </td>
      <td data-act="agbl-created" title={rowTime(made)}>
        {rowDay(made)} {rowClock(made)}
      </td>
      <td
        data-act="agbl-mastered"
        title={masteredAt ? rowTime(masteredAt) : '还没掌握'}
        data-off={!masteredAt || undefined}
      >
        {masteredAt ? `${rowDay(masteredAt)} ${rowClock(masteredAt)}` : '—'}
      </td>
      <td>
        <Badge data-act="agbl-state" tone={mastered ? 'right' : 'star'}>
          {ASKBAG_STATE_LABELS[mastered ? 'mastered' : 'open']}
        </Badge>
      </td>
      <td className={styles.actions}>
        <Button
          look="plain"
          size="s"
          data-act="agbl-ask"
          disabled={mastered}
          title="把这条放到「本页答疑」里问"
          onClick={() => onAsk(item)}
        >
          答疑
        </Button>
        <Button look="plain" size="s" data-act="agbl-edit" title="改这条疑问的内容或科目" onClick={onEdit}>
          编辑
        </Button>
        <Button
          look="plain"
          size="s"
          data-act="agbl-master"
          disabled={mastered}
          title={mastered ? '已经是「已掌握」了' : '标成已掌握'}
          onClick={single(() => onSetState(item, 'mastered'))}
        >
          已掌握
        </Button>
        <Button
          look="plain"
          size="s"
          data-act="agbl-unmaster"
          disabled={!mastered}
          title={mastered ? '退回还没掌握' : '现在就是「还不会」'}
          onClick={single(() => onSetState(item, 'open'))}
        >
          还不会
        </Button>
        <Button
          look="plain"
          size="s"
          data-act="agbl-del"
          title="删掉这条疑问（不可撤销）"
          onClick={() => void remove()}
        >
          删除
        </Button>
      </td>
    </tr>
  )
}
