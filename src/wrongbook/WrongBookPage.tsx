/*
 * Shows the wrong questions as a paged list beside charts, both narrowed by one filter that `Book`
 * holds. Stored items first get their present subject names, then pass every limit but the state,
 * which yields what the charts count, and then the state, which yields the rows. The bar and the
 * charts change the filter through the same function, so each shows what the other chose.
 * `WrongBookPage` around it starts a fresh `Book` whenever the navigation changes.
 */
import { memo, useDeferredValue, useEffect, useMemo, useRef, useState } from 'react'
import type { AssignmentBrief } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { todayStr } from '../../common/time/date'
import { bySubjectsNow, useDictionary } from '../assignment/dictionary'
import { titleOrHeading, titlesOf } from '../assignment/display'
import { subjectOf } from '../assignment/wrongStats'
import { openBoard } from '../board/openBoard'
import { Button } from '../ui/controls/Button'
import { Empty } from '../ui/controls/Empty'
import { Problem } from '../ui/controls/Note'
import { usePages } from '../ui/controls/pages'
import { Pager } from '../ui/controls/Pager'
import { Skeleton } from '../ui/controls/Skeleton'
import { useEscape } from '../ui/layers/useEscape'
import { goHome, useNavigation } from '../window/navigation'
import { BookTools } from './BookTools'
import { WrongBookCharts } from './charts/WrongBookCharts'
import { filterWrongItems, WRONG_PAGE_SIZE, type WrongFilter } from './filter'
import { stemFinder, useHomeworkOf } from './homework'
import { useItemActions, type WrongItemActions } from './itemActions'
import { useWrongBook } from './items'
import { ItemSource } from './ItemSource'
import { WrongItemCard } from './WrongItemCard'
import styles from './WrongBookPage.module.css'

/** The book of everything that went wrong. Each way that leads here opens it anew. */
export function WrongBookPage() {
  // The homework that the book was opened for, or empty for the whole book.
  const focus = useNavigation((state) => state.focusAssignmentId)
  // Serves as the key of `Book`: another number makes React drop the old one with its filter and
  // page and build a new one.
  const [opened, setOpened] = useState(0)
  // Every change of the navigation store counts, even one that leaves `focus` as it was, so
  // opening the book again also resets it. The function that `subscribe` returns ends the
  // subscription on unmount.
  useEffect(() => useNavigation.subscribe(() => setOpened((times) => times + 1)), [])
  useEscape(leave, 'modal')
  return <Book key={opened} focus={focus} />
}

/** The key first takes the pupil out of a field that he writes in. */
function leave(): void {
  // With the cursor in the search field, the first press only leaves the field, and the second
  // goes home.
  const { activeElement } = document
  if (activeElement instanceof HTMLInputElement) activeElement.blur()
  else goHome()
}

/**
 * For one homework all its questions are shown, whatever their state; the whole book starts with
 * those still to be reviewed.
 */
const openFilter = (assignmentId: string): WrongFilter => ({
  state: assignmentId ? '' : 'open',
  subject: '',
  assignmentId,
  from: '',
  to: '',
  query: '',
})

/**
 * `change` merges into the filter as it is by then. The charts' reset clears subject, homework and
 * days but leaves the state and the search words.
 */
function Book({ focus }: { focus: string }) {
  const { items: stored, loaded, problem: unread } = useWrongBook()
  const dictionary = useDictionary()
  // Items stored under a subject's former name are brought together with those under its present
  // one, before anything filters or counts them.
  const items = useMemo(() => bySubjectsNow(stored, dictionary.subjects), [stored, dictionary.subjects])
  const { briefs, problem: untitled } = useHomeworkOf(items)
  // `focus` is read only when `Book` is built; a later one arrives through the new key. `chosen`
  // keeps a subject even while no question has it, so the choice takes effect again if such a
  // question returns.
  const [chosen, setFilter] = useState(() => openFilter(focus))
  // A subject without a question any more counts as none chosen.
  const filter = useMemo(
    () => (items.some((item) => subjectOf(item) === chosen.subject) ? chosen : { ...chosen, subject: '' }),
    [chosen, items],
  )
  // Held for as long as this `Book` lives, so the charts don't shift their weeks between two
  // renders.
  const [today] = useState(() => todayStr())
  const change = (changed: Partial<WrongFilter>) => setFilter((now) => ({ ...now, ...changed }))

  const stemOf = useMemo(() => stemFinder(briefs), [briefs])
  // Leaves the state out, because the charts show the states side by side. Its length is also what
  // the empty list offers to show in full.
  const charted = useMemo(
    () => filterWrongItems(items, { ...filter, state: '' }, stemOf),
    [items, filter, stemOf],
  )
  // Only the state is left to apply, as `charted` has passed all other limits. With no search
  // words there is no need for `stemOf` here.
  const rows = useMemo(
    () => filterWrongItems(charted, { ...NOTHING, state: filter.state }),
    [charted, filter],
  )
  // The filter as text is compared by value, so an equal filter in a new object doesn't send the
  // pupil back to the first page.
  const { shown, pager } = usePages(rows, WRONG_PAGE_SIZE, JSON.stringify(filter))
  // Names what the list shows, by page and filter. The deferred copy starts empty and lags behind
  // after each change; until it has caught up, only the first `FIRST_ROWS` rows are drawn, which
  // keeps typing quick.
  const view = `${pager.page} ${JSON.stringify(filter)}`
  // The first rows of another view come at once; those below the edge of the window may take a moment longer.
  const ready = useDeferredValue(view, '') === view
  // Stays undefined until the homework has been read.
  const titles = useMemo(() => briefs && titlesOf(briefs.values()), [briefs])
  // Trimmed, so that stray spaces don't make a second chip; items with a blank subject add none.
  const subjects = useMemo(
    () => new Set(items.map(({ subject }) => subject?.trim()).filter(Boolean)),
    [items],
  )
  const { problem, actions } = useItemActions()

  const list = useRef<HTMLDivElement>(null)
  // Another page or filter starts at the top. Nothing happens while the list isn't there or where
  // the element has no `scrollTo`.
  useEffect(() => {
    list.current?.scrollTo?.(0, 0)
  }, [view])

  // A failed action comes first, then a failed reading of the items, then one of the homework.
  // Before the first successful reading only a failed action is told here, since `Loading` shows
  // the reading problem in place of the list.
  const trouble = problem || (loaded ? (unread && `${unread}下面是上一次读到的。`) || untitled : '')
  return (
    <div data-act="wrong-book" className={styles.room}>
      <BookTools
        filter={filter}
        subjects={subjects}
        title={titles?.get(filter.assignmentId) ?? ''}
        onChange={change}
      />
      {trouble && (
        <Problem data-act="wb-err" className={styles.trouble}>
          {trouble}
        </Problem>
      )}
      <div className={styles.book}>
        <div ref={list} className={styles.list}>
          {!loaded ? (
            <Loading problem={unread} />
          ) : rows.length === 0 ? (
            <Empty
              data-act="wb-empty"
              title={
                items.length > 0
                  ? '这个筛选下没有错题，换个条件看看。'
                  : '错题库还是空的。上传答完的作业照片并批改后，错题会出现在这里。'
              }
            >
              {/* What a chart shows may be in another state than the list. */}
              {charted.length > 0 && (
                <Button onClick={() => change({ state: '' })}>看这里的全部 {charted.length} 条</Button>
              )}
            </Empty>
          ) : (
            <>
              {(ready ? shown : shown.slice(0, FIRST_ROWS)).map((item) => (
                <Row
                  key={item.id}
                  item={item}
                  stem={stemOf(item)}
                  assignment={briefs?.get(item.assignmentId)}
                  known={briefs !== undefined}
                  actions={actions}
                />
              ))}
              <Pager {...pager} prefix="wb" />
            </>
          )}
        </div>
        {loaded && (
          <WrongBookCharts
            items={charted}
            titles={titles}
            today={today}
            subject={filter.subject}
            assignmentId={filter.assignmentId}
            narrowed={!!(filter.subject || filter.assignmentId || filter.from || filter.to)}
            defaultFolded={!!focus}
            onPickSubject={(subject) => change({ subject })}
            onPickSource={(assignmentId) => change({ assignmentId })}
            onPickState={(state) => change({ state })}
            onPickWeek={(from, to) => change({ from, to })}
            onResetAll={() => change({ subject: '', assignmentId: '', from: '', to: '' })}
          />
        )}
      </div>
    </div>
  )
}

/**
 * `memo` compares these one by one, so a row is spared only while the same objects are passed in
 * again; the stem is a string and compares by its text.
 */
type RowProps = {
  item: WrongItem
  stem: string
  assignment?: AssignmentBrief
  known: boolean
  actions: WrongItemActions
}

/** Kept as it is while the pupil types and presses elsewhere. */
const Row = memo(function Row({ known, ...shown }: RowProps) {
  const { item, assignment } = shown
  return (
    <WrongItemCard
      {...shown}
      prefix="wb"
      heading={assignment ? titleOrHeading(assignment) : ''}
      side={
        <ItemSource
          item={item}
          assignment={assignment}
          known={known}
          onOpen={() => void openBoard(item.assignmentId, 'lesson')}
        />
      }
    />
  )
})

/**
 * Only how many rows are drawn at once, not how many a page holds.
 */
const FIRST_ROWS = 5
/**
 * A filter without any limit. `openFilter` alone would give the state 'open', hence the override.
 */
const NOTHING = { ...openFilter(''), state: '' } as const

/**
 * A reading that failed must not look like one that is still going on.
 */
const Loading = ({ problem }: { problem: string }) =>
  problem ? <Problem data-act="wb-unread">{problem}</Problem> : <Skeleton lines={6} />
