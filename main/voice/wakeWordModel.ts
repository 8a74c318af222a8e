/** The wake word and the files of its model. How easily it answers is set in wakeWordEngine.ts. */
import fs from 'node:fs'
import path from 'node:path'
import { readText } from '../base/files'

export const WAKE_WORD_TEXT = '青禾青禾'
/** In the model's tokens: initials and finals with their tone. */
export const WAKE_WORD_PINYIN = 'q īng h é q īng h é'

/** Fixed by the model's training, for every frame. */
export const SAMPLE_RATE = 16_000

export const REQUIRED_FILES = ['encoder.onnx', 'decoder.onnx', 'joiner.onnx', 'tokens.txt']

export interface ModelFiles {
  encoder: string
  decoder: string
  joiner: string
  tokens: string
}

const QUANTISED = '.int8.'

/** Picks the model files by name, so that a model is changed by dropping other files into the folder. */
export function resolveModelFiles(modelDir: string): ModelFiles | undefined {
  const names = fs.readdirSync(modelDir)
  const pick = (kind: string, quantised: boolean): string | undefined => {
    const found = names
      .filter((name) => name.startsWith(`${kind}-`) && name.endsWith('.onnx'))
      .map((name) => ({
        name,
        preferred: name.includes(QUANTISED) === quantised,
        chunk16: name.includes('chunk-16'),
        size: fs.statSync(path.join(modelDir, name)).size,
      }))
      .sort(
        (a, b) =>
          Number(b.preferred) - Number(a.preferred) ||
          Number(b.chunk16) - Number(a.chunk16) ||
          // Newer releases of a model are larger, and usually better.
          b.size - a.size,
      )
    const plain = `${kind}.onnx`
    return found[0]?.name ?? (names.includes(plain) ? plain : undefined)
  }
  const encoder = pick('encoder', true)
  // Decoders come in full precision only.
  const decoder = pick('decoder', false)
  const joiner = pick('joiner', true)
  if (!names.includes('tokens.txt') || !encoder || !decoder || !joiner) return undefined
  return { encoder, decoder, joiner, tokens: 'tokens.txt' }
}

/** An empty file or an unknown token would end the engine's process without a word. */
export function checkModel(modelDir: string, files: ModelFiles): void {
  for (const name of Object.values(files) as string[]) {
    if (fs.statSync(path.join(modelDir, name)).size === 0) throw new Error(`${name} 是空文件`)
  }
  const lines = fs.readFileSync(path.join(modelDir, files.tokens), 'utf8').split(/\r?\n/)
  const known = new Set(lines.map((line) => line.split(/\s/)[0]))
  const missing = WAKE_WORD_PINYIN.split(' ').find((token) => !known.has(token))
  if (missing) throw new Error(`${files.tokens} 里没有唤醒词的音节「${missing}」`)
}

/** Writes the wake phrase for the engine, unless the file holds it already. */
export function writeKeywordsFile(file: string): void {
  const line = `${WAKE_WORD_PINYIN} @${WAKE_WORD_TEXT}\n`
  if (readText(file) === line) return
  fs.mkdirSync(path.dirname(file), { recursive: true })
  fs.writeFileSync(file, line)
}
