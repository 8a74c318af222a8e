/**
 * Until when somebody was seen at a session. The running one notes it in the window's own storage, which outlives what
 * ends the window without a word: a crash, a power cut, the system's shutdown.
 */
import type { CompanionState } from '../../common/records/assignment'
import { notesOf } from '../window/notes'
import { COMPANION_SHOT_INTERVAL_MS, companionMaxMs, companionShotIntervalMs } from './sessionLimits'

/** Sessions that ended so are closed when their homework is looked at next, which may be weeks later. */
const notes = notesOf<number>('vesko.companion.seen')

let running: { startedAt: number; seenAt: number; notedAt: number } | undefined

/** The session runs in this window, and its clock ticks. */
export function seeSession(startedAt: number, now: number): void {
  const notedAt = running?.startedAt === startedAt ? running.notedAt : -Infinity
  const due = Math.abs(now - notedAt) >= companionShotIntervalMs()
  running = { startedAt, seenAt: now, notedAt: due ? now : notedAt }
  if (due) notes.note(String(startedAt), now)
}

/** The session has ended; should its record not be stored any more, the note tells when. */
export function leaveSession(startedAt: number, endedAt: number): void {
  running = undefined
  notes.note(String(startedAt), endedAt)
}

/** The last moment that is known of a session: now, unless its window is gone or the computer slept. */
function lastSeen(startedAt: number, now: number): number | undefined {
  if (running?.startedAt !== startedAt) return notes.about(String(startedAt))
  return now - running.seenAt > COMPANION_SHOT_INTERVAL_MS ? running.seenAt : Math.max(now, running.seenAt)
}

/** When a session has ended that is still open in its record. Without a note its last photo counts. */
export function sessionEnd(
  { startedAt, shots = [] }: Pick<CompanionState, 'startedAt'> & Partial<Pick<CompanionState, 'shots'>>,
  now: number,
): number {
  const seen = lastSeen(startedAt, now) ?? shots.at(-1)?.at ?? startedAt
  return Math.max(startedAt, Math.min(seen, startedAt + companionMaxMs()))
}
