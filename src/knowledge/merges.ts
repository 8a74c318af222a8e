/** The merged maps that are being made. They go on whatever the pupil looks at meanwhile. */
import { moduleName } from '../window/navigation'
import { create } from 'zustand'
import { mergedEntryId } from '../../common/knowledge/knowledgeCore'
import type { KbMergeOptions } from '../../common/records/study'
import { bridge, plainMessage } from '../bridge'
import { currentModule } from '../window/navigation'
import { jobErrorText } from '../window/requestError'
import { showToast } from '../window/toast'
import { loadKnowledge } from './knowledgeBase'

/**
 * An id without an entry has no run to report. The request id and the stopping flag exist only
 * while a merge is running.
 */
type Merge =
  | { state: 'running'; reqId: string; characters: number; stopping: boolean }
  | { state: 'done' }
  | { state: 'failed'; error: string }

/** By the id of the entry that they become. */
export const useMerges = create<Readonly<Record<string, Merge | undefined>>>(() => ({}))

/**
 * Keeps request ids apart when two merges start within the same millisecond.
 */
let made = 0

export async function startMerge(options: KbMergeOptions): Promise<void> {
  const id = mergedEntryId(options)
  // One merge at a time for each id; merges with other ids may run beside it.
  if (useMerges.getState()[id]?.state === 'running') return
  const reqId = `m${Date.now().toString(36)}_${++made}`
  const set = (merge: Merge | undefined) => useMerges.setState({ [id]: merge })
  set({ state: 'running', reqId, characters: 0, stopping: false })
  const unsubscribe = bridge.onKbMergeProgress((from, characters) => {
    // Progress of other requests is ignored. The state is read afresh so that a stopping flag set
    // meanwhile survives the spread.
    const now = useMerges.getState()[id]
    if (from === reqId && now?.state === 'running') set({ ...now, characters })
  })
  try {
    await bridge.mergeKb(reqId, options)
    // The knowledge is read again before the state turns to done, so that the new map can be there
    // when the strip offers it.
    await loadKnowledge()
    set({ state: 'done' })
    if (currentModule() !== 'kb')
      showToast(`${options.subject || '全部学科'}的一周总图做好了，在「${moduleName('kb')}」里`)
  } catch (error) {
    const now = useMerges.getState()[id]
    // Who stopped it knows that, and finds everything as it was before.
    const stopped = now?.state === 'running' && now.stopping
    set(stopped ? undefined : { state: 'failed', error: jobErrorText(plainMessage(error)) })
  } finally {
    unsubscribe()
  }
}

export function stopMerge(id: string): void {
  const now = useMerges.getState()[id]
  if (now?.state !== 'running' || now.stopping) return
  // Only marks the wish to stop. The run is cleared in startMerge, once mergeKb rejects.
  useMerges.setState({ [id]: { ...now, stopping: true } })
  bridge.stopChat([now.reqId]).catch((error: unknown) => {
    console.warn('[kb] 没能停止合成：', error)
    const still = useMerges.getState()[id]
    // The request to stop failed, so the button is freed for another try, unless the run has ended
    // by then.
    if (still?.state === 'running') useMerges.setState({ [id]: { ...still, stopping: false } })
  })
}

/** The pupil has seen that it is done. */
export const forgetMerge = (id: string): void => useMerges.setState({ [id]: undefined })
