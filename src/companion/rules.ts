/** The records that the companion keeps on an assignment: sessions, photos of the work, and what is said about them. */
import { MAX_COMPANION_SHOTS, newestShots } from '../../common/assignment/shots'
import type { CompanionLogEntry, CompanionShot, CompanionState } from '../../common/records/assignment'
import { durationText } from '../../common/time/labels'
import { COMPANION_SHOT_INTERVAL_MS } from '../assignment/sessionLimits'

const MINUTE = 60_000

export const COACH_OPENING_LINE = '好的，现在开始。你可以先告诉我计划几分钟完成吗？'
export const COMPANION_START_LINE = '好的，开始做作业'
export const COMPANION_STOP_LINE = '已停止做作业'

type State = CompanionState | null | undefined

const sessionOf = (state: State): CompanionState | undefined =>
  state && state.mode !== 'off' ? state : undefined

export const isCompanionRunning = (state: State): boolean => {
  const session = sessionOf(state)
  return !!session && !session.endedAt
}

export function companionElapsedMs(state: State, now: number): number {
  const session = sessionOf(state)
  if (!session) return 0
  const end = session.endedAt ?? now
  return Math.max(0, end - (session.startedAt ?? end))
}

export const companionElapsedMinutes = (state: State, now: number): number =>
  Math.floor(companionElapsedMs(state, now) / MINUTE)

/** How many photos a running session should hold by now: one at its start, and one for each interval. */
export function expectedShotCount(state: State, now: number, interval = COMPANION_SHOT_INTERVAL_MS): number {
  if (!isCompanionRunning(state) || interval <= 0) return 0
  return Math.min(MAX_COMPANION_SHOTS, Math.floor(companionElapsedMs(state, now) / interval) + 1)
}

export const companionShotsFull = (state: State): boolean =>
  (state?.shots?.length ?? 0) >= MAX_COMPANION_SHOTS

type Shots = readonly CompanionShot[] | null | undefined

export const isSameShot = (a: CompanionShot, b: CompanionShot): boolean => a.name === b.name && a.at === b.at

export const insertCompanionShot = (shots: Shots, shot: CompanionShot): CompanionShot[] =>
  newestShots([...(shots ?? []).filter((one) => !isSameShot(one, shot)), shot])

export function toCompanionLogEntry(state: State, endedAt?: number): CompanionLogEntry | undefined {
  const session = sessionOf(state)
  if (!session) return undefined
  const { mode, startedAt, plannedMinutes, shots } = session
  return {
    mode,
    startedAt,
    endedAt: endedAt ?? session.endedAt ?? startedAt,
    plannedMinutes: plannedMinutes ?? null,
    shots: shots?.length ?? 0,
  }
}

/** Writes a session into the log, which is ordered by start; writing it again replaces it. */
export function upsertCompanionLog(
  log: readonly CompanionLogEntry[] | null | undefined,
  entry: CompanionLogEntry | undefined,
): CompanionLogEntry[] {
  const entries = [...(log ?? [])]
  if (!entry) return entries
  const same = entries.findIndex(
    ({ startedAt, mode }) => startedAt === entry.startedAt && mode === entry.mode,
  )
  if (same >= 0) return entries.with(same, { ...entries[same], ...entry })
  const later = entries.findIndex(({ startedAt }) => startedAt > entry.startedAt)
  return entries.toSpliced(later < 0 ? entries.length : later, 0, entry)
}

interface CompanionStats {
  elapsedMin: number
  /** Minutes; null until the pupil names them. */
  planned: number | null
  shots: number
}

export const companionStats = (state: State, now: number): CompanionStats => ({
  elapsedMin: companionElapsedMinutes(state, now),
  planned: sessionOf(state)?.plannedMinutes ?? null,
  shots: state?.shots?.length ?? 0,
})

/** The status line under the running companion. */
export function companionElapsedText({ elapsedMin, planned }: CompanionStats): string {
  if (!planned) return `已写 ${durationText(elapsedMin * MINUTE)}（你没说要写多久，我只帮你记着时间）`
  const left = planned - elapsedMin
  return left >= 0
    ? `已写 ${elapsedMin} 分钟 · 计划 ${planned} 分钟，还剩 ${left} 分钟`
    : `已写 ${elapsedMin} 分钟 · 已超出计划 ${-left} 分钟`
}

export const COMPANION_VOICE_STATE_TEXTS = {
  idle: '聆听中…',
  hearing: '正在说话…',
  recognizing: '正在识别…',
  thinking: '正在思考…',
  answering: '正在回答…',
  speaking: '正在朗读…',
} as const

type CompanionVoiceState = keyof typeof COMPANION_VOICE_STATE_TEXTS

type VoiceFlags = Partial<Record<'recognizing' | 'hearing' | 'speaking' | 'asking' | 'hasText', boolean>>

/** What the coach's voice does, when several things go on at once. */
export function companionVoiceState(flags: VoiceFlags): CompanionVoiceState {
  if (flags.recognizing) return 'recognizing'
  if (flags.hearing) return 'hearing'
  if (flags.speaking) return 'speaking'
  if (!flags.asking) return 'idle'
  return flags.hasText ? 'answering' : 'thinking'
}
