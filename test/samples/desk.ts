// What the camera above a desk and a microphone in a quiet room deliver, for Chromium's fake devices.
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { drawPage } from './drawing'
import { PAPERS } from './exercises'

const WIDTH = 1280
const HEIGHT = 960

/** A second of silence as WAV. */
function silence(): Buffer {
  const data = Buffer.alloc(44 + 32_000)
  data.write('RIFF', 0)
  data.writeUInt32LE(data.length - 8, 4)
  data.write('WAVEfmt ', 8)
  data.writeUInt32LE(16, 16)
  data.writeUInt16LE(1, 20)
  data.writeUInt16LE(1, 22)
  data.writeUInt32LE(16_000, 24)
  data.writeUInt32LE(32_000, 28)
  data.writeUInt16LE(2, 32)
  data.writeUInt16LE(16, 34)
  data.write('data', 36)
  data.writeUInt32LE(data.length - 44, 40)
  return data
}

/** The arguments that start Chromium with them; the folder is the caller's to remove. */
export async function deskDevices(sound?: Buffer): Promise<{ folder: string; args: string[] }> {
  const folder = mkdtempSync(join(tmpdir(), 'desk-'))
  const page = await sharp(await drawPage(PAPERS.pythagoras, 0, true))
    .resize({ height: HEIGHT - 40 })
    .toBuffer()
  const desk = await sharp({ create: { width: WIDTH, height: HEIGHT, channels: 3, background: '#b08a5e' } })
    .composite([{ input: page }])
    .jpeg()
    .toBuffer()
  const [video, audio] = [join(folder, 'desk.mjpeg'), join(folder, 'room.wav')]
  writeFileSync(video, desk)
  writeFileSync(audio, sound ?? silence())
  return {
    folder,
    args: [
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-video-capture=${video}`,
      `--use-file-for-fake-audio-capture=${audio}`,
    ],
  }
}
