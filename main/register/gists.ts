import { PHOTO_ONLY } from '../../common/records/conversation'
import { UNTOLD } from '../../common/parent/untold'
import { withoutWrapping } from '../../common/replies/wrapping'
import type { PromptId } from '../prompts/catalog'
import { askInBackground } from '../analysis/backgroundAsk'
import { errorText, logLine } from '../base/log'
import { getSettings } from '../settings/store'

const MAX_ENTRIES = 40
const MAX_ENTRY = 240

const oneLine = (value: unknown) =>
  String(value ?? '')
    .replace(/\s+/g, ' ')
    .trim()
const shortened = (text: string) => (text.length > MAX_ENTRY ? `${text.slice(0, MAX_ENTRY)}…` : text)
const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])

/** Stands beside the words, so that it also holds for a prompt that a family has stored. */
const NOTE = `${UNTOLD}除了这些没有别的，就只写「无」。这里写的优先于别的要求。`

/** What the pupil's questions about an assignment were mainly about, in one phrase. */
export function summarizeAsks(asked: unknown): Promise<string> {
  const questions = listOf(asked)
    .map(oneLine)
    // Nothing tells what a photo without words was about.
    .filter((text) => text && text !== PHOTO_ONLY)
    .slice(0, MAX_ENTRIES)
    .map(shortened)
  return gist(questions.length > 0 && { questions, note: NOTE }, {
    label: '提问要点',
    unit: '句',
    prompt: 'review.askGist',
    maxTokens: 200,
    maxLength: 80,
  })
}

const UNKNOWN =
  '这里只有孩子说的话，没有原文、题目和老师的判定；末尾的“…”是系统截短的，不是孩子没说完。所以只概括他说了什么、怎么评价自己，不评价背得全不全、答得对不对，不夸也不挑不足。'

/** How the completion quiz and the voice summary went, in two or three sentences. */
export function summarizeQuizTurns(said: unknown): Promise<string> {
  const turns = listOf(said)
    .map((turn) => {
      const { block, text } = (turn ?? {}) as { block?: unknown; text?: unknown }
      return { block: oneLine(block).slice(0, 24), text: oneLine(text) }
    })
    .filter(({ text }) => text)
    .slice(0, MAX_ENTRIES)
    .map(({ block, text }) => ({ block, text: shortened(text) }))
  return gist(turns.length > 0 && { turns, note: UNKNOWN + NOTE }, {
    label: '完成测验要点',
    unit: '段',
    prompt: 'review.quizGist',
    maxTokens: 400,
    maxLength: 160,
  })
}

interface GistKind {
  label: string
  unit: string
  prompt: PromptId
  maxTokens: number
  maxLength: number
}

/** Never fails: without a gist the review shows its own wording, and it must not turn into an error. */
async function gist(input: object | false, kind: GistKind): Promise<string> {
  if (!input) return ''
  const settings = getSettings()
  if (!settings.llmApiKey) return ''
  const { label, unit, prompt, maxTokens, maxLength } = kind
  try {
    const reply = await askInBackground(settings, {
      capability: label,
      prompt,
      input: JSON.stringify(input),
      maxTokens,
      limit: { timeoutMs: 45_000, timeoutMsg: `${label}超时了，这一${unit}就不写了；不影响其它内容` },
    })
    const text = oneLine(withoutWrapping(reply)).slice(0, maxLength)
    logLine('analysis', `${label}完成：${text.slice(0, 40)}`)
    return text
  } catch (error) {
    logLine('analysis', `${label}降级为不写：${errorText(error).slice(0, 160)}`)
    return ''
  }
}
