/** Listens to a pupil who reads aloud, writes down what he reads and hands it over when he stops. */
import { createStore } from 'zustand'
import { EMPTY_CAPTION } from './caption'
import { isCallNotice } from './commands'
import type { VoiceSurface } from './VoiceSurface'

interface ReadingHost {
  onHeard: (text: string) => void
  /** One stretch is over; nothing is said of one that never had a microphone. `silent` when the screen is gone. */
  onEnd: (text: string, silent: boolean) => void
}

/** Without a live line a whole sentence is recognised after its pause, if the service can be reached at all. */
const LATE = '字会晚一点出来：读完一句停一停。要是一直没有字，请检查一下网络。'

const joined = (before: string, line: string) => (before ? `${before}\n${line}` : line)

export class ReadingListener {
  readonly state
  #surface: VoiceSurface | undefined
  #heard = ''
  #connected = false
  /** The last words of a stretch are still to come. */
  #ending = false

  constructor(
    private readonly host: ReadingHost,
    tape = '',
  ) {
    this.state = createStore(() => ({ listening: false, used: false, tape, notice: '' }))
  }

  /** Listens on a surface from now on; answers the function that ends it. */
  attach(surface: VoiceSurface): () => void {
    this.#surface = surface
    const { stream, state: call } = surface.call
    const unwatch = [
      stream.state.subscribe(({ caption, degraded }, before) => {
        if (degraded && !before.degraded && this.state.getState().listening) this.notice(LATE)
        // Words that were still uncertain when their turn ended have been read all the same.
        if (caption === EMPTY_CAPTION) this.hear(before.caption.preview)
      }),
      call.subscribe(({ phase }, before) => {
        if (phase === 'on') this.#connected = true
        // The microphone failed, or another conversation has it.
        if (phase === 'off' && before.phase !== 'off') this.#end()
      }),
    ]
    return () => {
      this.#end(true)
      this.#report(true)
      for (const stop of unwatch) stop()
    }
  }

  start(): void {
    this.#report()
    this.#connected = false
    const late = this.#surface?.call.stream.state.getState().degraded
    this.state.setState({ listening: true, used: true, notice: late ? LATE : '' })
    if (this.#surface?.call.off) void this.#surface.toggleCall()
  }

  stop(): void {
    this.#end()
  }

  readonly hear = (said: string): void => {
    const text = said.trim()
    if (!(this.#ending || this.state.getState().listening) || !text) return
    this.#heard = joined(this.#heard, text)
    this.state.setState(({ tape }) => ({ tape: joined(tape, text), notice: '' }))
    this.host.onHeard(text)
  }

  readonly notice = (notice: string): void => {
    if (notice.trim() && !isCallNotice(notice)) this.state.setState({ notice })
  }

  #end(silent = false): void {
    if (!this.state.getState().listening) return
    const surface = this.#surface
    this.#ending = true
    this.state.setState({ listening: false })
    if (silent || !surface?.unfinished) return this.#report(silent)
    surface.hangUp()
    void surface.lastWords().then(() => this.#report())
  }

  #report(silent = false): void {
    if (!this.#ending) return
    // The unfinished turn still hands over the words that it shows.
    this.#surface?.call.stream.reset()
    this.#ending = false
    const heard = this.#heard
    this.#heard = ''
    this.#surface?.stopAll()
    if (this.#connected) this.host.onEnd(heard, silent)
  }
}
