/** What the knowledge base holds, as it was when the pupil last entered the room. */
import { create } from 'zustand'
import type { KbEntry } from '../../common/records/study'
import { bridge } from '../bridge'
import { inOrder } from '../window/inOrder'
import { requestErrorText } from '../window/requestError'
import { kbViewEntries } from './entries'

export const useKnowledge = create<{
  /** The days that are shown, homework without a stored entry included. */
  entries: readonly KbEntry[]
  /** Those that can be merged, and the merged ones. */
  stored: readonly KbEntry[]
  loaded: boolean
  error: string | undefined
}>(() => ({ entries: [], stored: [], loaded: false, error: undefined }))

const turn = inOrder()

/** What was loaded before stays when this fails. */
export async function loadKnowledge(): Promise<void> {
  const isNews = turn()
  try {
    const [stored, assignments] = await Promise.all([bridge.listKb(), bridge.listAssignmentMaps()])
    if (!isNews()) return
    useKnowledge.setState({
      entries: kbViewEntries(assignments, stored),
      stored,
      loaded: true,
      error: undefined,
    })
  } catch (error) {
    if (isNews()) useKnowledge.setState({ error: requestErrorText(error) })
  }
}
