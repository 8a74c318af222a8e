import type { AnalysisPlan, LaneSwitches } from '../../common/assignment/plan'
import type { Job } from '../../common/records/job'
import type { AppSettings } from '../../common/records/settings'
import { findHtml } from '../../common/replies/blocks'
import { isCutOff } from '../../common/replies/finish'
import { logLine } from '../base/log'
import type { JobContext } from '../jobs/runner'
import type { PromptId } from '../prompts/catalog'
import { standsInPrompt } from '../prompts/ownExample'
import { resolvePrompt } from '../settings/resolvePrompt'
import type { SiliconFlowClient } from '../services/llmClient'
import { withRetry } from '../services/retry'
import { analysisModel, analysisThinkingParam } from '../services/slots'
import { askAgain } from './askAgain'
import type { BlockKey, BoardWriter } from './boardWriter'
import { progressLabel } from './names'
import { readMapReply } from './reply'
import { heartbeat, logRetry } from '../jobs/reporting'

/** One request that makes one block of the board out of the assignment's text. */
export interface Lane {
  switch: keyof LaneSwitches
  key: BlockKey
  /** Names the lane in progress, log and block events. */
  phase: string
  /** Names it among the reasons of a failure. */
  failure: string
  prompt: PromptId
  /** In the operation log. */
  action: string
  maxTokens: number
  /** Steps beyond the photos that its progress shows; practice comes after the `content` lanes of the run. */
  position: (content: number) => number
}

/** Each section has the whole output to itself: one reply for all three was cut off. */
const practice = (
  pane: 'map' | 'preview',
  section: 'Flash' | 'Cloze' | 'Quiz',
  phase: string,
  failure: string,
  place: number,
): Lane => ({
  switch: pane === 'map' ? 'practiceMap' : 'practicePreview',
  key: pane === 'map' ? `practiceMap${section}` : `practice${section}`,
  phase,
  failure,
  prompt: pane === 'map' ? `assignment.practiceMap${section}` : `assignment.practice${section}`,
  action: `practice.${pane}${section}`,
  maxTokens: 16384,
  position: (content) => content + place,
})

export const LANES: readonly Lane[] = [
  {
    switch: 'mapBrief',
    key: 'knowledgeMap',
    phase: '思维导图',
    failure: '思维导图',
    prompt: 'assignment.map',
    action: 'map.brief',
    maxTokens: 8192,
    position: () => 0,
  },
  {
    switch: 'previewBrief',
    key: 'previewBrief',
    phase: '知识清单',
    failure: '知识清单',
    prompt: 'assignment.previewBrief',
    action: 'preview.brief',
    maxTokens: 8192,
    position: () => 2,
  },
  practice('map', 'Flash', '边学边练·知识大纲·闪卡', '边学边练·闪卡', 0),
  practice('map', 'Cloze', '边学边练·知识大纲·遮罩', '边学边练·遮罩', 1),
  practice('map', 'Quiz', '边学边练·知识大纲·自测', '边学边练·自测', 2),
  practice('preview', 'Flash', '边学边练·知识清单·闪卡', '边学边练·旧温习·闪卡', 3),
  practice('preview', 'Cloze', '边学边练·知识清单·遮罩', '边学边练·旧温习·遮罩', 4),
  practice('preview', 'Quiz', '边学边练·知识清单·自测', '边学边练·旧温习·自测', 5),
]

/** What a model writes that is given nothing but "workbook, page 36"; otherwise it would make up what stands there. */
export const NO_TASK = '只写了要做什么，没有题目'
const NOTHING_TO_LEARN = `（上面要是只说了做哪一页、哪几题、抄几遍，没有题目、课文和单词，也没有课名、篇名或知识点的名字，看不出要学什么，就只回复这一句：${NO_TASK}。绝不猜那一页上有什么。）`

/** The text of the homework tells nothing that could be learnt. */
export class NoTaskError extends Error {
  constructor() {
    super(`作业内容里${NO_TASK}。拍下题目，或者把题目写进来，就能整理知识点`)
  }
}

interface LaneWork {
  client: SiliconFlowClient
  settings: AppSettings
  ctx: JobContext
  job: Job
  plan: AnalysisPlan
  /** The assignment's text. */
  body: string
  board: BoardWriter
}

/** What a reply holds for the board. */
interface Found {
  text: string
  isCut: boolean
  summary?: string
}

/** Makes the lane's block and ends when it is stored. A reply without a usable block is asked for once more. */
export async function runLane(lane: Lane, work: LaneWork): Promise<void> {
  const first = await request(lane, work)
  if (first.text.length < 80 && first.text.includes(NO_TASK)) throw new NoTaskError()
  let found = read(lane, first)
  if (!found.text || found.isCut) {
    const again = await askAgain(() => request(lane, work), found.text !== '', work.ctx.signal)
    const second = again && read(lane, again)
    if (second?.text && (!second.isCut || second.text.length > found.text.length)) {
      found = { ...second, summary: second.summary || found.summary }
    }
  }
  const { board } = work
  board.put('summary', found.summary ?? '')
  board.put(lane.key, found.text, found.isCut)
  await board.land(lane.phase)
  if (found.isCut && found.text && !board.madeAt(lane.key)) throw new Error('只写出一半，还是原来的那一份')
}

interface LaneReply {
  text: string
  finish: string
}

async function request(lane: Lane, { client, settings, ctx, job, plan, body }: LaneWork): Promise<LaneReply> {
  const { mapBrief, previewBrief } = plan.switches
  const done = plan.photos + lane.position(Number(mapBrief) + Number(previewBrief))
  const caption = (count: string) => progressLabel(job.kind, done, plan.total, `${lane.phase} ${count}`)
  let finish = ''
  const text = await withRetry(
    () =>
      client.chat(
        [
          { role: 'system', content: resolvePrompt(lane.prompt) },
          { role: 'user', content: `这份作业的内容如下：\n\n${body}\n\n${NOTHING_TO_LEARN}` },
        ],
        {
          model: analysisModel(settings),
          ...analysisThinkingParam(settings),
          maxTokens: lane.maxTokens,
          signal: ctx.signal,
          onDelta: heartbeat(ctx, done, plan.total, caption),
          onFinish: (reason) => (finish = reason),
        },
      ),
    { attempts: 3, signal: ctx.signal, onRetry: logRetry(lane.phase) },
  )
  return { text, finish }
}

function read({ phase, key, prompt }: Lane, { text, finish }: LaneReply): Found {
  // Some forget the end of their block: only the finish reason tells whether a reply broke off.
  const isCut = isCutOff(finish)
  const given = key === 'knowledgeMap' ? mapIn(text, !isCut) : { text: findHtml(text)?.html ?? '' }
  const found = standsInPrompt(given.text, resolvePrompt(prompt)) ? { text: '' } : given
  const state = !found.text ? '无' : isCut ? '断在半途' : '完整'
  logLine(
    'analysis',
    `${phase}那一路 完成 finish=${finish} 回复=${text.length}字 命中=${state} 正文=${found.text.length}字`,
  )
  if (!found.text) logLine('analysis', `${phase}没抠到内容，回复开头：${peek(text)}`)
  return { ...found, isCut }
}

function mapIn(reply: string, isWhole: boolean): Omit<Found, 'isCut'> {
  const { knowledgeMap, summary } = readMapReply(reply, isWhole)
  return { text: knowledgeMap, summary }
}

/** The start of a reply for the log. */
export const peek = (reply: string): string => reply.slice(0, 120).replace(/\s+/g, ' ')
