/** Everything a screen needs to be talked to: one sentence by a button, a live call, and replies read aloud. */
import { createStore } from 'zustand'
import { bridge } from '../bridge'
import { NOT_HEARD_TEXT } from '../conversation/messages'
import { requestErrorText } from '../window/requestError'
import { getChatSessions } from '../conversation/sessions'
import { isFillerOnly, matchStopCommand, micUnavailableText, withoutPunctuation } from './commands'
import { requestVoice, type Ask } from './hold'
import type { PlayClip } from './clip'
import type { OpenMicrophone } from './microphone'
import { Recorder } from './Recorder'
import { Speaker } from './Speaker'
import { stopAllSpeakers } from './speaking'
import { VoiceCall } from './VoiceCall'
import { WAKE_PHRASE } from './CallSleep'

export interface VoiceSurfaceOptions {
  /** The host is answering. */
  busy?: boolean
  onUtterance(text: string): void
  /** Ends the host's running answer. */
  onStopOutput?(): void
  onNotice?(text: string): void
  onSpeechStart?(): void
  /** Without it the host never takes the voice from another. */
  confirmTakeover?: Ask
  /** A call of this host dozes off when nobody speaks. */
  sleep?: boolean
  /** `live` hands over text as it becomes definite, else each turn comes whole. */
  streamMode?: 'live' | 'turn'
  /** Takes what live recognition heard as it is, without looking for commands in it. */
  onStreamText?(text: string): void
}

const CONNECTED =
  '📞 实时通话已接通。直接开口说就行；我回答的时候你也可以插话。说"停"立刻终止回答，说"别读了"只关声音。'
const CONNECTED_SLEEP = `回答结束满 30 秒没听到你说话我会打盹，届时说一声"${WAKE_PHRASE}"就能叫我起来。`

/** A missing key is told, since no sentence will ever be heard; any other failure may be gone with the next one. */
async function transcribe(wav: Uint8Array<ArrayBuffer>): Promise<{ text?: string; problem?: string }> {
  try {
    return { text: await bridge.transcribeAudio(wav) }
  } catch (error) {
    const problem = requestErrorText(error)
    return problem.includes('API Key') ? { problem } : {}
  }
}

export class VoiceSurface {
  /** How many recordings are being recognised. */
  readonly state = createStore(() => ({ recognizing: 0 }))
  readonly speaker: Speaker
  readonly recorder: Recorder
  readonly call: VoiceCall
  #options: VoiceSurfaceOptions = { onUtterance: () => {} }
  /** Raised by whatever makes a running recognition worthless. */
  #epoch = 0

  constructor(
    readonly key: string,
    devices: { open?: OpenMicrophone; play?: PlayClip } = {},
  ) {
    this.speaker = new Speaker(key, devices.play)
    this.recorder = new Recorder(devices.open)
    const live = () => this.#options.streamMode === 'live'
    const streamed = (text: string) => (this.#options.onStreamText ?? this.#handle)(text)
    this.call = new VoiceCall(
      key,
      this.speaker,
      {
        onText: (text) => {
          if (!live()) streamed(text)
        },
        onPartial: (delta) => {
          if (live()) streamed(delta)
        },
        onUtterance: (wav) => void this.#recognise(wav),
        onSpeechStart: () => this.#options.onSpeechStart?.(),
        onWake: (text) => {
          this.#epoch++
          this.#notice(text)
          this.speaker.speak(text, `wake-${Date.now().toString(36)}`)
        },
        onNotice: (text) => this.#notice(text),
        onTaken: () => this.hangUp(),
      },
      devices.open,
    )
  }

  /** The host's newest handlers and state. */
  update(options: VoiceSurfaceOptions): void {
    this.#options = options
    this.#refresh()
  }

  /** Begins to record, or ends a recording and hands its words over; while something is read it ends that. */
  async toggleMic(): Promise<void> {
    if (this.speaker.speakingId) return this.speaker.stop()
    if (!this.call.off) return
    if (this.recorder.active) return this.#finishRecording()
    if (this.#options.busy) this.#options.onStopOutput?.()
    const epoch = ++this.#epoch
    const granted = await requestVoice(this.key, 'speak', this.#options.confirmTakeover, () =>
      this.#dropRecording(),
    )
    if (!granted) return
    if (epoch !== this.#epoch) return this.#giveBack()
    try {
      await this.recorder.start()
    } catch (error) {
      this.#giveBack()
      this.#notice(micUnavailableText((error as Error).message))
    }
  }

  async toggleCall(): Promise<void> {
    if (!this.call.off) return this.hangUp()
    this.#epoch++
    this.recorder.cancel()
    if (!(await this.call.start(this.#options.confirmTakeover))) return
    this.#notice(CONNECTED + (this.#options.sleep ? CONNECTED_SLEEP : ''))
  }

  /** Ends a call as its button does, with the host's running answer. */
  hangUp(): void {
    const { calling } = this.call
    this.#epoch++
    this.call.stop()
    if (!calling) return
    this.#options.onStopOutput?.()
    this.#notice('📞 实时通话已结束。')
  }

  /** The host is gone: nothing listens or speaks any more, and nothing is said about it. */
  stopAll(): void {
    this.#epoch++
    this.recorder.cancel()
    this.call.stop('宿主切换')
    this.speaker.stop()
    this.releaseVoice()
  }

  /** The speaker button of a reply. */
  toggleSpeak(text: string, msgId: string): Promise<void> {
    return this.speaker.toggle(text, msgId, this.#options.confirmTakeover)
  }

  releaseVoice(): void {
    getChatSessions().releaseVoice(this.key)
  }

  #notice(text: string): void {
    this.#options.onNotice?.(text)
  }

  #refresh(): void {
    const { busy = false, sleep = false } = this.#options
    this.call.update({ sleep, busy: busy || this.state.getState().recognizing > 0 })
  }

  #dropRecording(): void {
    this.#epoch++
    this.recorder.cancel()
  }

  /** Nothing is recorded any more; a call that began meanwhile keeps its microphone. */
  #giveBack(): void {
    if (!this.recorder.active) getChatSessions().releaseVoice(this.key, 'speak')
  }

  async #finishRecording(): Promise<void> {
    const epoch = ++this.#epoch
    const recording = this.recorder.stop()
    if (recording) {
      this.#count(1)
      const { text = '', problem } = await transcribe(recording.wav)
      this.#count(-1)
      if (epoch !== this.#epoch) return
      if (problem) this.#notice(problem)
      else this.#handle(text)
    }
    // A reply that is already being read has the voice by its own right.
    if (!this.speaker.speakingId) this.#giveBack()
  }

  async #recognise(wav: Uint8Array<ArrayBuffer>): Promise<void> {
    const epoch = ++this.#epoch
    this.#count(1)
    const { text, problem } = await transcribe(wav)
    this.#count(-1)
    if (epoch !== this.#epoch || !this.call.calling) return
    if (problem) this.#notice(problem)
    else if (text !== undefined) this.#handle(text)
  }

  #count(change: number): void {
    this.state.setState(({ recognizing }) => ({ recognizing: recognizing + change }))
    this.#refresh()
  }

  readonly #handle = (said: string): void => {
    const text = said.trim()
    const speaking = !!this.speaker.speakingId
    if (!text) {
      if (!speaking) this.#notice(NOT_HEARD_TEXT)
      return
    }
    if (isFillerOnly(text)) return
    const command = matchStopCommand(text)
    if (command) {
      stopAllSpeakers()
      if (command === 'stop_output') this.#options.onStopOutput?.()
      return
    }
    // A scrap of sound during a reading is rather its echo than a question.
    if (speaking && withoutPunctuation(text).length <= 3) return
    this.#options.onUtterance(text)
  }
}
