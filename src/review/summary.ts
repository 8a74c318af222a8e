/** Tells from the logs how an assignment went. */
import { tabName } from '../../common/names'
import type { Assignment } from '../../common/records/assignment'
import type { QaEntry } from '../../common/records/conversation'
import type { OpEntry } from '../../common/records/ledger'
import { durationText, hoursMinutes } from '../../common/time/labels'
import { KNOWLEDGE_VARIANTS, typeFeatureIds, type TypeFeatures } from '../assignment/features'
import { wasChecked } from '../../common/assignment/checked'
import { isAssignmentDone } from '../../common/assignment/done'
import { readAloudSummaryText } from '../assignment/readAloud'
import { studyTimeMs } from '../assignment/starRules'
import { asks } from './asks'
import { cleanAskGist } from './gists'

interface ProcessReviewSummary {
  /** When it was registered, worked on and finished. */
  cycle: string
  /** What helped on the way. */
  assist: string
}

/**
 * What the pupil asked: not what he only said, nor his answers in the quiz, nor what is asked beside the learning
 * report, which mostly parents do.
 */
export const asksOf = (entries: readonly QaEntry[]): QaEntry[] =>
  entries.filter((entry) => entry.kind !== 'quiz' && entry.kind !== 'report' && asks(entry))

export const quizTurnsOf = (entries: readonly QaEntry[]): QaEntry[] =>
  entries.filter(({ kind }) => kind === 'quiz').sort((a, b) => (a.at || 0) - (b.at || 0))

type Worked = Pick<Assignment, 'companionLog' | 'companion' | 'practice'>

/** When the pupil first worked on it; 0 when he hasn't. */
export function firstStartTime({ companionLog = [], companion, practice }: Worked): number {
  const times = [
    ...companionLog.map(({ startedAt }) => startedAt),
    companion?.startedAt ?? 0,
    ...(practice?.logs ?? []).map(({ at }) => at),
  ].filter((at) => at > 0)
  return times.length ? Math.min(...times) : 0
}

const PRACTICE_TEXTS = [
  'practiceFlash',
  'practiceCloze',
  'practiceQuiz',
  'practiceMapFlash',
  'practiceMapCloze',
  'practiceMapQuiz',
  'practiceMap',
  'practicePreview',
] as const

/** What a part of the outline holds, by its key. */
export function outlineText({ board }: Pick<Assignment, 'board'>, part: string): string | undefined {
  if (part === 'map') return board?.knowledgeMap?.trim()
  if (part === 'preview') return board?.previewBrief?.trim()
  return PRACTICE_TEXTS.map((key) => board?.[key]?.trim()).find(Boolean)
}

/** The actions that make what a page holds. */
const MAKERS: Readonly<Record<string, RegExp>> = {
  map: /^map\.brief$/,
  preview: /^preview\.brief$/,
  practice: /^practice\./,
  lesson: /^(lecture\.report|hw\.mark)$/,
}

/** Since when a page has held something; where the log doesn't tell, or a clock that ran ahead told it, it always has. */
function thereSince(entries: readonly OpEntry[], page: string): number {
  const now = Date.now()
  const made = entries.filter(
    ({ action, result, at }) => result !== 'fail' && MAKERS[page]!.test(action) && at <= now,
  )
  return made.length ? Math.min(...made.map(({ at }) => at)) : 0
}

/** What the type of the homework has to look at before the work, and what of all there was the pupil opened. */
function viewedFeatures(
  assignment: Assignment,
  entries: readonly OpEntry[],
  settings: TypeFeatures,
): { offered: string[]; viewed: string[] } {
  const { type, readAloud } = assignment
  const ids = typeFeatureIds(settings, type)
  const openings = (page: string) =>
    entries.filter(({ action, detail }) => action === 'nav.tab' && detail === page).map(({ at }) => at)
  const parts = KNOWLEDGE_VARIANTS.filter(({ id }) => ids.has('tab:map') && ids.has(id))
  const there = parts
    .filter(({ key }) => outlineText(assignment, key))
    .map((part) => ({ part, since: thereSince(entries, part.key) }))
  // The tab opens on the first one that is there; the others are opened one by one.
  const firsts = openings(tabName('map', 'other')).map((at) => there.find(({ since }) => since <= at)?.part)
  const opened = there.filter(({ part, since }) => openings(part.label).some((at) => at >= since))
  const read: Readonly<Record<string, unknown>> = { map: readAloud?.map, preview: readAloud?.preview }
  const seen = parts.filter(
    (part) => read[part.key] || firsts.includes(part) || opened.some((one) => one.part === part),
  )
  const lesson = tabName('lesson', 'other')
  const checkedAt = thereSince(entries, 'lesson')
  const checked =
    ids.has('tab:lesson') && wasChecked(assignment) && openings(lesson).some((at) => at >= checkedAt)
  return {
    offered: parts.map(({ label }) => label),
    viewed: [...seen.map(({ label }) => label), ...(checked ? [lesson] : [])],
  }
}

/** The log goes back so far; what was done with older homework is only known in part. */
const LOGGED_MONTHS = 6

function isLogged({ createdAt }: Assignment, entries: readonly OpEntry[]): boolean {
  const registered = entries.find(({ action }) => action === 'assign.create')
  // Entries of an unknown trigger were written afterwards, for homework from before there was a log.
  if (registered) return registered.trigger !== 'unknown'
  const today = new Date()
  return createdAt >= new Date(today.getFullYear(), today.getMonth() - LOGGED_MONTHS, 1).getTime()
}

function viewedText({ offered, viewed }: ReturnType<typeof viewedFeatures>, logged: boolean): string {
  if (viewed.length > 0) return `查看了${viewed.join('、')}`
  return offered.length > 0 && logged ? `还没有查看${offered.join('、')}` : ''
}

function momentText(ms: number): string {
  const at = new Date(ms)
  return `${at.getMonth() + 1}月${at.getDate()}日 ${hoursMinutes(at)}`
}

/** Rounded, unlike the durations of running clocks. */
const workText = (ms: number): string => durationText(ms < 60_000 ? ms : Math.round(ms / 60_000) * 60_000)

function doneText(assignment: Assignment, doneAt: number): string {
  const { directDone, createdAt } = assignment
  if (!isAssignmentDone(assignment)) return '还没有标记完成'
  if (doneAt) return `${momentText(doneAt)} 标记完成`
  return directDone && createdAt
    ? `${momentText(createdAt)} 登记标记完成`
    : '已经标记完成（完成时间没有记录）'
}

/** `entries` and `questions` are those of the assignment, without what was pressed in the menu. */
export function buildProcessReview(
  assignment: Assignment,
  entries: readonly OpEntry[],
  questions: readonly QaEntry[],
  askGist = '',
  settings?: TypeFeatures,
): ProcessReviewSummary {
  const { createdAt, readAloud } = assignment
  const started = firstStartTime(assignment)
  const worked = studyTimeMs(assignment, Date.now())
  const doneAt = Math.max(0, ...entries.map(({ action, at }) => (action === 'assign.done' && at) || 0))
  const cycle = [
    createdAt ? `${momentText(createdAt)} 登记` : '',
    started ? `${momentText(started)} 首次点击开始做作业` : '',
    worked > 0 ? `作答过程累计 ${workText(worked)}` : '',
    doneText(assignment, doneAt),
  ]
  const asked = asksOf(questions).length
  const gist = cleanAskGist(askGist)
  const assist = [
    viewedText(viewedFeatures(assignment, entries, settings), isLogged(assignment, entries)),
    asked ? `一共问了 ${asked} 个问题${gist && `，主要问的是${gist}`}` : '还没有提过问题',
  ]
  return {
    cycle: cycle.filter(Boolean).join('，'),
    assist:
      assist.flatMap((part) => (part ? `${part}。` : [])).join('') +
      readAloudSummaryText(readAloud?.map, readAloud?.preview),
  }
}

/** What happened in the quiz before the assignment was done, where no model has summed it up. */
export function describeQuizTurns(entries: readonly QaEntry[]): string {
  const turns = quizTurnsOf(entries)
  if (turns.length === 0) return ''
  const count = (start: string) => turns.filter(({ block }) => block?.startsWith(start)).length
  const [recited, summed, answered, spoken] = [
    count('测验·背诵'),
    count('测验·归纳'),
    count('测验·第'),
    count('语音小结'),
  ]
  const parts = [
    recited ? `背了 ${recited} 遍` : '',
    summed ? `归纳 ${summed} 次` : '',
    answered ? `答了 ${answered} 道题` : '',
    spoken > 1 ? `语音小结 ${spoken} 次` : spoken ? '说了语音小结' : '',
  ].filter(Boolean)
  const last = parts.pop()
  if (!last) return `完成测验里留下了 ${turns.length} 段对话。`
  return `完成测验里${parts.length ? `${parts.join('、')}和${last}` : last}。`
}
