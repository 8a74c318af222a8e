/** The one conversation about the report: what was asked, the facts that went along, and the answers. */
import { createStore } from 'zustand'
import type { ChatMessage as StoredMessage, ReportSession, Said } from '../../common/records/conversation'
import { bridge } from '../bridge'
import { dedupeMessageIds, sinceRefusal, type ChatMessage, type HistoryEntry } from '../conversation/messages'
import { StoredTalk } from '../conversation/StoredTalk'
import { StreamedReply } from '../conversation/StreamedReply'
import { endedContinuation, withContinuation } from '../rich/continuation'
import { requestErrorText } from '../window/requestError'
import type { ReportFacts } from './facts'

const REPORT_HISTORY_CHARS = 1500
const REPORT_HISTORY_MESSAGES = 4
const REPORT_SAVE_DELAY_MS = 900

interface Talk {
  messages: readonly ChatMessage[]
  /** What was said earlier has come. */
  loaded: boolean
  /** Why it has not. */
  unread: string
  running: boolean
  /** Why the last question got no whole answer. */
  error: string
  /** Why nothing was asked. */
  notice: string
  /** The last answer, when it can go on or be asked for again. */
  unfinishedId: string
}

const NO_TALK: Talk = {
  messages: [],
  loaded: false,
  unread: '',
  running: false,
  error: '',
  notice: '',
  unfinishedId: '',
}

interface Asked {
  question: ChatMessage
  replyId: string
  /** Counted when they are first needed; a continuation speaks of the same numbers. */
  facts: () => Promise<ReportFacts>
  counted?: ReportFacts
  /** As much of the answer as has come. */
  written: string
}

let made = 0
const newId = (kind: 'u' | 'a') => `${kind}${Date.now().toString(36)}_${++made}`

/** Enough of what was said to know what "那数学呢" means. */
const historyOf = (messages: readonly ChatMessage[]): HistoryEntry[] =>
  sinceRefusal(messages)
    .slice(-REPORT_HISTORY_MESSAGES)
    .filter(({ interrupted, text }) => !interrupted && text)
    .map(({ role, text }) => ({ role, text: text.slice(0, REPORT_HISTORY_CHARS) }))

/** What is still being written has ended there, should nothing follow. */
const toStore = ({ id, role, text, at, interrupted, writing }: ChatMessage): StoredMessage => ({
  id,
  role,
  text,
  at,
  ...((interrupted || writing) && { interrupted: true }),
})

export class ReportTalk {
  readonly state = createStore<Talk>(() => NO_TALK)
  readonly #stored = new StoredTalk({
    what: '以前的问答',
    read: () => bridge.loadReportSession(),
    take: (stored) => this.#take(stored),
    tell: (unread) => this.#set({ unread }),
    write: (said) => this.#write(said),
    saveMs: REPORT_SAVE_DELAY_MS,
  })
  #stream: StreamedReply | undefined
  #asked: Asked | undefined

  load(): Promise<boolean> {
    return this.#stored.load()
  }

  /** Answers whether the question was sent: without anything to count there is nothing to ask about. */
  async ask(given: string, facts: () => Promise<ReportFacts>): Promise<boolean> {
    const text = given.trim()
    if (!text || this.#stream) return false
    const question: ChatMessage = { id: newId('u'), role: 'user', text, at: Date.now() }
    const asked = { question, replyId: newId('a'), facts, written: '' }
    this.#set({ messages: [...this.#messages, question, this.#replyOf(asked)], notice: '' })
    return this.#answer(asked)
  }

  /** Lets the last answer go on where it ended too early; one that never began is asked for again. */
  async goOn(): Promise<void> {
    if (this.#asked && !this.#stream && this.state.getState().unfinishedId) await this.#answer(this.#asked)
  }

  stop(): void {
    this.#stream?.stop()
  }

  async clear(): Promise<void> {
    // What is still on its way would come back.
    if (!(await this.load())) return this.say('以前的问答还没有读出来，等一会儿再清空吧。')
    this.stop()
    this.#stream = undefined
    this.#set({ ...NO_TALK, loaded: true })
    this.#stored.change()
    await this.save()
  }

  /** Nobody looks any more: the answer ends as far as it has come. */
  leave(): void {
    this.stop()
    void this.save()
  }

  /** The same when the window closes. */
  close(): void {
    this.stop()
    this.#stored.leave()
  }

  say(notice: string): void {
    this.#set({ notice })
  }

  save(): Promise<void> {
    return this.#stored.save()
  }

  async #answer(asked: Asked): Promise<boolean> {
    const { question, replyId, written: before } = asked
    const stream = new StreamedReply('kb', {
      kind: 'r',
      text: before,
      onText: (text) => {
        const whole = withContinuation(before, text.slice(before.length), true)
        this.#show(stream, { ...this.#replyOf(asked, whole), writing: true })
      },
    })
    this.#stream = stream
    this.#asked = asked
    this.#set({ running: true, error: '', unfinishedId: '' })
    this.#show(stream, { ...this.#replyOf(asked, before), pending: true })
    const end = (ending: Partial<ChatMessage>, talk: Partial<Talk> = {}) => {
      this.#show(stream, { ...this.#replyOf(asked, asked.written), ...ending })
      if (this.#stream !== stream) return
      this.#stream = undefined
      this.#set({ running: false, ...talk })
      this.#stored.touch()
    }
    try {
      // What was said earlier belongs to the question, also when somebody is faster than the disk.
      const [facts] = await Promise.all([asked.counted ?? asked.facts(), this.load()])
      if (facts.empty) {
        this.#takeBack(asked)
        end({}, { notice: `${facts.scope}里还没有可分析的数据（没有提问记录、作业记录，也没有错题）` })
        return false
      }
      asked.counted = facts
      // The answer can take minutes, and a power cut would take the question too.
      void this.save()
      if (stream.stopped) throw new Error('已终止本次请求')
      const history = historyOf(
        this.#messages.slice(
          0,
          this.#messages.findIndex(({ id }) => id === question.id),
        ),
      )
      const answer = await stream.follow((id) =>
        bridge.askReport(id, question.text, facts.facts, history, before || undefined),
      )
      const unfinished = stream.cut || stream.stopped
      const reason = unfinished ? 'length' : stream.reason
      asked.written = before
        ? endedContinuation(before, { text: stream.text, reason }, answer)
        : answer || stream.text
      if (!asked.written) throw new Error('这次没有收到回答')
      end(stream.stopped ? { interrupted: true } : {}, unfinished ? { unfinishedId: replyId } : {})
    } catch (error) {
      asked.written = withContinuation(before, stream.text.slice(before.length))
      const told = requestErrorText(error)
      end(
        { interrupted: true, text: asked.written || told },
        { error: stream.stopped ? '' : told, unfinishedId: replyId },
      )
    }
    return true
  }

  get #messages(): readonly ChatMessage[] {
    return this.state.getState().messages
  }

  #replyOf({ replyId, question }: Asked, text = ''): ChatMessage {
    return { id: replyId, role: 'ai', text, at: question.at }
  }

  /** Shows the reply as it is by now, unless its question is gone. */
  #show(stream: StreamedReply, reply: ChatMessage): void {
    if (this.#stream !== stream) return
    this.#set({ messages: this.#messages.map((message) => (message.id === reply.id ? reply : message)) })
    this.#stored.change()
  }

  #takeBack({ question, replyId }: Asked): void {
    this.#set({ messages: this.#messages.filter(({ id }) => id !== question.id && id !== replyId) })
  }

  #take(stored: ReportSession | null): void {
    const earlier = (stored?.messages ?? []).map(({ id, role, text, at, interrupted }): ChatMessage => ({
      id,
      role: role === 'user' ? 'user' : 'ai',
      text: text ?? '',
      at: at || stored!.updatedAt,
      ...(interrupted && { interrupted }),
    }))
    // In front of whatever was asked while they were on their way.
    this.#set({ messages: dedupeMessageIds([...earlier, ...this.#messages]), loaded: true })
  }

  async #write(said: Said<object>): Promise<void> {
    const now = Date.now()
    const messages = this.#messages.filter(({ text }) => text).map(toStore)
    await bridge.saveReportSession({ id: 'report', createdAt: now, updatedAt: now, messages, ...said })
  }

  #set(change: Partial<Talk>): void {
    this.state.setState(change)
  }
}

/** Under which the room holds microphone and speaker. */
export const REPORT_VOICE_KEY = 'report'

/** The window's own; it stays while the pupil is in another room. */
export const reportTalk = new ReportTalk()

// The window may close before the time to store it has come.
window.addEventListener('pagehide', () => reportTalk.close())
