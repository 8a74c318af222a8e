// Replies to the application's own prompts in the form that each of them demands, so that every feature can be
// tried without a model.
import { PROMPT_DEFAULTS } from '../../main/prompts/catalog'
import { SAMPLE_REPLIES } from '../../main/prompts/samples'
import { WEEKLY_BRIEF_REPLY } from '../../main/prompts/samples/report'
import { WEEKLY_BRIEF_PROMPT } from '../../main/prompts/texts/report'
import type { ChatAsk } from './chat'

type Sample = string | ((ask: ChatAsk) => string)

/** Where a fixed reply would not fit what was sent, or would never let the pupil pass. */
const BY_PROMPT: Record<string, Sample> = {
  ...SAMPLE_REPLIES,
  'assignment.classify': ({ images }) =>
    JSON.stringify({
      assignments: [
        {
          subject: '数学',
          type: 'paper',
          title: '勾股定理练习',
          imageIndexes: images.map((_, i) => i),
          description: '勾股定理与实数的练习，已写完并批改',
          isDone: true,
        },
      ],
    }),
  'recite.cores': coresOf,
  'quiz.judge': ({ user }) =>
    /不知道|不会|忘了/.test(user)
      ? '[错] 先别急，再回课文里找一找那一句。'
      : '[对] 答得准确，意思也说清楚了。',
  'quiz.summarize': '你抓住了主要内容，还说出了自己的理解。要是再补一句它为什么重要，就更完整了。',
  'quiz.wrap': '小结说得很实在，哪里难、哪里拿不准都讲清楚了。拿不准的那一题，明天先看它。',
  'chat.deepTranscribe': SAMPLE_REPLIES['assignment.transcribe']!,
}

/** The first characters of every clause, taken unchanged from the text. */
function coresOf({ user }: ChatAsk): string {
  const { paragraphs } = JSON.parse(user) as { paragraphs: string[] }
  const clauses = (text: string) => text.split(/[，。；？！…,.;?!]/).filter((clause) => clause.trim())
  return JSON.stringify({
    paragraphs: paragraphs.map((text) => ({
      cores: clauses(text).map((clause) => clause.trim().slice(0, 2)),
    })),
  })
}

/** What a prompt keeps once its placeholders are filled. */
const fixedParts = (prompt: string) => prompt.split(/\{\w+\}/)

const PROMPTS = [...PROMPT_DEFAULTS].map(([id, text]) => ({ id, parts: fixedParts(text) }))

/** The sample reply to one of the application's prompts, or undefined for free conversation. */
export function sampleReply(ask: ChatAsk): string | undefined {
  const holds = (part: string) => ask.prompt.includes(part)
  if (fixedParts(WEEKLY_BRIEF_PROMPT).every(holds)) return WEEKLY_BRIEF_REPLY
  for (const { id, parts } of PROMPTS) {
    const sample = BY_PROMPT[id.startsWith('assignment.lecturePage') ? 'assignment.lecturePage' : id]
    if (!sample || !parts.every(holds)) continue
    return typeof sample === 'string' ? sample : sample(ask)
  }
  return undefined
}
