/** Whether this computer is linked with the parents' phones, and which files went either way. */
import { create } from 'zustand'
import type { ParentStatus } from '../../common/records/parent'
import { bridge } from '../bridge'
import { keepReading } from '../window/keepReading'

export const useParentLink = create<{
  /** As last read; undefined until then. */
  status: ParentStatus | undefined
  /** Why the last read failed. */
  problem: string
}>(() => ({ status: undefined, problem: '' }))

const reading = keepReading({
  what: '家长联动和收发的文件',
  read: () => bridge.parentStatus(),
  take: (status) => useParentLink.setState({ status }),
  tell: (problem) => useParentLink.setState({ problem }),
})

/** A failed read leaves what is shown. */
export const refreshParentLink = async (): Promise<void> => void (await reading.refresh())
