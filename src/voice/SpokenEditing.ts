/** A text that is changed by talking: each instruction goes to the model, which answers with the whole new text. */
import { createStore } from 'zustand'
import type { ReciteAiEditReply } from '../../common/records/recite'
import { bridge, canUse, plainMessage } from '../bridge'
import { causeOf } from '../window/serviceFailures'
import { jobErrorText } from '../window/requestError'
import { isCallNotice } from './commands'
import { isInstruction } from './meaning'
import type { VoiceSurface } from './VoiceSurface'
import { appendVoiceTurn, type VoiceTurn } from './voiceEdit'

interface EditedText {
  text: () => string
  write: (text: string, instruction: string) => void
  /** Ends the sentence that tells of a failure. */
  unchanged: string
  /** It is homework that isn't registered yet. */
  registers?: boolean
}

type Turn = { role: 'user' | 'assistant'; text: string }

const HISTORY_KEPT = 8
const HISTORY_SENT = 6
const NOTHING_SAID = { tape: [] as readonly VoiceTurn[], lastSaid: '', notice: '', writing: false }

const VERSIONS_KEPT = 12

/** What may hold something that the text lost: its last longer version, and the longest one of all. */
function longerVersions(versions: readonly string[], text: string): string[] {
  const longer = versions.filter((version) => version.length > text.length)
  const longest = longer.reduce((best, version) => (version.length > best.length ? version : best), '')
  return [...new Set([longer.at(-1) ?? '', longest])].filter(Boolean)
}

export class SpokenEditing {
  readonly state = createStore(() => NOTHING_SAID)
  /** Counts up whenever the conversation ends, so that a late answer changes nothing any more. */
  #talk = 0
  #history: Turn[] = []
  #waiting: string[] = []
  /** The text before each change, for a pupil who wants something back. */
  #versions: string[] = []

  #surface: Pick<VoiceSurface, 'becomingText' | 'hangUp'> | undefined

  constructor(private readonly edited: EditedText) {}

  /** The surface that the pupil talks to comes with its screen. */
  attach(surface: Pick<VoiceSurface, 'becomingText' | 'hangUp'>): void {
    this.#surface = surface
  }

  /** Ends a conversation whose last words are still to become text, and answers whether there are any. */
  awaitsWords(): boolean {
    if (!this.#surface?.becomingText) return false
    this.#surface.hangUp()
    return true
  }

  heard(notice: string): void {
    this.state.setState({ notice })
    // The button says by itself whether a call is on; of everything else the pupil must know to go on.
    if (!isCallNotice(notice)) this.#tell('ai', notice)
  }

  beginCall(): void {
    this.#history = []
    this.endCall()
  }

  /** The instruction that is being carried out still counts, those behind it don't. */
  endCall(): void {
    this.#waiting = []
    this.state.setState({ notice: '' })
  }

  /** The pupil wants none of what he has asked for until now. */
  stop(): void {
    if (!this.state.getState().writing) return
    this.#talk++
    this.#waiting = []
    this.state.setState({ writing: false })
    this.#tell('ai', `好，停下了，${this.edited.unchanged}`)
  }

  /** Nobody waits for an answer that is still on its way. */
  end(): void {
    this.#talk++
    this.beginCall()
    this.state.setState({ writing: false })
  }

  /** Also forgets what was said. */
  clear(): void {
    this.end()
    this.#versions = []
    this.state.setState(NOTHING_SAID)
  }

  /** Changes the text as the pupil says, who may have been asked; `answer` gets each reply to read it out. */
  async instruct(said: string, answer: (reply: string) => void, isAsked = false): Promise<void> {
    const instruction = said.trim()
    if (!instruction || !isInstruction(instruction, this.edited.text(), isAsked)) return
    this.state.setState({ lastSaid: instruction })
    this.#tell('me', instruction)
    this.#waiting.push(instruction)
    if (this.state.getState().writing) return
    const talk = this.#talk
    this.state.setState({ writing: true })
    for (let next = this.#waiting.shift(); next; next = this.#waiting.shift()) {
      const reply = await this.#write(next, talk)
      if (talk !== this.#talk) return
      if (reply) answer(reply)
    }
    this.state.setState({ writing: false })
  }

  #tell(role: VoiceTurn['role'], text: string): void {
    this.state.setState(({ tape }) => ({ tape: appendVoiceTurn(tape, role, text) }))
  }

  /** Saying it again doesn't help where a key, an account or the network is at fault. */
  #refused({ error }: ReciteAiEditReply, text: string): string {
    if (!error || !causeOf(error)) return ''
    const why = jobErrorText(error)
    return text ? `没改成：${why}，${this.edited.unchanged}` : `先把你说的这句记下来了，还没有整理：${why}。`
  }

  /** Answers what the model says to it; nothing when it failed. */
  async #write(instruction: string, talk: number): Promise<string | undefined> {
    const text = this.edited.text()
    try {
      if (!canUse('reciteAiEdit')) throw new Error('浏览器预览里没有这一步')
      const result = await bridge.reciteAiEdit({
        text,
        instruction,
        history: this.#history.slice(-HISTORY_SENT),
        earlier: longerVersions(this.#versions, text),
        registers: this.edited.registers,
      })
      if (talk !== this.#talk) return undefined
      this.#versions = [...this.#versions, text].slice(-VERSIONS_KEPT)
      const reply = this.#refused(result, text) || result.reply.trim() || '按你说的整理好了。'
      this.edited.write(result.text || text || instruction, instruction)
      this.state.setState({ notice: reply })
      this.#tell('ai', reply)
      this.#history = [
        ...this.#history,
        { role: 'user' as const, text: instruction },
        { role: 'assistant' as const, text: reply },
      ].slice(-HISTORY_KEPT)
      return reply
    } catch (error) {
      if (talk !== this.#talk) return undefined
      const notice = `没改成：${jobErrorText(plainMessage(error))}，${this.edited.unchanged}`
      this.state.setState({ notice })
      this.#tell('ai', notice)
      return undefined
    }
  }
}
