/*
 * Plays the parent service with a few variables and walks the pane through pairing, expiry,
 * failure and unlinking. A test sets status, pairing or unlinkError before it acts, and the fake
 * bridge answers from them. Time is faked throughout, so countdowns move only when a test advances
 * them.
 */
import { act, cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { PairCodeReply, ParentStatus } from '../../../common/records/parent'
import { fakeBridge } from '../../bridge'
import { refreshParentLink, useParentLink } from '../../parent/link'
import { OverlayLayer } from '../../shell/OverlayLayer'
import { applySettings } from '../../window/settings'
import { ParentPane } from './ParentPane'

let status: ParentStatus
let pairing: PairCodeReply
let unlinkError: string | undefined
const names: (string | undefined)[] = []

beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 })
  status = {
    linked: false,
    pairedAt: 0,
    machineCode: '',
    studentName: '',
    parents: [],
    inbox: [],
    sent: [],
    lastPullAt: 0,
  }
  // The blanks around the nickname are there on purpose: the service must receive the trimmed
  // name.
  applySettings({ nickname: ' 小满 ' } as never)
  fakeBridge({
    parentStatus: async () => status,
    parentPaircode: async (name) => {
      names.push(name)
      // A code that was issued already counts as a link, though no parent is listed yet. The pane
      // has to tell this state from a link with parents.
      status = { ...status, linked: pairing.ok }
      return pairing
    },
    parentUnlink: async () => {
      // A refused unlink leaves the status as it was and only adds the error, which is what lets
      // the test see the parent's row stay.
      if (!unlinkError) status = { ...status, linked: false, parents: [] }
      return { ...status, error: unlinkError }
    },
  })
})
afterEach(() => {
  cleanup()
  fakeBridge(null)
  // The store lives outside the component and outlasts the unmounting, so the next test would
  // otherwise begin with this one's status.
  useParentLink.setState({ status: undefined })
  vi.useRealTimers()
})

const one = (name: string) => document.querySelector<HTMLButtonElement>(`[data-act="${name}"]`)
const text = (name: string) => one(name)?.textContent
/**
 * The async act waits for the promises that the click sets off, so the answer of the bridge is on
 * the screen afterwards.
 */
const press = (name: string) => act(async () => void fireEvent.click(one(name)!))
/**
 * The question before unlinking is drawn by the overlay layer, so confirm-ok exists only if that
 * is mounted too.
 */
const open = () =>
  act(
    async () =>
      void render(
        <>
          <ParentPane />
          <OverlayLayer />
        </>,
      ),
  )
const later = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

it('counts a code down, and says when it has expired', async () => {
  pairing = { ok: true, code: '123456', ttlSec: 300 }
  await open()
  await press('pl-gen')
  expect(names).toEqual(['小满'])
  expect([text('pl-pair-code'), text('pl-pair-ttl')]).toEqual(['123456', '5 分 0 秒后过期'])
  // Another code would void the one that is being typed.
  expect(one('pl-add')).toBeNull()
  // 300 − 61 = 239 seconds are left, that is 3 minutes and 59 seconds.
  await later(61_000)
  expect(text('pl-pair-ttl')).toBe('3 分 59 秒后过期')
  // The network sets the computer's clock right.
  vi.setSystemTime(Date.now() + 3_600_000)
  // One more second leaves 238. Measured by the wall clock, which has just leapt an hour, the code
  // would have expired.
  await later(1000)
  expect(text('pl-pair-ttl')).toBe('3 分 58 秒后过期')
  await later(300_000)
  expect([text('pl-pair-ttl'), one('pl-copy')?.disabled]).toEqual(['有效期已过（5 分钟）', true])
  // This computer's clock runs ten minutes fast.
  pairing = { ok: true, code: '654321', ttlSec: 60, expireAt: Date.now() - 540_000 }
  // The service's clock is 600 seconds behind and the code lives 60, hence −540: on this computer
  // expireAt is past before the code is even shown. The full minute can only come from ttlSec.
  await press('pl-regen')
  expect([text('pl-pair-code'), text('pl-pair-ttl')]).toEqual(['654321', '1 分 0 秒后过期'])
  await later(61_000)
  expect(text('pl-pair-ttl')).toBe('有效期已过（1 分钟）')
})

it('says beside the code that the pairing ends with the application', async () => {
  pairing = { ok: true, code: '123456', ttlSec: 300 }
  await open()
  expect(one('pl-unkept')).toBeNull()
  status = { ...status, unkept: true }
  // The answer spreads the present status, so unkept is still set after the pairing.
  await press('pl-gen')
  expect([text('pl-pair-code'), text('pl-unkept')]).toEqual(['123456', expect.stringContaining('会自动再试')])
})

it('says why there is no code', async () => {
  pairing = { ok: false, error: '连不上家长服务，请检查联网状态' }
  await open()
  await press('pl-gen')
  // A failed pairing does not link, so the button to generate a code is still offered beside the
  // reason.
  expect([text('pl-msg'), text('pl-gen')]).toEqual(['连不上家长服务，请检查联网状态', '生成配对码'])
})

it('denies no parent before the service was reached', async () => {
  // lastPullAt is still 0 here, so the empty list of parents proves nothing, and the pane may not
  // claim that there are none.
  status = { ...status, linked: true }
  await open()
  expect(text('pl-parents')).toMatch(/^已绑定的家长打开软件后还没有连上家长服务/)
  expect(text('pl-add')).toBe('再绑一位家长')
  status = { ...status, lastPullAt: 1 }
  await act(refreshParentLink)
  expect(text('pl-parents')).toMatch(/0 位.*还没有家长绑定/)
})

it('ends the link only after a question and when the service agrees', async () => {
  status = {
    ...status,
    linked: true,
    lastPullAt: 1,
    parents: [{ who: '妈妈', createdAt: new Date(2026, 2, 5, 8, 7).getTime() }],
  }
  await open()
  // The avatar may put characters of the name before the title, hence the plus. Months count from
  // 0 in the Date constructor, so 2 is March.
  expect(text('pl-parent-row')).toMatch(/^妈+3\/5 08:07 绑定$/)
  unlinkError = '连不上家长服务，请检查联网状态'
  await press('pl-unlink')
  await press('confirm-ok')
  // The link still stands after the refusal, and the message has to say so along with the reason.
  expect(text('pl-msg')).toBe('解除没成功：连不上家长服务，请检查联网状态（本机联动保持原样）')
  expect(one('pl-parent-row')).not.toBeNull()
  unlinkError = undefined
  await press('pl-unlink')
  await press('confirm-ok')
  expect([one('pl-parent-row'), text('pl-gen')]).toEqual([null, '生成配对码'])
})
