import type { PromptId } from '../catalog'
import { CHECK_COPY_REPLY, CHECK_ESSAY_REPLY, CHECK_GENERIC_REPLY } from './check'
import { KNOWLEDGE_LIST_REPLY, MAP_REPLY } from './knowledge'
import { LECTURE_PAGE_REPLY } from './lecture'
import { PRACTICE_CLOZE_REPLY, PRACTICE_FLASH_REPLY, PRACTICE_QUIZ_REPLY } from './practice'
import { QUIZ_ASK_REPLY, QUIZ_JUDGE_REPLY, QUIZ_RECITE_REPLY } from './quiz'
import { RECITE_AI_EDIT_REPLY, RECITE_CORES_REPLY } from './recite'
import { CLASSIFY_REPLY, TRANSCRIBE_RECITE_REPLY, TRANSCRIBE_REPLY, VOICE_PARSE_REPLY } from './registration'
import { REPORT_ANALYST_REPLY } from './report'
import { TUTOR_REPLY, TUTOR_WRONG_REPLY } from './script'
import { ASK_GIST_REPLY, KB_MERGE_REPLY, QUIZ_GIST_REPLY } from './summary'

/**
 * A reply written exactly to the contract of each prompt, by prompt id: what tests feed to the readers, and what a
 * stand-in service can answer. The subjects' lecture prompts share the reply of `assignment.lecturePage`.
 */
export const SAMPLE_REPLIES: Readonly<Record<string, string>> = {
  'assignment.classify': CLASSIFY_REPLY,
  'assignment.transcribe': TRANSCRIBE_REPLY,
  'assignment.transcribeRecite': TRANSCRIBE_RECITE_REPLY,
  'assignment.voiceParse': VOICE_PARSE_REPLY,
  'assignment.map': MAP_REPLY,
  'assignment.lecturePage': LECTURE_PAGE_REPLY,
  'assignment.checkCopy': CHECK_COPY_REPLY,
  'assignment.checkEssay': CHECK_ESSAY_REPLY,
  'assignment.checkGeneric': CHECK_GENERIC_REPLY,
  'assignment.previewBrief': KNOWLEDGE_LIST_REPLY,
  'assignment.practiceFlash': PRACTICE_FLASH_REPLY,
  'assignment.practiceCloze': PRACTICE_CLOZE_REPLY,
  'assignment.practiceQuiz': PRACTICE_QUIZ_REPLY,
  'assignment.practiceMapFlash': PRACTICE_FLASH_REPLY,
  'assignment.practiceMapCloze': PRACTICE_CLOZE_REPLY,
  'assignment.practiceMapQuiz': PRACTICE_QUIZ_REPLY,
  'assignment.tutor': TUTOR_REPLY,
  'assignment.tutorWrong': TUTOR_WRONG_REPLY,
  'kb.merge': KB_MERGE_REPLY,
  'report.analyst': REPORT_ANALYST_REPLY,
  'companion.progress': '第3题',
  'recite.cores': RECITE_CORES_REPLY,
  'review.askGist': ASK_GIST_REPLY,
  'review.quizGist': QUIZ_GIST_REPLY,
  'quiz.recite': QUIZ_RECITE_REPLY,
  'quiz.ask': QUIZ_ASK_REPLY,
  'quiz.judge': QUIZ_JUDGE_REPLY,
  'recite.aiEdit': RECITE_AI_EDIT_REPLY,
} satisfies Partial<Record<PromptId, string>>
