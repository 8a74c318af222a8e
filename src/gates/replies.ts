/** What the replies of the teacher model mean, and how the pupil's answers are counted and filed. */

import { isLettered, questionWithChoices } from '../../common/replies/choices'
import { findJson, readJson } from '../../common/replies/json'
import { labelledParts, type LabelledPart } from '../../common/replies/labels'
import { textOf } from '../../common/replies/members'
import { questionGroups } from '../../common/replies/questions'
import { plainLines } from '../../common/replies/lines'
import { isRecord } from '../../common/settings/normalize'
import { isChinese } from '../../common/text/chinese'

export interface ReciteReview {
  match: string
  content: string
}

const MATCH = ['匹配度评价', '匹配度', '匹配评价']
const CONTENT = ['背诵内容评价', '内容评价', '背诵评价', '背诵内容']

/** The labelled parts, also from JSON; two lines without labels are the two that were asked for. */
function partsOf(reply: string): LabelledPart[] {
  const names = [...MATCH, ...CONTENT]
  const json = readJson(reply)
  const text = isRecord(json)
    ? Object.entries(json)
        .map(([name, said]) => (isChinese(name) ? `${name}：` : '') + textOf(said))
        .join('\n')
    : reply
  const parts = labelledParts(text, names)
  const lines = plainLines(text).filter((line) => line.trim())
  return parts.some(({ label }) => label) || lines.length !== 2 || !/[。！!.]\s*$/.test(lines[0]!)
    ? parts
    : lines.map((line, at) => ({ label: (at ? CONTENT : MATCH)[0]!, text: line }))
}

/** What stands before any label counts as the opinion on what was recited. */
export function parseReciteEvaluation(reply: string): ReciteReview {
  const parts = partsOf(reply)
  const said = (labels: readonly string[]) =>
    parts
      .filter(({ label }) => labels.includes(label))
      .map(({ text }) =>
        text
          .replace(/[*#`]+/g, '')
          .replace(/\s+/g, ' ')
          .trim(),
      )
      .filter(Boolean)
      .join(' ')
  return {
    match: said(MATCH) || '这次没有拿到匹配度评价。',
    content: said(CONTENT) || said(['']) || '这次没有拿到背诵内容评价。',
  }
}

/** A number at the beginning of a line, also of the kind 第1题： or ①. */
const NUMBER =
  /^(?:第?\s?(?:\d{1,2}|[一二三四五六七八九十])\s?[题问]?\s?[.、．:：)）]|[（(]\d{1,2}[)）]|[①-⑩])\s*/
const BULLET = /^[-*+•]\s+/
/** It would be read out with the question; ‹选出正确答案：A. 3　B. 5› gives none. */
const SOLUTION = /[（(【]?(?<![\p{L}\p{N}])(?:参考|标准|正确)?答案[^:：]{0,4}[:：].*$/u

const behind = (mark: RegExp) => (line: string) => (mark.test(line) ? line.replace(mark, '') : '')
const asking = (line: string) => (/[?？]$/.test(line) ? line : '')

function questionsInLines(text: string): string[] {
  const lines = plainLines(text).map((line) =>
    line
      .replace(/\*\*|`+|^\s*[#>]+/g, '')
      .replace(SOLUTION, '')
      .trim(),
  )
  /** Each with the choices below it. */
  const questionsBy = (read: (line: string) => string) => {
    const questions: string[] = []
    for (const line of lines) {
      const choice = line.replace(BULLET, '')
      const question = read(line)
      if (questions.length > 0 && isLettered(choice)) questions.push(`${questions.pop()}\n${choice}`)
      else if (question) questions.push(question)
    }
    return questions
  }
  return (
    [behind(NUMBER), behind(BULLET)].map(questionsBy).find((found) => found.length >= 2) ??
    questionsBy(asking)
  )
}

/** The questions of a reply, as JSON or as a list of lines; a single line is no list. */
export function parseQuestionList(reply: string): string[] {
  const json = findJson(reply)
  if (json?.isCut) return []
  const questions = questionGroups(json?.value).flatMap((group) => group.questions.map(questionWithChoices))
  if (questions.length >= 2) return questions
  const lines = questionsInLines(reply)
  return lines.length >= 2 ? lines : questions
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
