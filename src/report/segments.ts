/** When homework was worked on, stretch by stretch: beside the companion, and in the recitation workbench. */
import type { AssignmentWork, RecitedStretch } from '../../common/records/assignment'
import { addDays, dayStr, isDayStr } from '../../common/time/days'
import { titleOrHeading } from '../assignment/display'
import { sessionEnd } from '../assignment/sessionSeen'

export interface CompanionSegment {
  assignmentId: string
  title: string
  subject: string
  startAt: number
  endAt: number
  minutes: number
  /** Of its start. */
  day: string
  /** Somebody is still at it. */
  live: boolean
}

interface Stretch {
  start: number
  end?: number
}

/** A running recitation is written down this often, and a little later on a slow computer. */
const RECITING_MS = 60_000

/** The part of a record with its last days, today included; without a number of days there is no first one. */
export const firstDayOf = (today: string, days: number): string => (days > 0 ? addDays(today, 1 - days) : '')

/** How such a part is called. */
export const scopeText = (days: number): string => (days > 0 ? `最近 ${days} 天` : '全部时间')

export const minutesBetween = (from: number, to: number): number =>
  Math.max(0, Math.round((to - from) / 60_000))

function stretchesOf({ companion, companionLog }: AssignmentWork): Stretch[] {
  const logged = (Array.isArray(companionLog) ? companionLog : [])
    .filter(({ startedAt }) => startedAt > 0)
    .map(({ startedAt, endedAt }): Stretch => ({ start: startedAt, end: endedAt > 0 ? endedAt : undefined }))
  const { startedAt = 0, endedAt } = companion ?? {}
  const runs = startedAt > 0 && !endedAt && !logged.some(({ start }) => start === startedAt)
  return runs ? [...logged, { start: startedAt }] : logged
}

interface Span {
  start: number
  end: number
  ms: number
  live: boolean
}

function sessionSpan({ start, end }: Stretch, nowMs: number): Span {
  const open = sessionEnd({ startedAt: start }, nowMs)
  const endAt = end && end > start ? end : open
  return { start, end: endAt, ms: endAt - start, live: !end && open >= nowMs }
}

/** What the workbench counted, as far as no session holds that time already. */
function recitedSpans(
  { kind, at, endedAt = 0, stats }: RecitedStretch,
  sessions: readonly Span[],
  nowMs: number,
): Span[] {
  const worked = stats?.ms ?? 0
  if (kind !== 'recite' || !(at > 0 && worked > 0)) return []
  const whole = { start: at, end: Math.max(endedAt, at + worked) }
  let free = [whole]
  for (const session of sessions)
    free = free.flatMap(({ start, end }) =>
      [
        { start, end: Math.min(end, session.start) },
        { start: Math.max(start, session.end), end },
      ].filter((piece) => piece.end > piece.start),
    )
  const live = !endedAt && whole.end >= nowMs - RECITING_MS
  return free.map(({ start, end }) => ({
    start,
    end,
    // Pauses may lie anywhere in it.
    ms: (worked * (end - start)) / (whole.end - at),
    live: live && end === whole.end,
  }))
}

type SegmentOptions = {
  assignments: readonly AssignmentWork[]
  /** The last day that counts; today when it is none. */
  now?: string
  /** How many days count; 0 for all. */
  days?: number
  nowMs?: number
}

/** Oldest first. */
export function companionSegments(options: SegmentOptions): CompanionSegment[] {
  const { assignments, now = '', days = 0, nowMs = Date.now() } = options
  const today = isDayStr(now) ? now : dayStr(nowMs)
  const first = firstDayOf(today, days)
  return assignments
    .flatMap((assignment) => {
      const sessions = stretchesOf(assignment).map((stretch) => sessionSpan(stretch, nowMs))
      const recited = (assignment.practice?.logs ?? []).flatMap((log) => recitedSpans(log, sessions, nowMs))
      return [...sessions, ...recited].flatMap(({ start, end, ms, live }): CompanionSegment[] => {
        const day = dayStr(start)
        if (day > today || (first && !(isDayStr(day) && day >= first))) return []
        return [
          {
            assignmentId: assignment.id,
            title: titleOrHeading(assignment),
            subject: assignment.subject ?? '',
            startAt: start,
            endAt: end,
            minutes: minutesBetween(0, ms),
            day,
            live,
          },
        ]
      })
    })
    .sort((a, b) => a.startAt - b.startAt)
}
