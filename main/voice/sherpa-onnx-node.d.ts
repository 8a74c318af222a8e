/** What we use of the package, which brings no types of its own. */
declare module 'sherpa-onnx-node' {
  export interface KeywordSpotterConfig {
    featConfig: { sampleRate: number; featureDim: number }
    modelConfig: {
      transducer: { encoder: string; decoder: string; joiner: string }
      tokens: string
      numThreads: number
      provider: string
      debug: boolean
    }
    /**
     * The keywords themselves, not a path. Their size is counted in bytes: in UTF-8 「今天」 has 6,
     * though its string length is 2.
     */
    keywordsBuf: string
    /** In bytes. */
    keywordsBufSize: number
    keywordsScore: number
    keywordsThreshold: number
    maxActivePaths: number
    numTrailingBlanks: number
  }

  export interface KeywordStream {
    acceptWaveform(audio: { sampleRate: number; samples: Float32Array }): void
  }

  export class KeywordSpotter {
    constructor(config: KeywordSpotterConfig)
    createStream(): KeywordStream
    /**
     * To be asked before each `decode`, which needs enough audio waiting in the stream.
     */
    isReady(stream: KeywordStream): boolean
    decode(stream: KeywordStream): void
    reset(stream: KeywordStream): void
    /**
     * Callers must handle both forms, and an object without a keyword.
     */
    getResult(stream: KeywordStream): { keyword?: string } | string
  }
}
