/** The types of what the tables hold, so that no reader has to doubt them. */
import type { Assignment, DateIndexEntry } from '../../common/records/assignment'
import type { ChatMessage } from '../../common/records/conversation'
import type { Job } from '../../common/records/job'
import type { AskBagItem, KbEntry, WrongItem } from '../../common/records/study'
import { EACH, type MembersOf } from '../base/shape'

/**
 * `as const` keeps each kind as a literal, and `satisfies` checks the members against ChatMessage
 * without widening them. A Table that is given such a shape converts on reading: a stored '5'
 * under `at` becomes 5, and `images` that is no list becomes an empty one. ASSIGNMENT uses this
 * shape again for companionChat, so a change here reaches into the assignments too.
 */
export const MESSAGE = {
  id: 'text',
  role: 'text',
  text: 'text',
  at: 'number',
  images: ['text'],
  image: 'text',
  source: 'text',
  interrupted: 'flag',
  truncated: 'flag',
  looped: 'flag',
  deepText: 'text',
  deepModel: 'text',
  showDeep: 'flag',
} as const satisfies MembersOf<ChatMessage>

/**
 * Used for the running companion and for companionShots alike. In companionLog, `shots` is only a
 * number.
 */
const SHOT = { name: 'text', at: 'number', progress: 'text' } as const
/**
 * A list with one element describes lists of any length whose elements all look like it. The
 * outlines of questions and of their answers share this one.
 */
const POINTS = [{ x: 'number', y: 'number' }] as const

/**
 * The shape settles kinds, not presence: realignWrongItems still has to ask whether date and
 * subject are there. Lists are what other code leans on most. A 7 in wrongItemIds comes out as '7'
 * and can be compared with ids, and a value that is no list becomes an empty one, so that asking
 * for its length works. EACH stands in tutorScripts in the place of member names. Members of the
 * kind 'any' have to be examined by whoever reads them.
 */
export const ASSIGNMENT = {
  id: 'text',
  date: 'text',
  subject: 'text',
  type: 'text',
  title: 'text',
  description: 'text',
  requirement: 'text',
  content: 'text',
  contentRecognized: 'flag',
  contentEditedAt: 'number',
  transcripts: { names: ['text'], texts: ['text'], marks: ['text'] },
  images: { before: ['text'], after: ['text'] },
  analysisStatus: 'text',
  studyStatus: 'text',
  directDone: 'flag',
  expression: { quizAt: 'number', summaryAt: 'number' },
  meta: {},
  board: {
    summary: 'text',
    knowledgeMap: 'text',
    lessonPlan: 'text',
    previewBrief: 'text',
    practiceFlash: 'text',
    practiceCloze: 'text',
    practiceQuiz: 'text',
    practiceMapFlash: 'text',
    practiceMapCloze: 'text',
    practiceMapQuiz: 'text',
    practiceMap: 'text',
    practicePreview: 'text',
    weakPoints: ['text'],
    generatedAt: 'number',
    lectureReport: 'text',
    lectureNav: [{ no: 'number', label: 'text', verdict: 'text', heading: 'text' }],
    lectureReportAt: 'number',
    missingBlocks: ['text'],
    tutorScripts: {
      [EACH]: {
        pane: 'text',
        mode: 'text',
        minutes: 'number',
        segments: [{ heading: 'text', text: 'text', node: 'text' }],
        generatedAt: 'number',
      },
    },
  },
  wrongItemIds: ['text'],
  jobId: 'text',
  homeworkMark: {
    pages: [{ source: 'text', corrected: 'text' }],
    questions: [
      {
        id: 'text',
        page: 'number',
        no: 'number',
        points: POINTS,
        answers: [{ correct: 'flag', points: POINTS }],
        solution: 'text',
        finish: 'flag',
        verdict: { v: 'text', at: 'number', note: 'text' },
        aiReview: {
          at: 'number',
          model: 'text',
          blocks: ['flag'],
          reasons: ['text'],
          wrongAt: ['text'],
          whyWrong: ['text'],
          solve: 'text',
          answerDiff: 'flag',
          error: 'text',
        },
      },
    ],
    at: 'number',
    usage: { prompt: 'number', completion: 'number', total: 'number' },
    error: 'text',
  },
  copyErrors: ['text'],
  submitFiles: [{ name: 'text', label: 'text', kind: 'text', size: 'number', at: 'number' }],
  readAloud: {
    map: 'number',
    preview: 'number',
    mapMatched: 'flag',
    previewMatched: 'flag',
    mapText: 'text',
    previewText: 'text',
  },
  practice: {
    kind: 'text',
    script: {
      sourceHash: 'text',
      paragraphs: [{ text: 'text', tokens: [{ s: 'number', e: 'number', on: 'flag' }], lineKinds: ['text'] }],
      generatedAt: 'number',
      by: 'text',
      edited: 'flag',
    },
    logs: [
      {
        kind: 'text',
        at: 'number',
        endedAt: 'number',
        readChars: 'number',
        stats: {
          paragraphs: 'number',
          items: [
            {
              i: 'number',
              reads: 'number',
              modes: [{ key: 'text', ms: 'number', flips: 'number' }],
              peeks: 'number',
              peekMs: 'number',
            },
          ],
          ms: 'number',
          pauses: 'number',
          rounds: 'number',
        },
      },
    ],
    mode: 'text',
  },
  companion: {
    mode: 'text',
    startedAt: 'number',
    endedAt: 'number',
    plannedMinutes: 'number',
    shots: [SHOT],
    asks: ['any'],
  },
  companionShots: [SHOT],
  companionLog: [
    {
      mode: 'text',
      startedAt: 'number',
      endedAt: 'number',
      plannedMinutes: 'number',
      shots: 'number',
    },
  ],
  companionChat: [MESSAGE],
  autoExec: {
    mapBrief: 'flag',
    mapDetailed: 'flag',
    mapFast: 'flag',
    mapDeep: 'flag',
    previewBrief: 'flag',
    previewDetailed: 'flag',
    previewFast: 'flag',
    previewDeep: 'flag',
    practiceMap: 'flag',
    practicePreview: 'flag',
    lectureReport: 'flag',
    lectureWrong: 'flag',
  },
  createdAt: 'number',
  updatedAt: 'number',
} as const satisfies MembersOf<Assignment>

/**
 * headingKey joins assignmentId and questionText to find an item's section in a report, and
 * renewDiagnosesOf searches the section for `reason`, so these have to be text. createdAt has to
 * be a number because the newest items come first: as text, '10' would sort before '9'. As
 * `diagnosis` is not converted, renewDiagnosesOf checks for itself that `kp` is a list.
 */
export const WRONG_ITEM = {
  id: 'text',
  assignmentId: 'text',
  subject: 'text',
  question: 'text',
  questionText: 'text',
  studentAnswer: 'text',
  reason: 'text',
  knowledgePoint: 'text',
  // Older ones may be of another kind, which its reader knows.
  diagnosis: 'any',
  date: 'text',
  state: 'text',
  createdAt: 'number',
  selfSummary: 'text',
  mastery: {
    solve: 'text',
    knowledge: 'text',
    drill: 'text',
    updatedAt: 'number',
    stemHash: 'text',
    ver: 'number',
  },
  graph: ['any'],
} as const satisfies MembersOf<WrongItem>

/**
 * Open questions are ordered by createdAt and mastered ones by masteredAt, which needs numbers in
 * both. `state` is merely text here: the shape doesn't check that it is one of the known states.
 */
export const ASK_BAG_ITEM = {
  id: 'text',
  text: 'text',
  subject: 'text',
  source: 'text',
  assignmentId: 'text',
  focus: 'any',
  state: 'text',
  createdAt: 'number',
  masteredAt: 'number',
} as const satisfies MembersOf<AskBagItem>

/**
 * The flags in `meta` may be stored as 1 and then read as true, while a null stays null.
 * `progress` is described member by member, yet patchJob replaces it as a whole, so a patch has to
 * bring all the members it wants to keep.
 */
export const JOB = {
  id: 'text',
  kind: 'text',
  targetId: 'text',
  status: 'text',
  progress: { done: 'number', total: 'number', label: 'text' },
  createdAt: 'number',
  updatedAt: 'number',
  meta: {
    force: 'flag',
    contentOnly: 'flag',
    preserveContent: 'flag',
    regenPane: 'text',
    regenItems: {
      brief: 'flag',
      detailed: 'flag',
      fast: 'flag',
      deep: 'flag',
      list: 'flag',
      practice: 'flag',
    },
    practicePane: 'text',
    pane: 'text',
    mode: 'text',
  },
  error: 'text',
} as const satisfies MembersOf<Job>

/**
 * Leaving a member out of a shape doesn't delete it: a Table hands on members that the shape
 * doesn't name as they are. sourceIds that are no list become an empty one.
 */
export const KB_ENTRY = {
  id: 'text',
  subject: 'text',
  scope: 'text',
  period: 'text',
  title: 'text',
  sourceIds: ['text'],
  knowledgeMap: 'text',
  lessonPlan: 'text',
  createdAt: 'number',
} as const satisfies MembersOf<KbEntry>

/**
 * A day has no id and is found by its date. Dates written as year, month and day sort correctly as
 * text, so '2026-11-29' comes after '2026-11-28' without being parsed.
 */
export const DATE_ENTRY = {
  date: 'text',
  title: 'text',
  messageCount: 'number',
  updatedAt: 'number',
} as const satisfies MembersOf<DateIndexEntry>
