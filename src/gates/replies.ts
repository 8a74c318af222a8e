/** What the replies of the teacher model mean, and how the pupil's answers are counted and filed. */

export interface ReciteReview {
  match: string
  content: string
}

const MATCH = /^\s*(?:匹配度评价|匹配度|匹配评价)\s*[:：]/
const CONTENT = /^\s*(?:背诵内容评价|内容评价|背诵评价)\s*[:：]/

/** What stands before any label counts as the opinion on what was recited. */
export function parseReciteEvaluation(text: string): ReciteReview {
  const parts: ReciteReview = { match: '', content: '' }
  let open: keyof ReciteReview = 'content'
  for (const line of text.split(/\r?\n/)) {
    const label = MATCH.exec(line) ?? CONTENT.exec(line)
    if (label) {
      open = MATCH.test(line) ? 'match' : 'content'
      parts[open] = line.slice(label[0].length).trim()
    } else if (line.trim()) {
      parts[open] = `${parts[open]} ${line.trim()}`.trim()
    }
  }
  return {
    match: parts.match || '这次没有拿到匹配度评价。',
    content: parts.content || '这次没有拿到背诵内容评价。',
  }
}

function questionsInJson(text: string): string[] {
  try {
    const parsed: unknown = JSON.parse(text)
    const list = Array.isArray(parsed) ? parsed : (parsed as { questions?: unknown } | null)?.questions
    if (!Array.isArray(list)) return []
    return list
      .map((one: unknown) => (typeof one === 'string' ? one : String(one ?? '')).trim())
      .filter(Boolean)
  } catch {
    return []
  }
}

/** The questions of a reply, as JSON or as a list of lines; a single line is no list. */
export function parseQuestionList(reply: string): string[] {
  const text = reply.trim()
  const questions = questionsInJson(text.replace(/^```(?:json)?/i, '').replace(/```$/, ''))
  if (questions.length > 0) return questions
  const lines = text
    .split(/\r?\n/)
    .map((line) =>
      line
        .trim()
        .replace(/^\d+[.、)]\s*/, '')
        .replace(/^[-*]\s+/, '')
        .trim(),
    )
    .filter((line) => !/^[`{}[\]\s]*$/.test(line))
  return lines.length >= 2 ? lines : []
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
