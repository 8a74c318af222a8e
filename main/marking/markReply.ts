import type {
  HomeworkMarkAnswer,
  HomeworkMarkQuestion,
  MarkPoint,
  MarkUsage,
} from '../../common/records/assignment'
import { isRecord } from '../../common/settings/normalize'

/** Readers of the marking service's replies. None fails: malformed content gives empty values. */

type Content = Record<string, unknown>

/** The gateway sometimes sends numbers as text. */
function numberOf(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined
}

type Unwrapped = { payload: Content } | { payload: null; error: string }

/** The content of a reply, which comes bare or inside the gateway's envelope. The error may be empty. */
export function unwrapMarkResponse(body: unknown): Unwrapped {
  const failed = (error: unknown): Unwrapped => ({ payload: null, error: String(error) })
  if (!isRecord(body)) return failed('接口没有返回内容（响应不是 JSON 对象）')
  const { ResponseMetadata: envelope, Result } = body
  if (isRecord(envelope) && isRecord(envelope.Error)) {
    return failed(envelope.Error.Message ?? envelope.Error.Code ?? '接口返回错误')
  }
  const payload = isRecord(Result) ? Result : body
  const { BaseResp: base, error } = payload
  // The gateway sends null for success.
  if (isRecord(base) && numberOf(base.StatusCode)) {
    return failed(base.StatusMessage ?? `接口返回错误码 ${String(base.StatusCode)}`)
  }
  return typeof error === 'string' && error.trim() ? failed(error) : { payload }
}

type MarkStatus = 'running' | 'success' | 'failed' | ''

/** Empty for anything unknown, which counts as not final. */
export function parseStatus(content: Content): MarkStatus {
  const status = content.status ?? content.Status
  const word = typeof status === 'string' ? status.trim().toLowerCase() : ''
  return word === 'running' || word === 'success' || word === 'failed' ? word : ''
}

export function parseTask(content: Content): { taskId: string; imageUrl: string } {
  const { task_id: id, preprocessed_image_url: url } = content
  return {
    taskId: typeof id === 'string' || typeof id === 'number' ? String(id) : '',
    imageUrl: typeof url === 'string' ? url : '',
  }
}

export const parseResults = (content: Content): unknown => content.mark_results

export function parseUsage(usage: unknown): MarkUsage | undefined {
  if (!isRecord(usage)) return undefined
  const prompt = numberOf(usage.prompt_tokens)
  const completion = numberOf(usage.completion_tokens)
  const total = numberOf(usage.total_tokens)
  if (prompt === undefined && completion === undefined && total === undefined) return undefined
  return {
    prompt: prompt ?? 0,
    completion: completion ?? 0,
    total: total ?? (prompt ?? 0) + (completion ?? 0),
  }
}

/** The corners of a box: three or four points, since fewer outline nothing. */
export function normalizePoints(points: unknown): MarkPoint[] {
  if (!Array.isArray(points)) return []
  const corners = points.flatMap((point: unknown) => {
    const x = isRecord(point) ? numberOf(point.x) : undefined
    const y = isRecord(point) ? numberOf(point.y) : undefined
    return x === undefined || y === undefined ? [] : [{ x, y }]
  })
  return corners.length < 3 ? [] : corners.slice(0, 4)
}

function parseAnswer(answer: unknown): HomeworkMarkAnswer[] {
  if (!isRecord(answer)) return []
  return [{ correct: answer.correct === true, points: normalizePoints(answer.answer_points) }]
}

export interface PageResults {
  /** Place of the photo in the assignment's list. */
  page: number
  results: unknown
}

/** One list over all pages; a question's number is given here and nowhere else. */
export function buildQuestions(pages: PageResults[]): HomeworkMarkQuestion[] {
  const questions: HomeworkMarkQuestion[] = []
  for (const { page, results } of pages) {
    for (const item of Array.isArray(results) ? (results as unknown[]) : []) {
      if (!isRecord(item)) continue
      const { mark_id: id, answer_results: answers, solution } = item
      questions.push({
        id: typeof id === 'string' && id ? id : `${page}-${questions.length}`,
        page,
        no: questions.length + 1,
        points: normalizePoints(item.mark_points),
        answers: Array.isArray(answers) ? answers.flatMap(parseAnswer) : [],
        ...(typeof solution === 'string' && solution.trim() && { solution }),
        finish: item.finish !== false,
      })
    }
  }
  return questions
}
