import type { AppSettings } from '../../common/records/settings'
import { getSettings } from '../settings/store'

const NO_CHAT_KEY = '未配置火山方舟 API Key，请先在"设置"中填写并保存'

/** The settings for a model call; fails with one sentence while there is no key for the chat service. */
export function requireChatKey(): AppSettings {
  const settings = getSettings()
  if (!settings.llmApiKey) throw new Error(NO_CHAT_KEY)
  return settings
}
