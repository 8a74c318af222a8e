/** The clock and the notes of one practice run: how long each mask was used, and where the pupil had to look. */
import { createStore } from 'zustand'
import type { ReciteLog } from '../../common/records/assignment'
import { steadyClock } from '../assignment/steadyClock'
import type { MaskMode } from './clauses'
import { addModeTime, newParagraphStats } from './stats'

const RECITE_LOG_INTERVAL_MS = 30_000
/** What the pupil did is stored this soon, however fast he goes on. */
const CHANGE_LOG_MS = 3000
const MIN_MODE_SLICE_MS = 500

interface PracticeHost {
  /** Gets the running log again and again, and the final one. */
  onLog: (log: ReciteLog) => void
}

export class PracticeRun {
  readonly state = createStore<{ paused: boolean; mode: MaskMode; peeking: number | null }>(() => ({
    paused: false,
    mode: 'word',
    peeking: null,
  }))
  readonly #clock = steadyClock()
  readonly #at = this.#clock()
  #stats = newParagraphStats(0)
  #ms = 0
  #pauses = 0
  /** Of the mask that is in use, since its time was noted last. */
  #modeMs = 0
  /** Of the look that is under way. */
  #peekMs = 0
  /** Until when everything is counted. */
  #counted = this.#at
  #beats: ReturnType<typeof setInterval> | undefined
  #soon: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly host: PracticeHost) {}

  /** Answers the function that ends the running logs, for a workbench that is taken away. */
  start(): () => void {
    this.#beats = setInterval(() => this.host.onLog(this.#log()), RECITE_LOG_INTERVAL_MS)
    return () => this.#stopLogs()
  }

  pause(): void {
    if (this.state.getState().paused) return
    this.endPeek()
    this.#credit()
    this.#pauses++
    this.state.setState({ paused: true })
    this.#changed()
  }

  resume(): void {
    this.#count()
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
    this.#count()
    this.#peekMs = 0
    this.state.setState({ peeking: cover })
  }

  endPeek(looked = true): void {
    if (this.state.getState().peeking === null) return
    this.#count()
    const { peeks, peekMs } = this.#stats
    if (looked) this.#stats = { ...this.#stats, peeks: peeks + 1, peekMs: peekMs + this.#peekMs }
    this.state.setState({ peeking: null })
    this.#changed()
  }

  finish(readChars: number): void {
    this.endPeek()
    this.#stopLogs()
    const log = this.#log()
    this.host.onLog({ ...log, endedAt: this.#counted, readChars })
  }

  #log(): ReciteLog {
    this.#count()
    const stats = { paragraphs: 1, items: [this.#stats], ms: this.#ms, pauses: this.#pauses, rounds: 1 }
    return { kind: 'recite', at: this.#at, stats }
  }

  #count(): void {
    const now = this.#clock()
    const passed = now - this.#counted
    this.#counted = now
    if (this.state.getState().paused) return
    // The running logs count all the time, so whatever is much longer was sleep: a closed computer doesn't practise.
    const ms = passed < 3 * RECITE_LOG_INTERVAL_MS ? passed : RECITE_LOG_INTERVAL_MS
    this.#ms += ms
    this.#modeMs += ms
    this.#peekMs += ms
  }

  #credit(): void {
    this.#count()
    if (this.#modeMs >= MIN_MODE_SLICE_MS)
      this.#stats = addModeTime(this.#stats, this.state.getState().mode, this.#modeMs)
    this.#modeMs = 0
  }

  #changed(): void {
    this.#soon ??= setTimeout(() => {
      this.#soon = undefined
      this.host.onLog(this.#log())
    }, CHANGE_LOG_MS)
  }

  #stopLogs(): void {
    clearInterval(this.#beats)
    clearTimeout(this.#soon)
  }
}
