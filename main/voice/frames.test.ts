/*
 * Pins the binary frames of the speech service byte by byte, and how replies are read as text, as
 * final or as failures. Outgoing frames are taken apart at fixed offsets, while incoming ones are
 * built by the frame helper from a hex header, a big-endian length and a payload. The remaining
 * cases hand plain values to the functions that judge a reply.
 */
import { gunzipSync, gzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import {
  configFrame,
  errorDetails,
  extractAsrText,
  isAsrFinalFrame,
  lastAudioFrame,
  readFrame,
  responseFailure,
} from './frames'

test('the last frame has no sequence number, and carries compressed nothing rather than nothing', () => {
  const config = configFrame({ a: '你好' })
  expect(config.toString('hex', 0, 8)).toBe('1111110000000001')
  // Header, sequence number and size take four bytes each, so the payload starts at 12; without
  // the number it starts at 8.
  expect(config.readUInt32BE(8)).toBe(config.length - 12)
  expect(gunzipSync(config.subarray(12)).toString()).toBe('{"a":"你好"}')

  const last = lastAudioFrame(Buffer.alloc(0))
  expect(last.toString('hex', 0, 4)).toBe('11220100')
  expect(last.readUInt32BE(4)).toBe(last.length - 8)
  expect(gunzipSync(last.subarray(8))).toHaveLength(0)
})

const frame = (head: string, payload: Uint8Array, size = payload.length) => {
  const length = Buffer.alloc(4)
  length.writeUInt32BE(size)
  return Buffer.concat([Buffer.from(head, 'hex'), length, payload])
}

test('frames are read with longer headers, short payloads and payloads that are not what they say', () => {
  // Nothing at all, a header cut short, and a size field that lacks its last byte.
  for (const short of ['', '119110', '1191100000000001000000']) {
    expect(readFrame(Buffer.from(short, 'hex'))).toBeUndefined()
  }
  expect(readFrame(frame('11931100fffffffe', gzipSync('{"a":1}')))).toMatchObject({
    msgType: 9,
    flags: 3,
    seq: -2,
    json: { a: 1 },
  })
  // The low half of the first byte counts the header in four-byte words: 2 means eight bytes.
  const longHeader = readFrame(frame('1290100000000000', Buffer.from('[1]')))
  expect(longHeader).toMatchObject({ json: [1], seq: undefined })
  // The size claims 900 bytes but five arrive, and raw keeps those five.
  const cut = readFrame(frame('11b00100', Buffer.from('sound'), 900))
  expect(cut).toMatchObject({ json: undefined, raw: Buffer.from('sound') })
})

test('the service marks its last response by a flag or a negative number', () => {
  expect([isAsrFinalFrame(3, 9), isAsrFinalFrame(0, -1), isAsrFinalFrame(1, 4)]).toEqual([true, true, false])
})

// The result's own text wins, then its joined utterances, then the outer text.
test.each([
  [{ result: { text: '今天', utterances: [{ text: '别的' }] } }, '今天'],
  [{ result: [{ text: '今天' }, {}, { text: '天气怎么样？' }] }, '今天天气怎么样？'],
  [{ result: { text: '', utterances: [{ text: '一' }, { text: '二' }] } }, '一二'],
  [{ result: { text: '' }, text: '外面' }, '外面'],
  [{ result: { text: '' } }, ''],
  [undefined, ''],
])('the text of %j is “%s”', (json, text) => expect(extractAsrText(json)).toBe(text))

test.each([
  ['a text', '11f00000', Buffer.from(' 并发超限\n'), '并发超限'],
  ['packed JSON', '11f01100', gzipSync('{"error":"","message":"未开通"}'), '未开通'],
  ['JSON without a reason', '11f01000', Buffer.from('{"reqid":"1"}'), ''],
])('an error frame has its code first, and %s behind the size', (_, header, payload, message) => {
  // 02aea541 is 45000001.
  expect(errorDetails(readFrame(frame(`${header}02aea541`, payload))!)).toEqual({ code: '45000001', message })
})

test('a response fails by any code but 1000', () => {
  expect(responseFailure({ code: 1000, message: 'Success' })).toBeUndefined()
  expect(responseFailure({ result: {} })).toBeUndefined()
  expect(responseFailure({ code: 1013, error: ' 没有声音 ' })).toEqual({ code: '1013', message: '没有声音' })
})
