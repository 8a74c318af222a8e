/*
 * Draws the bar that narrows the book by state, search words, days, subject and homework. It keeps
 * no state: the controls show what `filter` says and hand `onChange` only the members they change,
 * which the owner has to merge into the rest. The chip for a single homework is there only while
 * the book is narrowed to one, and pressing it lifts that limit.
 */
import type { WrongState } from '../../common/records/study'
import { bookTitle } from '../assignment/bookTitle'
import { byPinyin } from '../assignment/wrongStats'
import { Button } from '../ui/controls/Button'
import { Chip, Chips } from '../ui/controls/Chip'
import { DateField } from '../ui/controls/DateField'
import { Note } from '../ui/controls/Note'
import { SearchField } from '../ui/controls/SearchField'
import { Segmented } from '../ui/controls/Segmented'
import type { WrongFilter } from './filter'
import styles from './WrongBookPage.module.css'

/**
 * The first choice sets no limit; the others are the states that an item can have.
 */
const STATES: readonly { value: WrongState | ''; label: string }[] = [
  { value: '', label: '全部' },
  { value: 'open', label: '待复习' },
  { value: 'mastered', label: '已掌握' },
  { value: 'ignored', label: '已忽略' },
]
/**
 * Made once, outside the component, because nothing in it depends on the filter. The choices share
 * one `data-act` and are told apart by `data-state`.
 */
const STATE_CHOICES = STATES.map((choice) => ({
  ...choice,
  'data-act': 'wb-state',
  'data-state': choice.value,
}))

/**
 * Used for the button and inside the warning about the dates, so that the warning names the button
 * by the words it really bears.
 */
const CLEAR = '清除'

type BookToolsProps = {
  filter: WrongFilter
  /**
   * Comes without an order; the chips are sorted from a copy, and the one for all subjects is put
   * before them.
   */
  subjects: ReadonlySet<string>
  /** Of the homework that the book is narrowed to. */
  title: string
  /**
   * Gets only what changed. Clearing the days sends both ends in one call, so that no half-cleared
   * range comes between.
   */
  onChange: (change: Partial<WrongFilter>) => void
}

/** What the pupil narrows the book with. */
export function BookTools({ filter, subjects, title, onChange }: BookToolsProps) {
  // The closing mark stays when a long title is cut.
  const name = bookTitle(title || '这份作业')
  // The two days are compared as text, which follows the calendar for the form 2026-03-05. The
  // warning needs both ends: with only one set, the range is open on the other side. A range the
  // wrong way round is reported but still handed on as it is, neither swapped nor refused.
  const { state, subject, assignmentId, from, to, query } = filter
  return (
    <header className={styles.tools}>
      <div className={styles.line}>
        <Segmented
          label="复习状态"
          choices={STATE_CHOICES}
          value={state}
          onValue={(state) => onChange({ state })}
        />
        <SearchField
          data-act="wb-search"
          placeholder="搜题目 / 错因 / 知识点"
          value={query}
          onValue={(query) => onChange({ query })}
          className={styles.search}
        />
        <span className={styles.days}>
          <DateField
            aria-label="起始日期"
            data-act="wb-date-from"
            title="只看这天之后的错题（含这天）"
            value={from}
            onValue={(from) => onChange({ from })}
          />
          至
          <DateField
            aria-label="结束日期"
            data-act="wb-date-to"
            title="只看这天之前的错题（含这天）"
            value={to}
            onValue={(to) => onChange({ to })}
          />
          {(from || to) && (
            <Button
              look="plain"
              data-act="wb-date-clear"
              title="清掉日期段，看全部"
              onClick={() => onChange({ from: '', to: '' })}
            >
              {CLEAR}
            </Button>
          )}
        </span>
      </div>
      <div className={styles.line}>
        <Chips>
          {['', ...[...subjects].sort(byPinyin)].map((one) => (
            <Chip
              key={one}
              data-act="wb-subject"
              on={subject === one}
              onClick={() => onChange({ subject: one })}
            >
              {one || '全部'}
            </Chip>
          ))}
          {assignmentId && (
            <Chip
              data-act="wb-assign-focus"
              title="取消「只看这一份作业」，回到全部错题"
              on
              className={styles.focus}
              onClick={() => onChange({ assignmentId: '' })}
            >
              <span>仅看{name.slice(0, -1)}</span>
              {name.slice(-1)} ✕
            </Chip>
          )}
        </Chips>
        <span data-act="wb-tip" className={styles.tip}>
          每个错点要剖根溯源，绝不放过！
        </span>
      </div>
      {from && to && from > to && (
        <Note data-act="wb-date-bad">{`开始日期晚于结束日期——把两个日期对调一下，或点「${CLEAR}」看全部。`}</Note>
      )}
    </header>
  )
}
