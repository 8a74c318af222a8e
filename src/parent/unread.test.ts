/*
 * Checks the number of unread files that the watcher shows, for files that arrive while it runs
 * and for those it finds in the status at its start. The fake bridge hands the watcher's listeners
 * to the test, which fires them itself. The watcher's set of unread ids outlives it, as do the
 * stores and localStorage, so each test has to leave them empty.
 */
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
  // Only now, since it is the running watcher that empties the set when the module changes to
  // `files`. Back at `home`, an arriving file counts again.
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
    // A copy for each question, so that changing `linked` later does not alter a status already
    // handed out.
    parentStatus: async () => ({ ...status }),
    onParentFile: (listener) => ((arrive = listener), () => {}),
    onParentChanged: (listener) => ((change = listener), () => {}),
  })
  stop = watchParentFiles()
  arrive({ id: 7, fileName: '练习.pdf', note: '', path: '' })
  const count = () => useCounts.getState().files
  expect(count()).toBe(1)
  // Without a link the number shown is 0, but the file stays in the set and is back with the link.
  for (const linked of [false, true]) {
    status.linked = linked
    change()
    await vi.waitFor(() => expect(count()).toBe(linked ? 1 : 0))
  }
})

const MINUTE = 60_000
// The file was sent five minutes ago and saved one minute ago, and the saving counts: seen four
// minutes ago, it is still new. With -60 the last look lies an hour ahead and is taken as none.
test.each([
  ['before', 2, 1],
  ['since', 0, 0],
  ['between its sending and its arrival', 4, 1],
  ['at a time that has not come, since the clock was wrong', -60, 1],
])('a file that came while the application was closed, and the room was seen %s', async (_, ago, missed) => {
  const now = Date.now()
  localStorage.setItem('fs-last-seen', String(now - ago * MINUTE))
  const inbox = [{ id: 1, createdAt: now - 5 * MINUTE, savedAt: now - MINUTE }]
  let arrive: (file: ParentFileEvent) => void = () => {}
  fakeBridge({
    parentStatus: async () => ({ linked: true, inbox }) as never,
    onParentFile: (listener) => ((arrive = listener), () => {}),
  })
  useCounts.setState({ files: 9 })
  stop = watchParentFiles()
  // Another one, that is told at once, hides none of them.
  arrive({ id: 2, fileName: '通知.pdf', note: '', path: '' })
  // The arrival has set the last look to now, but the watcher read the older one at its start and
  // still finds the first file.
  await vi.waitFor(() => expect(useCounts.getState().files).toBe(1 + missed))
})

it('calls no file new that was looked at, although the clock is years behind since', async () => {
  const inbox = [{ id: 1, createdAt: Date.now() - 5 * MINUTE, savedAt: Date.now() - MINUTE }]
  fakeBridge({ parentStatus: async () => ({ linked: true, inbox }) as never })
  const shown = async (files: number) => {
    // No expected number, so the wait cannot end before the watcher has set one.
    useCounts.setState({ files: 9 })
    stop = watchParentFiles()
    await vi.waitFor(() => expect(useCounts.getState().files).toBe(files))
  }
  await shown(1)
  useNavigation.setState({ module: 'files' })
  useNavigation.setState({ module: 'home' })
  stop()
  useParentLink.setState({ status: undefined })
  // The stored last look now lies ahead and is taken as 0, which would make the file new; only its
  // remembered id keeps it out.
  vi.useFakeTimers({ now: new Date(2015, 0, 1), toFake: ['Date'] })
  await shown(0)
  vi.useRealTimers()
})
