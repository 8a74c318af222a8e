import { create } from 'zustand'
import type { TabKey } from './boardHost'

/** The room keeps its tab when the pupil looks at another assignment. */
export const useRoomTab = create<{ tab: TabKey }>(() => ({ tab: 'content' }))

export const setRoomTab = (tab: TabKey): void => useRoomTab.setState({ tab })
