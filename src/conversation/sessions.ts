/** The page's conversations by key, and the one host that holds microphone and speaker. */
import { create } from 'zustand'
import { WELCOME_MESSAGE, type ChatMessage } from './messages'

export const MAIN_CHAT_KEY = 'chat'

interface ChatSession {
  key: string
  title: string
  /** Never empty at creation: a new conversation begins with the welcome. */
  messages: ChatMessage[]
  /** The messages came from storage, or storage was tried. */
  loaded: boolean
  createdAt: number
}

/** Reading aloud takes the speaker only; a call takes the microphone too. */
export type VoiceMode = 'speak' | 'call'

interface VoiceHold {
  key: string
  mode: VoiceMode
}

interface State {
  sessions: Readonly<Record<string, ChatSession>>
  hold: VoiceHold | null
}

export const useChatSessions = create<State>(() => ({ sessions: {}, hold: null }))

const get = (key: string): ChatSession | undefined => useChatSessions.getState().sessions[key]

function put(session: ChatSession): ChatSession {
  useChatSessions.setState(({ sessions }) => ({ sessions: { ...sessions, [session.key]: session } }))
  return session
}

function ensure(key: string, messages: ChatMessage[] = [], loaded?: boolean): ChatSession {
  const there = get(key)
  if (there) {
    if (!messages.length && loaded === undefined) return there
    return put({
      ...there,
      messages: messages.length ? messages : there.messages,
      loaded: loaded ?? there.loaded,
    })
  }
  return put({
    key,
    title: '',
    messages: messages.length ? messages : [WELCOME_MESSAGE],
    loaded: loaded ?? messages.length > 0,
    createdAt: Date.now(),
  })
}

function mutate(key: string, change: (messages: ChatMessage[]) => ChatMessage[]): ChatSession {
  const session = ensure(key)
  return put({ ...session, messages: change(session.messages) })
}

const voiceHolder = (): VoiceHold | null => useChatSessions.getState().hold

/** Takes the voice when nobody else has it. Reading a reply aloud in a call leaves the call its microphone. */
function acquireVoice(key: string, mode: VoiceMode): boolean {
  const hold = voiceHolder()
  if (hold && hold.key !== key) return false
  if (hold?.mode !== 'call') useChatSessions.setState({ hold: { key, mode } })
  return true
}

/** Gives the voice back; with a mode, only a hold of that kind, so that the end of a reading never ends a call. */
function releaseVoice(key: string, mode?: VoiceMode): void {
  const hold = voiceHolder()
  if (hold?.key === key && (!mode || hold.mode === mode)) useChatSessions.setState({ hold: null })
}

function forceVoice(key: string, mode: VoiceMode): void {
  useChatSessions.setState({ hold: { key, mode } })
}

const registry = { get, ensure, mutate, voiceHolder, acquireVoice, releaseVoice, forceVoice }

type ChatSessionRegistry = typeof registry

export const getChatSessions = (): ChatSessionRegistry => registry

/** Whether another host has the voice, for buttons that then say so. */
export const useVoiceLocked = (key: string): boolean =>
  useChatSessions(({ hold }) => !!hold && hold.key !== key)
