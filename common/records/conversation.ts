/** One message of any stored dialogue; members are there only when they hold a value. */
export interface ChatMessage {
  id: string
  role: 'user' | 'ai'
  text: string
  at?: number
  /** Stored image names; a photo that could not be stored stays as its data URL. */
  images?: string[]
  /** The older form of a single photo. */
  image?: string
  source?: 'text' | 'voice'
  interrupted?: true
  truncated?: true
  /** Set when a repeating tail was cut off this reply. */
  looped?: true
  deepText?: string
  deepModel?: string
  showDeep?: true
  /** The deep answer broke off. */
  deepCut?: true
}

/** The main chat or the conversation of one day. */
export interface ConversationFile {
  id: string
  date: string
  title: string
  createdAt: number
  updatedAt: number
  messages: ChatMessage[]
}

/**
 * What was said in a window that closes before the earlier messages could be read: these come behind what is stored, and
 * don't replace it.
 */
export type Said<T> = T & { behindStored?: true }

/** The questions asked about one block of one assignment's board. */
export interface KbSession {
  id: string
  assignmentId: string
  block: string
  title: string
  createdAt: number
  updatedAt: number
  messages: ChatMessage[]
}

export interface KbSessionSummary {
  block: string
  messageCount: number
  updatedAt: number
}

/** The questions asked beside the learning report. */
export interface ReportSession {
  id: string
  createdAt: number
  updatedAt: number
  messages: ChatMessage[]
}

/** What a question without words is listed and stored as. */
export const PHOTO_ONLY = '（只发了图片）'

/** One question of the pupil, wherever it was asked. */
export interface QaEntry {
  id: string
  text: string
  at: number
  kind: 'chat' | 'report' | 'workbench' | 'quiz' | 'kb'
  assignmentId?: string
  block?: string
  withImage?: boolean
  /** Said behind a question of the tutor’s. */
  answers?: boolean
  /** The service took these words from nobody, and would refuse whatever they stand in. */
  refused?: boolean
}

/** A companion question as the page hands it in. */
export interface CompanionQa {
  id: string
  text: string
  at?: number
  assignmentId?: string
  withImage?: boolean
}

/** What else a reply that is written on was answered from. */
export interface ContinuedTurn {
  images?: string[]
  /** False when the images were those of an earlier question. */
  imageFresh?: boolean
  material?: string
  subject?: string
}

/** One earlier exchange as it travels with a question to a model; any role but `user` is the tutor. */
export interface HistoryTurn {
  role: string
  text: string
}
