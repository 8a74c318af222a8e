import { useState } from 'react'
import type { Assignment } from '../../common/records/assignment'
import { Board } from './Board'
import { setRoomTab, useRoomTab } from '../pane/roomTab'

/** The board of the chosen assignment beside the day column. */
export function BoardPanel({ assignment }: { assignment: Assignment }) {
  const tab = useRoomTab((state) => state.tab)
  const [drawerOpen, setDrawerOpen] = useState(false)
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
