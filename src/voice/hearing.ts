/** Whether the speech service hears anything at all. */
import { plainMessage } from '../bridge'
import { causeOf } from '../window/causes'
import { currentSettings } from '../window/settings'

/** What to tell a pupil whose family has given no key for speech yet; nothing while the settings are on their way. */
export function missingKey(): string {
  const settings = currentSettings()
  if (!settings || settings.voiceApiKey.trim()) return ''
  return '🎤 我还听不见你说话：没有填「语音 API Key」。请大人在「设置」里填好。'
}

/** No sentence will be heard until a grown-up has changed something; any other failure may be gone with the next one. */
export function isRefusal(error: unknown): boolean {
  const message = plainMessage(error)
  const cause = causeOf(message)
  return message.includes('API Key') || cause === 'key' || cause === 'balance' || cause === 'right'
}
