/*
 * Gathers the mistakes of one assignment: copying errors kept on the assignment itself and
 * questions kept in the wrong book. WeakPane works out from the type, the report and any running
 * check what may be claimed, then shows the lists or one fitting message. The local Unfinished
 * warns that the result is incomplete, CopyErrors handles the copying side, and WrongItems draws
 * the cards and links them to the board host and the wrong book.
 */
import { hasReport, isCopiedFlawlessly, isPartialReport } from '../../../common/assignment/checked'
import { BUTTONS, tabName } from '../../../common/names'
import { useCallback } from 'react'
import { checkedAs, lacksMistakes } from '../../../common/assignment/types'
import type { Assignment } from '../../../common/records/assignment'
import type { WrongItem } from '../../../common/records/study'
import { useNow } from '../../window/clock'
import { closeOverlay } from '../../window/overlays'
import { openWrongBook } from '../../window/navigation'
import { titleOrHeading } from '../../assignment/display'
import { isChecked, useTypeFeatures } from '../../assignment/features'
import { useWorkOn } from '../../assignment/products'
import { isAssignmentDone } from '../../../common/assignment/done'
import { wrongItemStem } from '../../question/question'
import { ProcessReview } from '../../review/ProcessReview'
import { starRule } from '../../assignment/starRules'
import { PastStars } from '../../reward/PastStars'
import { StarIcon } from '../../reward/StarBadge'
import { MathText } from '../../rich/MathText'
import { Button } from '../../ui/controls/Button'
import { List, ListRow } from '../../ui/controls/List'
import { Note, Problem } from '../../ui/controls/Note'
import { useBoardHost } from '../../pane/boardHost'
import { BOARD_OVERLAY } from '../openBoard'
import { PaneHead } from '../PaneHead'
import { useItemActions } from '../../wrongbook/itemActions'
import { useWrongBook, useWrongItems } from '../../wrongbook/items'
import { WrongItemCard } from '../../wrongbook/WrongItemCard'
import styles from './WeakPane.module.css'

/** What came out of the homework: how it went, and what still has to be understood. */
export function WeakPane({ assignment }: { assignment: Assignment }) {
  const { copyErrors = [], type } = assignment
  const items = useWrongItems(assignment)
  const { loaded, problem } = useWrongBook()
  // Only 'copy' and 'paper' are told apart here; with any other value the pane says that this type
  // collects no mistakes, unless the book holds some.
  const code = checkedAs(type)
  const checked = isChecked(useTypeFeatures(), type)
  const lesson = tabName('lesson', type)
  // Errors left on an assignment that isn't checked as a copy count as 0, because their list isn't
  // shown either.
  const errors = code === 'copy' ? copyErrors.length : 0
  const found = errors + items.length
  // With 2 copying errors and 3 questions this gives ['2 处', '3 题'], joined in the heading as （2
  // 处，3 题）. A zero count leaves `false`, which the filter drops, so 0 and 3 give （3 题）.
  const counts = [errors > 0 && `${errors} 处`, items.length > 0 && `${items.length} 题`].filter(Boolean)
  // For a paper the book has to be loaded first: until then an empty list of items says nothing
  // about the homework.
  const collects = code === 'copy' || (code === 'paper' && loaded)
  const { board } = assignment
  const grades = useWorkOn(assignment, 'report')
  // The star lights when the 'flawless' rule scores above 0. The rule is also told whether a
  // report is in the works.
  const star = starRule('flawless').score(assignment, items, useNow(), !!grades) > 0
  // With a report, the report itself tells whether it is partial; without one, a check under way
  // counts as partial. No report and no check gives false, and the ordinary empty messages apply.
  const partial = collects && (hasReport(board) ? isPartialReport(assignment) : !!grades)
  // The report may be from when the homework passed for another type.
  const judged = hasReport(board) && board.lectureNav?.length !== 0
  // Items in the book come before every message, whatever the type. Without items, a partial check
  // or a copy adds nothing here, as the note or CopyErrors has already spoken. Then come types
  // that collect no mistakes, a book still loading, and last a paper without mistakes, where an
  // empty lectureNav counts as not judged.
  return (
    <div data-pane="weak" className={styles.pane}>
      <PaneHead tab="weak" />
      <ProcessReview assignment={assignment} />
      <section data-act="weak-wrongs" className={styles.wrongs}>
        <h3 data-act="weak-wrongs-t" className={styles.heading}>
          {/* Nobody may hope for stars that can't be earned. */}
          {loaded && !lacksMistakes(type) && <StarIcon lit={star} rule="flawless" act="weak-wrongs-t-star" />}
          错点跟踪{found > 0 && `（${counts.join('，')}）`}
        </h3>
        {items.some(({ state }) => state === 'open') && <PastStars assignment={assignment} />}
        {partial && <Unfinished type={type} found={found > 0} goesOn={!!grades} />}
        {code === 'copy' && !(partial && errors === 0) && (
          <CopyErrors assignment={assignment} lesson={checked ? lesson : undefined} />
        )}
        {/* The book may hold mistakes from when the homework passed for a paper. */}
        {items.length > 0 ? (
          <WrongItems assignment={assignment} items={items} />
        ) : partial || code === 'copy' ? null : code !== 'paper' ? (
          <Nothing>
            {checked
              ? `这一类作业不收错题——检查结论看「${lesson}」页的检查总结与评价。`
              : '这一类作业不收错题。'}
          </Nothing>
        ) : !loaded ? (
          <p>{problem || '正在翻错题库…'}</p>
        ) : (
          <Nothing>
            {checked && !judged
              ? `这次还没有错题——生成「${lesson}」之后，里面判错 / 没作答的题会自动收进这一页。`
              : `这次还没有错题。${board?.lectureNav?.some(({ verdict }) => verdict === 'unknown') ? '存疑的题，现在还不知道对不对。' : ''}`}
          </Nothing>
        )}
      </section>
    </div>
  )
}

const Nothing = ({ children }: { children: string }) => (
  <p data-act="weak-empty" className={styles.nothing}>
    {children}
  </p>
)

/** Nothing is known of the answers that the check hasn't come to. */
function Unfinished({ type, found, goesOn }: { type: string; found: boolean; goesOn: boolean }) {
  // With mistakes already listed, only further ones are in doubt; with none listed, nothing can be
  // said until the check is through.
  const rest = found ? '可能还有别的错' : '有哪些错，查完才知道'
  // While the check goes on, the advice to start another is left out.
  return (
    <Note data-act="weak-partial">
      {goesOn
        ? `你的作答还没有检查完，${rest}。`
        : `检查还没有做完，${rest}。到「${tabName('lesson', type)}」页点「${BUTTONS.generate}」，可以再检查一次。`}
    </Note>
  )
}

type CopyErrorsProps = {
  assignment: Assignment
  /** The tab that checks it, where there is one. */
  lesson: string | undefined
}

/**
 * The caller leaves this out when the check is partial and has found no error, so an empty list
 * here never stands for a check still under way.
 */
function CopyErrors({ assignment, lesson }: CopyErrorsProps) {
  const { copyErrors: errors = [] } = assignment
  // Without a report an empty list means "not checked". Errors that are there get listed even if
  // the report is missing.
  if (errors.length === 0 && !hasReport(assignment.board)) {
    return (
      <Nothing>
        {lesson
          ? `还没有检查过——「${lesson}」生成后，错别字、漏项会罗列在这里（不入错题库）。`
          : '这份作业没有检查过。'}
      </Nothing>
    )
  }
  // An empty list alone doesn't earn the praise: isCopiedFlawlessly has to agree. Otherwise the
  // text points to the lesson tab, or just says that no errors were listed.
  if (errors.length === 0) {
    return (
      <Nothing>
        {isCopiedFlawlessly(assignment)
          ? '这次检查没有发现抄写错误，抄得很仔细！'
          : lesson
            ? `检查结论看「${lesson}」页。`
            : '这次检查没有列出抄写错误。'}
      </Nothing>
    )
  }
  // The errors are plain texts and may repeat, so the position serves as the key; plus one it is
  // the number shown, making index 0 "第 1 处".
  return (
    <List>
      {errors.map((error, at) => (
        <ListRow
          key={at}
          data-act="weak-copy-err"
          lead={<b data-act="weak-copy-err-no">第 {at + 1} 处</b>}
          title={
            <span data-act="weak-copy-err-text" className={styles.whole}>
              <MathText text={error} />
            </span>
          }
        />
      ))}
    </List>
  )
}

function WrongItems({ assignment, items }: { assignment: Assignment; items: readonly WrongItem[] }) {
  const { id, content } = assignment
  const { askNow } = useBoardHost()
  // The item is dropped because askNow takes just the text and the focus. useCallback keeps the
  // function the same for as long as askNow is.
  const ask = useCallback((_item: WrongItem, text: string, focus: string) => askNow(text, focus), [askNow])
  // One set of actions serves all the cards, so a problem is shown once, below the last of them.
  const { problem, actions } = useItemActions(ask)
  return (
    <>
      {items.map((item) => (
        <WrongItemCard
          key={item.id}
          prefix="weak"
          item={item}
          stem={wrongItemStem(item, content)}
          heading={titleOrHeading(assignment)}
          assignment={assignment}
          actions={actions}
        />
      ))}
      {problem && <Problem data-act="weak-wrong-err">{problem}</Problem>}
      <Button
        look={isAssignmentDone(assignment) ? 'main' : 'quiet'}
        data-act="board-open-wrong"
        className={styles.book}
        onClick={() => {
          // The board's overlay is closed before the wrong book is opened for this assignment.
          closeOverlay(BOARD_OVERLAY)
          openWrongBook(id)
        }}
      >
        去错题库复习这 {items.length} 题
      </Button>
    </>
  )
}
