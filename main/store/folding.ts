import { errorText, logLine } from '../base/log'
import { whenSaved } from '../base/saves'
import type { Journal } from './journal'
import { askBag, assignments, dateBar, jobs, knowledge, wrongItems } from './tables'

/*
 * Large tables keep their latest changes beside them. Before others are to read the files (a backup, an earlier version
 * of the application), and at times when nobody waits for the disk, the tables take them up.
 */

const tables = [assignments, wrongItems, askBag, jobs, knowledge, dateBar]

/** Whether changes stand beside a table of the current user. */
export const isUnfolded = (): boolean => tables.some((table) => table.isUnfolded)

/** What could not be taken up stays where it is and counts as before; answers whether all went well. */
async function foldTables(isDue?: (journal: Journal) => boolean): Promise<boolean> {
  const folded = tables.map((table) =>
    table.fold(isDue).then(
      () => true,
      (error: unknown) => {
        logLine('store', `改动还没有并进表里 ${table.path}：${errorText(error)}`)
        return false
      },
    ),
  )
  return (await Promise.all(folded)).every(Boolean)
}

/** Does something at a moment when every change is on the disk, and in its table if that is possible. */
export async function whenFolded<T>(work: () => T): Promise<T> {
  let tries = 3
  // Others may change something meanwhile.
  while (isUnfolded() && tries-- > 0) if (!(await whenSaved(() => foldTables()))) break
  return whenSaved(work)
}

const DAY_MS = 24 * 3600_000
const QUIET_MS = 5 * 60_000

/** The application may stay in the tray for weeks. */
export function foldInQuietTimes(): void {
  setInterval(() => void foldTables((journal) => journal.isOlder(DAY_MS, QUIET_MS)), QUIET_MS).unref()
}
