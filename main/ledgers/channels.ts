/*
 * Connects the pages to the operation log, the token usage, the favorites and the rewards. Reading
 * and changing are registered through different helpers, and a change also names the ledger it
 * belongs to. The handlers pass their arguments on to the ledger modules, and only the usage query
 * has a fallback of its own.
 */
import type { PriceTable, TokenQueryOpts, TokenQueryResult } from '../../common/records/ledger'
import { FileBusy } from '../base/busy'
import { errorText, logLine } from '../base/log'
import { handle, handleChange, handleRead } from '../ipc/handle'
import { getSettings } from '../settings/store'
import { addFavorite, listFavorites, removeFavorite, renameFavorite } from './favorites'
import { recordOp } from './opLog'
import { rewardGet, rewardRedeem, rewardSettle, rewardSpin } from './rewardStore'
import { DEFAULT_PRICES, summarize } from './tokenCosts'
import { clearToken, queryToken } from './tokenLog'

export function registerLedgerChannels(): void {
  handle('op:append', async (_from, entry) => {
    await recordOp(entry)
    return true as const
  })

  handleRead('token:query', (_from, opts, prices) => queryOrEmpty(opts ?? {}, prices))
  handleChange('token', 'token:clear', async () => {
    await clearToken()
    return true as const
  })

  handleRead('favorites:list', () => listFavorites())
  handleChange('favorites', 'favorites:add', (_from, code, name) => addFavorite(code, name))
  handleChange('favorites', 'favorites:remove', (_from, id) => removeFavorite(id))
  handleChange('favorites', 'favorites:rename', (_from, id, name) => renameFavorite(id, name))

  handleRead('reward:get', () => rewardGet())
  handleChange('reward', 'reward:settle', (_from, day, stars, force) => rewardSettle(day, stars, force))
  handleChange('reward', 'reward:spin', (_from, cost, prize) => rewardSpin(cost, prize))
  handleChange('reward', 'reward:redeem', (_from, id, redeemed) => rewardRedeem(id, redeemed))
}

/** A usage page that doesn't open would be worse than an empty one. */
function queryOrEmpty(opts: TokenQueryOpts, prices: PriceTable | undefined): TokenQueryResult {
  try {
    // Prices sent with the query win over those in the settings, and the defaults come last.
    return queryToken(opts, prices ?? getSettings().prices ?? DEFAULT_PRICES)
  } catch (error) {
    // A busy file says nothing about the usage, so the caller gets the error instead of a page
    // that looks empty.
    if (error instanceof FileBusy) throw error
    logLine('store', `用量查询失败：${errorText(error)}`)
    const { page, pageSize } = opts
    // The answer keeps the full shape of a result and the page asked for: a failed query for page
    // 3 without a size gives page 3, size 25 and total 0.
    return {
      entries: [],
      total: 0,
      page: page ?? 1,
      pageSize: pageSize ?? 25,
      summary: summarize([]),
      capabilities: [],
    }
  }
}
