// Runs in the engine's own process, where there is no 'electron' to import.
import fs from 'node:fs'
import { createRequire } from 'node:module'
import type * as Sherpa from 'sherpa-onnx-node'
import { checkModel, REQUIRED_FILES, resolveModelFiles, SAMPLE_RATE, type ModelFiles } from './wakeWordModel'

/** Boost of the keyword: higher fires more easily, and more often falsely. */
const KEYWORDS_SCORE = 2.0
const KEYWORDS_THRESHOLD = 0.25
const MAX_ACTIVE_PATHS = 4
/** Fires as soon as the phrase ends. */
const NUM_TRAILING_BLANKS = 1
const NUM_THREADS = 2

/** `files` names the model when this start opened the stream; a running engine just goes on. */
export type StartReply = { ok: true; files?: ModelFiles } | { ok: false; reason: string }

/** Spots the wake phrase. The model is loaded once and stays, since a call falls asleep and wakes many times. */
export class WakeDetector {
  private spotter?: Sherpa.KeywordSpotter
  private stream?: Sherpa.KeywordStream

  constructor(
    private readonly modelDir: string,
    private readonly keywordsFile: string,
  ) {}

  get ready(): boolean {
    return this.stream !== undefined
  }

  start(): StartReply {
    if (this.ready) return { ok: true }
    const files = resolveModelFiles(this.modelDir)
    if (!files) {
      return { ok: false, reason: `唤醒模型不完整（缺 ${REQUIRED_FILES.join('/')}）：${this.modelDir}` }
    }
    try {
      this.spotter ??= this.load(files)
      this.stream = this.spotter.createStream()
      return { ok: true, files }
    } catch (error) {
      this.spotter = undefined
      return { ok: false, reason: `唤醒模型加载失败：${(error as Error).message}` }
    }
  }

  /** Answers the keyword when this frame completed it, else an empty text. */
  feed(samples: Float32Array): string {
    const { spotter, stream } = this
    if (!spotter || !stream) return ''
    stream.acceptWaveform({ sampleRate: SAMPLE_RATE, samples })
    let keyword = ''
    while (!keyword && spotter.isReady(stream)) {
      spotter.decode(stream)
      keyword = readKeyword(spotter, stream)
    }
    // Else the same utterance would fire again.
    if (keyword) this.reset()
    return keyword
  }

  reset(): void {
    if (this.stream) this.spotter?.reset(this.stream)
  }

  stop(): void {
    this.stream = undefined
  }

  private load(files: ModelFiles): Sherpa.KeywordSpotter {
    checkModel(this.modelDir, files)
    const { KeywordSpotter } = createRequire(__filename)('sherpa-onnx-node') as typeof Sherpa
    // On Windows the library may not find a path with Chinese characters in it, such as a user’s folder. So it gets
    // bare file names, and the keywords themselves.
    process.chdir(this.modelDir)
    const keywordsBuf = fs.readFileSync(this.keywordsFile, 'utf8')
    return new KeywordSpotter({
      featConfig: { sampleRate: SAMPLE_RATE, featureDim: 80 },
      modelConfig: {
        transducer: { encoder: files.encoder, decoder: files.decoder, joiner: files.joiner },
        tokens: files.tokens,
        numThreads: NUM_THREADS,
        provider: 'cpu',
        debug: false,
      },
      keywordsBuf,
      keywordsBufSize: Buffer.byteLength(keywordsBuf),
      keywordsScore: KEYWORDS_SCORE,
      keywordsThreshold: KEYWORDS_THRESHOLD,
      maxActivePaths: MAX_ACTIVE_PATHS,
      numTrailingBlanks: NUM_TRAILING_BLANKS,
    })
  }
}

function readKeyword(spotter: Sherpa.KeywordSpotter, stream: Sherpa.KeywordStream): string {
  try {
    const result = spotter.getResult(stream)
    return (typeof result === 'string' ? result : result.keyword) ?? ''
  } catch {
    // An empty result may not be readable.
    return ''
  }
}
