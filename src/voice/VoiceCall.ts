/**
 * A live call of any host: one microphone feeds voice detection, live recognition and the wake phrase, and whoever
 * begins to speak silences the page. What is done with the words is the host's affair.
 */
import { createStore } from 'zustand'
import { getChatSessions } from '../conversation/sessions'
import { frameRms, SPEECH_RATE } from './audio'
import { captionText } from './caption'
import { CallSleep } from './CallSleep'
import { CallVad } from './CallVad'
import { micUnavailableText } from './commands'
import { listenAnew, noteLoudness } from './echo'
import { isRefusal, missingKey } from './hearing'
import { requestVoice, type Ask } from './hold'
import { describeMicError, type OpenMicrophone } from './microphone'
import type { Speaker } from './Speaker'
import { interruptAllSpeakers, stopAllSpeakers } from './speaking'
import { StreamAsr, VOICE_LEVEL, type BrokenTurn } from './StreamAsr'

interface CallHost {
  /** A whole turn as live recognition understood it, and when it began. */
  onText(text: string, since: number): void
  /** Text of a turn as it becomes definite. */
  onPartial?(delta: string): void
  /** A turn that live recognition could not finish. */
  onBroken(turn: BrokenTurn): void
  /** A recorded utterance; comes only while live recognition isn't at work. */
  onUtterance(wav: Uint8Array<ArrayBuffer>, since: number, from: number): void
  /** What live recognition makes of the turn so far, and what of it won't change any more. */
  onWords(text: string, certain: string): void
  /** Something has interrupted the page, and nobody said a word since. */
  onLull(): void
  /** The wake phrase was heard; `text` is what to answer. */
  onWake(text: string): void
  onNotice(text: string): void
  /** The speech service lets nobody be heard. */
  onRefused(error: unknown): void
  /** The call can't go on, as when another host gets the voice: end it as its button does. */
  onTaken(): void
}

/** What the host is doing, as far as it decides when a call may doze off. */
interface CallSurroundings {
  /** Calls of this host may doze off at all. */
  sleep: boolean
  /** A reply or a recognition is on its way. */
  busy: boolean
  /** Whatever changes with the conversation. */
  activity?: unknown
}

/** Words would have been recognised by then, in a quiet room and in one that never is. */
const LULL_MS = 1500
const NOISE_MS = 5000

type Phase = 'off' | 'starting' | 'on'

export class VoiceCall {
  /** `quiet` while it is the pupil's turn: the host neither speaks nor thinks. */
  readonly state = createStore(() => ({ phase: 'off' as Phase, quiet: true }))
  readonly vad: CallVad
  readonly stream: StreamAsr
  readonly sleep: CallSleep
  #starts = 0
  #surroundings: CallSurroundings = { sleep: false, busy: false }
  #unwatch: (() => void) | undefined
  #aiSpeaking = false
  /** The pupil is still saying the wake phrase to its end. */
  #waking = false
  #spokeAt = 0
  /** How long a reading has been interrupted, and the room been quiet since. */
  #lull = { all: 0, quiet: 0 }

  constructor(
    readonly key: string,
    private readonly speaker: Speaker,
    private readonly host: CallHost,
    open?: OpenMicrophone,
  ) {
    this.vad = new CallVad(open)
    this.stream = new StreamAsr(`${key}:stream`, {
      onCommit: (text, since) => {
        // Soft music is too loud to be the silence that he waits for.
        this.vad.finish()
        host.onText(text, since)
      },
      onPartial: (delta) => host.onPartial?.(delta),
      onBroken: (turn) => host.onBroken(turn),
      // Without a live line each utterance is recorded, unless that is refused as well.
      onRefused: (error) => {
        if (isRefusal(error)) host.onRefused(error)
      },
    })
    this.stream.state.subscribe(({ caption }) => {
      const words = captionText(caption)
      // A recitation has no second beginning.
      if (words) this.sleep.ping()
      host.onWords(words, caption.committed)
    })
    this.sleep = new CallSleep({
      onWake: (text) => host.onWake(text),
      onNotice: (text) => host.onNotice(text),
      muteFor: (ms) => {
        this.#waking = true
        this.vad.muteFor(ms)
      },
    })
  }

  get calling(): boolean {
    return this.state.getState().phase === 'on'
  }

  /** Neither running nor about to. */
  get off(): boolean {
    return this.state.getState().phase === 'off'
  }

  update(surroundings: CallSurroundings): void {
    this.#surroundings = surroundings
    this.#refresh()
  }

  /** Answers whether the call runs now; a microphone that fails is told through `onNotice`. */
  async start(ask?: Ask): Promise<boolean> {
    if (!this.off) return this.calling
    const start = ++this.#starts
    const current = () => start === this.#starts
    this.state.setState({ phase: 'starting' })
    stopAllSpeakers()
    listenAnew()
    const problem = missingKey()
    if (problem) {
      this.stop()
      this.host.onNotice(problem)
      return false
    }
    try {
      const granted = await requestVoice(this.key, 'call', ask, () => this.host.onTaken())
      // The pupil hung up before he answered: what he then granted goes back.
      if (!current()) {
        if (granted && this.off) getChatSessions().releaseVoice(this.key)
        return false
      }
      if (granted && (await this.#listen())) {
        this.state.setState({ phase: 'on' })
        this.#unwatch = this.speaker.state.subscribe(() => this.#refresh())
        this.#refresh()
        return true
      }
      if (current()) this.stop()
    } catch (error) {
      if (!current()) return false
      this.stop()
      this.host.onNotice(micUnavailableText(reasonOf(error)))
    }
    return false
  }

  /** With `keep` the words until now are still handed over. */
  stop(reason = '挂断', keep = false): void {
    this.#starts++
    if (this.off) return
    this.state.setState({ phase: 'off' })
    this.#unwatch?.()
    if (keep) this.#finish()
    else this.stream.reset()
    this.sleep.wake(reason)
    this.#refresh()
    this.vad.stop()
    stopAllSpeakers()
    // Also what was only interrupted.
    this.speaker.stop()
    getChatSessions().releaseVoice(this.key)
  }

  #finish(): void {
    this.vad.finish()
    // What was said while the answer to an earlier turn was awaited is one of its own.
    void this.stream.commitNow().then(() => {
      if (this.off) void this.stream.commitNow()
    })
  }

  #listen(): Promise<boolean> {
    this.#waking = false
    return this.vad.start({
      onFrame: (frame) => {
        if (this.sleep.blocked()) return this.sleep.onFrame(frame)
        const loudness = frameRms(frame)
        noteLoudness(loudness)
        const loud = loudness >= VOICE_LEVEL
        this.#waking &&= loud
        this.#watchLull(loud, (frame.length / SPEECH_RATE) * 1000)
        if (!this.#waking) this.stream.onFrame(frame)
      },
      onSpeechStart: (onset) => {
        this.#spokeAt = performance.now() - onset
        if (this.sleep.blocked()) return
        this.sleep.ping()
        interruptAllSpeakers()
      },
      onBargeIn: interruptAllSpeakers,
      onUtterance: (wav, seconds) => {
        if (this.sleep.blocked() || this.stream.shouldBypassVad()) return
        this.stream.leaveOut()
        this.host.onUtterance(wav, this.#spokeAt, performance.now() - seconds * 1000)
      },
      onLost: () => {
        this.host.onTaken()
        this.host.onNotice('🎤 麦克风断开了，先停在这里。插好以后再点一次按钮，就能接着说。')
      },
    })
  }

  /** Tells when no word has followed on an interruption. */
  #watchLull(loud: boolean, time: number): void {
    const lull = this.speaker.interrupted ? this.#lull : { all: 0, quiet: 0 }
    this.#lull = { all: lull.all + time, quiet: loud ? 0 : lull.quiet + time }
    if (!this.speaker.interrupted || captionText(this.stream.state.getState().caption)) return
    const isSilent = this.#lull.quiet >= LULL_MS && !this.vad.state.getState().userSpeaking
    if (isSilent || (this.stream.shouldBypassVad() && this.#lull.all >= NOISE_MS)) this.host.onLull()
  }

  #refresh(): void {
    const { isPlaying, speakingId } = this.speaker.state.getState()
    const { sleep, busy, activity } = this.#surroundings
    // Each beginning of a sound opens a moment of grace, so only real changes are told.
    if (isPlaying !== this.#aiSpeaking) this.vad.setAiSpeaking(isPlaying)
    this.#aiSpeaking = isPlaying
    this.vad.setOutputActive(!!speakingId)
    const quiet = !busy && !isPlaying && !speakingId
    if (quiet !== this.state.getState().quiet) this.state.setState({ quiet })
    this.sleep.update({ active: this.calling && sleep, idle: quiet, activity })
  }
}

/** The system's refusal is recognised by its own wording; everything else is put into words. */
function reasonOf(error: unknown): string {
  const message = error instanceof Error ? error.message : ''
  return /Permission|denied/.test(message) ? message : describeMicError(error)
}
