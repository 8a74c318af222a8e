import type { ChatMessage } from './conversation'

/** One homework assignment with everything that was registered, generated and recorded for it. */
export interface Assignment {
  id: string
  /** YYYY-MM-DD */
  date: string
  subject: string
  /** A type id such as `paper` or `recite_2`, never a label. */
  type: string
  title: string
  /** Registered without a title because the photos could not be recognised, not because the pupil wanted none. */
  titleUnread?: boolean
  description: string
  requirement: string
  content?: string
  /** False while a job is rewriting `content`. */
  contentRecognized?: boolean
  contentEditedAt?: number
  /** When photos were read that changed the content. */
  contentReadAt?: number
  /** The mark of the `content` that was read from photos; one that doesn't fit is the pupil's own text. */
  readText?: string
  transcripts?: TranscriptCache
  /** Stored image names of the paper before and after the work. */
  images: { before: string[]; after: string[] }
  analysisStatus: AnalysisStatus
  studyStatus: StudyStatus
  directDone?: boolean
  expression?: { quizAt?: number; summaryAt?: number }
  meta: Record<string, unknown>
  board?: AssignmentBoard
  wrongItemIds: string[]
  jobId?: string
  homeworkMark?: HomeworkMark
  copyErrors?: string[]
  submitFiles?: SubmitFile[]
  readAloud?: ReadAloudRecord
  practice?: RecitePractice
  companion?: CompanionState
  companionShots?: CompanionShot[]
  companionLog?: CompanionLogEntry[]
  companionChat?: ChatMessage[]
  autoExec?: Partial<AutoExecConfig>
  createdAt: number
  updatedAt: number
}

/** What lists over all days need: the records themselves, with everything generated, are far larger. */
export type AssignmentHead = Pick<
  Assignment,
  'id' | 'date' | 'type' | 'createdAt' | 'updatedAt' | 'studyStatus'
>

/** What the questions of an assignment are shown with, without all that was generated for it. */
export type AssignmentBrief = Pick<Assignment, 'id' | 'subject' | 'type' | 'title' | 'content' | 'images'>

/** When which homework was worked on, for what counts over all of it. */
export type AssignmentWork = Pick<
  Assignment,
  'id' | 'date' | 'title' | 'subject' | 'type' | 'studyStatus' | 'directDone'
> & {
  /** Its answers were looked through, or a part of them. */
  checked?: 'whole' | 'partly'
  /** What the check of copied text has found; these are no wrong items. */
  copyErrors?: string[]
  companion?: Pick<CompanionState, 'startedAt' | 'endedAt'>
  companionLog?: Pick<CompanionLogEntry, 'startedAt' | 'endedAt'>[]
  practice?: { logs?: RecitedStretch[] }
}

export type RecitedStretch = Pick<ReciteLog, 'kind' | 'at' | 'endedAt'> & {
  stats?: Pick<ReciteLog['stats'], 'ms'>
}

/** An assignment as far as the knowledge base wants it. */
export type AssignmentMap = Pick<Assignment, 'id' | 'date' | 'subject' | 'title' | 'createdAt'> & {
  board?: Pick<AssignmentBoard, 'knowledgeMap' | 'lessonPlan'>
}

export type AnalysisStatus = 'pending' | 'running' | 'done' | 'failed'
export type StudyStatus = 'todo' | 'doing' | 'submitted' | 'summarized'

/** A change of some members; a member that is present without a value removes the field. */
export type AssignmentPatch = { [K in keyof Assignment]?: Assignment[K] | undefined }

/** The texts of the photos that were read last, name by name. */
export interface TranscriptCache {
  names: string[]
  texts: string[]
  /** A mark of each photo's bytes, since a turned photo keeps its name; older records have none. */
  marks?: string[]
  /** Only what is to be learnt by heart was read. */
  recite?: true
}

/** The generated material of an assignment; each member is there once its step has run. */
export interface AssignmentBoard {
  summary?: string
  /** An indented Markdown outline. */
  knowledgeMap?: string
  lessonPlan?: string
  previewBrief?: string
  practiceFlash?: string
  practiceCloze?: string
  practiceQuiz?: string
  practiceMapFlash?: string
  practiceMapCloze?: string
  practiceMapQuiz?: string
  practiceMap?: string
  practicePreview?: string
  weakPoints?: string[]
  generatedAt?: number
  lectureReport?: string
  lectureNav?: LectureNavItem[]
  lectureReportAt?: number
  /** The photos that the report covers to their end; none while it is unfinished, unknown for older ones. */
  lecturePhotos?: string[]
  missingBlocks?: string[]
  /** Members of the board that end half-way, since their reply broke off. */
  halfBlocks?: string[]
  /** Those that were to be made anew in vain, and are the earlier ones. */
  keptBlocks?: string[]
  /** Keyed by pane and mode joined by a colon, such as `map:fast`. */
  tutorScripts?: Record<string, TutorScript>
}

export type LectureVerdict = 'ok' | 'bad' | 'blank' | 'unknown'

export interface LectureNavItem {
  no: number
  label: string
  verdict: LectureVerdict
  heading: string
}

export type TutorPane = 'map' | 'preview' | 'lesson'
export type TutorMode = 'fast' | 'deep'

export interface TutorScript {
  pane: TutorPane
  mode: TutorMode
  minutes: number
  segments: TutorSegment[]
  generatedAt: number
}

export interface TutorSegment {
  heading: string
  text: string
  node: string
}

export interface HomeworkMark {
  pages: HomeworkMarkPage[]
  questions: HomeworkMarkQuestion[]
  at: number
  usage?: MarkUsage
  /** Why the last marking failed; the questions are then those of the one before. */
  error?: string
}

export interface HomeworkMarkPage {
  source: string
  corrected?: string
  /** The service was still at work when its time was over, so that questions may be missing. */
  unfinished?: true
}

export interface HomeworkMarkQuestion {
  id: string
  page: number
  no: number
  points: MarkPoint[]
  answers: HomeworkMarkAnswer[]
  solution?: string
  finish: boolean
  verdict?: MarkVerdict
  aiReview?: AiReview
}

export interface HomeworkMarkAnswer {
  correct: boolean
  points: MarkPoint[]
}

export interface MarkPoint {
  x: number
  y: number
}

export interface MarkUsage {
  prompt: number
  completion: number
  total: number
}

export type Verdict = 'ok' | 'bad' | 'blank'

export interface MarkVerdict {
  v: Verdict
  at: number
  note?: string
}

/** A second look of a vision model at one question; a failed one holds only `at`, `model` and `error`. */
export interface AiReview {
  at: number
  model: string
  /** Whether each answer is right; null where the model can't tell. */
  blocks?: (boolean | null)[]
  reasons?: string[]
  wrongAt?: string[]
  whyWrong?: string[]
  solve?: string
  answerDiff?: boolean
  error?: string
}

export interface SubmitFile {
  /** Name of the stored upload. */
  name: string
  label: string
  kind: 'audio' | 'video' | 'doc'
  size: number
  at: number
}

export interface ReadAloudRecord {
  map?: number
  preview?: number
  mapMatched?: boolean
  previewMatched?: boolean
  mapText?: string
  previewText?: string
}

export interface RecitePractice {
  kind: 'recite'
  script?: ReciteScript
  logs?: ReciteLog[]
  mode?: string
}

export interface ReciteScript {
  sourceHash: string
  paragraphs: ReciteParagraph[]
  generatedAt: number
  by: 'model' | 'local'
  edited?: true
}

export interface ReciteParagraph {
  text: string
  tokens: HintSpan[]
  lineKinds: LineKind[]
}

export type LineKind = 'title' | 'author' | 'body' | 'center' | 'blank'

/** A core word that stays readable when the rest is masked; offsets count UTF-16 code units. */
export interface HintSpan {
  s: number
  e: number
  on?: boolean
}

export interface ReciteLog {
  kind: 'recite'
  at: number
  endedAt?: number
  readChars?: number
  stats: {
    paragraphs: number
    items: ParagraphStats[]
    ms: number
    pauses: number
    rounds: number
  }
}

export interface ParagraphStats {
  i: number
  reads: number
  modes: { key: 'word' | 'odd' | 'even' | 'all'; ms: number; flips: number }[]
  peeks: number
  peekMs: number
}

export type CompanionMode = 'silent' | 'coach' | 'off'

export interface CompanionState {
  mode: CompanionMode
  startedAt: number
  endedAt?: number
  plannedMinutes: number | null
  shots: CompanionShot[]
  asks: unknown[]
}

export interface CompanionShot {
  name: string
  at: number
  progress?: string
}

export interface CompanionLogEntry {
  mode: CompanionMode
  startedAt: number
  endedAt: number
  plannedMinutes: number | null
  shots: number
}

/** Which generation steps run by themselves after an assignment is registered. */
export interface AutoExecConfig {
  mapBrief: boolean
  mapDetailed: boolean
  mapFast: boolean
  mapDeep: boolean
  previewBrief: boolean
  previewDetailed: boolean
  previewFast: boolean
  previewDeep: boolean
  practiceMap: boolean
  practicePreview: boolean
  lectureReport: boolean
  lectureWrong: boolean
}

/** One entry of the assignment-type dictionary. */
export interface AssignTypeEntry {
  id: string
  label: string
  code: string
}

/** One row of the date bar. */
export interface DateIndexEntry {
  date: string
  title: string
  messageCount: number
  updatedAt: number
}

/** A suggested assignment made from a pile of photos. */
export interface ClassifiedGroup {
  subject: string
  type: string
  title: string
  description: string
  imageIndexes: number[]
  confidence?: number
  isDone?: boolean
  /** Nothing recognised the photos; the pupil names them. */
  unread?: true
}

/** What one spoken sentence gives for the registration form. */
export interface ParsedAssignmentText {
  subject: string
  type: string
  title: string
  description: string
  content: string
  requirement: string
}
