import { create } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import type { RewardSpinReply, RewardState } from '../../common/records/study'
import { todayStr } from '../../common/time/date'
import { oneByOne } from '../../common/order/oneByOne'
import { bridge, canUse, plainMessage } from '../bridge'
import { readAssignment } from './stored'
import { playStarChime } from '../ui/cues'
import { keepReading } from '../window/keepReading'
import { showToast } from '../window/toast'
import { isBeingChecked } from './products'
import { createdDayOf, dayStarsOf } from './starRules'

export const useStars = create<{
  reward: RewardState
  /** False until the ledger was read, so that nobody is told that he has no stars. */
  loaded: boolean
  /** Why the stars can't be counted at the moment. */
  problem: string
  /** Grows with every star that flies to the top bar; 0 while none does. */
  flight: number
}>(() => ({
  reward: { ledger: { version: 1, days: [], spins: [] }, balance: 0 },
  loaded: false,
  problem: '',
  flight: 0,
}))

const currentReward = (): RewardState => useStars.getState().reward

function show(reward: RewardState): void {
  useStars.setState({ reward, loaded: true })
  // What a spin has cost is no star less to be celebrated.
  if (lastBalance !== undefined) lastBalance = Math.min(lastBalance, reward.balance)
}

const inTurn = oneByOne()
let lastBalance: number | undefined

/** Days that are still to be counted, and whether a star more is to be seen then. */
const owed = new Set<string>()
let celebrates = false

const settling = keepReading({
  what: '星星',
  read: () => inTurn(settle),
  take: () => {},
  tell: (problem) => useStars.setState({ problem }),
})

type Settlement = { days?: readonly string[]; animate?: boolean }

/**
 * Counts the stars of days anew and writes them down, today's if nothing is named. One run follows another; what can't
 * be counted now is counted as soon as it can.
 */
export async function settleStars({ days = [], animate = false }: Settlement = {}): Promise<void> {
  if (!canUse('rewardGet') || !canUse('rewardSettle')) return
  const named = days.filter(Boolean)
  for (const day of named.length ? named : [todayStr()]) owed.add(day)
  celebrates ||= animate
  await settling.refresh()
}

/** The records of these days alone: a school year of them takes long to read. */
async function createdOn(days: ReadonlySet<string>): Promise<Assignment[]> {
  const heads = (await bridge.listAssignmentHeads()).filter((head) => days.has(createdDayOf(head)))
  const records = await Promise.all(heads.map(({ id }) => readAssignment(id)))
  return records.filter((record) => record !== null)
}

async function settle(): Promise<void> {
  const now = Date.now()
  const today = todayStr(now)
  // What changes from here on is counted by the next run.
  const days = [...owed].sort()
  owed.clear()
  try {
    await settleDays(days, today, now)
  } catch (error) {
    for (const day of days) owed.add(day)
    throw error
  }
}

async function settleDays(days: readonly string[], today: string, now: number): Promise<void> {
  const reading = Promise.all([createdOn(new Set(days)), bridge.listWrongItems()])
  // Whoever waits for it below gets the failure.
  reading.catch(() => {})
  let state = await bridge.rewardGet()
  if (!useStars.getState().loaded) show(state)
  // Without both lists every day would look empty, and today's stars would be lost for good.
  const lists = await reading
  for (const day of days) {
    state =
      (await bridge.rewardSettle(day, dayStarsOf(...lists, day, now, isBeingChecked), day === today)) ?? state
  }
  show(state)
  if (celebrates && lastBalance !== undefined && state.balance > lastBalance) {
    useStars.setState(({ flight }) => ({ flight: flight + 1 }))
    playStarChime()
  }
  celebrates = false
  lastBalance = state.balance
}

export async function spinReward(cost: number, prize: string): Promise<RewardSpinReply> {
  try {
    const answer = await bridge.rewardSpin(cost, prize)
    if (answer.state) show(answer.state)
    return answer
  } catch (error) {
    return { ok: false, state: currentReward(), error: plainMessage(error) || '抽奖功能不可用' }
  }
}

export async function redeemReward(spinId: string, redeemed: boolean): Promise<RewardState> {
  try {
    const state = await bridge.rewardRedeem(spinId, redeemed)
    if (state) show(state)
  } catch (error) {
    showToast(`没有记下来，再点一次试试：${plainMessage(error)}`)
  }
  return currentReward()
}
