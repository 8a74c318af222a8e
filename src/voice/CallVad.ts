/** Listens during a call: finds where the pupil begins and ends to speak, also over the system's own voice. */
import { createStore } from 'zustand'
import { frameRms, recordingOf, resampleLinear, SPEECH_RATE } from './audio'
import { DOZE_SECONDS } from './CallSleep'
import { LOUDEST_ECHO, voiceLevel } from './echo'
import { MicrophoneLine, type OpenMicrophone } from './microphone'

const FRAME = 2048

/** Loudness as root mean square, times in milliseconds. */
const CALL_VAD_THRESHOLDS = {
  start: { level: 0.012, time: 280 },
  /** While the system speaks, its echo must not pass for the pupil. */
  startDuringOutput: { level: 0.04, time: 450 },
  endLevel: 0.008,
  endSilence: 900,
  /** Also handed over before the call dozes off, which counts from where he began to speak. */
  longestUtterance: Math.min(28, DOZE_SECONDS - 2) * 1000,
  preRoll: 900,
  bargeIn: { level: 0.02, time: 256, grace: 500 },
}
const LIMITS = CALL_VAD_THRESHOLDS

interface VadHandlers {
  /** Every frame at 16 kHz, whatever the detector makes of it. */
  onFrame?(frame: Float32Array): void
  /** `onset` is how long he has been speaking by then, in milliseconds. */
  onSpeechStart(onset: number): void
  onUtterance(wav: Uint8Array<ArrayBuffer>, seconds: number): void
  onBargeIn?(): void
  /** The microphone was pulled out; nothing more will be heard. */
  onLost?(): void
}

/** Loud time adds up, and every quiet frame takes back twice its length. */
const counted = (time: number, loud: boolean, frameTime: number) =>
  loud ? time + frameTime : Math.max(0, time - 2 * frameTime)

export class CallVad {
  readonly state = createStore(() => ({ listening: false, userSpeaking: false }))
  readonly #line: MicrophoneLine
  #handlers: VadHandlers | undefined

  #aiSpeaking = false
  #outputActive = false
  #rate = SPEECH_RATE
  /** How long it has listened: the sound itself is a clock that nobody sets. */
  #heard = 0
  /** Until then nobody is listened to. */
  #mutedUntil = 0
  /** Until then only who is louder than any echo is heard. */
  #graceUntil = 0
  /** Until then the system's own voice may be in what was heard before somebody speaks. */
  #echoUntil = 0

  #preRoll: Float32Array[] = []
  #preRollTime = 0
  #utterance: Float32Array[] | undefined
  #utteranceTime = 0
  #silenceTime = 0
  #onsetTime = 0
  #bargeInTime = 0
  #bargedIn = false

  constructor(open?: OpenMicrophone) {
    this.#line = new MicrophoneLine(open)
  }

  /** Answers false when it was stopped before the microphone opened; fails as the device fails. */
  async start(handlers: VadHandlers): Promise<boolean> {
    if (this.#line.wanted) return true
    this.#handlers = handlers
    const opened = await this.#line.start(
      FRAME,
      (frame, rate) => this.#hear(frame, rate),
      () => handlers.onLost?.(),
    )
    if (opened) this.state.setState({ listening: true })
    return opened
  }

  stop(): void {
    this.#line.close()
    this.#handlers = undefined
    this.#forget()
    this.#onsetTime = 0
    this.#bargeInTime = 0
    this.#bargedIn = false
    this.state.setState({ listening: false })
  }

  /** The system's voice can be heard right now. */
  setAiSpeaking(on: boolean): void {
    this.#aiSpeaking = on
    if (!on) return
    this.#graceUntil = this.#heard + LIMITS.bargeIn.grace
    this.#mutedUntil = Math.min(this.#mutedUntil, this.#graceUntil)
    this.#bargeInTime = 0
    this.#bargedIn = false
  }

  /** A spoken answer is under way, even between its sentences. */
  setOutputActive(on: boolean): void {
    this.#outputActive = on
  }

  /** Hands over what is being said, without its pause. */
  finish(): void {
    if (this.#utterance) this.#handOver(this.#utterance)
  }

  /** Drops what is being said and begins nothing new for a while. */
  muteFor(ms: number): void {
    this.#mutedUntil = this.#heard + ms
    this.#utterance = undefined
    this.#onsetTime = 0
    this.state.setState({ userSpeaking: false })
  }

  #hear(frame: Float32Array, rate: number): void {
    this.#rate = rate
    this.#handlers?.onFrame?.(resampleLinear(frame, rate, SPEECH_RATE))
    const loudness = frameRms(frame)
    const time = (frame.length / rate) * 1000
    this.#heard += time
    this.#watchForBargeIn(loudness, time)
    if (this.#utterance) this.#follow(this.#utterance, frame, loudness, time)
    else this.#waitForSpeech(frame, loudness, time)
  }

  /** How loud somebody must be over the system's own voice. */
  #levelOver(least: number): number {
    return Math.max(least, voiceLevel() ?? (this.#heard < this.#graceUntil ? LOUDEST_ECHO : 0))
  }

  #watchForBargeIn(loudness: number, time: number): void {
    if (!this.#aiSpeaking) {
      this.#bargeInTime = 0
      this.#bargedIn = false
      return
    }
    if (this.#bargedIn || this.#heard < this.#mutedUntil) return
    const level = this.#levelOver(LIMITS.bargeIn.level)
    this.#bargeInTime = counted(this.#bargeInTime, loudness >= level, time)
    if (this.#bargeInTime < LIMITS.bargeIn.time) return
    this.#bargedIn = true
    this.#handlers?.onBargeIn?.()
  }

  #follow(utterance: Float32Array[], frame: Float32Array, loudness: number, time: number): void {
    utterance.push(frame)
    this.#utteranceTime += time
    this.#silenceTime = loudness < LIMITS.endLevel ? this.#silenceTime + time : 0
    if (this.#silenceTime >= LIMITS.endSilence || this.#utteranceTime >= LIMITS.longestUtterance)
      this.#handOver(utterance)
  }

  #handOver(utterance: Float32Array[]): void {
    const frames = [...this.#preRoll, ...utterance]
    this.#forget()
    const samples = frames.reduce((sum, { length }) => sum + length, 0)
    this.#handlers?.onUtterance(recordingOf(frames, this.#rate), samples / this.#rate)
  }

  #waitForSpeech(frame: Float32Array, loudness: number, time: number): void {
    this.#preRoll.push(frame)
    this.#preRollTime += time
    while (this.#preRollTime > LIMITS.preRoll) {
      this.#preRoll.shift()
      this.#preRollTime -= time
    }
    if (this.#heard < this.#mutedUntil) return
    const output = this.#aiSpeaking || this.#outputActive
    if (output) this.#echoUntil = this.#heard + LIMITS.preRoll
    const start = output ? LIMITS.startDuringOutput : LIMITS.start
    const level = output || this.#heard < this.#graceUntil ? this.#levelOver(start.level) : start.level
    this.#onsetTime = counted(this.#onsetTime, loudness >= level, time)
    if (this.#onsetTime < start.time) return
    const onset = this.#onsetTime
    if (this.#heard < this.#echoUntil) this.#leaveEcho(Math.ceil(onset / time))
    this.#onsetTime = 0
    this.#silenceTime = 0
    this.#utteranceTime = 0
    this.#utterance = []
    this.state.setState({ userSpeaking: true })
    this.#handlers?.onSpeechStart(onset)
  }

  /** Somebody who speaks over the system begins behind a pause, or where it gets louder than an echo. */
  #leaveEcho(onsetFrames: number): void {
    const level = this.#levelOver(LIMITS.startDuringOutput.level)
    const loud = this.#preRoll.findIndex((frame) => frameRms(frame) >= level)
    const before = this.#preRoll.slice(0, loud < 0 ? -onsetFrames : loud)
    const pause = before.findLastIndex((frame) => frameRms(frame) < LIMITS.endLevel)
    this.#preRoll = this.#preRoll.slice(Math.max(0, pause < 0 ? loud : pause))
  }

  #forget(): void {
    this.#utterance = undefined
    this.#preRoll = []
    this.#preRollTime = 0
    this.state.setState({ userSpeaking: false })
  }
}
