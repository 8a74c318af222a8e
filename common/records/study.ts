export type WrongState = 'open' | 'mastered' | 'ignored'

/** One question that a lecture report judged wrong or unanswered. */
export interface WrongItem {
  id: string
  assignmentId: string
  subject: string
  /** Its subject, where it is another than that of its homework. */
  ownSubject?: string
  /** The short label of its heading, such as 第3题(2). */
  question: string
  /**
   * The whole heading of its section in the report, which is found by it again. Most name a number only:
   * `wrongItemStem` has the text of the question.
   */
  questionText: string
  /** What the question asks, in the report's own words; missing in items of earlier versions. */
  asked?: string
  /** The right answer, as the report gives it; missing in items of earlier versions. */
  right?: string
  studentAnswer?: string
  reason: string
  knowledgePoint: string
  diagnosis: WrongDiagnosis
  date: string
  state: WrongState
  createdAt: number
  /** The pupil's answers up to the page of the question, by the names of their photos; older entries have none. */
  photos?: string[]
  /** As an earlier marking had it: by this its study pages and its talk are found, since each marking numbers anew. */
  first?: Pick<WrongItem, 'id' | 'question' | 'photos' | 'createdAt'>
  selfSummary?: string
  mastery?: WrongMastery
  /** Cause-graph nodes of older entries. */
  graph?: unknown[]
}

export interface WrongDiagnosis {
  kp: string[]
  combo: string
  step: string
  cause: string
  ver: number
}

export interface WrongMastery {
  solve: string
  knowledge: string
  drill: string
  updatedAt: number
  stemHash: string
  /** Names the talk about the pages, which stays when the text of the question is corrected; older ones go by `stemHash`. */
  talkHash?: string
  ver: number
}

export interface WrongFilter {
  subject?: string
  state?: WrongState
}

export type AskBagState = 'open' | 'mastered'

export interface AskBagItem {
  id: string
  text: string
  subject: string
  source: string
  assignmentId?: string
  focus?: unknown
  state: AskBagState
  createdAt: number
  masteredAt?: number
}

/** The longest text of a question in the bag. */
export const ASKBAG_TEXT_MAX = 500

/** Begins the ids of the conversations about the bag, in the place of an assignment's. */
export const ASK_BAG_TALK = 'askbag:'

export interface AskBagFilter {
  subject?: string
  state?: AskBagState
}

export type KbScope = 'day' | 'week' | 'month' | 'year'

export interface KbEntry {
  id: string
  subject: string
  scope: KbScope
  period: string
  title: string
  sourceIds: string[]
  knowledgeMap: string
  lessonPlan: string
  createdAt: number
}

export interface KbFilter {
  subject?: string
  scope?: KbScope
}

export interface KbMergeOptions {
  subject?: string
  from?: string
  to?: string
  scope?: string
  title?: string
}

export interface KbMergeResult {
  entry: KbEntry
  used: number
  dropped: number
}

/** A favourite mind map. */
export interface FavoriteItem {
  id: string
  name: string
  code: string
  createdAt: number
}

export interface RewardLedger {
  version: number
  days: RewardDayEntry[]
  spins: RewardSpinEntry[]
}

export interface RewardDayEntry {
  day: string
  stars: number
  at: number
}

export interface RewardSpinEntry {
  id: string
  at: number
  cost: number
  prize: string
  /** 0 while the prize is still owed. */
  redeemedAt: number
}

export interface RewardState {
  ledger: RewardLedger
  balance: number
}

export interface RewardSpinReply {
  ok: boolean
  state: RewardState
  error?: string
}

export type DataKind = 'wrong' | 'askbag' | 'settings'

export interface DataChangedEvent {
  kinds: DataKind[]
}
