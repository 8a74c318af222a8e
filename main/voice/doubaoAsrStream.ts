/*
 * Runs live speech recognition over one WebSocket and reports back through callbacks.
 * startStreamAsr wraps a new socket in a session and hands it over once the connection has opened
 * and the configuration is sent. Samples then leave through push as numbered frames, while receive
 * turns replies into onResult calls. finish sends the closing frame and waits for the final
 * result, a time limit or the end of the connection. The shared state decides whether a failure
 * rejects the opening, reaches onError or stays silent, and the teardown in end runs only once.
 */
import { randomUUID } from 'node:crypto'
import WebSocket from 'ws'
import type { AsrStreamResult, AsrUtterance } from '../../common/records/voice'
import { isRecord } from '../../common/settings/normalize'
import { errorText, logLine } from '../base/log'
import { withoutKey } from '../services/hideKey'
import { speechSocketUrl } from './address'
import { ASR_RESOURCE } from './doubaoVoice'
import {
  audioFrame,
  configFrame,
  errorDetails,
  Flags,
  lastAudioFrame,
  MessageType,
  readFrame,
  responseFailure,
  withoutKeyIn,
} from './frames'

const STREAM_ENDPOINT = '/api/v3/sauc/bigmodel_async'
/** Short, so that no screen goes on listening over a connection that hangs. */
const OPEN_TIMEOUT_MS = 12_000
const FINISH_WAIT_MS = 3000

/**
 * Bare samples carry no header, so the audio entry must match what push is given; nothing here
 * converts the rate.
 */
const CONFIG = {
  user: { uid: 'tarvo' },
  audio: { format: 'pcm', rate: 16_000, bits: 16, channel: 1 },
  request: {
    model_name: 'bigmodel',
    result_type: 'full',
    show_utterances: true,
    enable_nonstream: true,
    enable_itn: true,
    enable_punc: true,
    enable_ddc: true,
    end_window_size: 800,
    force_to_speech_time: 1000,
  },
}

interface StreamAsrEvents {
  onResult(result: AsrStreamResult): void
  /** A failure of the live session, as a sentence for the pupil. */
  onError(message: string): void
  /**
   * Comes at most once, after onError if there was one; a connection that never opened reports
   * neither, only the rejected start.
   */
  onDone(): void
}

/** Opens a live recognition; fails unless the connection really opens, so that the caller can record instead. */
export async function startStreamAsr(
  { apiKey }: { apiKey: string },
  events: StreamAsrEvents,
): Promise<StreamAsrSession> {
  const headers = {
    'X-Api-Key': apiKey,
    'X-Api-Resource-Id': ASR_RESOURCE,
    'X-Api-Request-Id': randomUUID(),
  }
  let socket: WebSocket
  try {
    socket = new WebSocket(speechSocketUrl(STREAM_ENDPOINT), { headers, perMessageDeflate: false })
  } catch (error) {
    throw new Error(connectionFailure(error, apiKey))
  }
  const session = new StreamAsrSession(socket, events, apiKey)
  await session.opened
  return session
}

const connectionFailure = (error: unknown, apiKey: string) =>
  `流式识别连接失败：${errorText(withoutKey(error, apiKey)).slice(0, 160)}`

export class StreamAsrSession {
  /** Settles once: with the open connection, or with the reason why there is none. */
  readonly opened: Promise<void>
  private state: 'opening' | 'live' | 'finishing' | 'ended' = 'opening'
  private finalSeen = false
  /**
   * The configuration frame carries number 1, so audio starts at 2.
   */
  private nextSeq = 2
  private finished?: { promise: Promise<void>; complete: () => void; timer: NodeJS.Timeout }
  /**
   * Set inside the promise's executor, which runs synchronously, so it is there before any socket
   * event can reach fail.
   */
  private rejectOpening!: (error: Error) => void

  constructor(
    private readonly socket: WebSocket,
    private readonly events: StreamAsrEvents,
    private readonly apiKey: string,
  ) {
    this.opened = new Promise((resolve, reject) => {
      const limit = setTimeout(() => this.fail('流式识别建连超时'), OPEN_TIMEOUT_MS)
      this.rejectOpening = (error) => {
        clearTimeout(limit)
        reject(error)
      }
      socket.on('open', () => {
        clearTimeout(limit)
        // The configuration has to go out before any audio, and callers get the session only after
        // the resolve below.
        socket.send(configFrame(CONFIG))
        this.state = 'live'
        logLine('asr', '流式识别已建连')
        resolve()
      })
    })
    socket.on('message', (data: Buffer) => this.receive(data))
    // A close event follows an error, but by then the state is ended, so the failure is reported
    // once.
    socket.on('error', (error) => this.fail(connectionFailure(error, apiKey)))
    socket.on('close', () => {
      if (this.state === 'opening') this.fail('流式识别连接被关闭')
      // After its last result the service closes by itself.
      else if (this.finalSeen) this.end()
      else this.fail('流式识别连接提前关闭')
    })
  }

  /** Sends 16 kHz mono 16-bit samples at once. */
  push(pcm: Uint8Array): void {
    if (this.state === 'ended' || this.socket.readyState !== WebSocket.OPEN || pcm.length === 0) return
    // The number advances only for frames really sent, so dropped or empty samples leave no gap.
    this.socket.send(audioFrame(this.nextSeq++, pcm))
  }

  /** Ends the audio and waits a moment for the last result. Every caller waits for the same end. */
  finish(): Promise<void> {
    if (this.state === 'ended') return Promise.resolve()
    if (!this.finished) {
      this.state = 'finishing'
      let complete = () => {}
      const promise = new Promise<void>((resolve) => (complete = resolve))
      // When the time runs out, end resolves the promise too, so waiting callers never see a
      // rejection.
      this.finished = { promise, complete, timer: setTimeout(() => this.end(), FINISH_WAIT_MS) }
      this.socket.send(lastAudioFrame(Buffer.alloc(0)))
    }
    return this.finished.promise
  }

  close(): void {
    this.end()
  }

  private receive(data: Buffer): void {
    const frame = readFrame(data)
    if (frame?.msgType === MessageType.error) {
      const { code, message } = withoutKeyIn(errorDetails(frame), this.apiKey)
      return this.fail(`语音识别失败（${code}）：${message.slice(0, 160)}`)
    }
    if (frame?.msgType !== MessageType.response) return
    const failure = responseFailure(frame.json)
    if (failure) {
      const { code, message } = withoutKeyIn(failure, this.apiKey)
      return this.fail(`语音识别服务端失败（${code}）：${message.slice(0, 160)}`)
    }
    const final = (frame.flags & Flags.last) !== 0
    // Delivered before the waiters are released, so whoever awaited finish already has the final
    // text.
    this.events.onResult({ ...readResult(frame.json), final })
    if (!final) return
    this.finalSeen = true
    clearTimeout(this.finished?.timer)
    this.finished?.complete()
  }

  /** Before the connection opened this fails the start. While we are ending the session, failures are its echo. */
  private fail(message: string): void {
    if (this.state === 'opening') {
      // Set before terminate, whose own error and close events then find the session ended and do
      // nothing.
      this.state = 'ended'
      this.socket.terminate()
      logLine('asr', `流式建连失败 ${message}`)
      return this.rejectOpening(new Error(message))
    }
    if (this.state === 'live') this.events.onError(message)
    this.end()
  }

  private end(): void {
    if (this.state === 'ended') return
    // Marked first, so that a close called from within onDone returns at once.
    this.state = 'ended'
    clearTimeout(this.finished?.timer)
    this.finished?.complete()
    this.socket.close()
    this.events.onDone()
  }
}

const text = (value: unknown): string => (typeof value === 'string' ? value : '')

/**
 * Missing or malformed parts become empty values: a result with only the text 今天 gives that text
 * and no utterances.
 */
function readResult(json: unknown): Omit<AsrStreamResult, 'final'> {
  const result = isRecord(json) && isRecord(json.result) ? json.result : {}
  const utterances = Array.isArray(result.utterances) ? result.utterances : []
  return { text: text(result.text), utterances: utterances.map(readUtterance) }
}

function readUtterance(value: unknown): AsrUtterance {
  const item = isRecord(value) ? value : {}
  return {
    text: text(item.text),
    startMs: Number(item.start_time) || 0,
    endMs: Number(item.end_time) || 0,
    definite: item.definite === true,
  }
}
