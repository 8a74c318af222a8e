// The speech provider's frame protocol, version 1: each WebSocket message is one frame. Integers are big-endian.
import { gunzipSync, gzipSync } from 'node:zlib'
import { isRecord } from '../../common/settings/normalize'
import { hideKey } from '../services/hideKey'

export const MessageType = { config: 1, audio: 2, response: 9, error: 15 } as const

/** `last` marks the end of our audio; the service marks its last response with both bits. */
export const Flags = { sequence: 1, last: 2 } as const

const JSON_TEXT = 1
const GZIP = 1

interface Frame {
  msgType: number
  flags: number
  /** In place of a sequence number an error has its code. */
  seq?: number
  /** The payload as JSON, when it is some. */
  json?: unknown
  /** The payload bytes, decompressed where that worked. */
  raw: Buffer
}

/** A frame without `seq` has no sequence field at all. */
function buildFrame(
  messageType: number,
  flags: number,
  seq: number | undefined,
  payload: Uint8Array,
  serialization = 0,
  compression = 0,
): Buffer {
  const body = compression === GZIP ? gzipSync(payload) : payload
  const numbers = Buffer.alloc(seq === undefined ? 4 : 8)
  if (seq !== undefined) numbers.writeInt32BE(seq)
  numbers.writeUInt32BE(body.length, numbers.length - 4)
  const header = [0x11, (messageType << 4) | flags, (serialization << 4) | compression, 0]
  return Buffer.concat([Buffer.from(header), numbers, body])
}

export function configFrame(config: object): Buffer {
  const text = Buffer.from(JSON.stringify(config))
  return buildFrame(MessageType.config, Flags.sequence, 1, text, JSON_TEXT, GZIP)
}

/** The service takes compressed audio only. */
export function audioFrame(seq: number, pcm: Uint8Array): Buffer {
  return buildFrame(MessageType.audio, Flags.sequence, seq, pcm, 0, GZIP)
}

/** Without a sequence field: the service would take it for the payload's size. */
export function lastAudioFrame(pcm: Uint8Array): Buffer {
  return buildFrame(MessageType.audio, Flags.last, undefined, pcm, 0, GZIP)
}

/** Reads a frame of the service; undefined when the bytes are too few to be one. */
export function readFrame(buf: Buffer): Frame | undefined {
  if (buf.length < 4) return undefined
  const header = (buf[0]! & 0x0f) * 4
  const msgType = buf[1]! >> 4
  const flags = buf[1]! & 0x0f
  const numbered = (flags & 0b11) !== 0 || msgType === MessageType.error
  const sizeAt = header + (numbered ? 4 : 0)
  if (buf.length < sizeAt + 4) return undefined
  const size = buf.readUInt32BE(sizeAt)
  const payload = buf.subarray(sizeAt + 4, sizeAt + 4 + size)
  const raw = (buf[2]! & 0x0f) === GZIP ? gunzipped(payload) : payload
  return {
    msgType,
    flags,
    seq: numbered ? buf.readInt32BE(header) : undefined,
    json: parsed(raw.toString('utf8')),
    raw,
  }
}

function gunzipped(bytes: Buffer): Buffer {
  try {
    return gunzipSync(bytes)
  } catch {
    return bytes
  }
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text) as unknown
  } catch {
    return undefined
  }
}

export function isAsrFinalFrame(flags: number, seq?: number): boolean {
  return (flags & Flags.last) !== 0 || (seq !== undefined && seq < 0)
}

const textOf = (value: unknown): string =>
  isRecord(value) && typeof value.text === 'string' ? value.text : ''
const joined = (items: unknown): string => (Array.isArray(items) ? items.map(textOf).join('') : '')

/** The recognised text of one response; the lists are the form of older services. */
export function extractAsrText(json: unknown): string {
  if (!isRecord(json)) return ''
  const { result } = json
  const utterances = isRecord(result) ? result.utterances : undefined
  return textOf(result) || joined(result) || joined(utterances) || textOf(json)
}

export interface ServiceFailure {
  code: string
  /** Empty when the service gave no readable reason. */
  message: string
}

const NORMAL = 1000

const reason = (json: unknown, fields: string[]): string => {
  if (!isRecord(json)) return ''
  const texts = fields.map((field) => json[field])
  return texts.find((text): text is string => typeof text === 'string' && text.trim() !== '')?.trim() ?? ''
}

/** A failure that quotes no key; to be made before anything is cut off, logged or thrown. */
export const withoutKeyIn = ({ code, message }: ServiceFailure, key: string): ServiceFailure => ({
  code: hideKey(code, key),
  message: hideKey(message, key),
})

/** What an error frame says, as a text or inside JSON. */
export function errorDetails({ seq, json, raw }: Frame): ServiceFailure {
  const message = isRecord(json) ? reason(json, ['error', 'message']) : raw.toString('utf8').trim()
  return { code: String(seq), message }
}

/** A response can carry a failure in place of a result. */
export function responseFailure(json: unknown): ServiceFailure | undefined {
  if (!isRecord(json) || json.code === undefined || json.code === null || json.code === NORMAL)
    return undefined
  return { code: String(json.code), message: reason(json, ['message', 'error']) }
}
