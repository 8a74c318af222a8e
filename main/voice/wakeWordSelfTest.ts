import fs from 'node:fs'
import { errorText, logLine } from '../base/log'
import { makeDetector, writeKeywords } from './wakeWord'
import { SAMPLE_RATE, WAKE_WORD_TEXT } from './wakeWordModel'
import { chunksOf } from './wav'

const FRAME = 2048
/** The model reports a keyword only after some more audio. */
const SILENCE = 9600

const log = (verdict: string) => logLine('kws-selftest', verdict)

/** Lets the engine hear a 16 kHz recording and writes what it heard to the main log. Never fails. */
export async function wakeWordSelfTest(file: string, script?: string): Promise<void> {
  const detector = makeDetector(script)
  try {
    const samples = readRecording(fs.readFileSync(file))
    const length = (samples.length / SAMPLE_RATE).toFixed(2)
    writeKeywords()
    const started = await detector.start()
    if (!started.ok) return log(`❌ 引擎启动失败：${started.reason}`)

    const heard = new Float32Array(samples.length + SILENCE)
    heard.set(samples)
    for (let at = 0; at < heard.length; at += FRAME) {
      const keyword = await detector.feed(heard.slice(at, at + FRAME))
      if (!keyword) continue
      return log(`🎯 命中「${keyword}」@${(at / SAMPLE_RATE).toFixed(2)}s（音频 ${length}s）`)
    }
    log(`（未命中）音频 ${length}s，词=${WAKE_WORD_TEXT}`)
  } catch (error) {
    log(`❌ ${errorText(error)}`)
  } finally {
    detector.end()
  }
}

/** The first channel of a 16-bit WAV. */
function readRecording(wav: Buffer): Float32Array {
  if (wav.toString('latin1', 0, 4) !== 'RIFF') throw new Error('不是 WAV 文件')
  const channels = wav.readUInt16LE(22)
  for (const { id, start, size } of chunksOf(wav)) {
    if (id !== 'data') continue
    // Recorders that stream leave the size at 0.
    const data = wav.subarray(start, size === 0 ? undefined : start + size)
    const frames = Math.floor(data.length / 2 / channels)
    return Float32Array.from({ length: frames }, (_, i) => data.readInt16LE(i * channels * 2) / 32_768)
  }
  throw new Error('WAV 缺少 data 块')
}
