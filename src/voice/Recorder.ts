/** Records one utterance between two presses of a microphone button. */
import { createStore } from 'zustand'
import { frameRms, recordingOf } from './audio'
import { describeMicError, MicrophoneLine, type OpenMicrophone } from './microphone'

const BLOCK = 4096
const SHORTEST_SECONDS = 0.5
const SILENT = { opening: false, recording: false, elapsed: 0, level: 0 }

interface Recording {
  /** 16 kHz, mono, 16 bit. */
  wav: Uint8Array<ArrayBuffer>
  duration: number
}

export class Recorder {
  /** `opening` while the microphone is waited for; `elapsed` in whole seconds, `level` from 0 to 100. */
  readonly state = createStore(() => SILENT)
  readonly #line: MicrophoneLine
  #blocks: Float32Array[] = []
  #rate = 0
  /** The length of what was heard, whatever the computer's clock does meanwhile. */
  #seconds = 0

  /** `onLost` tells that the microphone is gone; what was heard until then is there for `stop`. */
  constructor(
    open?: OpenMicrophone,
    private readonly onLost = () => {},
  ) {
    this.#line = new MicrophoneLine(open)
  }

  /** Recording, or waiting for the microphone to do so. */
  get active(): boolean {
    return this.#line.wanted
  }

  /** Answers false when it was stopped before the microphone opened; fails with a sentence for the pupil. */
  async start(): Promise<boolean> {
    if (this.active) return true
    this.#blocks = []
    this.#seconds = 0
    this.state.setState({ opening: true })
    const opened = await this.#line
      .start(
        BLOCK,
        (block, rate) => this.#hear(block, rate),
        () => this.onLost(),
      )
      .catch((error) => {
        this.state.setState(SILENT)
        throw new Error(describeMicError(error), { cause: error })
      })
    if (!opened) return false
    this.state.setState({ opening: false, recording: true, elapsed: 0 })
    return true
  }

  #hear(block: Float32Array, rate: number): void {
    this.#blocks.push(block)
    this.#rate = rate
    this.#seconds += block.length / rate
    const level = Math.min(100, Math.round(frameRms(block) * 400))
    this.state.setState({ elapsed: Math.floor(this.#seconds), level })
  }

  /** Answers nothing for a press that was too short to say anything. */
  stop(): Recording | undefined {
    const duration = this.state.getState().recording ? this.#seconds : 0
    const blocks = this.#blocks
    this.cancel()
    if (duration < SHORTEST_SECONDS || !blocks.length) return undefined
    return { wav: recordingOf(blocks, this.#rate), duration }
  }

  cancel(): void {
    this.#line.close()
    this.#blocks = []
    this.state.setState(SILENT)
  }
}
