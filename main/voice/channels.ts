import { errorText, logLine } from '../base/log'
import { handle } from '../ipc/handle'
import { beginOperation, runOperation } from '../operations/ops'
import { whyNoKey } from '../services/chatKey'
import { provideSpeech } from '../services/speech'
import { hasVoiceKey, voiceCallOpts } from '../services/voiceKey'
import { getSettings } from '../settings/store'
import { synthesizeDoubao } from './doubaoTts'
import { transcribeDoubao } from './doubaoVoice'
import { pushLive, startLive, stopLive } from './liveSessions'

const NO_KEY = '未配置「语音 API Key」（设置页）：语音要的是豆包语音控制台签发的那把'

/** The settings, once it is sure that they hold a speech key: the service refuses the chat key. */
function settingsWithKey(hint = '') {
  const settings = getSettings()
  if (!hasVoiceKey(settings)) throw new Error(whyNoKey('voice', NO_KEY + hint))
  return settings
}

/** Pages send bytes as any kind of array. */
const bytesOf = (data: Uint8Array | Int16Array | ArrayBuffer): Buffer =>
  ArrayBuffer.isView(data) ? Buffer.from(data.buffer, data.byteOffset, data.byteLength) : Buffer.from(data)

async function transcribe(data: Uint8Array): Promise<string> {
  const settings = settingsWithKey('，方舟的 Key 不通用')
  const wav = bytesOf(data)
  const seconds = (wav.length - 44) / 2 / 16_000
  // Audio goes out at twice real time, and once more where its line breaks: a long recitation needs more than usual.
  const limitMs = Math.max(75_000, 2 * (seconds / 2 + 35) * 1000)
  const startedAt = Date.now()
  const elapsed = () => ((Date.now() - startedAt) / 1000).toFixed(1)
  const operation = beginOperation(limitMs, '语音识别超时，已自动终止；请稍后重试或先用文字输入')
  return runOperation(operation, async (signal) => {
    logLine('asr', `开始 ${Math.max(1, Math.round(seconds))}s 音频`)
    try {
      const text = await transcribeDoubao(wav, { ...voiceCallOpts(settings, settings.models.asr), signal })
      logLine('asr', `完成 ${elapsed()}s 文本="${text.slice(0, 24)}"`)
      return text
    } catch (error) {
      logLine('asr', `失败 ${elapsed()}s err=${errorText(error).slice(0, 160)}`)
      throw error
    }
  })
}

async function synthesize(text: string): Promise<Uint8Array<ArrayBuffer>> {
  const settings = settingsWithKey('，方舟的 Key 不通用')
  return runOperation(beginOperation(60_000, '语音合成超时，已自动终止'), (signal) =>
    synthesizeDoubao(text, { ...voiceCallOpts(settings, settings.models.tts), signal }),
  )
}

export function registerVoiceChannels(): void {
  provideSpeech({
    // The connection test has this recognised again, and recognition knows one rate only.
    synthesize: (text, opts) => synthesizeDoubao(text, { ...opts, sampleRate: 16_000 }),
    transcribe: transcribeDoubao,
  })
  handle('asr:transcribe', (_from, wav) => transcribe(wav))
  handle('tts:synthesize', (_from, text) => synthesize(text))
  handle('asr:stream:start', (from, sessionId) => {
    const settings = settingsWithKey()
    return startLive(from, sessionId, voiceCallOpts(settings, settings.models.asr).apiKey)
  })
  handle('asr:stream:push', (_from, sessionId, pcm) => pushLive(sessionId, bytesOf(pcm)))
  handle('asr:stream:stop', (_from, sessionId, wait) => stopLive(sessionId, wait))
}
