import { create } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import type { RewardSpinReply, RewardState } from '../../common/records/study'
import { todayStr } from '../../common/time/date'
import { oneByOne } from '../../common/order/oneByOne'
import { bridge, canUse } from '../bridge'
import { playStarChime } from '../ui/cues'
import { createdDayOf, dayStarsOf } from './starRules'

export const useStars = create<{
  reward: RewardState
  /** Grows with every star that flies to the top bar; 0 while none does. */
  flight: number
}>(() => ({ reward: { ledger: { version: 1, days: [], spins: [] }, balance: 0 }, flight: 0 }))

const currentReward = (): RewardState => useStars.getState().reward

const show = (reward: RewardState) => useStars.setState({ reward })

const inTurn = oneByOne()
let lastBalance: number | undefined

type Settlement = { days?: readonly string[]; animate?: boolean }

/** Counts the stars of days anew and writes them down, today's if nothing is named. One run follows another. */
export function settleStars(settlement: Settlement = {}): Promise<void> {
  return inTurn(() => settle(settlement))
}

/** The records of these days alone: a school year of them takes long to read. */
async function createdOn(days: ReadonlySet<string>): Promise<Assignment[]> {
  const heads = (await bridge.listAssignmentHeads()).filter((head) => days.has(createdDayOf(head)))
  const records = await Promise.all(heads.map(({ id }) => bridge.getAssignment(id)))
  return records.filter((record) => record !== null)
}

async function settle({ days = [], animate = false }: Settlement): Promise<void> {
  if (!canUse('rewardGet') || !canUse('rewardSettle')) return
  const now = Date.now()
  const today = todayStr(now)
  const wanted = new Set(days.filter(Boolean))
  if (wanted.size === 0) wanted.add(today)

  const [stored, lists] = await Promise.all([
    bridge.rewardGet().catch(() => undefined),
    Promise.all([createdOn(wanted), bridge.listWrongItems()]).catch(() => undefined),
  ])
  let state = stored
  // Without both lists every day would look empty, and today's stars would be lost for good.
  if (lists) {
    for (const day of [...wanted].sort()) {
      state = (await bridge.rewardSettle(day, dayStarsOf(...lists, day, now), day === today)) ?? state
    }
  }
  if (!state) return
  show(state)
  if (animate && lastBalance !== undefined && state.balance > lastBalance) {
    useStars.setState(({ flight }) => ({ flight: flight + 1 }))
    playStarChime()
  }
  lastBalance = state.balance
}

export async function spinReward(cost: number, prize: string): Promise<RewardSpinReply> {
  const answer = await bridge.rewardSpin(cost, prize).catch(() => undefined)
  if (answer?.state) show(answer.state)
  return answer ?? { ok: false, state: currentReward(), error: '抽奖功能不可用' }
}

export async function redeemReward(spinId: string, redeemed: boolean): Promise<RewardState> {
  const state = await bridge.rewardRedeem(spinId, redeemed).catch(() => undefined)
  if (state) show(state)
  return currentReward()
}
