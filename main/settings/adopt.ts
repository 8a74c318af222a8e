import { isRecord } from '../../common/settings/normalize'
import type { StoredSettings } from './file'
import { keepOwnKeys } from './secrets'
import { getSettings } from './store'

/**
 * The settings of another day or computer as this one may use them. Where they hold no key that can be opened here, its
 * own stays; and so do the addresses of its services, which get every key, photo and conversation from now on.
 */
export function adoptSettings(brought: StoredSettings): StoredSettings {
  // Also has this computer's keys read.
  const own = getSettings()
  const homework = isRecord(brought.homework) ? brought.homework : {}
  const record = keepOwnKeys({
    ...brought,
    llmBaseUrl: own.llmBaseUrl,
    homework: { ...homework, baseUrl: own.homework.baseUrl ?? '' },
  })
  const key = (record.homework as StoredSettings).apiKey
  // The key of the marking service belongs to its bot.
  if (key === homework.apiKey || !own.homework.botId) return record
  return { ...record, homework: { ...(record.homework as StoredSettings), botId: own.homework.botId } }
}
