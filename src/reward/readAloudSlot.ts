/** The button that starts reading aloud, published so that an enlarged view of the same text has it too. */
import { create } from 'zustand'
import type { ReadAloudPane } from './readAloud'

export interface ReadAloudSlot {
  tab: ReadAloudPane
  starOn: boolean
  starIndex: 0 | 1
  onStart: (pane: ReadAloudPane) => void
  hostAct: string
}

const useSlot = create<{ slot: ReadAloudSlot | null }>(() => ({ slot: null }))

export const setReadAloudSlot = (slot: ReadAloudSlot | null): void => useSlot.setState({ slot })
export const useReadAloudSlot = (): ReadAloudSlot | null => useSlot(({ slot }) => slot)
