import { afterEach, expect, it, vi } from 'vitest'
import type { ParentFileEvent, ParentStatus } from '../../common/records/parent'
import { fakeBridge } from '../bridge'
import { useCounts } from '../window/counts'
import { useParentLink } from './link'
import { watchParentFiles } from './unread'

let stop = () => {}
afterEach(() => {
  stop()
  fakeBridge(null)
  useParentLink.setState({ status: undefined, problem: '' })
})

it('counts new files only while they can be looked at', async () => {
  const status = { linked: true, inbox: [] as unknown[] } as ParentStatus
  let arrive: (file: ParentFileEvent) => void = () => {}
  let change = () => {}
  fakeBridge({
    parentStatus: async () => ({ ...status }),
    onParentFile: (listener) => ((arrive = listener), () => {}),
    onParentChanged: (listener) => ((change = listener), () => {}),
  })
  stop = watchParentFiles()
  arrive({ id: 7, fileName: '练习.pdf', note: '', path: '' })
  const count = () => useCounts.getState().files
  expect(count()).toBe(1)
  for (const linked of [false, true]) {
    status.linked = linked
    change()
    await vi.waitFor(() => expect(count()).toBe(linked ? 1 : 0))
  }
})
