/** Speaks the teacher's lines and collects what the pupil answers, piece by piece, until he has fallen silent. */
import { createStore, type StoreApi } from 'zustand'
import { captionText } from './caption'
import type { VoiceSurface } from './VoiceSurface'

const LONGEST_LINE_MS = 60_000
/** How long the last words may take to become text once the time is over. */
const LAST_WORDS_MS = 10_000

interface Wait {
  pieces: string[]
  silenceMs: number
  silence?: ReturnType<typeof setTimeout>
  limit?: ReturnType<typeof setTimeout>
  resolve(answer: string): void
}

const sleep = (ms: number) => new Promise<void>((resolve) => void setTimeout(resolve, ms))

/** Resolves as soon as the state fits, or when the time is over. */
function reached<S>(store: StoreApi<S>, fits: (state: S) => boolean, limitMs: number): Promise<void> {
  return new Promise((resolve) => {
    if (fits(store.getState())) return resolve()
    const done = () => {
      clearTimeout(timer)
      unsubscribe()
      resolve()
    }
    const timer = setTimeout(done, limitMs)
    const unsubscribe = store.subscribe((state) => {
      if (fits(state)) done()
    })
  })
}

export class SpokenAnswers {
  /** What the pupil has said and typed of his answer so far, and what the voice had to tell last. */
  readonly state = createStore(() => ({ heard: '', typed: '', notice: '' }))
  #lines = 0
  #wait: Wait | undefined

  #surface!: VoiceSurface

  /** The surface needs `hear` to be made, so it comes later. */
  attach(surface: VoiceSurface): void {
    this.#surface = surface
  }

  /** A microphone that can't be had leaves the notice that says why; the talk goes on without it. */
  async connect(): Promise<void> {
    this.notice('')
    if (this.#surface.call.off) await this.#surface.toggleCall()
  }

  readonly notice = (notice: string): void => this.state.setState({ notice })

  /** Resolves when the line was spoken, was interrupted, or could not be. */
  async say(line: string): Promise<void> {
    const text = line.trim()
    if (!text) return
    const { speaker } = this.#surface
    const id = `qz-${++this.#lines}`
    speaker.speak(text, id)
    await reached(speaker.state, ({ speakingId }) => speakingId !== id, LONGEST_LINE_MS)
  }

  /** The next answer; empty when none came in time or the wait was broken. */
  waitAnswer(limitMs: number, silenceMs: number): Promise<string> {
    this.breakWait()
    return new Promise((resolve) => {
      const wait: Wait = { pieces: [], silenceMs, resolve }
      wait.limit = setTimeout(() => void this.#timeOver(wait), limitMs)
      this.#wait = wait
    })
  }

  /** Text that comes while nobody waits for it belongs to no answer. */
  readonly hear = (text: string): void => {
    const wait = this.#wait
    if (!wait) return
    const piece = text.trim()
    if (piece) wait.pieces.push(piece)
    this.state.setState({ heard: wait.pieces.join('') })
    if (wait.silenceMs <= 0) this.#end(wait)
    else this.#listenOn(wait)
  }

  type(typed: string): void {
    this.state.setState({ typed })
  }

  /** What was typed completes the answer. */
  sendTyped(): void {
    const typed = this.state.getState().typed.trim()
    if (!this.#wait || !typed) return
    this.type('')
    this.#wait.pieces.push(typed)
    this.#end(this.#wait)
  }

  breakWait(): void {
    if (this.#wait) this.#end(this.#wait, '')
  }

  hangUp(): void {
    this.#surface.stopAll()
  }

  #listenOn(wait: Wait): void {
    clearTimeout(wait.silence)
    wait.silence = setTimeout(() => {
      // Who speaks on for longer than the silence is not silent: his words just aren't text yet. Nor is who types.
      if (this.#talking() || this.state.getState().typed) this.#listenOn(wait)
      else this.#end(wait)
    }, wait.silenceMs)
  }

  #talking(): boolean {
    const { call, recorder } = this.#surface
    return call.vad.state.getState().userSpeaking || recorder.active || this.#becomingText()
  }

  #becomingText(): boolean {
    const { call, state } = this.#surface
    return state.getState().recognizing > 0 || captionText(call.stream.state.getState().caption).trim() !== ''
  }

  /** Whoever recites to the end of the time has said something, even if he never paused for it to become text. */
  async #timeOver(wait: Wait): Promise<void> {
    const { call, recorder } = this.#surface
    if (recorder.active) void this.#surface.toggleMic()
    void call.stream.commitNow()
    for (let left = LAST_WORDS_MS; left > 0 && wait === this.#wait && this.#becomingText(); left -= 100) {
      await sleep(100)
    }
    if (wait !== this.#wait) return
    this.sendTyped()
    this.#end(wait)
  }

  #end(wait: Wait, answer = wait.pieces.join('')): void {
    clearTimeout(wait.silence)
    clearTimeout(wait.limit)
    if (wait === this.#wait) {
      this.#wait = undefined
      this.state.setState({ heard: '' })
    }
    wait.resolve(answer)
  }
}
