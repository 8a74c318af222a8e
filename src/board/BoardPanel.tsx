/*
 * Places the board within the room itself: the tab lives in the shared `useRoomTab` store and so
 * outlasts this component, while the drawer's state is its own and starts shut.
 */
import { useEffect, useState } from 'react'
import type { Assignment } from '../../common/records/assignment'
import { setFindTerm, useFindRoom } from '../rich/page/PageFindBox'
import { Board } from './Board'
import { setRoomTab, useRoomTab } from '../pane/roomTab'

/** The board of the chosen assignment beside the day column. */
export function BoardPanel({ assignment }: { assignment: Assignment }) {
  const tab = useRoomTab((state) => state.tab)
  const [drawerOpen, setDrawerOpen] = useState(false)
  const room = useFindRoom()
  // Empties the search term on leaving, so it doesn't linger in the room.
  useEffect(() => () => setFindTerm(room, ''), [room])
  return (
    <Board
      assignment={assignment}
      act="bp"
      tab={tab}
      onTab={setRoomTab}
      drawerOpen={drawerOpen}
      onDrawer={setDrawerOpen}
    />
  )
}
