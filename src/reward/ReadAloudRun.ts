/** Listens to a pupil who reads a text aloud, counts what he reads and reports it. */
import { createStore } from 'zustand'
import { EMPTY_CAPTION } from '../voice/caption'
import type { VoiceSurface } from '../voice/VoiceSurface'
import { noteStarChime, playDing } from '../ui/cues'
import { countSpokenChars, readAloudCoverage } from '../assignment/readAloud'

const STAR_TEXT = '已朗读60%以上，获得一颗星'
/** The panel says by its own button whether it listens. */
const CALL_NOTICE_RE = /实时通话已(接通|结束)/

interface Reading {
  sourceText: string
  /** What was recognised since the last report, and whether the whole passes now. */
  onCommit: (chars: number, passed: boolean, text: string) => void
}

export class ReadAloudRun {
  readonly state
  #reading: Reading
  #surface: VoiceSurface | undefined
  #pending = { chars: 0, text: '' }
  #passed: boolean
  #stopped = false

  constructor(reading: Reading, initial: { text: string; chars: number }) {
    this.#reading = reading
    this.#passed = readAloudCoverage(reading.sourceText, initial.chars).pass
    this.state = createStore(() => ({
      listening: true,
      tape: initial.text,
      total: initial.chars,
      notice: '',
      hint: '',
      /** Stars earned while the panel is open. */
      flights: 0,
    }))
  }

  update(reading: Reading): void {
    this.#reading = reading
  }

  /** Listens on a surface from now on; answers the function that ends it, which reports without a sound. */
  attach(surface: VoiceSurface): () => void {
    this.#surface = surface
    const { stream, state: call } = surface.call
    const unwatch = [
      stream.state.subscribe(({ caption }, before) => {
        // Words that were still uncertain when their turn ended have been read all the same.
        if (caption === EMPTY_CAPTION) this.hear(before.caption.preview)
      }),
      call.subscribe(({ phase }, before) => {
        // The microphone failed, or another conversation has it.
        if (phase === 'off' && before.phase !== 'off') this.#end()
      }),
    ]
    const starting = setTimeout(() => this.start())
    return () => {
      clearTimeout(starting)
      this.#end(true)
      for (const stop of unwatch) stop()
    }
  }

  start(): void {
    this.#stopped = false
    this.state.setState({ listening: true, notice: '', hint: '' })
    if (this.#surface?.call.off) void this.#surface.toggleCall()
  }

  stop(): void {
    this.#end()
  }

  readonly hear = (said: string): void => {
    const text = said.trim()
    if (this.#stopped || !text) return
    const chars = countSpokenChars(text)
    this.#pending = { chars: this.#pending.chars + chars, text: joined(this.#pending.text, text) }
    this.state.setState(({ total, tape }) => ({ total: total + chars, tape: joined(tape, text), notice: '' }))
  }

  readonly notice = (notice: string): void => {
    if (notice.trim() && !CALL_NOTICE_RE.test(notice)) this.state.setState({ notice })
  }

  #end(silent = false): void {
    if (this.#stopped) return
    // The unfinished turn still hands over its words.
    this.#surface?.call.stream.reset()
    this.#stopped = true
    this.#surface?.stopAll()
    this.state.setState({ listening: false })
    this.#report(silent)
  }

  #report(silent: boolean): void {
    const { chars, text } = this.#pending
    this.#pending = { chars: 0, text: '' }
    if (chars === 0) return
    const { pass } = readAloudCoverage(this.#reading.sourceText, this.state.getState().total)
    const first = pass && !this.#passed
    this.#passed ||= pass
    if (!silent) {
      this.state.setState(({ flights }) => ({
        hint: pass ? STAR_TEXT : '',
        flights: flights + (first ? 1 : 0),
      }))
      if (first) {
        noteStarChime()
        playDing()
      }
    }
    this.#reading.onCommit(chars, pass, text)
  }
}

const joined = (before: string, line: string) => (before ? `${before}\n${line}` : line)
