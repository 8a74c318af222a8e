/** What the knowledge base holds, as it was when the pupil last entered the room. */
import { create } from 'zustand'
import type { KbEntry } from '../../common/records/study'
import { bridge } from '../bridge'
import { keepReading } from '../window/keepReading'
import { kbViewEntries } from './entries'

export const useKnowledge = create<{
  /** The days that are shown, homework without a stored entry included. */
  entries: readonly KbEntry[]
  /** Those that can be merged, and the merged ones. */
  stored: readonly KbEntry[]
  loaded: boolean
  /** Why the last reading failed. */
  problem: string
}>(() => ({ entries: [], stored: [], loaded: false, problem: '' }))

const reading = keepReading({
  what: '知识大纲',
  read: () => Promise.all([bridge.listKb(), bridge.listAssignmentMaps()]),
  take: ([stored, assignments]) =>
    useKnowledge.setState({ entries: kbViewEntries(assignments, stored), stored, loaded: true }),
  tell: (problem) => useKnowledge.setState({ problem }),
})

/** What was loaded before stays when this fails. */
export const loadKnowledge = async (): Promise<void> => void (await reading.refresh())
