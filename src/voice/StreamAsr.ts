/** Recognises the pupil while he speaks, and hands over the turn as soon as he has fallen quiet. */
import { createStore } from 'zustand'
import { bridge } from '../bridge'
import { frameRms, SPEECH_RATE, toPcm16 } from './audio'
import { captionText, EMPTY_CAPTION, foldAsrResult } from './caption'

/** Loudness from which on a frame counts as voice. */
export const VOICE_LEVEL = 0.012
const COMMIT_QUIET_MS = 2500
const HELD_FRAMES = 8
const FAILURE_LIMIT = 3

interface StreamAsrHandlers {
  /** The whole text of a turn. */
  onCommit(text: string): void
  /** Text as it becomes definite. */
  onPartial?(delta: string): void
  /** No connection was to be had. */
  onRefused?(error: unknown): void
}

/** One turn; whoever comes back from a wait and finds another one in its place gives up. */
interface Turn {
  id: string
  /** Sound that waits for the connection. */
  held: Uint8Array<ArrayBuffer>[] | undefined
  committing: boolean
  quiet: number
  /** Ends the turn when the pause is over before another frame arrives. */
  ending: ReturnType<typeof setTimeout> | undefined
  /** How much of the definite text was passed on. */
  passed: string
  pushes: Promise<unknown>
  unsubscribe(): void
}

const millisecondsOf = (samples: Float32Array) => (samples.length / SPEECH_RATE) * 1000

const TAIL_STEP = 256

/** How long a frame with voice in it has been quiet at its end: the pause begins there, not with the next frame. */
function quietTail(frame: Float32Array): number {
  let end = frame.length
  while (end > 0 && frameRms(frame.subarray(Math.max(0, end - TAIL_STEP), end)) < VOICE_LEVEL)
    end -= TAIL_STEP
  return millisecondsOf(frame.subarray(Math.max(0, end)))
}

let sessions = 0

export class StreamAsr {
  /** Degraded for good: the call goes on with recognition of whole utterances. */
  readonly state = createStore(() => ({ caption: EMPTY_CAPTION, degraded: false }))
  #turn: Turn | undefined
  #connected = false
  #failures = 0

  constructor(
    private readonly sessionKey: string,
    private readonly handlers: StreamAsrHandlers,
  ) {}

  /** Whether the turn will come from here, so that the detector's recordings can be ignored. */
  shouldBypassVad(): boolean {
    return this.#connected
  }

  onFrame(frame: Float32Array): void {
    if (this.state.getState().degraded) return
    const loud = frameRms(frame) >= VOICE_LEVEL
    if (loud && !this.#turn) this.#open()
    const turn = this.#turn
    if (!turn || turn.committing) return
    this.#send(turn, toPcm16(frame))
    const time = millisecondsOf(frame)
    turn.quiet = loud ? quietTail(frame) : turn.quiet + time
    clearTimeout(turn.ending)
    const left = COMMIT_QUIET_MS - turn.quiet
    if (left <= 0) this.#endIfSaid()
    else if (left < time) turn.ending = setTimeout(() => this.#endIfSaid(), left)
  }

  /** Noise without words ends no turn. */
  #endIfSaid(): void {
    if (captionText(this.state.getState().caption).trim()) void this.commitNow()
  }

  /** Ends the turn without handing it over, and forgets earlier failures. */
  reset(): void {
    this.#abandon()
    this.#connected = false
    this.#failures = 0
  }

  /** The pupil has said it all. */
  async commitNow(): Promise<void> {
    const turn = this.#turn
    if (!turn || turn.committing) return
    turn.committing = true
    const before = this.state.getState().caption
    const answer = await bridge.asrStreamStop(turn.id, true).catch(() => undefined)
    if (turn !== this.#turn) return
    if (answer?.result) this.#show(turn, answer.result)
    const text = (captionText(this.state.getState().caption) || captionText(before)).trim()
    this.#end(turn)
    if (text) this.handlers.onCommit(text)
  }

  #open(): void {
    const turn: Turn = {
      id: `${this.sessionKey}:${++sessions}`,
      held: [],
      committing: false,
      quiet: 0,
      ending: undefined,
      passed: '',
      pushes: Promise.resolve(),
      unsubscribe: () => {
        stopResults()
        stopErrors()
      },
    }
    const stopResults = bridge.onAsrStreamResult(({ sessionId, ...result }) => {
      if (sessionId === turn.id) this.#show(turn, result)
    })
    const stopErrors = bridge.onAsrStreamError(({ sessionId }) => {
      if (!sessionId || sessionId === turn.id) this.#fail(turn)
    })
    this.#turn = turn
    void this.#connect(turn)
  }

  async #connect(turn: Turn): Promise<void> {
    try {
      await bridge.asrStreamStart(turn.id)
    } catch (error) {
      if (turn !== this.#turn) return
      this.#degrade()
      this.handlers.onRefused?.(error)
      return
    }
    if (turn !== this.#turn) {
      // It was given up before it was there to be stopped.
      void bridge.asrStreamStop(turn.id, false).catch(() => {})
      return
    }
    this.#connected = true
    const held = turn.held ?? []
    turn.held = undefined
    for (const pcm of held) this.#send(turn, pcm)
  }

  #send(turn: Turn, pcm: Uint8Array<ArrayBuffer>): void {
    if (turn.held) {
      turn.held.push(pcm)
      if (turn.held.length > HELD_FRAMES) turn.held.shift()
      return
    }
    turn.pushes = turn.pushes.then(() => bridge.asrStreamPush(turn.id, pcm)).catch(() => this.#fail(turn))
  }

  #show(turn: Turn, result: Parameters<typeof foldAsrResult>[0]): void {
    if (turn !== this.#turn) return
    // Only a line that answers works; one that merely opens may break with every word.
    this.#failures = 0
    const caption = foldAsrResult(result, this.state.getState().caption)
    this.state.setState({ caption })
    const { committed } = caption
    if (committed.length < turn.passed.length) return
    const delta = committed.slice(turn.passed.length)
    turn.passed = committed
    if (delta.trim()) this.handlers.onPartial?.(delta)
  }

  #fail(turn: Turn): void {
    if (turn !== this.#turn || turn.committing) return
    if (++this.#failures >= FAILURE_LIMIT) this.#degrade()
    else this.#abandon()
  }

  #degrade(): void {
    this.#abandon()
    this.#connected = false
    this.state.setState({ degraded: true })
  }

  #abandon(): void {
    const turn = this.#turn
    if (!turn) return
    this.#end(turn)
    void bridge.asrStreamStop(turn.id, false).catch(() => {})
  }

  #end(turn: Turn): void {
    clearTimeout(turn.ending)
    turn.unsubscribe()
    this.#turn = undefined
    this.state.setState({ caption: EMPTY_CAPTION })
  }
}
