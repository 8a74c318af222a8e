import { useState } from 'react'
import { create } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import { Board } from './Board'
import type { TabKey } from './boardHost'

/** The room keeps its tab when the pupil looks at another assignment. */
const useTab = create<{ tab: TabKey }>(() => ({ tab: 'content' }))
const setTab = (tab: TabKey) => useTab.setState({ tab })

/** The board of the chosen assignment beside the day column. */
export function BoardPanel({ assignment }: { assignment: Assignment }) {
  const tab = useTab((state) => state.tab)
  const [drawerOpen, setDrawerOpen] = useState(false)
  return (
    <Board
      assignment={assignment}
      act="bp"
      tab={tab}
      onTab={setTab}
      drawerOpen={drawerOpen}
      onDrawer={setDrawerOpen}
    />
  )
}
