/** Speaking into a text field: one press begins, the next one turns what was said into text. */
import { createStore } from 'zustand'
import { bridge } from '../bridge'
import { getChatSessions } from '../conversation/sessions'
import { askTakeover, requestVoice } from './hold'
import type { OpenMicrophone } from './microphone'
import { Recorder } from './Recorder'

interface DictationOptions {
  /** Gets the words, trimmed; an empty text when nothing was understood. */
  onText: (text: string) => void
  /** The microphone didn't open, or the recognition failed. */
  onFailure: (error: unknown) => void
}

export class Dictation {
  readonly state = createStore<{ phase: 'idle' | 'recording' | 'recognising' }>(() => ({ phase: 'idle' }))
  readonly recorder: Recorder
  #options: DictationOptions = { onText: () => {}, onFailure: () => {} }
  /** Raised by every press and by leaving, so that nothing late begins or arrives. */
  #turn = 0

  constructor(
    readonly key: string,
    open?: OpenMicrophone,
  ) {
    this.recorder = new Recorder(open)
  }

  update(options: DictationOptions): void {
    this.#options = options
  }

  async toggle(): Promise<void> {
    const { phase } = this.state.getState()
    if (phase === 'recognising') return
    if (phase === 'recording') return this.#finish()
    const turn = ++this.#turn
    if (!(await requestVoice(this.key, 'speak', askTakeover, () => this.cancel()))) return
    if (turn !== this.#turn) return this.#release()
    this.state.setState({ phase: 'recording' })
    try {
      await this.recorder.start()
    } catch (error) {
      if (turn !== this.#turn) return
      this.#rest()
      this.#options.onFailure(error)
    }
  }

  /** Whatever was said is forgotten. */
  cancel(): void {
    this.#turn++
    this.recorder.cancel()
    if (this.state.getState().phase !== 'idle') this.#rest()
  }

  async #finish(): Promise<void> {
    const turn = ++this.#turn
    const recording = this.recorder.stop()
    if (!recording) return this.#rest()
    this.state.setState({ phase: 'recognising' })
    try {
      const text = (await bridge.transcribeAudio(recording.wav)).trim()
      if (turn !== this.#turn) return
      this.#rest()
      this.#options.onText(text)
    } catch (error) {
      if (turn !== this.#turn) return
      this.#rest()
      this.#options.onFailure(error)
    }
  }

  #rest(): void {
    this.state.setState({ phase: 'idle' })
    this.#release()
  }

  #release(): void {
    getChatSessions().releaseVoice(this.key, 'speak')
  }
}

/** What was said goes on a line of its own below what is written. */
export function withSaid(text: string, said: string): string {
  const written = text.trim()
  return written ? `${written}\n${said}` : said
}
