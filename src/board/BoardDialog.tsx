/*
 * Shows the board in a modal overlay and holds for it the tab and drawer state that `Board` leaves
 * to its parent. A seed sets both: its tab is shown first, and the drawer starts open. Escape
 * shuts an open drawer first and the dialog only after that, while a click on the mask closes it
 * all.
 */
import { useEffect, useState } from 'react'
import type { Assignment } from '../../common/records/assignment'
import { leaveBoardOf } from '../companion/watch'
import { boardTabsFor, DEFAULT_BOARD_TAB, useTypeFeatures } from '../assignment/features'
import { findTerm, setFindTerm, useFindRoom } from '../rich/page/PageFindBox'
import { Overlay } from '../ui/chrome/Overlay'
import { Board } from './Board'
import type { AskSeed, TabKey } from '../pane/boardHost'
import { useRecord } from './useRecord'
import styles from './Board.module.css'

type BoardDialogProps = { assignment: Assignment; tab?: TabKey; seed?: AskSeed; onClose: () => void }

/** The same board above any room. */
export function BoardDialog({ assignment: given, tab: first, seed: wanted, onClose }: BoardDialogProps) {
  const assignment = useRecord(given)
  const features = useTypeFeatures()
  // A question about a tab that this type doesn't have is dropped.
  const [seed] = useState(() =>
    boardTabsFor(given.type, features).some(({ key }) => key === wanted?.tab) ? wanted : undefined,
  )
  // The seed's tab goes before the one asked for by the caller, as the question is about that tab.
  const [tab, setTab] = useState<TabKey>(seed?.tab ?? first ?? DEFAULT_BOARD_TAB)
  // A dropped seed leaves the drawer shut.
  const [drawerOpen, setDrawerOpen] = useState(!!seed)
  // Whoever closes it, unless the same board has been opened anew.
  useEffect(
    () => () => {
      // If another element with this id stands in the document, the board is still in use and must
      // not be left.
      const boards = [...document.querySelectorAll<HTMLElement>('[data-board]')]
      if (!boards.some(({ dataset }) => dataset.board === given.id)) leaveBoardOf(given.id)
    },
    [given.id],
  )
  // What is searched in the room below goes on there.
  const room = useFindRoom()
  // Taken during the first render, before the effect in `Board` sets an empty term; the cleanup
  // below puts it back.
  const [searched] = useState(() => findTerm(room))
  useEffect(() => () => setFindTerm(room, searched), [room, searched])
  return (
    <Overlay
      level="modal"
      aria-label="主题看板"
      data-board={assignment.id}
      className={styles.dialog}
      onMask={onClose}
      onEscape={() => (drawerOpen ? setDrawerOpen(false) : onClose())}
    >
      <Board
        assignment={assignment}
        act="bv"
        tab={tab}
        onTab={setTab}
        seed={seed}
        drawerOpen={drawerOpen}
        onDrawer={setDrawerOpen}
        onClose={onClose}
      />
    </Overlay>
  )
}
