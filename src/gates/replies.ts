/** What the replies of the teacher model mean, and how the pupil's answers are counted and filed. */

import { questionWithChoices } from '../../common/replies/choices'
import { findJson } from '../../common/replies/json'
import { questionGroups } from '../../common/replies/questions'
import { withoutWrapping } from '../../common/replies/wrapping'
import { withoutSigns } from '../../common/text/signs'
import { simplified } from '../../common/text/simplified'

export interface ReciteReview {
  match: string
  content: string
}

const LABEL =
  /^[\s#*•【\d.、-]*(?:(匹配度评价|匹配度|匹配评价)|背诵内容评价|内容评价|背诵评价)(?:[\s】]*[:：]|】|$)\s*/

/** What stands before any label counts as the opinion on what was recited. */
export function parseReciteEvaluation(reply: string): ReciteReview {
  const said: ReciteReview = { match: '', content: '' }
  let part: keyof ReciteReview = 'content'
  for (const line of withoutSigns(withoutWrapping(reply)).split(/\n|(?<=。)(?=背诵内容评价)/)) {
    const label = LABEL.exec(simplified(line))
    if (label) part = label[1] ? 'match' : 'content'
    said[part] = `${label ? '' : said[part]} ${line.slice(label?.[0].length ?? 0)}`.trim()
  }
  return {
    match: said.match || '这次没有拿到匹配度评价。',
    content: said.content || '这次没有拿到背诵内容评价。',
  }
}

/** 1. 2、 （3） 第4题： - */
const NUMBER = /^\s*(?:\*\*)?(?:第?\d{1,2}[题.、）):：]{1,2}|[（(]\d{1,2}[）)]|[-*])(?:\*\*)?\s*/

/** The questions of a reply, as JSON or as a numbered list; a single line is no list. */
export function parseQuestionList(reply: string): string[] {
  const json = findJson(reply)
  if (json)
    return json.isCut
      ? []
      : questionGroups(json.value).flatMap(({ questions }) => questions.map(questionWithChoices))
  const lines = reply.split('\n').filter((line) => NUMBER.test(line))
  return lines.length < 2 ? [] : lines.map((line) => line.replace(NUMBER, '').trim())
}

type QuizStep = 'recite' | 'summarize' | 'wrap' | 'question'

/** Where an answer is filed; the review of the pupil's work counts by these words. */
export function quizBlockLabel(step: QuizStep, number = 0): string {
  switch (step) {
    case 'recite':
      return '测验·背诵'
    case 'summarize':
      return '测验·归纳'
    case 'wrap':
      return '语音小结'
    case 'question':
      return `测验·第${number}题`
  }
}
