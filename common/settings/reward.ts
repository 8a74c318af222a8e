/*
 * Reward settings to start from, at ten stars a prize.
 */
import type { RewardSettings } from '../records/settings'

export const PRIZE_LABEL_MAX = 24

export const DEFAULT_REWARD: RewardSettings = { costStars: 10, prizes: ['奖品 1', '奖品 2', '奖品 3'] }
