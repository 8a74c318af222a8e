/** Reads replies aloud while they are still being written: sentence by sentence, the next one ready in time. */
import { createStore } from 'zustand'
import { bridge } from '../bridge'
import { getChatSessions } from '../conversation/sessions'
import { showToast } from '../window/toast'
import { playClip, type Clip, type PlayClip } from './clip'
import { dueSound, NoSound } from './dueSound'
import { readingAloud } from './echo'
import { isRefusal } from './hearing'
import { requestVoice, type Ask } from './hold'
import { sentenceLength } from './sentences'
import { isWanted, NOTHING_TO_SAY, NOT_PLAYED, silenceText } from './silence'
import { fellSilent, startedSpeaking } from './speaking'
import { flushFences, newFenceState, stripFencesStreaming } from './speechFences'
import { toSpeechText } from './speechText'

const DUCKED_VOLUME = 0.12

interface Spoken {
  sound?: Uint8Array
  error?: unknown
}

interface Stream {
  msgId: string
  /** Text that is no whole sentence yet. */
  buffer: string
  /** Sentences ready to be spoken. */
  queue: string[]
  /** The sound of the first one in the queue, on its way while another plays. */
  next: Promise<Spoken> | undefined
  /** The sentence that plays. */
  playing: string
  state: 'idle' | 'fetching' | 'playing'
  ended: boolean
  /** All words that were queued. */
  words: string
  fence: ReturnType<typeof newFenceState>
  /** Some of it was to be heard. */
  heard: boolean
  /** Why the last sentence that failed did. */
  failure: unknown
  /** Whoever doesn't hear it misses nothing. */
  aside: boolean
}

export class Speaker {
  readonly state = createStore<{ speakingId: string | null; isPlaying: boolean }>(() => ({
    speakingId: null,
    isPlaying: false,
  }))
  /** Gets why nothing of a reading was heard, or why it broke off. */
  onSilence: (reason: unknown, aside: boolean) => void = (reason, aside) => {
    if (!aside) showToast(silenceText(reason))
  }
  #stream: Stream | undefined
  /** A reading that somebody seemed to interrupt, until it is known what he said. */
  #broken: Stream | undefined
  #clip: Clip | undefined
  #volume = 1
  /** The question with which the last reading ended, if the pupil has heard it. */
  asked = ''

  /** With the key of its host, a reading that ends gives the voice back by itself. */
  constructor(
    readonly key?: string,
    private readonly play: PlayClip = playClip,
  ) {}

  get speakingId(): string | null {
    return this.state.getState().speakingId
  }

  get isPlaying(): boolean {
    return this.state.getState().isPlaying
  }

  /** What of the current reading was said or is about to be. */
  get words(): string {
    return this.#stream?.words ?? ''
  }

  /** The message whose text may still be fed. */
  getStreamingId(): string | null {
    return (this.#stream ?? this.#broken)?.msgId ?? null
  }

  /** It fell silent for somebody, and may read on. */
  get interrupted(): boolean {
    return !!this.#broken
  }

  speak(text: string, msgId: string, { aside = false } = {}): void {
    if (!text.trim()) return
    this.streamBegin(msgId, aside)
    this.streamFeed(text)
    this.streamEnd()
  }

  /** The speaker button of a message: reads it, or stops reading it. */
  async toggle(text: string, msgId: string, ask?: Ask): Promise<void> {
    if (this.speakingId === msgId) return this.stop()
    if (text.trim() && (!this.key || (await requestVoice(this.key, 'speak', ask)))) this.speak(text, msgId)
  }

  /** Opens for a reply that is about to arrive, unless another host has the voice; the pupil isn't asked. */
  tryBegin(msgId: string): boolean {
    if (this.key && !getChatSessions().acquireVoice(this.key, 'speak')) return false
    this.streamBegin(msgId)
    return true
  }

  streamBegin(msgId: string, aside = false): void {
    this.#silence()
    const fence = newFenceState()
    this.#start({
      msgId,
      buffer: '',
      queue: [],
      next: undefined,
      playing: '',
      state: 'idle',
      ended: false,
      words: '',
      fence,
      heard: false,
      failure: undefined,
      aside,
    })
  }

  #start(stream: Stream): void {
    this.#stream = stream
    startedSpeaking(this)
    this.state.setState({ speakingId: stream.msgId })
  }

  streamFeed(chunk: string): void {
    const stream = this.#stream ?? this.#broken
    if (!stream) return
    if (chunk.trim()) stream.failure ??= NOTHING_TO_SAY
    stream.buffer += stripFencesStreaming(stream.fence, chunk)
    this.#read(stream)
  }

  streamEnd(): void {
    const stream = this.#stream ?? this.#broken
    if (!stream) return
    stream.buffer += flushFences(stream.fence)
    stream.ended = true
    this.#read(stream)
  }

  stop(): void {
    this.#silence()
    this.#volume = 1
    this.#rest()
  }

  /** Falls silent at once for somebody who seems to speak. */
  interrupt(): void {
    const stream = this.#stream ?? this.#broken
    this.#silence()
    this.#broken = stream
    this.#rest()
  }

  /** Nobody wanted anything: reads on with the sentence that was interrupted. */
  readOn(): void {
    const broken = this.#broken
    if (!broken) return
    this.#broken = undefined
    const { playing, queue, next } = broken
    // Whoever still waits for the old stream gives up.
    this.#start({
      ...broken,
      ...(playing ? { queue: [playing, ...queue], next: undefined } : { next }),
      playing: '',
      state: 'idle',
    })
    void this.#pump(this.#stream!)
  }

  /** Lowers the voice, or raises it again. */
  duck(on: boolean): void {
    this.#volume = on ? DUCKED_VOLUME : 1
    this.#clip?.setVolume(this.#volume)
  }

  #silence(): void {
    this.#leaveStream()
    this.#clip?.finish()
    this.#clip = undefined
    this.state.setState({ isPlaying: false })
  }

  #leaveStream(): void {
    this.#broken = undefined
    const stream = this.#stream
    if (stream)
      this.asked =
        (stream.ended && !stream.queue.length && /[^。！!?？]*[?？][^?？]{0,20}$/.exec(stream.words)?.[0]) ||
        ''
    this.#stream = undefined
  }

  #rest(): void {
    fellSilent(this)
    if (!this.speakingId) return
    this.state.setState({ speakingId: null })
    if (this.key) getChatSessions().releaseVoice(this.key, 'speak')
  }

  /** Queues each whole sentence, and at the end what is left. */
  #read(stream: Stream): void {
    const queue = (length: number) => {
      const words = toSpeechText(stream.buffer.slice(0, length))
      stream.buffer = stream.buffer.slice(length)
      if (!words) return
      stream.queue.push(words)
      stream.words += words
    }
    for (let length; (length = sentenceLength(stream.buffer));) queue(length)
    if (stream.ended) queue(stream.buffer.length)
    void this.#pump(stream)
  }

  /** Never more than one request at a time: the next sentence is fetched while the current one plays. */
  async #pump(stream: Stream): Promise<void> {
    if (stream.state === 'playing') this.#fetchNext(stream)
    if (stream.state !== 'idle') return
    // A stopped or replaced stream is no longer this one, whatever it was waiting for.
    const current = () => this.#stream === stream
    while (current() && stream.queue.length) {
      stream.state = 'fetching'
      this.#fetchNext(stream)
      const { sound, error } = await dueSound(stream.next!).catch((error: unknown): Spoken => ({ error }))
      if (!current()) return
      if (error) stream.failure = error
      // The sentences behind it would fare no better.
      if (error instanceof NoSound || isRefusal(error)) {
        this.stop()
        return this.onSilence(error, stream.aside)
      }
      stream.next = undefined
      const sentence = stream.queue.shift()!
      if (!sound) continue
      stream.state = 'playing'
      stream.playing = sentence
      this.#fetchNext(stream)
      if (await this.#playOut(sound, sentence)) stream.heard = true
      else stream.failure = NOT_PLAYED
      if (current()) stream.playing = ''
    }
    if (!current()) return
    stream.state = 'idle'
    if (!stream.ended) return
    this.#leaveStream()
    this.#rest()
    const { heard, failure, aside } = stream
    if (!heard && failure && !isWanted(failure)) this.onSilence(failure, aside)
  }

  #fetchNext(stream: Stream): void {
    const sentence = stream.queue[0]
    if (!sentence || stream.next) return
    stream.next = bridge.synthesizeSpeech(sentence).then(
      (sound) => ({ sound }),
      (error: unknown) => {
        console.warn('TTS 合成失败（跳过该句）：', error)
        return { error }
      },
    )
  }

  async #playOut(sound: Uint8Array, sentence: string): Promise<boolean> {
    const clip = this.play(sound, this.#volume)
    const ended = readingAloud(sentence)
    this.#clip = clip
    this.state.setState({ isPlaying: true })
    const played = await clip.done
    ended()
    if (this.#clip === clip) {
      this.#clip = undefined
      this.state.setState({ isPlaying: false })
    }
    return played
  }
}
