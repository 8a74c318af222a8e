// What the camera above a desk and a microphone in a quiet room deliver, for Chromium's fake devices.
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { speak } from '../services/speechSamples'
import { drawPage } from './drawing'
import { PAPERS } from './exercises'

const WIDTH = 1280
const HEIGHT = 960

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
  writeFileSync(audio, sound ?? speak('', 1))
  return {
    folder,
    args: [
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-video-capture=${video}`,
      `--use-file-for-fake-audio-capture=${audio}`,
    ],
  }
}
