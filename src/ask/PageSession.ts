/**
 * The conversation about one page of an assignment. It lives on its own, whatever the pupil looks at meanwhile: a
 * question that was asked is answered and stored even when its board is long closed.
 */
import { createStore } from 'zustand'
import type { KbSession, Said } from '../../common/records/conversation'
import { bridge } from '../bridge'
import {
  buildHistory,
  buildHistoryIncluding,
  conversationTitle,
  dedupeMessageIds,
  isSysMessage,
  KB_HISTORY_BUDGET,
  STOPPED_TEXT,
  type ChatMessage,
} from '../conversation/messages'
import { withCarriedPhotos } from '../conversation/carriedPhotos'
import { tellPhotos } from '../images/photoNotes'
import { StoredTalk } from '../conversation/StoredTalk'
import { StreamedReply } from '../conversation/StreamedReply'
import { requestErrorText } from '../window/requestError'
import { markParentSummaryDirty } from '../window/summaryDirty'
import { messageImages, storeDataUrls } from '../images/references'
import { endedContinuation, withContinuation } from '../rich/continuation'
import { afterTalk } from './asked'
import { isExplained, type PageMaterial } from './material'
import { materialPrompt } from './materialPrompt'

const SAVE_MS = 1500
const WAITS_HINT = '等上面的回答写完，就来看这一条…'

/** Where an earlier version kept a conversation: under an id that others may have had before. */
export interface EarlierPlace {
  id: string
  /** What was said before this time was about something else. */
  since: number
}

/** What a question is asked about, as it stands when the pupil asks. */
export interface AskedPage {
  material: (question: string) => PageMaterial | undefined
  subject?: string
  title?: string
  /** What to say while there is no material. */
  emptyError: string
}

export interface AskOptions {
  /** Ends an answer that is still being written. */
  interrupt?: boolean
  /** Waits for the end of one. */
  waits?: boolean
  /** Said in a call, which reads the answer out. */
  spoken?: boolean
}

interface Question {
  text: string
  focus?: string
  images?: readonly string[]
  spoken?: boolean
}

interface Waiting {
  question: Question
  page: AskedPage
  interrupt: boolean
}

export interface PageConversation {
  messages: ChatMessage[]
  /** Questions that are asked when the running answer has ended, as they are shown until then. */
  waiting: ChatMessage[]
  running: boolean
  /** Why what was said earlier isn't there yet. */
  unread: string
  error: string | undefined
  /** The last question got no answer at all and can be sent again. */
  canRetry: boolean
  continuingId: string | undefined
}

export const NO_CONVERSATION: PageConversation = {
  messages: [],
  waiting: [],
  running: false,
  unread: '',
  error: undefined,
  canRetry: false,
  continuingId: undefined,
}

let made = 0
const newId = (kind: 'u' | 'a') => `${kind}${Date.now().toString(36)}${(++made).toString(36)}`
const newSessionId = () =>
  `k${Date.now().toString(36)}${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`

/** What the pupil showed last before a question that brings no photos of its own. */
function photosBefore(messages: readonly ChatMessage[], { id }: ChatMessage): string[] {
  const at = messages.findIndex((message) => message.id === id)
  return messageImages(messages.slice(0, at).findLast((message) => messageImages(message).length))
}

/** What can't be read is missing in the material, which says what to do then. */
const completed = (material: PageMaterial): PageMaterial | Promise<PageMaterial> =>
  material.complete?.().catch(() => material) ?? material

/** Who comes back from other homework this soon goes on with what he was asking about. */
const AWAY_MS = 30 * 60_000

/** Whether the last question but this one was asked a short while ago. */
function goesOn(messages: readonly ChatMessage[], { id, at = 0 }: ChatMessage): boolean {
  const last = messages.findLast((message) => message.role === 'user' && message.id !== id)
  return at - (last?.at ?? 0) < AWAY_MS
}

type Ending = Pick<ChatMessage, 'writing' | 'interrupted' | 'truncated'>

export class PageSession {
  readonly state = createStore<PageConversation>(() => NO_CONVERSATION)
  readonly #sid = newSessionId()
  readonly #createdAt = Date.now()
  readonly #stored = new StoredTalk({
    what: '以前的问答',
    read: () => this.#read(),
    take: (found) => this.#take(found),
    tell: (unread) => this.#set({ unread }),
    write: (said) => this.#write(said),
    saveMs: SAVE_MS,
  })
  #request: { stream: StreamedReply; done: Promise<void> } | undefined
  #last: Question | undefined
  /** How many questions were asked here, and how many of them others have heard of. */
  #asked = 0
  #told = 0
  #waiting: Waiting[] = []
  /** What was open when he showed his last photos, or came back to them. */
  #beside: string | undefined
  #continuing: Promise<void> | undefined

  constructor(
    readonly assignmentId: string,
    readonly block: string,
    readonly earlier?: EarlierPlace,
  ) {}

  load(): Promise<boolean> {
    return this.#stored.load()
  }

  /** Asks a question. While another is being answered it is dropped, or it comes next, at once or when that one ends. */
  ask(question: Question, page: AskedPage, { interrupt = false, waits = false }: AskOptions = {}): void {
    if (!this.#request) return this.#begin(question, page)
    const isThere = [this.#last, ...this.#waiting.map((next) => next.question)].some(
      (one) => one?.text === question.text,
    )
    // Pressed twice, it is asked once.
    if (!interrupt && (!waits || isThere)) return
    // Whoever interrupts doesn't wait behind those who do.
    this.#wait(
      [...this.#waiting, { question, page, interrupt }].toSorted((a, b) => +b.interrupt - +a.interrupt),
    )
    if (interrupt) this.stop()
  }

  stop(): void {
    this.#request?.stream.stop()
  }

  retry(page: AskedPage): void {
    const { canRetry, messages } = this.state.getState()
    if (this.#request || !canRetry || !this.#last) return
    const asked = messages.findLastIndex(({ role }) => role === 'user')
    this.#set({ messages: messages.slice(0, Math.max(0, asked)) })
    this.#begin(this.#last, page)
  }

  /** Lets a reply that was cut off go on. */
  continueReply({ id }: ChatMessage, page: AskedPage): void {
    const { messages, continuingId } = this.state.getState()
    const before = messages.find((message) => message.id === id)?.text
    if (!this.#request && !continuingId && before) this.#continuing = this.#continue(id, before, page)
  }

  save(): Promise<void> {
    return this.#stored.save()
  }

  /** The window closes. */
  leave(): void {
    this.#stored.leave()
  }

  /** Resolves when everything asked so far is answered and written; the answer tells whether it could be. */
  async settle(): Promise<boolean> {
    await this.save()
    while (this.#request) await this.#request.done
    await this.#continuing
    await this.save()
    return !this.#stored.changed
  }

  #begin(question: Question, page: AskedPage): void {
    const text = question.text.trim()
    const images = (question.images ?? []).filter(Boolean)
    if (!text && !images.length) return
    const material = page.material(this.#about(question))
    if (!material) return this.#set({ error: page.emptyError })
    const replyId = newId('a')
    const stream = this.#receive('kb', replyId)
    const request = (this.#request = { stream, done: Promise.resolve() })
    request.done = this.#answer({ ...question, text, images }, page, material, replyId, stream)
  }

  /** What its material has to hold, for a question in front of which so many messages stand. */
  #about({ focus, text }: Pick<Question, 'focus' | 'text'>, before?: number): string {
    const earlier = this.state.getState().messages.slice(0, before)
    const texts = earlier.flatMap(({ role, text }) => (role === 'user' ? text.slice(-500) : []))
    return afterTalk([focus, text.trim()].filter(Boolean).join('\n'), texts)
  }

  async #answer(
    question: Question & { images: readonly string[] },
    page: AskedPage,
    material: PageMaterial,
    replyId: string,
    stream: StreamedReply,
  ): Promise<void> {
    const { text, focus, spoken } = question
    const asked: ChatMessage = { id: newId('u'), role: 'user', text, at: Date.now() }
    const withImages = (images: readonly string[]) =>
      images.length ? { ...asked, images: [...images] } : asked
    this.#last = question
    const before = this.state.getState().messages
    this.#set({
      messages: [
        ...before,
        withImages(question.images),
        { id: replyId, role: 'ai', text: '', pending: true },
      ],
      running: true,
      error: undefined,
      canRetry: false,
    })
    this.#asked++
    this.#stored.touch()
    try {
      // What was said earlier belongs to the question, also when the pupil is faster than the disk.
      const [images] = await Promise.all([storeDataUrls(question.images), this.load()])
      this.#replace(withImages(images))
      void this.save()
      this.#last = { ...question, images }
      const { messages } = this.state.getState()
      const at = messages.findIndex(({ id }) => id === asked.id)
      const found = at > before.length ? page.material(this.#about(question, at)) : undefined
      const whole = await completed(found ?? material)
      const open = `${whole.open?.label}\n${whole.open?.hint}`
      const isFresh = images.length > 0
      if (isFresh) this.#beside = open
      this.#beside ??= goesOn(messages, asked) ? open : ''
      const earlier = isFresh ? [] : photosBefore(messages, asked)
      const turnedSince = earlier.length > 0 && open !== this.#beside
      const prompt = materialPrompt(whole, { ...page, focus, spoken, turnedSince })
      if (stream.stopped) throw new Error(STOPPED_TEXT)
      const ask = (photos: string[]) => {
        const history = buildHistory(tellPhotos(messages, photos), asked, KB_HISTORY_BUDGET)
        return stream.follow((id) =>
          bridge.askBoard(
            id,
            text,
            prompt,
            history,
            photos,
            page.subject ?? '',
            isExplained(material),
            isFresh,
          ),
        )
      }
      const hasBegun = () => !!stream.text || stream.stopped
      const answer = await withCarriedPhotos([...earlier, ...images], ask, hasBegun, images.length)
      if (!answer && !stream.text) throw new Error('这次没有收到回答')
      this.#reply(replyId, answer || stream.text, { truncated: stream.cut || undefined })
    } catch (error) {
      const told = requestErrorText(error)
      if (stream.stopped) this.#reply(replyId, stream.text || STOPPED_TEXT, { interrupted: true })
      else if (stream.text) {
        this.#reply(replyId, stream.text, { truncated: true })
        this.#set({ error: told })
      } else {
        this.#reply(replyId, told, { interrupted: true })
        this.#set({ error: told, canRetry: true })
      }
    }
    this.#request = undefined
    this.#set({ running: false })
    this.#stored.touch()
    this.#goOn()
  }

  #goOn(): void {
    while (!this.#request && this.#waiting.length) {
      const [{ question, page }, ...others] = this.#waiting as [Waiting, ...Waiting[]]
      this.#wait(others)
      this.#begin(question, page)
    }
    // He has already said something else.
    if (this.#waiting[0]?.interrupt) this.stop()
  }

  /** A question that waits is seen all the while, with what it waits for. */
  #wait(waiting: Waiting[]): void {
    this.#waiting = waiting
    const shown = waiting.filter(({ interrupt }) => !interrupt)
    this.#set({
      waiting: shown.flatMap(({ question: { text } }, at): ChatMessage[] => [
        { id: `waits-u${at}`, role: 'user', text },
        { id: `waits-a${at}`, role: 'ai', text: '', pending: true, hint: WAITS_HINT },
      ]),
    })
  }

  async #continue(id: string, before: string, page: AskedPage): Promise<void> {
    const { messages } = this.state.getState()
    const at = messages.findIndex((message) => message.id === id)
    const asked = messages.slice(0, at).findLast(({ role }) => role === 'user')
    const own = asked ? messageImages(asked) : []
    this.#set({ continuingId: id })
    const found = page.material(this.#about({ text: asked?.text ?? '' }, at - 1))
    const material = found && (await completed(found))
    const turn = {
      imageFresh: own.length > 0,
      material: material ? materialPrompt(material, page) : '',
      subject: page.subject ?? '',
    }
    const whole = (text: string) => withContinuation(before, text.slice(before.length), true)
    const stream = this.#receive('chat', id, before, whole)
    const ask = (images: string[]) => {
      const told = tellPhotos(messages.slice(0, at), images)
      const history = asked ? buildHistoryIncluding(told, asked, KB_HISTORY_BUDGET) : []
      return stream.follow((reqId) => bridge.continueChat(before, history, reqId, { ...turn, images }))
    }
    try {
      const answer = await withCarriedPhotos(
        own.length || !asked ? own : photosBefore(messages, asked),
        ask,
        () => stream.text !== before || stream.stopped,
      )
      this.#reply(id, endedContinuation(before, stream, answer), { truncated: stream.cut || undefined })
      this.#set({ error: undefined })
    } catch (error) {
      const text = withContinuation(before, stream.text.slice(before.length))
      this.#reply(id, text, { truncated: true })
      this.#set({ error: requestErrorText(error) })
    } finally {
      this.#set({ continuingId: undefined })
      this.#stored.touch()
    }
  }

  #receive(
    road: 'kb' | 'chat',
    replyId: string,
    text = '',
    whole = (written: string) => written,
  ): StreamedReply {
    return new StreamedReply(road, {
      text,
      onText: (written) => this.#reply(replyId, whole(written), { writing: true }),
    })
  }

  async #read(): Promise<KbSession | null> {
    const { assignmentId, block, earlier } = this
    const stored = await bridge.loadKbSession(assignmentId, block)
    if (stored || !earlier) return stored
    const old = await bridge.loadKbSession(earlier.id, block)
    return old && old.createdAt >= earlier.since ? old : null
  }

  #take(stored: KbSession | null): void {
    // Its old id may soon be another one's.
    if (this.earlier && stored?.assignmentId === this.earlier.id) this.#stored.touch()
    // In front of whatever was asked while they were on their way.
    this.#set({
      messages: dedupeMessageIds([...(stored?.messages ?? []), ...this.state.getState().messages]),
    })
  }

  async #write(said: Said<object>): Promise<void> {
    const asked = this.#asked
    await bridge.saveKbSession({ ...this.#record(), ...said })
    if (asked === this.#told) return
    this.#told = asked
    // Who hears of it reads what is stored.
    markParentSummaryDirty(this.assignmentId)
  }

  #record(): KbSession {
    const messages = this.state
      .getState()
      .messages.filter(({ id, pending }) => !isSysMessage(id) && !pending)
      // What is still being written can be continued, should it end here.
      .map(({ writing, ...message }) => (writing ? { ...message, truncated: true as const } : message))
    return {
      id: this.#sid,
      assignmentId: this.assignmentId,
      block: this.block,
      title: conversationTitle(messages),
      createdAt: this.#createdAt,
      updatedAt: Date.now(),
      messages,
    }
  }

  #set(change: Partial<PageConversation>): void {
    this.state.setState(change)
  }

  #replace(message: ChatMessage): void {
    this.#set({
      messages: this.state.getState().messages.map((one) => (one.id === message.id ? message : one)),
    })
  }

  #reply(id: string, text: string, ending: Ending = {}): void {
    this.#replace({ id, role: 'ai', text, ...ending })
  }
}
