/*
 * Checks the WAV reader against files made by the writer, altered or cut short, and checks the
 * writer's header byte by byte.
 */
import { expect, test } from 'vitest'
import { parseWav, wrapPcmWav } from './wav'

const pcm = Buffer.from([1, 2, 3, 4])

test('samples are found behind other chunks, whose odd sizes are padded', () => {
  const wav = wrapPcmWav(pcm, 24_000, 2, 8)
  const extra = Buffer.concat([Buffer.from('LIST\x03\0\0\0abc\0', 'latin1')])
  // LIST declares 3 bytes at offset 36, so the reader steps 8 + 3 + 1 pad byte to find data at 48.
  // The trailing text lies beyond the declared data size.
  const long = Buffer.concat([wav.subarray(0, 36), extra, wav.subarray(36), Buffer.from('tail')])
  for (const file of [wav, long]) {
    expect(parseWav(file)).toEqual({ pcm, sampleRate: 24_000, channels: 2, bits: 8 })
  }
})

test('bytes without a header count as the usual samples', () => {
  expect(parseWav(pcm)).toEqual({ pcm, sampleRate: 16_000, channels: 1, bits: 16 })
  // With 30 bytes left, channels and rate can still be read, but bits stand at offset 34.
  const cut = wrapPcmWav(pcm, 16_000).subarray(0, 30)
  expect(() => parseWav(cut)).toThrow(RangeError)
})

test('the header written is the standard one', () => {
  const header = wrapPcmWav(Buffer.alloc(0), 24_000)
  expect(header.toString('latin1')).toBe(
    'RIFF\x24\0\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0\xc0\x5d\0\0\x80\xbb\0\0\x02\0\x10\0data\0\0\0\0',
  )
})
