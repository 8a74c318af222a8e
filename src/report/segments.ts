/** When homework was worked on, stretch by stretch, from what the companion has recorded. */
import type { AssignmentWork } from '../../common/records/assignment'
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
    .flatMap((assignment) =>
      stretchesOf(assignment).flatMap(({ start, end }): CompanionSegment[] => {
        const day = dayStr(start)
        if (day > today || (first && !(isDayStr(day) && day >= first))) return []
        const open = sessionEnd({ startedAt: start }, nowMs)
        const endAt = end && end > start ? end : open
        return [
          {
            assignmentId: assignment.id,
            title: titleOrHeading(assignment),
            subject: assignment.subject ?? '',
            startAt: start,
            endAt,
            minutes: minutesBetween(start, endAt),
            day,
            live: !end && open >= nowMs,
          },
        ]
      }),
    )
    .sort((a, b) => a.startAt - b.startAt)
}
