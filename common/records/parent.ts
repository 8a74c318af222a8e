export interface BoundParent {
  who: string
  studentName?: string
  createdAt: number
}

/** A file that the parents sent. */
export interface InboxItem {
  id: number
  fileName: string
  note: string
  mime: string
  /** When the parent sent it, and when it was here; entries of earlier versions may not tell. */
  createdAt: number
  savedAt?: number
  path: string
}

/** A file that was sent to the parents. */
export interface SentItem {
  id: number
  fileName: string
  note: string
  mime: string
  createdAt: number
  srcPath: string
  thumbUrl: string
  /** Files from outside of the stored ones have no picture, but may still be there. */
  there?: boolean
}

export interface ParentStatus {
  linked: boolean
  /** Only until the application ends, since the computer can't store it. */
  unkept?: true
  /** When the present code was made; 0 without one. */
  pairedAt: number
  machineCode: string
  studentName: string
  parents: BoundParent[]
  inbox: InboxItem[]
  sent: SentItem[]
  lastPullAt: number
  error?: string
}

export type PairCodeReply =
  { ok: true; code: string; ttlSec: number; expireAt?: number } | { ok: false; error: string }

export interface ParentPhotoPush {
  day: string
  assignmentId: string
  assignmentTitle: string
  /** Three digits, from 001. */
  seq: string
  photoTotal: number
  fileName: string
  mime?: string
  dataB64: string
}

export interface ParentFileEvent {
  id: number
  fileName: string
  note: string
  path: string
}

export type OkReply =
  | { ok: true }
  | {
      ok: false
      error: string
      /** The request left and its answer was lost: it may have done what was asked. */
      unsure?: true
    }
export type ParentSaveReply =
  | { ok: true; path: string }
  | { ok: false; canceled: true; error?: undefined }
  | { ok: false; error: string; canceled?: undefined }

/** What the parents see of one day. */
export interface ParentDailySummary {
  studentName: string
  study: { assignmentsTotal: number; completed: number; subjects: string[]; gist: string }
  assignments?: ParentAssignmentSummary[]
  usage: { calls: number; totalTokens: number; costFen: number; costFenTotal: number }
}

export interface ParentAssignmentSummary {
  id: string
  subject: string
  typeLabel: string
  title: string
  status: 'done' | 'doing' | 'todo'
  isRecite: boolean
  processBlocks: { label: string; text: string }[]
  knowledgeTabs: { mindmap: boolean; checklist: boolean; practice: boolean }
  readAloudChars: { mindmap: number; checklist: number }
  stars: number[]
  readAloudText?: string
  wrong?: string
}
