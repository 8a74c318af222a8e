import type { RewardSettings } from '../../common/records/settings'
import { DEFAULT_REWARD, PRIZE_LABEL_MAX } from '../../common/settings/reward'

/** What the family set, made fit for the wheel: a price from 1 to 999 and at least one prize. */
export function normalizeRewardSettings(stored: Partial<RewardSettings> | undefined): RewardSettings {
  const cost = Math.floor(Number(stored?.costStars))
  const named = Array.isArray(stored?.prizes) ? stored.prizes : DEFAULT_REWARD.prizes
  const prizes = named.map((prize) => String(prize).trim().slice(0, PRIZE_LABEL_MAX)).filter(Boolean)
  return {
    costStars: cost >= 1 ? Math.min(cost, 999) : DEFAULT_REWARD.costStars,
    prizes: prizes.length > 0 ? prizes : DEFAULT_REWARD.prizes.slice(0, 1),
  }
}
