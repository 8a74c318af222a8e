// What the tests of speech share: the page, the stand-in speech service and both service keys.
import { onTestFinished, vi } from 'vitest'
import { startSpeechService, type SpeechService } from '../../test/services/speech'
import { openTestBed, type TestBed } from '../testing/testBed'
import { wrapPcmWav } from './wav'

export interface VoiceBed extends TestBed {
  speech: SpeechService
}

export async function openVoiceBed(): Promise<VoiceBed> {
  const bed = await openTestBed()
  bed.configure({ voiceApiKey: 'voice-key' })
  const speech = await startSpeechService()
  vi.stubEnv('SPEECH_SERVICE', speech.url)
  onTestFinished(async () => {
    vi.unstubAllEnvs()
    await speech.close()
  })
  return { ...bed, speech }
}

/** Samples that differ from each other, so that a lost or doubled one shows. */
export function pcmOf(seconds: number, rate = 16_000): Buffer {
  const pcm = Buffer.alloc(Math.round(seconds * rate) * 2)
  for (let at = 0; at < pcm.length; at += 2) pcm.writeInt16LE(((at / 2) * 7) % 30_000, at)
  return pcm
}

export const recording = (seconds: number, rate = 16_000): Buffer => wrapPcmWav(pcmOf(seconds, rate), rate)
