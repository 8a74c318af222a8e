/** Recognises the pupil while he speaks, and hands over the turn as soon as he has fallen quiet. */
import { createStore } from 'zustand'
import type { AsrStreamResult } from '../../common/records/voice'
import { bridge } from '../bridge'
import { frameRms, recordingOf, SPEECH_RATE, toPcm16 } from './audio'
import { captionText, EMPTY_CAPTION, foldAsrResult } from './caption'
import { ownWords } from './echo'
import { isRefusal } from './hearing'

/** Loudness from which on a frame counts as voice. */
export const VOICE_LEVEL = 0.012
const COMMIT_QUIET_MS = 2500
/** The same pause, and the time that the next word takes to be text. */
const WORDLESS_MS = 4000
/** About a minute; who says nothing for longer than that has a noisy room. */
const KEPT_FRAMES = 480
const FAILURE_LIMIT = 3
/** A child says three or more in a second. */
const SYLLABLE_MS = 300

/** A turn whose line broke: what is certain of it, and the sound that is still to be recognised. */
export interface BrokenTurn {
  certain: string
  sound: Uint8Array<ArrayBuffer>
  /** When that sound began. */
  since: number
  /** What the screen showed of that sound. */
  seen: string
}

interface StreamAsrHandlers {
  /** The whole text of a turn, and when the pupil began to say it. */
  onCommit(text: string, since: number): void
  /** Text as it becomes definite. */
  onPartial?(delta: string): void
  /** The line broke before its last answer. */
  onBroken(turn: BrokenTurn): void
  /** No connection was to be had. */
  onRefused?(error: unknown): void
}

/** One turn; whoever comes back from a wait and finds another one in its place gives up. */
interface Turn {
  id: string
  /** When its first sound was heard. */
  began: number
  /** When its first words were said that aren't an echo. */
  saidAt: number | undefined
  /** There were words, be they only an echo. */
  worded: boolean
  /** What the pupil said of each piece that is certain. */
  own: Map<string, string>
  /** Its sound waits for the line. */
  connecting: boolean
  /** The sound of which no text is certain yet, and how much went before it. */
  sound: Float32Array[]
  certainMs: number
  /** Nothing more goes over its line; the turn is recognised from its sound when it ends. */
  broken: boolean
  committing: Promise<void> | undefined
  /** What the pupil says while the last answer is awaited; the next turn begins with it. */
  after: Float32Array[]
  quiet: number
  /** Ends the turn when the pause is over before another frame arrives. */
  ending: ReturnType<typeof setTimeout> | undefined
  /** How much of the definite text was passed on. */
  passed: string
  pushes: Promise<unknown>
  unsubscribe(): void
}

const isLoud = (frame: Float32Array) => frameRms(frame) >= VOICE_LEVEL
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
    return this.#connected || !!this.#turn?.broken
  }

  onFrame(frame: Float32Array, at = performance.now()): void {
    const loud = isLoud(frame)
    if (loud && !this.#turn && !this.state.getState().degraded) this.#open(at)
    const turn = this.#turn
    if (!turn) return
    if (turn.committing) {
      turn.after.push(frame)
      if (turn.after.length > KEPT_FRAMES) turn.after.shift()
      return
    }
    turn.sound.push(frame)
    if (turn.sound.length > KEPT_FRAMES) this.#forgetFirst(turn)
    if (!turn.broken && !turn.connecting) this.#send(turn, frame)
    const time = millisecondsOf(frame)
    turn.quiet = loud ? quietTail(frame) : turn.quiet + time
    clearTimeout(turn.ending)
    const left = COMMIT_QUIET_MS - turn.quiet
    if (left <= 0 || (this.wordless && this.state.getState().caption.committed)) this.#endIfSaid()
    else if (left < time) turn.ending = setTimeout(() => this.#endIfSaid(), left)
  }

  /** Noise without words ends no turn. */
  #endIfSaid(): void {
    if (this.#turn?.broken || this.#turn?.worded) void this.commitNow()
  }

  /** Ends the turn without handing it over, and forgets earlier failures. */
  reset(): void {
    this.#abandon()
    this.#connected = false
    this.#failures = 0
  }

  /** What was said is no text yet. */
  get unfinished(): boolean {
    const turn = this.#turn
    return !!turn && (!!turn.committing || !!this.state.getState().caption.preview || turn.sound.some(isLoud))
  }

  /** The line has heard no word for some seconds: nobody speaks, however loud the room is. */
  get wordless(): boolean {
    const turn = this.#turn
    const { preview } = this.state.getState().caption
    if (!turn?.sound[0] || turn.connecting || turn.broken || preview) return false
    return turn.sound.length * millisecondsOf(turn.sound[0]) >= WORDLESS_MS
  }

  /** The last words of a turn are awaited. */
  get committing(): boolean {
    return !!this.#turn?.committing
  }

  /** What was heard while the first line opens has been recorded, and is recognised from that. */
  leaveOut(): void {
    const turn = this.#turn
    while (turn?.connecting && turn.sound.length) this.#forgetFirst(turn)
  }

  /** The pupil has said it all. */
  async commitNow(): Promise<void> {
    const turn = this.#turn
    if (turn) await (turn.committing ??= this.#commit(turn))
  }

  async #commit(turn: Turn): Promise<void> {
    const ended = performance.now()
    const before = this.state.getState().caption
    const last = turn.broken ? undefined : await this.#lastAnswer(turn)
    if (turn !== this.#turn) return
    if (last) this.#show(turn, last)
    const { caption } = this.state.getState()
    const unheard = !last?.final && turn.sound.some(isLoud)
    // What was uncertain is handed over below, or comes again with the sound.
    this.state.setState({ caption: { ...caption, preview: '' } })
    this.#end(turn)
    // First of all, since whoever gets the text may end the call.
    let at = ended
    for (const frame of turn.after) this.onFrame(frame, (at += millisecondsOf(frame)))
    if (unheard) {
      const sound = recordingOf(turn.sound, SPEECH_RATE)
      const since = turn.began + turn.certainMs
      return this.handlers.onBroken({ certain: caption.committed, sound, since, seen: caption.preview })
    }
    const text = (captionText(caption) || (last?.text ? '' : captionText(before))).trim()
    if (!text) return
    // A last sentence that never became definite was said all the same.
    const passed = turn.passed.trim()
    const rest = text.startsWith(passed) ? text.slice(passed.length) : caption.preview
    if (rest.trim()) this.handlers.onPartial?.(rest)
    this.handlers.onCommit(text, turn.saidAt ?? turn.began)
  }

  async #lastAnswer(turn: Turn): Promise<AsrStreamResult | null | undefined> {
    await turn.pushes
    const answer = await bridge.asrStreamStop(turn.id, true).catch(() => undefined)
    return answer?.result
  }

  #open(began: number): void {
    const turn: Turn = {
      id: `${this.sessionKey}:${++sessions}`,
      began,
      saidAt: undefined,
      worded: false,
      own: new Map(),
      connecting: true,
      sound: [],
      certainMs: 0,
      broken: false,
      committing: undefined,
      after: [],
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
      // Nobody else has listened to a turn that was expected to come from here.
      if (this.#connected) this.#break(turn)
      else this.#abandon()
      // A refusal ends the call, and the next one may be let in.
      if (isRefusal(error)) this.#connected = false
      else this.#degrade()
      this.handlers.onRefused?.(error)
      return
    }
    if (turn !== this.#turn || turn.broken) {
      // It was given up before it was there to be stopped.
      void bridge.asrStreamStop(turn.id, false).catch(() => {})
      return
    }
    this.#connected = true
    turn.connecting = false
    // The line counts from the first sound that it gets.
    turn.began += turn.certainMs
    turn.certainMs = 0
    for (const frame of turn.sound) this.#send(turn, frame)
  }

  #send(turn: Turn, frame: Float32Array): void {
    turn.pushes = turn.pushes
      .then(() => bridge.asrStreamPush(turn.id, toPcm16(frame)))
      .catch(() => this.#fail(turn))
  }

  #show(turn: Turn, result: AsrStreamResult): void {
    if (turn !== this.#turn) return
    // Only a line that answers works; one that merely opens may break with every word.
    this.#failures = 0
    const caption = foldAsrResult(this.#ownWords(turn, result), this.state.getState().caption)
    this.state.setState({ caption })
    for (const { text, definite, endMs } of result.utterances) {
      const until = endMs || Infinity
      if (text && definite) while (turn.sound.length && turn.certainMs < until) this.#forgetFirst(turn)
    }
    const { committed } = caption
    if (committed.length < turn.passed.length) return
    const delta = committed.slice(turn.passed.length)
    turn.passed = committed
    if (delta.trim()) this.handlers.onPartial?.(delta)
  }

  /** What the pupil said of it; the rest is the page's own voice, heard back. */
  #ownWords(turn: Turn, { text, utterances, final }: AsrStreamResult): AsrStreamResult {
    turn.worded ||= !!text.trim() || utterances.some((piece) => piece.text)
    turn.saidAt = undefined
    const own = utterances.map((piece) => {
      const since = turn.began + piece.startMs
      const key = `${piece.startMs} ${piece.text}`
      const until = piece.endMs ? turn.began + piece.endMs : performance.now()
      const said = turn.own.get(key) ?? ownWords(piece.text, since, until)
      // What is read later changes nothing of it.
      if (piece.definite) turn.own.set(key, said)
      // Behind an echo his words are the last ones of the piece.
      const from = said === piece.text ? since : Math.max(since, until - said.length * SYLLABLE_MS)
      if (said) turn.saidAt ??= from
      return { ...piece, text: said }
    })
    const whole = own.length ? own.map((piece) => piece.text).join('') : ownWords(text, turn.began)
    return { text: whole, utterances: own, final }
  }

  #forgetFirst(turn: Turn): void {
    turn.certainMs += millisecondsOf(turn.sound.shift()!)
  }

  #fail(turn: Turn): void {
    if (turn !== this.#turn || turn.committing || turn.broken) return
    this.#break(turn)
    if (++this.#failures >= FAILURE_LIMIT) this.#degrade()
  }

  /** The pupil speaks on, and sees what was heard until now. */
  #break(turn: Turn): void {
    turn.broken = true
    turn.unsubscribe()
    void bridge.asrStreamStop(turn.id, false).catch(() => {})
  }

  #degrade(): void {
    this.#connected = false
    this.state.setState({ degraded: true })
  }

  #abandon(): void {
    const turn = this.#turn
    if (!turn) return
    this.#end(turn)
    if (!turn.broken) void bridge.asrStreamStop(turn.id, false).catch(() => {})
  }

  #end(turn: Turn): void {
    clearTimeout(turn.ending)
    turn.unsubscribe()
    this.#turn = undefined
    this.state.setState({ caption: EMPTY_CAPTION })
  }
}
