import type { AppSettings } from '../../common/records/settings'
import { isKeyOpening, type SecretName } from '../settings/secrets'
import { getSettings } from '../settings/store'

const NO_CHAT_KEY = '未配置火山方舟 API Key，请先在"设置"中填写并保存'
export const KEY_OPENING = '电脑刚启动，还在打开保存好的 API Key，请过一分钟再试'

/** What to say where there is no key: nobody has to look for one that Windows is about to open. */
export const whyNoKey = (name: SecretName, missing: string): string =>
  isKeyOpening(name) ? KEY_OPENING : missing

/** The settings for a model call; fails with one sentence while there is no key for the chat service. */
export function requireChatKey(): AppSettings {
  const settings = getSettings()
  if (!settings.llmApiKey) throw new Error(whyNoKey('llm', NO_CHAT_KEY))
  return settings
}
