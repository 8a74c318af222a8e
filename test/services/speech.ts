// Stands in for the speech provider: recognition of a recording and live recognition over WebSockets, and synthesis.
import { createHash } from 'node:crypto'
import type { IncomingHttpHeaders, ServerResponse } from 'node:http'
import type { Duplex } from 'node:stream'
import { gunzipSync, gzipSync } from 'node:zlib'
import { WebSocketServer, type WebSocket } from 'ws'
import { LiveListener, hearRecording, pupilSpeaks, speak } from './speechSamples'
import { sendJson, startService, type Service } from './service'

/** A frame as the client sent it. */
export interface SentFrame {
  kind: 'config' | 'audio' | 'last'
  /** The frame's first four bytes. */
  header: Buffer
  seq?: number
  /** Decompressed. */
  payload: Buffer
}

/** One recognition, from the handshake to the end of its connection. */
export interface Recognition {
  live: boolean
  headers: IncomingHttpHeaders
  frames: SentFrame[]
  /** The content of the configuration frame. */
  config?: unknown
  /** All samples received so far. */
  readonly audio: Buffer
  closed: boolean
  socket: WebSocket
  /** Answers with a result; the service sends the whole text each time. */
  respond(result: string | object, last?: boolean): void
  /** Answers with any JSON text in place of a result. */
  send(json: object, last?: boolean): void
  /** Refuses inside the open connection. */
  refuse(code: number, reason: string | object): void
}

export type Synthesis = { status?: number; headers?: Record<string, string>; body: string } | 'stall'

export interface SpeechService extends Service {
  /** Every recognition so far, oldest first. */
  recognitions: Recognition[]
  /** Speaks first, in the same packet that opens the connection. */
  greet?: (recognition: Recognition) => void
  /** Scripts what each frame gets; without a script the service listens like the real one. */
  hear?: (frame: SentFrame, recognition: Recognition) => void
  /** Scripts the answer to a synthesis; without a script the text is really sounded. */
  say?: Synthesis
  /** Refuses the handshake with a status, or never answers it. */
  handshake?: number | 'stall'
  /** Lets the handshakes go through that were held up, and answers how many were since the start. */
  release(): number
  /** When set, every other key is refused. */
  key?: string
}

interface Spoken {
  text: string
  /** JSON; what stands in brackets is said only when it asks for that. */
  additions?: string
  audio_params: { format: string; sample_rate: number }
}

const PATHS = { '/api/v3/sauc/bigmodel_nostream': false, '/api/v3/sauc/bigmodel_async': true }

export async function startSpeechService(): Promise<SpeechService> {
  const next = pupilSpeaks()
  /** Sound that came from here is recognised again, as the connection test expects. */
  const spoken = new Map<string, string>()
  const sockets = new Set<Duplex>()
  const held: (() => void)[] = []
  let released = 0
  const webSockets = new WebSocketServer({ noServer: true })

  const service = await startService((request, response) => {
    if (request.path !== '/api/v3/tts/unidirectional')
      return sendJson(response, { message: 'not found' }, 404)
    if (speech.key && request.headers['x-api-key'] !== speech.key) {
      return sendJson(response, { message: 'invalid api key' }, 401)
    }
    if (speech.say === 'stall') return
    if (speech.say) {
      response.writeHead(speech.say.status ?? 200, speech.say.headers)
      return void response.end(speech.say.body)
    }
    const { text, additions = '{}', audio_params } = (request.json as { req_params: Spoken }).req_params
    const isWhole = /"max_length_to_filter_parenthesis":0\b/.test(additions)
    const wav = speak(isWhole ? text : text.replace(/（.*?）|\(.*?\)/g, ''), 0, audio_params.sample_rate)
    spoken.set(digest(wav.subarray(44)), text)
    sendAudio(response, wav, audio_params.format)
  })

  service.server.on('upgrade', (request, socket, head) => {
    sockets.add(socket)
    socket.on('close', () => sockets.delete(socket)).on('error', () => {})
    const live = PATHS[request.url as keyof typeof PATHS]
    const wrongKey = speech.key && request.headers['x-api-key'] !== speech.key
    const status = live === undefined ? 404 : wrongKey ? 401 : speech.handshake
    const accept = () => {
      socket.cork()
      webSockets.handleUpgrade(request, socket, head, (open) => listen(open, request.headers, live))
      socket.uncork()
    }
    if (status === 'stall') held.push(accept)
    else if (status) socket.end(`HTTP/1.1 ${status} Refused\r\nConnection: close\r\n\r\n`)
    else accept()
  })

  function listen(socket: WebSocket, headers: IncomingHttpHeaders, live: boolean): void {
    let seq = 1
    const send = (json: object, last = false) => socket.send(response(seq++, json, last))
    const recognition: Recognition = {
      live,
      headers,
      frames: [],
      get audio() {
        const sound = recognition.frames.filter(({ kind }) => kind !== 'config')
        return Buffer.concat(sound.map(({ payload }) => payload))
      },
      closed: false,
      socket,
      send,
      respond: (result, last) =>
        send({ result: typeof result === 'string' ? { text: result } : result }, last),
      refuse: (code, reason) => socket.send(errorFrame(code, reason)),
    }
    speech.recognitions.push(recognition)
    speech.greet?.(recognition)
    const natural = live ? new LiveListener(next) : undefined
    socket.on('close', () => (recognition.closed = true))
    socket.on('message', (data: Buffer) => {
      const frame = readSentFrame(data)
      recognition.frames.push(frame)
      if (frame.kind === 'config') recognition.config = JSON.parse(frame.payload.toString())
      if (speech.hear) return speech.hear(frame, recognition)
      if (rateOf(recognition) !== 16_000) return recognition.refuse(45000001, 'unsupported sample rate')
      const last = frame.kind === 'last'
      if (natural)
        recognition.respond(natural.hear(frame.kind === 'config' ? undefined : frame.payload), last)
      else recognition.respond(last ? recognised(recognition) : '', last)
      if (last) socket.close()
    })
  }

  const recognised = ({ audio }: Recognition) =>
    spoken.get(digest(audio)) ?? hearRecording(audio, 16_000, next)

  const { close } = service
  const speech: SpeechService = Object.assign(service, {
    recognitions: [],
    release: () => {
      for (const accept of held.splice(0)) {
        accept()
        released++
      }
      return released
    },
    close: () => {
      for (const socket of sockets) socket.destroy()
      return close()
    },
  })
  return speech
}

const rateOf = ({ config }: Recognition) => (config as { audio: { rate: number } }).audio.rate
const digest = (pcm: Buffer) => createHash('sha1').update(pcm).digest('hex')

/** The last frame has no sequence number, unlike what the service itself sends. */
function readSentFrame(data: Buffer): SentFrame {
  const kind = ({ 0x11: 'config', 0x21: 'audio', 0x22: 'last' } as const)[data[1]!]
  if (data[0] !== 0x11 || !kind) throw new Error(`unknown frame ${data.toString('hex', 0, 4)}`)
  const sizeAt = kind === 'last' ? 4 : 8
  const body = data.subarray(sizeAt + 4)
  if (data.readUInt32BE(sizeAt) !== body.length) throw new Error('declared size differs from the body')
  return {
    kind,
    header: data.subarray(0, 4),
    seq: kind === 'last' ? undefined : data.readInt32BE(4),
    payload: gunzipSync(body),
  }
}

function response(seq: number, json: object, last: boolean): Buffer {
  const body = gzipSync(JSON.stringify(json))
  const head = Buffer.from([0x11, last ? 0x93 : 0x91, 0x11, 0, 0, 0, 0, 0, 0, 0, 0, 0])
  head.writeInt32BE(seq, 4)
  head.writeUInt32BE(body.length, 8)
  return Buffer.concat([head, body])
}

function errorFrame(code: number, reason: string | object): Buffer {
  const body = gzipSync(typeof reason === 'string' ? reason : JSON.stringify(reason))
  const head = Buffer.from([0x11, 0xf0, 0x11, 0, 0, 0, 0, 0, 0, 0, 0, 0])
  head.writeUInt32BE(code, 4)
  head.writeUInt32BE(body.length, 8)
  return Buffer.concat([head, body])
}

const PIECE = 48_000

/** One line of JSON for each piece of sound, and one that ends it. As WAV each piece has a header. */
function sendAudio(response: ServerResponse, wav: Buffer, format: string): void {
  const header = wav.subarray(0, format === 'wav' ? 44 : 0)
  for (let at = 44; at < wav.length; at += PIECE) {
    const data = Buffer.concat([header, wav.subarray(at, at + PIECE)]).toString('base64')
    response.write(`${JSON.stringify({ code: 0, message: '', data })}\n`)
  }
  response.end(`${JSON.stringify({ code: 20_000_000, message: 'ok', data: null })}\n`)
}
