import type { AppSettings } from '../../common/records/settings'

/** The speaker of synthesis when none is chosen; the speech service refuses an empty one. */
export const DEFAULT_TTS_VOICE = 'zh_female_vv_uranus_bigtts'

export interface VoiceCallOpts {
  apiKey: string
  model: string
  voice: string
  signal?: AbortSignal
}

const trimmed = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

export function hasVoiceKey(settings: Pick<AppSettings, 'voiceApiKey'>): boolean {
  return trimmed(settings.voiceApiKey) !== ''
}

/** Credentials of one speech call. The chat key only stands in so that the error points at a wrong key. */
export function voiceCallOpts(
  settings: Pick<AppSettings, 'voiceApiKey' | 'llmApiKey' | 'ttsVoice'>,
  model: string,
): VoiceCallOpts {
  return {
    apiKey: trimmed(settings.voiceApiKey) || settings.llmApiKey || '',
    model,
    voice: trimmed(settings.ttsVoice) || DEFAULT_TTS_VOICE,
  }
}
