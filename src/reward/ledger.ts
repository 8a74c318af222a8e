import type { RewardLedger, RewardSpinEntry } from '../../common/records/study'

export const spinsNewestFirst = ({ spins }: RewardLedger): RewardSpinEntry[] =>
  [...spins].sort((a, b) => b.at - a.at || (a.id < b.id ? 1 : -1))

/** Prizes that a parent still has to hand over. */
export const pendingPrizeCount = ({ spins }: RewardLedger): number =>
  spins.filter(({ redeemedAt }) => !redeemedAt).length
