/*
 * Runs the user pane against a fake bridge with two users, a fake clock and an opened settings
 * draft. The bridge notes its calls in `named`, `switched` and `saves`, which are reset before
 * each test and then compared with what the pane says. Covered are the delayed handing on of
 * nicknames, the switch in two presses with the saving before it, and the cases in which homework
 * or a backup prevents the switch.
 */
import { act, cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Assignment } from '../../../common/records/assignment'
import type { AppSettings } from '../../../common/records/settings'
import type { UserEntry } from '../../../common/records/shell'
import { applySettings, currentSettings } from '../../window/settings'
import { fakeBridge } from '../../bridge'
import { useToast } from '../../window/toast'
import { backUp, watchBackup } from '../backup'
import { openDraft } from '../draft'
import { makeAssignment } from '../../assignment/records'
import { companion } from '../../companion/watch'
import { UsersPane } from './UsersPane'

// The mocked `ticking` does nothing and returns an empty function for stopping it, so moving the
// fake clock sets off no ticks.
vi.mock('../../companion/ticking', () => ({ ticking: () => () => {} }))

let users: UserEntry[]
let named: string[]
let switched: string[]
let saves: number
let close: () => void

beforeEach(async () => {
  // Comes before the render, so that the pane's timers are created on the fake clock.
  vi.useFakeTimers()
  users = [
    { id: 'u1', name: '用户1', nickname: '小满', createdAt: 1 },
    { id: 'u2', name: '用户2', createdAt: 2 },
  ]
  named = []
  switched = []
  saves = 0
  fakeBridge({
    // A new object each time, as it comes through the bridge.
    userList: async () => ({ users: structuredClone(users), currentUser: 'u1', maxUsers: 3 }),
    userSetNickname: async (id, nickname) => {
      named.push(`${id} ${nickname}`)
      // Keeps the new nickname, so the next `userList` reports it and the pane finds the stored
      // name equal to the typed one.
      users = users.map((user) => (user.id === id ? { ...user, nickname } : user))
      return users.find((user) => user.id === id) ?? null
    },
    userSwitch: async (id) => {
      switched.push(id)
      return { ok: true }
    },
    saveSettings: async (patch) => {
      saves++
      return { ...currentSettings(), ...patch } as AppSettings
    },
  })
  // The order counts: settings first, then the draft, then the pane that reads the draft. The
  // nickname equals the one stored for u1, so nothing waits to be sent at the start.
  applySettings({ nickname: '小满' } as AppSettings)
  close = openDraft()
  await act(async () => void render(<UsersPane />))
})
afterEach(() => {
  // Unmounting comes first, because leaving the pane may still send a nickname and needs the
  // bridge for it.
  cleanup()
  close()
  vi.useRealTimers()
  fakeBridge(null)
})

const at = (name: string) => document.querySelector<HTMLElement>(`[data-act="${name}"]`)
const press = (name: string) => act(async () => void fireEvent.click(at(name)!))
/**
 * The async variant lets promises settle between timers, which the chain of call, reload and
 * message depends on.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

it('hands a nickname on to the list of users once, without blanks', async () => {
  // Well beyond the pane's delay of 500 ms: a nickname that is already stored is not sent.
  await pass(2000)
  expect(named).toEqual([])
  fireEvent.change(at('set-nickname')!, { target: { value: ' 大满 ' } })
  // Leaves time for repeats. A single entry shows that reloading the list after the call does not
  // set off another one.
  await pass(5000)
  expect(named).toEqual(['u1 大满'])
  expect(at('set-user-msg')?.textContent).toBe('昵称已设为「大满」')
  fireEvent.change(at('set-nickname')!, { target: { value: '' } })
  await pass(5000)
  expect(at('set-user-msg')?.textContent).toBe('昵称已清空')
})

it('hands a nickname on that was typed just before closing', () => {
  fireEvent.change(at('set-nickname')!, { target: { value: '大满' } })
  // No time has passed on the fake clock, so the delayed sending cannot have run; the call must
  // come from the unmounting itself.
  cleanup()
  expect(named).toEqual(['u1 大满'])
})

it('switches after a second press, saves what was edited before, and nothing after it', async () => {
  await press('set-user-switch-u2')
  expect(switched).toEqual([])
  fireEvent.change(at('set-nickname')!, { target: { value: '大满' } })
  await press('set-user-switch-yes')
  // The nickname went out although its delay was not over, because the switch sends it directly.
  expect({ switched, saves, named }).toEqual({ switched: ['u2'], saves: 1, named: ['u1 大满'] })
  expect(at('set-user-msg')?.textContent).toBe('正在切换到「用户2」，应用即将重启…')
  // Typed after the switch has paused saving. The second that follows exceeds the nickname's
  // delay, and still both counts stay at 1.
  fireEvent.change(at('set-nickname')!, { target: { value: '太晚了' } })
  await pass(1000)
  expect([saves, named.length]).toEqual([1, 1])
})

it('ends and stores the work on a homework first, or doesn’t switch', async () => {
  const homework = makeAssignment('2026-03-05')
  // Follows each patch, so `userSwitch` can note whether the homework already had its `endedAt`
  // when the switch was asked for. "u2 true" therefore proves the order.
  let stored: Partial<Assignment> = homework
  let broken = false
  fakeBridge({
    userList: async () => ({ users, currentUser: 'u1', maxUsers: 3 }),
    userSwitch: async (id) => {
      switched.push(`${id} ${!!stored.companion?.endedAt}`)
      return { ok: true }
    },
    userSetNickname: async () => null,
    saveSettings: async () => currentSettings()!,
    getAssignment: async () => homework,
    patchAssignment: async (_, patch) => {
      if (broken) throw new Error('磁盘满了')
      return (stored = { ...stored, ...patch }) as Assignment
    },
    listAssignments: async () => [],
  })
  companion.start(homework, 'silent')
  await pass(5000)
  // From here on storing fails, so the switch must not reach the bridge; once storing works again,
  // the same two presses go through.
  broken = true
  await press('set-user-switch-u2')
  await press('set-user-switch-yes')
  expect([switched, at('set-user-msg')?.textContent]).toEqual([[], expect.stringContaining('还没有存好')])
  broken = false
  await press('set-user-switch-u2')
  await press('set-user-switch-yes')
  expect(switched).toEqual(['u2 true'])
})

it.each(['open', 'closed'])(
  'says why nobody was switched when the backup fails, with the settings %s meanwhile',
  async (settings) => {
    // Collects the resolvers in the order of the calls: index 0 answers the backup, index 1 the
    // switch. The test can thus choose which one is answered first.
    const replies: ((message: string) => void)[] = []
    const reply = () =>
      new Promise<{ ok: false; message: string }>((resolve) =>
        replies.push((message) => resolve({ ok: false, message })),
      )
    fakeBridge({
      userList: async () => ({ users, currentUser: 'u1', maxUsers: 3 }),
      saveSettings: async () => currentSettings()!,
      backupData: reply,
      userSwitch: reply,
      onDataProgress: () => () => {},
    })
    // Only the open variant watches the backup. The closed one unmounts the pane before the
    // replies, so its message is expected in the toast.
    const watching = settings === 'open' ? watchBackup() : undefined
    void backUp()
    await press('set-user-switch-u2')
    await press('set-user-switch-yes')
    expect(at('set-user-msg')?.textContent).toBe('数据正在备份，做好了就切换到「用户2」…')
    if (settings === 'closed') cleanup()
    // Their order is left to chance.
    await act(async () => replies[1]!('没有切换用户：U 盘满了'))
    // The backup's own failure arrives last here, yet the message about the switch has to be the
    // one that remains.
    await act(async () => replies[0]!('U 盘满了'))
    watching?.()
    const said = settings === 'closed' ? useToast.getState().text : at('set-user-msg')?.textContent
    expect(said).toBe('没有切换用户：U 盘满了')
  },
)
