export interface Wav {
  /** The samples as they stand in the file. */
  pcm: Buffer
  sampleRate: number
  channels: number
  bits: number
}

/** The chunks of a WAV in their order; `size` is the declared one. */
export function* chunksOf(wav: Buffer): Generator<{ id: string; start: number; size: number }> {
  for (let at = 12; at + 8 <= wav.length;) {
    const size = wav.readUInt32LE(at + 4)
    const start = at + 8
    yield { id: wav.toString('latin1', at, at + 4), start, size }
    at = start + size + (size % 2)
  }
}

/** Reads a WAV by its chunks: taking the header for 44 bytes would send other chunks as sound. */
export function parseWav(buf: Buffer): Wav {
  const wav: Wav = { pcm: Buffer.from(buf), sampleRate: 16_000, channels: 1, bits: 16 }
  const id = (at: number) => buf.toString('latin1', at, at + 4)
  if (buf.length <= 12 || id(0) !== 'RIFF' || id(8) !== 'WAVE') return wav
  for (const { id, start, size } of chunksOf(buf)) {
    if (id === 'fmt ') {
      wav.channels = buf.readUInt16LE(start + 2)
      wav.sampleRate = buf.readUInt32LE(start + 4)
      wav.bits = buf.readUInt16LE(start + 14)
    }
    if (id === 'data') {
      wav.pcm = Buffer.from(buf.subarray(start, start + size))
      break
    }
  }
  return wav
}

export const bytesPerSecond = ({ sampleRate, channels, bits }: Omit<Wav, 'pcm'>): number =>
  (sampleRate * channels * bits) / 8

/** Puts the standard header before raw samples, so that a player knows their rate. */
export function wrapPcmWav(
  pcm: Uint8Array,
  sampleRate: number,
  channels = 1,
  bits = 16,
): Buffer<ArrayBuffer> {
  const header = Buffer.alloc(44)
  header.write('RIFF', 0)
  header.writeUInt32LE(36 + pcm.length, 4)
  header.write('WAVEfmt ', 8)
  header.writeUInt32LE(16, 16)
  header.writeUInt16LE(1, 20) // integer PCM
  header.writeUInt16LE(channels, 22)
  header.writeUInt32LE(sampleRate, 24)
  header.writeUInt32LE(bytesPerSecond({ sampleRate, channels, bits }), 28)
  header.writeUInt16LE((channels * bits) / 8, 32)
  header.writeUInt16LE(bits, 34)
  header.write('data', 36)
  header.writeUInt32LE(pcm.length, 40)
  return Buffer.concat([header, pcm])
}
