/** The photos that the companion takes of a child at work: after a week they leave the list, and the disk as well. */
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { COMPANION_SHOT_DAYS, newestShots } from '../../common/assignment/shots'
import type { Assignment } from '../../common/records/assignment'
import { whenFree } from '../base/busy'
import { inDataRoot } from '../base/dataRoot'
import { isMissing, readBytes } from '../base/files'
import { errorText, logLine } from '../base/log'
import { baseName } from '../base/userFiles'
import { weekAgreesWithClock } from '../ledgers/opLog'
import { patched } from './assignmentRules'
import { queue } from './queue'
import { assignments } from './tables'

const shotsOf = (row: Assignment | undefined): string[] =>
  (row?.companionShots ?? []).map(({ name }) => baseName(name)).filter(Boolean)

/** Deletes the photos that a change took off the list, but for those that something else still names. */
export function dropShots(before: Assignment | undefined, after?: Assignment): void {
  const kept = shotsOf(after)
  deletePhotos(shotsOf(before).filter((name) => !kept.includes(name)))
}

function deletePhotos(names: string[]): void {
  if (names.length === 0) return
  void deleteUnnamed(new Set(names)).catch((error: unknown) => {
    logLine('store', `过期的过程照片没删掉：${errorText(error)}`)
  })
}

const HOUR_MS = 60 * 60_000
const KEEP_MS = COMPANION_SHOT_DAYS * 24 * HOUR_MS

/** Takes the photos past their time off every list; a photo is no older than the homework that it shows. */
export async function dropOldShots(): Promise<void> {
  try {
    if (!(await weekAgreesWithClock())) return
    const first = Date.now() - KEEP_MS
    await assignments.ready()
    const gone: string[] = []
    await queue(() =>
      assignments.editAll((row) => {
        const companionShots = newestShots(row.companionShots).filter(
          ({ at }) => Math.max(at, row.createdAt || 0) > first,
        )
        const old = (row.companionShots ?? []).filter((shot) => !companionShots.includes(shot))
        gone.push(...old.map(({ name }) => baseName(name)).filter(Boolean))
        return old.length > 0 ? patched(row, { companionShots }, row.updatedAt) : row
      }),
    )
    deletePhotos(gone)
  } catch {
    // The next hour tries again.
  }
}

/** The close button only hides the window for weeks, and a computer that sleeps in between counts few hours a day. */
export function dropShotsInTime(): void {
  void dropOldShots()
  setInterval(() => void dropOldShots(), HOUR_MS).unref()
}

async function deleteUnnamed(names: Set<string>): Promise<void> {
  // Another child may be at work before this ends.
  const folder = inDataRoot()
  // The session's own list only counts them.
  for (const { companion: _session, ...row } of await whenFree(() => assignments.rows())) {
    forget(names, JSON.stringify(row))
    await nextTurn()
  }
  for (const file of await readdir(folder, { recursive: true })) {
    if (names.size === 0) return
    // The latest changes of a large table stand beside it.
    const isRecord =
      /\.jsonl?(?:\.changes)?$/.test(file) && !/^(?:assignments|images|uploads|oplog|token)[\\/]/.test(file)
    if (!isRecord) continue
    try {
      forget(names, await readBytes(join(folder, file)))
    } catch (error) {
      if (!isMissing(error)) throw error
      // The table has taken them up, perhaps after it was searched.
      return deleteUnnamed(names)
    }
  }
  for (const name of names) await rm(join(folder, 'images', name), { force: true })
}

function forget(names: Set<string>, record: string | Buffer): void {
  for (const name of names) if (record.includes(name)) names.delete(name)
}
