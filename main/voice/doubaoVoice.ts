import { randomUUID } from 'node:crypto'
import WebSocket from 'ws'
import { errorText, logLine } from '../base/log'
import { withoutKey } from '../services/hideKey'
import { speechSocketUrl } from './address'
import {
  audioFrame,
  configFrame,
  errorDetails,
  extractAsrText,
  isAsrFinalFrame,
  lastAudioFrame,
  MessageType,
  readFrame,
  responseFailure,
  withoutKeyIn,
  type ServiceFailure,
} from './frames'
import { metered } from './metered'
import { bytesPerSecond, parseWav, type Wav } from './wav'

const ASR_ENDPOINT = '/api/v3/sauc/bigmodel_nostream'
/** Chooses the version of recognition; the model id of the settings is for logs and ledger only. */
export const ASR_RESOURCE = 'volc.seedasr.sauc.duration'
const OPEN_TIMEOUT_MS = 15_000
/** How long the service may understand nothing more once it has all the audio. */
const ASR_IDLE_MS = 20_000
const CHUNK_MS = 200
/** Twice real time: the service throttles anything much faster. */
const CHUNK_SLEEP_MS = 100

interface RecognitionCall {
  apiKey: string
  model?: string
  signal?: AbortSignal
}

const aborted = () => new DOMException('已终止', 'AbortError')

/** The service hung up or fell silent before its last answer, so what it had understood may be half a sentence. */
class BrokenOff extends Error {
  override message = '语音识别失败：话还没有听完，连接就断了'
}

/** A pause that an abort ends at once. */
function sleep(ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(aborted())
    const stop = () => {
      clearTimeout(timer)
      reject(aborted())
    }
    const timer = setTimeout(() => {
      signal?.removeEventListener('abort', stop)
      resolve()
    }, ms)
    signal?.addEventListener('abort', stop, { once: true })
  })
}

/** Recognises one recorded utterance. Silence gives an empty text, which is no failure. */
export async function transcribeDoubao(wav: Uint8Array, opts: RecognitionCall): Promise<string> {
  const audio = parseWav(Buffer.from(wav))
  const audioSeconds = Math.round((audio.pcm.length / bytesPerSecond(audio)) * 100) / 100
  const model = opts.model || ASR_RESOURCE
  logLine(
    'voice',
    `ASR 开始 ${audioSeconds}s 音频 rate=${audio.sampleRate} ch=${audio.channels} bit=${audio.bits} model=${model}`,
  )
  const listen = () =>
    metered({ kind: 'voice-asr', capability: '语音识别', model, audioSeconds }, () => recognize(audio, opts))
  try {
    return await listen()
  } catch (error) {
    if (!(error instanceof BrokenOff)) throw error
    // Nobody likes to say it all again.
    logLine('voice', 'ASR 中途断线，重听一遍')
    return listen()
  }
}

const configOf = (audio: Wav) => ({
  user: { uid: 'tarvo' },
  // The service refuses the format "raw".
  audio: { format: 'pcm', rate: audio.sampleRate, bits: audio.bits, channel: audio.channels },
  request: {
    model_name: 'bigmodel',
    enable_itn: true,
    enable_punc: true,
    enable_ddc: true,
    show_utterances: true,
    enable_nonstream: true,
  },
})

function connect(apiKey: string): WebSocket {
  const id = randomUUID()
  const headers = {
    'X-Api-Key': apiKey,
    'X-Api-Resource-Id': ASR_RESOURCE,
    'X-Api-Request-Id': id,
    'X-Api-Connect-Id': id,
    'X-Api-Sequence': '-1',
  }
  try {
    return new WebSocket(speechSocketUrl(ASR_ENDPOINT), { headers, perMessageDeflate: false })
  } catch (error) {
    throw new Error(`语音识别连接失败：${errorText(withoutKey(error, apiKey))}`)
  }
}

/** Sends the audio and gathers the text. The first outcome ends the call, and later ones are ignored. */
async function recognize(audio: Wav, { apiKey, signal }: RecognitionCall): Promise<string> {
  const socket = connect(apiKey)
  return new Promise((resolve, reject) => {
    let ended = false
    let text = ''
    let resultWait: NodeJS.Timeout | undefined

    const end = (settle: () => void) => {
      if (ended) return
      ended = true
      clearTimeout(openLimit)
      clearTimeout(resultWait)
      signal?.removeEventListener('abort', abort)
      socket.close()
      settle()
    }
    const complete = () => end(() => resolve(text.trim()))
    const breakOff = () => fail(new BrokenOff())
    const fail = (error: unknown) => end(() => reject(error as Error))
    const abort = () => fail(aborted())

    const openLimit = setTimeout(
      () => fail(new Error('语音识别连接超时（15s）——检查网络，或到火山控制台确认已开通「豆包语音」')),
      OPEN_TIMEOUT_MS,
    )

    async function sendAudio(): Promise<void> {
      const { pcm } = audio
      // Whole 16-bit samples only.
      const size = Math.max(2, Math.floor((bytesPerSecond(audio) * CHUNK_MS) / 1000 / 2) * 2)
      let seq = 2
      let due = performance.now()
      for (let at = 0; at < pcm.length && !ended; at += size) {
        const chunk = pcm.subarray(at, at + size)
        socket.send(at + size >= pcm.length ? lastAudioFrame(chunk) : audioFrame(seq++, chunk))
        // Timers run late, by up to a sixth on Windows, and a long recitation would outlast its time limit.
        due += CHUNK_SLEEP_MS
        await sleep(Math.max(due - performance.now(), CHUNK_SLEEP_MS / 2), signal)
      }
      if (!ended) resultWait = setTimeout(audio.pcm.length ? breakOff : complete, ASR_IDLE_MS)
    }

    socket.on('open', () => {
      clearTimeout(openLimit)
      socket.send(configFrame(configOf(audio)))
      sendAudio().catch(fail)
    })
    socket.on('message', (data: Buffer) => {
      const frame = ended ? undefined : readFrame(data)
      if (frame?.msgType === MessageType.error)
        return fail(refusal(withoutKeyIn(errorDetails(frame), apiKey)))
      if (frame?.msgType !== MessageType.response) return
      const quoted = responseFailure(frame.json)
      if (quoted) {
        const failure = withoutKeyIn(quoted, apiKey)
        logLine('voice', `ASR 业务失败 code=${failure.code} ${failure.message.slice(0, 160)}`)
        return fail(new Error(`语音识别失败（${failure.code}）：${failure.message.slice(0, 200)}`))
      }
      // Each response holds the whole text so far.
      const heard = extractAsrText(frame.json) || text
      if (heard !== text) resultWait?.refresh()
      text = heard
      if (!isAsrFinalFrame(frame.flags, frame.seq)) return
      logLine('voice', `ASR 完成 ${text.trim().length} 字（末包 flags=${frame.flags}）`)
      complete()
    })
    socket.on('error', (error) => {
      if (ended) return
      const reason = errorText(withoutKey(error, apiKey)).slice(0, 160)
      logLine('voice', `ASR 连接错误 ${reason}`)
      fail(new Error(`语音识别连接失败：${reason}`))
    })
    socket.on('close', audio.pcm.length ? breakOff : complete)

    if (signal?.aborted) abort()
    else signal?.addEventListener('abort', abort)
  })
}

function refusal({ code, message }: ServiceFailure): Error {
  logLine('voice', `ASR 服务端报错 code=${code} ${message.slice(0, 160)}`)
  const unopened = /401|AuthenticationError|开通|授权/i.test(message)
  const hint = unopened ? '（请到火山控制台开通「豆包语音」服务）' : ''
  return new Error(`语音识别失败（${code}）：${message.slice(0, 200) || '服务端拒绝'}${hint}`)
}
