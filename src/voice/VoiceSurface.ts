/** Everything a screen needs to be talked to: one sentence by a button, a live call, and replies read aloud. */
import { createStore } from 'zustand'
import { bridge } from '../bridge'
import { CALL_NOTICE_PREFIX, NOT_HEARD_TEXT } from '../conversation/messages'
import { getChatSessions } from '../conversation/sessions'
import { requestErrorText } from '../window/requestError'
import { DOZE_SECONDS, WAKE_PHRASE } from './CallSleep'
import type { PlayClip } from './clip'
import { captionText } from './caption'
import { micUnavailableText, type StopCommand } from './commands'
import { isBeforeReadings, knowsEcho, ownWords, readSince, SCRAP, scrapSince, wasReading } from './echo'
import { isRefusal, missingKey } from './hearing'
import { requestVoice, type Ask } from './hold'
import { meaningOf, type Meaning } from './meaning'
import type { OpenMicrophone } from './microphone'
import { Recorder } from './Recorder'
import { silenceText } from './silence'
import { Speaker } from './Speaker'
import { interruptAllSpeakers, stopAllSpeakers } from './speaking'
import type { BrokenTurn } from './StreamAsr'
import { VoiceCall } from './VoiceCall'
import { canBeWoken } from './wakeEngine'

const MIC_LOST = '🎤 麦克风断开了，前面听到的会转成文字。插好以后再点一次按钮，就能接着说。'

/** Sound to be recognised, and what live recognition knew of it before its line broke. */
type Recorded = Pick<BrokenTurn, 'sound' | 'since'> & Partial<BrokenTurn> & { from?: number }
type Said = Recorded | { text: string; since: number }

/** What the pupil was heard to say. */
export interface Heard {
  /** Trimmed; empty when nothing was understood. */
  text: string
  /** What it is to somebody who is being talked to. */
  meaning: Meaning
  /** He talked over something that was being read to him. */
  over: boolean
  /** Why it could not be recognised. */
  error?: unknown
  /** The call ends for it, and says why. */
  last: boolean
  /** A newer utterance, or the end of the talk, has made it worthless. */
  late: boolean
}

type Follow = (heard: Heard) => void

export interface VoiceSurfaceOptions {
  /** The host is answering. */
  busy?: boolean
  /** Whatever changes with the conversation. */
  activity?: unknown
  onUtterance?(text: string): void
  /**
   * An utterance is about to be recognised, for a host that shows it from then on: what this answers gets whatever was
   * heard, in place of `onUtterance` and of every command and notice. `since` is when he began to speak.
   */
  onHearing?(way: 'button' | 'call', since: number): Follow | Promise<Follow>
  /** The pupil is being examined here: the shortest word may be an answer. */
  examines?: boolean
  /** What he says is carried out, also when he hangs up right behind it. */
  obeys?: boolean
  /** Ends the host's running answer, also with the call. */
  onStopOutput?(hangingUp: boolean): void
  /** May answer the id under which the host shows the text, for when it is read aloud. */
  onNotice?(text: string): string | void
  /** Without it the host never takes the voice from another. */
  confirmTakeover?: Ask
  /** A call of this host dozes off when nobody speaks. */
  sleep?: boolean
  /** What is said when a call begins, where it dozes off or not, and when it ends; empty for nothing. */
  words?: { connected: (dozes: boolean) => string; ended: string }
  /** `live` hands over text as it becomes definite, else each turn comes whole. */
  streamMode?: 'live' | 'turn'
  /** Takes what live recognition heard as it is, without looking for commands in it. */
  onStreamText?(text: string): void
}

const CONNECTED = `${CALL_NOTICE_PREFIX}已接通。直接开口说就行；我回答的时候你也可以插话。说"停"立刻终止回答，说"别读了"只关声音。`
const CONNECTED_SLEEP = `回答结束满 ${DOZE_SECONDS} 秒没听到你说话我会打盹，届时说一声"${WAKE_PHRASE}"就能叫我起来。`
const ENDED = `${CALL_NOTICE_PREFIX}已结束。`

/** Who hums later is at his work again. */
const JUST_ASKED_MS = 10_000

/** One failure may be gone with the next sentence; so many in a row are no accident. */
const FAILURE_LIMIT = 2
/** How long the last words of a talk may take to become text. */
const LAST_WORDS_MS = 10_000

const sleep = (ms: number) => new Promise<void>((resolve) => void setTimeout(resolve, ms))

export class VoiceSurface {
  /** How many recordings are being recognised. */
  readonly state = createStore(() => ({ recognizing: 0 }))
  readonly speaker: Speaker
  readonly recorder: Recorder
  readonly call: VoiceCall
  #options: VoiceSurfaceOptions = {}
  /** Raised by whatever makes a running recognition worthless. */
  #epoch = 0
  #utterances = 0
  /** The newest utterance with words in it: older ones that are still being recognised come too late. */
  #newest = 0
  /** Something has interrupted for nothing: then only words that are certain do. */
  #isWary = false
  /** Utterances of the call that could not be recognised, in a row. */
  #failures = 0

  constructor(
    readonly key: string,
    devices: { open?: OpenMicrophone; play?: PlayClip; speaker?: Speaker } = {},
  ) {
    this.speaker = devices.speaker ?? new Speaker(key, devices.play)
    // Whoever refuses to speak for us won't listen either.
    this.speaker.onSilence = (reason, aside) => {
      if (isRefusal(reason) && !this.call.off) this.#refused(reason)
      else if (!aside) this.#notice(silenceText(reason))
    }
    this.recorder = new Recorder(devices.open, () => {
      this.#notice(MIC_LOST)
      void this.#finishRecording()
    })
    const live = () => this.#options.streamMode === 'live'
    const streamed = (text: string, since: number) => {
      if (this.#options.onStreamText) this.#options.onStreamText(text)
      else void this.#hear({ text, since }, 'call')
    }
    this.call = new VoiceCall(
      key,
      this.speaker,
      {
        onText: (text, since) => {
          if (!live()) streamed(text, since)
        },
        onPartial: (delta) => {
          if (live()) streamed(delta, performance.now())
        },
        onBroken: (turn) => void this.#finish(live() ? { ...turn, certain: '' } : turn),
        onUtterance: (sound, since, from) => void this.#hear({ sound, since, from }, 'call'),
        // Also who speaks too softly to be told from an echo by his loudness.
        onWords: (text, certain) => {
          const words = this.#isWary ? certain : text
          const moment = { reading: true, scrap: SCRAP, examined: this.#options.examines }
          if (this.speaker.speakingId && meaningOf(words, moment) !== 'noise') interruptAllSpeakers()
        },
        onLull: () => {
          if (!this.state.getState().recognizing) this.#readOn()
        },
        onWake: (text) => {
          this.#epoch++
          this.speaker.speak(text, this.#notice(text) ?? `wake-${Date.now().toString(36)}`)
        },
        onNotice: (text) => this.#notice(text),
        onRefused: (error) => this.#refused(error),
        onTaken: () => this.hangUp(),
      },
      devices.open,
    )
  }

  /** The host's newest handlers and state. */
  update(options: VoiceSurfaceOptions): void {
    this.#options = options
    this.refresh()
  }

  /** Something of the state that the options tell has changed; it decides when a call may doze off. */
  refresh(): void {
    const { busy = false, sleep = false, activity } = this.#options
    this.call.update({ sleep, busy: busy || this.state.getState().recognizing > 0, activity })
  }

  /** Begins to record, or ends a recording and hands its words over; while something is read it ends that. */
  async toggleMic(): Promise<void> {
    if (this.speaker.speakingId) return this.speaker.stop()
    if (!this.call.off) return
    if (this.recorder.active) return this.#finishRecording()
    const problem = missingKey()
    if (problem) return void this.#notice(problem)
    if (this.#options.busy) this.#options.onStopOutput?.(false)
    const epoch = ++this.#epoch
    const granted = await requestVoice(this.key, 'speak', this.#options.confirmTakeover, () =>
      this.#dropRecording(),
    )
    if (!granted) return
    if (epoch !== this.#epoch) return this.#giveBack()
    stopAllSpeakers()
    try {
      await this.recorder.start()
    } catch (error) {
      this.#giveBack()
      this.#notice(micUnavailableText((error as Error).message))
    }
  }

  async toggleCall(): Promise<void> {
    if (!this.call.off) return this.hangUp()
    this.#dropRecording()
    this.#failures = 0
    const dozing = this.#options.sleep ? canBeWoken() : false
    if (!(await this.call.start(this.#options.confirmTakeover))) return
    const dozes = await dozing
    if (!this.call.calling) return
    const { words } = this.#options
    this.#notice(words ? words.connected(dozes) : CONNECTED + (dozes ? CONNECTED_SLEEP : ''))
  }

  /** An answer or a recitation counts to its last word, also right before hanging up; the tutor answers in a call. */
  get #keepsWords(): boolean {
    const { examines, obeys, streamMode } = this.#options
    return !!examines || !!obeys || streamMode === 'live'
  }

  /** Words of this talk are on their way to be text. */
  get becomingText(): boolean {
    const { stream } = this.call
    return (
      this.state.getState().recognizing > 0 ||
      stream.committing ||
      !!captionText(stream.state.getState().caption).trim()
    )
  }

  /** Something was said that is no text yet. */
  get unfinished(): boolean {
    const { stream, vad } = this.call
    return this.state.getState().recognizing > 0 || stream.unfinished || vad.state.getState().userSpeaking
  }

  /** Resolves when all that was heard is text, or the pupil has waited for it long enough. */
  async lastWords(): Promise<void> {
    this.call.vad.finish()
    await Promise.race([this.call.stream.commitNow(), sleep(LAST_WORDS_MS)])
    for (let left = LAST_WORDS_MS; left > 0 && this.becomingText; left -= 100) await sleep(100)
  }

  /** Ends a call as its button does, with the host's running answer. */
  hangUp(): void {
    const { calling } = this.call
    this.#epoch++
    this.call.stop('挂断', this.#keepsWords)
    if (!calling) return
    this.#options.onStopOutput?.(true)
    this.#notice(this.#options.words?.ended ?? ENDED)
  }

  /** The host is gone: nothing listens or speaks any more, and nothing is said about it. */
  stopAll(): void {
    this.#dropRecording()
    this.call.stop('宿主切换')
    this.speaker.stop()
    getChatSessions().releaseVoice(this.key)
  }

  /** The speaker button of a reply. */
  toggleSpeak(text: string, msgId: string): Promise<void> {
    return this.speaker.toggle(text, msgId, this.#options.confirmTakeover)
  }

  obey(command: StopCommand): void {
    stopAllSpeakers()
    if (command === 'stop_output') this.#options.onStopOutput?.(false)
  }

  #notice(text: string): string | undefined {
    return (text && this.#options.onNotice?.(text)) || undefined
  }

  /** A call that hears nothing would let the pupil talk on for ever. */
  #refused(error: unknown): void {
    if (this.call.off) return
    this.hangUp()
    this.#notice(requestErrorText(error))
  }

  #dropRecording(): void {
    this.#epoch++
    this.recorder.cancel()
  }

  /** A call, a recording or a reading that began meanwhile keeps the voice. */
  #giveBack(): void {
    if (!this.recorder.active && !this.speaker.speakingId) getChatSessions().releaseVoice(this.key, 'speak')
  }

  async #finishRecording(): Promise<void> {
    const recording = this.recorder.stop()
    if (recording) {
      const { wav: sound, duration } = recording
      await this.#hear({ sound, since: performance.now() - duration * 1000 }, 'button')
    }
    this.#giveBack()
  }

  /** The rest of a turn goes where live recognition would have brought it. */
  async #finish(turn: BrokenTurn): Promise<void> {
    if (!this.#options.onStreamText) return this.#hear(turn, 'call')
    const { text } = await this.#recognise(turn)
    if (text) this.#options.onStreamText?.(text)
  }

  /** One utterance: its text from live recognition, or a recording that is still to be recognised. */
  async #hear(said: Said, way: 'button' | 'call'): Promise<void> {
    const epoch = this.#epoch
    const number = ++this.#utterances
    const { onHearing, busy = false, examines: examined } = this.#options
    const { speaker } = this
    const over =
      way === 'call' && !isBeforeReadings(said.since) && (speaker.interrupted || wasReading(said.since))
    const question = speaker.speakingId || busy ? '' : speaker.asked
    const byButton = way === 'button'
    const justAsked = !!question && !!readSince(said.since - JUST_ASKED_MS)
    // The shortest word may answer a question, unless that has hardly begun.
    const scrap = examined && knowsEcho(said.since) ? 0 : scrapSince(said.since)
    const moment = { reading: over, scrap, busy: busy && !byButton, byButton, question, justAsked, examined }
    const following = onHearing?.(way, said.since)
    const follow = following ? await following : this.#act
    const { text, error } = 'text' in said ? { text: said.text.trim() } : await this.#recognise(said)
    const meaning = error ? 'nothing' : meaningOf(text, moment)
    const isOver = epoch !== this.#epoch || (way === 'call' && !this.call.calling)
    const late = number < this.#newest || (isOver && !this.#keepsWords)
    const counts = way === 'call' && !late
    if (counts) this.#failures = error ? this.#failures + 1 : 0
    const last = counts && !!error && (isRefusal(error) || this.#failures >= FAILURE_LIMIT)
    if (!late && meaning !== 'noise') {
      if (meaning !== 'nothing') this.#newest = number
      this.#isWary = false
      if (speaker.interrupted) speaker.stop()
    } else if (counts) this.#readOn()
    follow({ text, meaning, over, error, last, late })
    if (last) this.#refused(error)
  }

  /** Nobody wanted anything. Maybe it was the echo, which would interrupt the same sentence each time. */
  #readOn(): void {
    this.#isWary = true
    this.speaker.readOn()
  }

  /** Without the page's own voice, which the microphone hears as well. */
  async #recognise(recorded: Recorded): Promise<{ text: string; error?: unknown }> {
    const { sound, since, from = since, certain = '', seen = '' } = recorded
    const until = performance.now()
    this.#count(1)
    try {
      const heard = await bridge.transcribeAudio(sound)
      return { text: (certain + ownWords(heard, from, until)).trim() }
    } catch (error) {
      const text = (certain + seen).trim()
      return text ? { text } : { text, error }
    } finally {
      this.#count(-1)
    }
  }

  #count(change: number): void {
    this.state.setState(({ recognizing }) => ({ recognizing: recognizing + change }))
    this.refresh()
  }

  readonly #act: Follow = ({ text, meaning, error, last, late }) => {
    if (late || last || meaning === 'noise') return
    if (meaning === 'question') this.#options.onUtterance?.(text)
    else if (meaning !== 'nothing') this.obey(meaning)
    else if (!this.speaker.speakingId)
      this.#notice(isRefusal(error) ? requestErrorText(error) : NOT_HEARD_TEXT)
  }
}
