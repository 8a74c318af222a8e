/** Whether the speech service hears anything at all. */
import { SETTING, settingsPlace } from '../../common/names'
import { plainMessage } from '../bridge'
import { causeOf } from '../window/serviceFailures'
import { currentSettings } from '../window/settings'

/** What a family that has given no key for speech yet must do; nothing while the settings are on their way. */
export function keyToFill(): string {
  const settings = currentSettings()
  if (!settings || settings.voiceApiKey.trim()) return ''
  return `没有填「${SETTING.speechKey}」的 Key。请大人在「${settingsPlace('keys')}」里填好。`
}

export function missingKey(): string {
  const missing = keyToFill()
  return missing && `🎤 我还听不见你说话：${missing}`
}

/** No sentence will be heard until a grown-up has changed something; any other failure may be gone with the next one. */
export function isRefusal(error: unknown): boolean {
  const message = plainMessage(error)
  const cause = causeOf(message)
  return message.includes('API Key') || (!!cause && ['key', 'balance', 'quota', 'right'].includes(cause))
}
