/** Speaks the teacher's lines and collects what the pupil answers, piece by piece, until he has fallen silent. */
import { createStore, type StoreApi } from 'zustand'
import { NOT_HEARD_TEXT } from '../conversation/messages'
import { requestErrorText } from '../window/requestError'
import { withoutPunctuation } from './commands'
import { isRefusal } from './hearing'
import { replyOf } from './meaning'
import type { VoiceSurface } from './VoiceSurface'

/** Pauses within an answer are shorter. */
const SILENCE_MS = 5_000
/** So few characters are a title, or somebody else in the room: a tale goes on behind them, if it gets the time. */
const SHORT_TALE = { length: 8, silenceMs: 15_000 }
/** Who has announced that he thinks, or said nothing yet that must be an answer, may be silent for longer. */
const THINKING_MS = 30_000
/** 没了，说完了 and 都会了: nothing more comes. */
const IS_ALL = /(?:(?:完|好|会|没有?|可以)了|就这[些样]|没问题)\P{L}*$/u
const LONGEST_LINE_MS = 60_000
/** Slower than anybody reads. */
const CHARACTER_MS = 400

/** What is waited for, where it isn't any answer to a question. */
interface Awaited {
  /** A summary or a recitation, which no single word is. */
  isTale?: boolean
  /**
   * Asks whether words that may be a thought as well are the right answer. Then they count at once: nobody who says 这个
   * for "this" is kept waiting for more.
   */
  isRight?: (words: string) => Promise<boolean>
}

/** An answer on its way. */
interface Wait extends Awaited {
  /** The question that it belongs to. */
  line: number
  /** Until he says what must be an answer, and again when he announces more of it. */
  isThinking: boolean
  /** What the answer is made of. Once there is any, a silence ends it. */
  pieces: string[]
  /** The answer if none has come when the time is over: "嗯，这个" for "this". */
  perhaps: string
  /** What was an answer or a thought. Who says it again means it. */
  words: string[]
  silence?: ReturnType<typeof setTimeout>
  trial?: ReturnType<typeof setTimeout>
  limit?: ReturnType<typeof setTimeout>
  resolve(answer: string): void
}

const answerOf = ({ pieces, perhaps }: Wait) => pieces.join('') || perhaps

/** Resolves as soon as the state fits, or when the time is over. */
function reached<S>(store: StoreApi<S>, fits: (state: S) => boolean, limitMs: number): Promise<void> {
  return new Promise((resolve) => {
    if (fits(store.getState())) return resolve()
    const done = () => {
      clearTimeout(timer)
      unsubscribe()
      resolve()
    }
    const timer = setTimeout(done, limitMs)
    const unsubscribe = store.subscribe((state) => {
      if (fits(state)) done()
    })
  })
}

export class SpokenAnswers {
  /** What the pupil has said and typed of his answer so far, and what the voice had to tell last. */
  readonly state = createStore(() => ({ heard: '', typed: '', notice: '' }))
  #spoken = 0
  /** When the teacher began each question and remark, and how many there were before this talk. */
  #lines: number[] = []
  #linesBefore = 0
  /** The line that "say it again" asks for. */
  #question = ''
  /** What he said over the newest line, for whoever waits behind it. */
  #early = { text: '', line: 0 }
  #wait: Wait | undefined

  #surface!: VoiceSurface

  /** The surface needs `take` to be made, so it comes later. */
  attach(surface: VoiceSurface): void {
    this.#surface = surface
  }

  /** What the pupil began to say then is about to become text: answers who takes it. */
  readonly take = (since: number): ((text: string) => void) => {
    // Who begins before her first line, which he has read, answers it.
    const line = Math.max(this.#linesBefore + 1, this.#lines.filter((begun) => begun <= since).length)
    return (text) => this.#hear(text, line)
  }

  /** A microphone that can't be had leaves the notice that says why; the talk goes on without it. */
  async connect(): Promise<void> {
    this.notice('')
    this.#linesBefore = this.#lines.length
    if (this.#surface.call.off) await this.#surface.toggleCall()
  }

  readonly notice = (notice: string): void => this.state.setState({ notice })

  /** Resolves when the line was spoken, was interrupted, or could not be. A hint belongs to the question before it. */
  async say(line: string, hint = false): Promise<void> {
    const text = line.trim()
    if (!text) return
    if (!hint) {
      this.#lines.push(performance.now())
      this.#question = text
    }
    await this.#speak(text)
  }

  async #speak(text: string): Promise<void> {
    const { speaker } = this.#surface
    const id = `qz-${++this.#spoken}`
    speaker.speak(text, id)
    const limit = Math.max(LONGEST_LINE_MS, text.length * CHARACTER_MS)
    // Whoever only coughs or nods hears the rest.
    await reached(speaker.state, ({ speakingId }) => speakingId !== id && !speaker.interrupted, limit)
  }

  /** The next answer; empty when none came in time or the wait was broken. */
  waitAnswer(limitMs: number, awaited: Awaited = {}): Promise<string> {
    this.breakWait()
    return new Promise((resolve) => {
      const wait: Wait = {
        ...awaited,
        line: this.#lines.length,
        isThinking: true,
        pieces: [],
        perhaps: '',
        words: [],
        resolve,
      }
      wait.limit = setTimeout(() => void this.#timeOver(wait), limitMs)
      this.#wait = wait
      const { text, line } = this.#early
      this.#early = { text: '', line: 0 }
      if (line === wait.line) this.#hear(text, line)
    })
  }

  /** Text that comes while nobody waits for it belongs to no answer. */
  readonly hear = (text: string): void => this.take(performance.now())(text)

  #hear(text: string, begun: number): void {
    const wait = this.#wait
    const piece = text.trim()
    if (!wait) {
      const { text: before, line } = this.#early
      this.#early = { text: line === begun ? before + piece : piece, line: begun }
    }
    // Begun before the teacher asked this, it answers what he asked then, if anything.
    if (!wait || !piece || begun < wait.line) return
    const reply = replyOf(piece, wait.isTale ? undefined : this.#question)
    const { word } = reply
    let { remark } = reply
    // Who has heard the question again and says the same means it; who only thinks says 等一下 as often.
    if (word && remark !== 'thinking' && wait.words.includes(word))
      remark = remark === 'again' ? undefined : 'perhaps'
    if (word) wait.words.push(word)
    const isAnswer = !remark || (remark === 'perhaps' && (word || wait.pieces.length))
    if (isAnswer) wait.pieces.push(piece)
    else if (remark === 'again') {
      void this.#speak(this.#question)
      // 再来一次 is also what "again" means; then he needn't hear it out.
      void this.#endIfRight(wait, piece)
    } else if (word) wait.perhaps = piece
    // Who hums goes on with what he was doing.
    if (remark !== 'filler') wait.isThinking = !!remark
    this.state.setState({ heard: answerOf(wait), notice: '' })

    const isShort = withoutPunctuation(answerOf(wait)).length < SHORT_TALE.length
    const isBegun = wait.isTale && isShort && !IS_ALL.test(piece)
    const silenceMs = wait.isThinking ? THINKING_MS : isBegun ? SHORT_TALE.silenceMs : SILENCE_MS
    if (wait.pieces.length) this.#onceSilent(wait, 'silence', silenceMs, () => this.#end(wait))
    if (word && remark !== 'again')
      this.#onceSilent(wait, 'trial', SILENCE_MS, () => void this.#endIfRight(wait))
  }

  #onceSilent(wait: Wait, timer: 'silence' | 'trial', ms: number, run: () => void): void {
    clearTimeout(wait[timer])
    wait[timer] = setTimeout(() => {
      if (this.#isBusy()) this.#onceSilent(wait, timer, ms, run)
      else run()
    }, ms)
  }

  async #endIfRight(wait: Wait, answer = answerOf(wait)): Promise<void> {
    if (!wait.isThinking) return
    const before = answerOf(wait)
    const isRight = await wait.isRight?.(answer).catch(() => false)
    // He may have gone on meanwhile.
    if (!isRight || wait !== this.#wait || before !== answerOf(wait)) return
    this.#surface.speaker.stop()
    if (!this.#isBusy()) this.#end(wait, answer)
  }

  /** An utterance gave no words. */
  missed(error?: unknown): void {
    if (!this.#surface.speaker.speakingId)
      this.notice(isRefusal(error) ? requestErrorText(error) : NOT_HEARD_TEXT)
  }

  type(typed: string): void {
    this.state.setState({ typed })
  }

  /** What was typed completes the answer. */
  sendTyped(): void {
    const typed = this.state.getState().typed.trim()
    if (!this.#wait || !typed) return
    this.type('')
    this.#wait.pieces.push(typed)
    this.#end(this.#wait)
  }

  breakWait(): void {
    if (this.#wait) this.#end(this.#wait, '')
  }

  hangUp(): void {
    this.#surface.stopAll()
  }

  /** Who speaks on for longer than a silence isn't silent: his words just aren't text yet. Nor is who types. */
  #isBusy(): boolean {
    const { call, recorder, speaker } = this.#surface
    const speaks = call.vad.state.getState().userSpeaking && !call.stream.wordless
    const { typed } = this.state.getState()
    return speaks || recorder.active || !!speaker.speakingId || !!typed || this.#surface.becomingText
  }

  /** The pupil has said it all: his answer, if there is any, ends as soon as the last words are text. */
  async finish(): Promise<void> {
    const wait = this.#wait
    if (this.#surface.recorder.active) void this.#surface.toggleMic()
    await this.#surface.lastWords()
    if (!wait || wait !== this.#wait) return
    this.sendTyped()
    if (answerOf(wait)) this.#end(wait)
  }

  /** Whoever recites to the end of the time has said something, even if he never paused for it to become text. */
  async #timeOver(wait: Wait): Promise<void> {
    await this.finish()
    if (wait === this.#wait) this.#end(wait)
  }

  #end(wait: Wait, answer = answerOf(wait)): void {
    clearTimeout(wait.silence)
    clearTimeout(wait.trial)
    clearTimeout(wait.limit)
    if (wait === this.#wait) {
      this.#wait = undefined
      this.state.setState({ heard: '' })
    }
    wait.resolve(answer)
  }
}

/** So often a question is put again where no answer was heard: a judge who never hears one must not keep the pupil. */
export const MOST_REPEATS = 2

/** What a teacher who asks by voice needs of it. */
export type AskingVoice = Pick<SpokenAnswers, 'connect' | 'say' | 'waitAnswer' | 'breakWait' | 'hangUp'>
