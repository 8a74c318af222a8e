/** The clock and the notes of one practice run: how long each mask was used, and where the pupil had to look. */
import { createStore } from 'zustand'
import type { ReciteLog } from '../../common/records/assignment'
import type { MaskMode } from './clauses'
import { addModeTime, newParagraphStats } from './stats'

const RECITE_LOG_INTERVAL_MS = 30_000
/** What the pupil did is stored this soon, however fast he goes on. */
const CHANGE_LOG_MS = 3000
const MIN_MODE_SLICE_MS = 500

interface PracticeHost {
  /** How many paragraphs there are to learn: one, or none. */
  paragraphs: () => number
  /** Gets the running log again and again, and the final one. */
  onLog: (log: ReciteLog) => void
}

export class PracticeRun {
  readonly state = createStore<{ paused: boolean; mode: MaskMode; peeking: number | null }>(() => ({
    paused: false,
    mode: 'word',
    peeking: null,
  }))
  readonly #at = Date.now()
  #stats = newParagraphStats(0)
  #ms = 0
  #pauses = 0
  #since = this.#at
  #modeSince = this.#at
  #peekSince = 0
  #beat = this.#at
  #beats: ReturnType<typeof setInterval> | undefined
  #soon: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly host: PracticeHost) {}

  /** Answers the function that ends the running logs, for a workbench that is taken away. */
  start(): () => void {
    this.#beat = Date.now()
    this.#beats = setInterval(() => {
      this.#skipSleep()
      this.host.onLog(this.#log())
    }, RECITE_LOG_INTERVAL_MS)
    return () => this.#stopLogs()
  }

  pause(): void {
    if (this.state.getState().paused) return
    this.endPeek()
    this.#skipSleep()
    this.#credit()
    this.#ms = this.#active()
    this.#pauses++
    this.state.setState({ paused: true })
    this.#changed()
  }

  resume(): void {
    if (!this.state.getState().paused) return
    this.#since = this.#modeSince = Date.now()
    this.state.setState({ paused: false })
  }

  /** Reading aloud counts for the first mode, and going there from reading is no flip. */
  use(mode: MaskMode, flips = 0): void {
    this.#credit()
    this.state.setState({ mode, peeking: null })
    if (flips) this.#stats = addModeTime(this.#stats, mode, 0, flips)
    this.#changed()
  }

  peek(cover: number): void {
    if (this.state.getState().paused) return
    this.#peekSince = Date.now()
    this.state.setState({ peeking: cover })
  }

  endPeek(): void {
    if (this.state.getState().peeking === null) return
    const peekMs = this.#stats.peekMs + Math.max(0, Date.now() - this.#peekSince)
    this.#stats = { ...this.#stats, peeks: this.#stats.peeks + 1, peekMs }
    this.state.setState({ peeking: null })
    this.#changed()
  }

  finish(readChars: number): void {
    this.endPeek()
    this.#skipSleep()
    this.#stopLogs()
    this.host.onLog({ ...this.#log(), endedAt: Date.now(), readChars })
  }

  #active(): number {
    return this.#ms + (this.state.getState().paused ? 0 : Math.max(0, Date.now() - this.#since))
  }

  #log(): ReciteLog {
    const paragraphs = this.host.paragraphs()
    const items = paragraphs ? [this.#stats] : []
    const stats = { paragraphs, items, ms: this.#active(), pauses: this.#pauses, rounds: 1 }
    return { kind: 'recite', at: this.#at, stats }
  }

  #credit(): void {
    const now = Date.now()
    const ms = now - this.#modeSince
    this.#modeSince = now
    if (!this.state.getState().paused && ms >= MIN_MODE_SLICE_MS)
      this.#stats = addModeTime(this.#stats, this.state.getState().mode, ms)
  }

  #changed(): void {
    this.#soon ??= setTimeout(() => {
      this.#soon = undefined
      this.host.onLog(this.#log())
    }, CHANGE_LOG_MS)
  }

  /** A computer that was closed meanwhile has not practised. */
  #skipSleep(): void {
    const now = Date.now()
    const missed = now - this.#beat - RECITE_LOG_INTERVAL_MS
    this.#beat = now
    if (missed < 2 * RECITE_LOG_INTERVAL_MS) return
    this.#since += missed
    this.#modeSince += missed
  }

  #stopLogs(): void {
    clearInterval(this.#beats)
    clearTimeout(this.#soon)
  }
}
