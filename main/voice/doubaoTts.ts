import { randomUUID } from 'node:crypto'
import { isRecord } from '../../common/settings/normalize'
import { logLine } from '../base/log'
import { fetchHere } from '../services/fetchHere'
import { hideKey, withoutKey } from '../services/hideKey'
import { DEFAULT_TTS_VOICE } from '../services/voiceKey'
import { speechUrl } from './address'
import { metered } from './metered'
import { wrapPcmWav } from './wav'

const TTS_ENDPOINT = '/api/v3/tts/unidirectional'
const TTS_RESOURCE = 'seed-tts-2.0'
const END_OF_AUDIO = 20_000_000

interface SynthesisCall {
  apiKey: string
  model?: string
  voice?: string
  sampleRate?: number
  signal?: AbortSignal
}

/** Speaks a text, brackets and all; answers a whole WAV, or an MP3 when the service sends one. */
export async function synthesizeDoubao(text: string, opts: SynthesisCall): Promise<Uint8Array<ArrayBuffer>> {
  const startedAt = Date.now()
  const { sampleRate = 24_000 } = opts
  const speaker = opts.voice?.trim() || DEFAULT_TTS_VOICE
  logLine('voice', `TTS 开始 ${text.length} 字 voice=${speaker}`)
  const call = {
    kind: 'voice-tts',
    capability: '语音合成',
    model: opts.model || TTS_RESOURCE,
    chars: text.length,
  } as const
  return metered(call, async () => {
    const audio = readAudio(await request(text, speaker, sampleRate, opts), sampleRate, opts.apiKey)
    logLine('voice', `TTS 完成 ${audio.length} 字节 用时=${Date.now() - startedAt}ms`)
    return audio
  })
}

async function request(
  text: string,
  speaker: string,
  sample_rate: number,
  { apiKey, signal }: SynthesisCall,
): Promise<string> {
  // As WAV each piece would bring a header of its own, which sounds as a click.
  const audio_params = { format: 'pcm', sample_rate }
  // Otherwise the service leaves out what stands in brackets.
  const additions = JSON.stringify({ max_length_to_filter_parenthesis: 0 })
  const response = await fetchHere(speechUrl(TTS_ENDPOINT), {
    method: 'POST',
    headers: {
      'X-Api-Key': apiKey,
      'X-Api-Resource-Id': TTS_RESOURCE,
      'X-Api-Request-Id': randomUUID(),
      'Content-Type': 'application/json',
    },
    body: JSON.stringify({ req_params: { text, speaker, audio_params, additions } }),
    signal,
  }).catch((error: unknown) => {
    throw withoutKey(error, apiKey)
  })
  if (response.ok) return response.text()
  const body = await response.text().catch(() => '')
  throw new Error(`语音合成 HTTP ${response.status} ${hideKey(body, apiKey).slice(0, 200)}`)
}

/** The reply is one JSON text a line, each with a piece of audio or a code; its HTTP status promises nothing. */
export function readAudio(body: string, sampleRate: number, apiKey = ''): Buffer<ArrayBuffer> {
  const chunks: Buffer[] = []
  let failure = ''
  for (const line of body.split('\n')) {
    const { data, code, message, error } = readLine(line)
    if (typeof data === 'string' && data) {
      chunks.push(Buffer.from(data, 'base64'))
    } else if (code != null && code !== 0 && code !== END_OF_AUDIO && !failure) {
      failure = hideKey(String(message || error || `code=${String(code)}`), apiKey).slice(0, 300)
    }
  }
  if (chunks.length === 0) {
    throw new Error(
      failure ? `语音合成失败：${failure}` : '语音合成没有返回音频（文本为空，或账号未开通语音服务）',
    )
  }
  const audio = Buffer.concat(chunks)
  // A player can't know the rate of bare samples.
  return isWav(audio) || isMp3(audio) ? audio : wrapPcmWav(audio, sampleRate)
}

function readLine(line: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(line)
    return isRecord(value) ? value : {}
  } catch {
    // Blank lines and such as only keep the connection alive.
    return {}
  }
}

const isWav = (audio: Buffer) => audio.length >= 5 && audio.toString('latin1', 0, 4) === 'RIFF'

/** An MPEG frame of layer III, not the sync alone: samples that begin with a faint −1 have that too. */
const isMp3 = (audio: Buffer) =>
  audio.length >= 4 &&
  (audio.toString('latin1', 0, 3) === 'ID3' || (audio[0] === 0xff && (audio[1]! & 0xe6) === 0xe2))
