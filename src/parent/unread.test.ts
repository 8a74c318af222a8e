import { afterEach, expect, it, test, vi } from 'vitest'
import type { ParentFileEvent, ParentStatus } from '../../common/records/parent'
import { fakeBridge } from '../bridge'
import { useCounts } from '../window/counts'
import { useNavigation } from '../window/navigation'
import { useParentLink } from './link'
import { watchParentFiles } from './unread'

let stop = () => {}
afterEach(() => {
  // What was seen counts no more.
  useNavigation.setState({ module: 'files' })
  stop()
  useNavigation.setState({ module: 'home' })
  fakeBridge(null)
  localStorage.clear()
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

test.each([
  ['before', -1, 1],
  ['since', 1, 0],
  ['at a time that has not come, since the clock was wrong', 3_600_000, 1],
])('a file that came while the application was closed, and the room was seen %s', async (_, ms, missed) => {
  const createdAt = Date.now() - 60_000
  localStorage.setItem('fs-last-seen', String(createdAt + ms))
  fakeBridge({ parentStatus: async () => ({ linked: true, inbox: [{ id: 1, createdAt }] }) as never })
  useCounts.setState({ files: 9 })
  stop = watchParentFiles()
  await vi.waitFor(() => expect(useCounts.getState().files).toBe(missed))
})
