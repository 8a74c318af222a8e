/** Sound as the page handles it: mono float samples, and the 16 kHz forms in which it leaves. */
export const SPEECH_RATE = 16_000

/**
 * Each output sample lies at `i * ratio` in the input and mixes its two neighbours by distance:
 * from 44100 to 16000, sample 1 lies at 2.756 and takes 0.244 of sample 2 and 0.756 of sample 3.
 * Equal rates give back the same array, not a copy.
 */
export function resampleLinear(samples: Float32Array, fromRate: number, toRate: number): Float32Array {
  if (fromRate === toRate) return samples
  const ratio = fromRate / toRate
  const out = new Float32Array(Math.round(samples.length / ratio))
  for (let i = 0; i < out.length; i++) {
    const at = i * ratio
    const before = Math.floor(at)
    const part = at - before
    // Going up in rate, the last positions lie behind the last sample: two samples doubled end at
    // 1.5. Without the limit the missing neighbour would make that NaN.
    const after = Math.min(before + 1, samples.length - 1)
    out[i] = samples[before]! * (1 - part) + samples[after]! * part
  }
  return out
}

/** Loudness of a frame. */
export function frameRms(frame: Float32Array): number {
  let sum = 0
  for (let i = 0; i < frame.length; i++) sum += frame[i]! * frame[i]!
  // An empty frame counts as silence, 0, instead of dividing by zero.
  return Math.sqrt(sum / Math.max(1, frame.length))
}

function joinFrames(frames: readonly Float32Array[]): Float32Array {
  const joined = new Float32Array(frames.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const frame of frames) {
    joined.set(frame, at)
    at += frame.length
  }
  return joined
}

function writePcm16(view: DataView, offset: number, samples: Float32Array): void {
  for (let i = 0; i < samples.length; i++) {
    const value = Math.max(-1, Math.min(1, samples[i]!))
    // 16 bits reach from -32768 to 32767, so each sign has its own factor; 1 times 32768 would
    // wrap round to the most negative value.
    view.setInt16(offset + i * 2, value < 0 ? value * 32_768 : value * 32_767, true)
  }
}

export function toPcm16(frame: Float32Array): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(frame.length * 2)
  writePcm16(new DataView(bytes.buffer), 0, frame)
  return bytes
}

const HEADER = 44

/**
 * Writes one channel of 16-bit PCM behind the header. `rate` is only noted there: samples of
 * another rate must be resampled before.
 */
export function encodeWav16(samples: Float32Array, rate = SPEECH_RATE): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(HEADER + samples.length * 2)
  const view = new DataView(bytes.buffer)
  const text = (at: number, chars: string) => {
    for (let i = 0; i < chars.length; i++) bytes[at + i] = chars.charCodeAt(i)
  }
  text(0, 'RIFF')
  // The size leaves out the first eight bytes: 100 samples make 244 bytes, and 236 stands here.
  view.setUint32(4, bytes.length - 8, true)
  text(8, 'WAVEfmt ')
  view.setUint32(16, 16, true)
  view.setUint16(20, 1, true)
  view.setUint16(22, 1, true)
  view.setUint32(24, rate, true)
  view.setUint32(28, rate * 2, true)
  view.setUint16(32, 2, true)
  view.setUint16(34, 16, true)
  text(36, 'data')
  view.setUint32(40, samples.length * 2, true)
  writePcm16(view, HEADER, samples)
  return bytes
}

/** Frames of any rate as the recording that recognition expects. */
export const recordingOf = (frames: readonly Float32Array[], rate: number): Uint8Array<ArrayBuffer> =>
  encodeWav16(resampleLinear(joinFrames(frames), rate, SPEECH_RATE))
