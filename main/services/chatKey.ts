import type { AppSettings } from '../../common/records/settings'
import { isKeyShut } from '../settings/secrets'
import { getSettings } from '../settings/store'

const NO_CHAT_KEY = '未配置火山方舟 API Key，请先在"设置"中填写并保存'
const SHUT_KEY = '电脑还没能打开保存好的 API Key，请过一分钟再试。一直这样的话，请大人在"设置"里重新填写'

/** The settings for a model call; fails with one sentence while there is no key for the chat service. */
export function requireChatKey(): AppSettings {
  const settings = getSettings()
  if (!settings.llmApiKey) throw new Error(isKeyShut('llm') ? SHUT_KEY : NO_CHAT_KEY)
  return settings
}
