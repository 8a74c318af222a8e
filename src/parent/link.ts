/** Whether this computer is linked with the parents' phones, and which files went either way. */
import { create } from 'zustand'
import type { ParentStatus } from '../../common/records/parent'
import { bridge, plainMessage } from '../bridge'
import { inOrder } from '../window/inOrder'

export const useParentLink = create<{
  /** As last read; undefined until then. */
  status: ParentStatus | undefined
  /** Why the last read failed. */
  problem: string
}>(() => ({ status: undefined, problem: '' }))

const ask = inOrder()

/** Answers what was read; a failed read leaves what is shown. */
export async function refreshParentLink(): Promise<ParentStatus | undefined> {
  const isNews = ask()
  try {
    const status = await bridge.parentStatus()
    if (isNews()) useParentLink.setState({ status, problem: '' })
    return status
  } catch (error) {
    if (isNews()) useParentLink.setState({ problem: plainMessage(error) })
    return undefined
  }
}
