/**
 * What the quiz before an assignment is done asks for; its sentences and prompts say these numbers.
 * The example in main/prompts/samples/quiz.ts has as many questions.
 */

/** So long is the summary that comes first. */
export const QUIZ_MIN_SUMMARY_CHARS = 30
export const QUIZ_QUESTIONS = 4
/** So many of them are to be right. */
export const QUIZ_PASS_MARK = 2
