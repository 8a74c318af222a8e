import fs from 'node:fs'
import { reachLater, whenFree } from '../base/busy'
import { discard, moveAside, readText, syncFile, syncName, writeLater } from '../base/files'
import { errorText, logLine } from '../base/log'
import { stampNew, stampOf, stampOfOpen } from '../base/stamp'
import {
  contentOf,
  entryText,
  lastText,
  named,
  type Changes,
  type Named,
  type TableFile,
} from './journalText'

/** Where the changes of a table file stand. */
export const journalOf = (file: string): string => `${file}.changes`

/** Names the table that has taken up a journal which couldn't be written any more. */
const noteOf = (file: string): string => `${journalOf(file)}.used.tmp`
const noteText = (journal: string, table: TableFile) => `${journal} ${contentOf(table)}`

/** Whether a table holds all that stands beside it, in a journal with this stamp, though that doesn't say so. */
export const isTakenUp = (journal: string | null, table: TableFile): boolean =>
  journal !== null && readText(noteOf(table.file)) === noteText(journal, table)

/** Up to here a table costs less to write than a journal to look after. */
const SMALL = 4_000_000

/** A scanner looks at a new entry for a moment; nobody waits longer while the table itself can be written. */
const PATIENCE_MS = 3000

/**
 * Takes the changes of one large table, so that a save costs what has changed. Each is on the disk before `add` ends. A
 * journal that can't take one, for whatever reason, does no harm: the table is written whole instead, from memory.
 */
export class Journal {
  private known: Named
  /** Tells it from others. An earlier run may have begun it, whose clock says nothing in this one. */
  private begun = performance.now()
  private readonly openedAt = this.begun
  private no = 0
  private end = 0
  private changedAt = performance.now()

  /**
   * For a table that holds the records, with `changes` or without. `stamp` is that of what stands under the journal's own
   * name: these changes, else something that nobody needs any more.
   */
  constructor(
    private readonly table: TableFile,
    records: readonly unknown[],
    public stamp: string | null,
    changes?: Changes,
  ) {
    this.known = named(records)
    if (changes) ({ begun: this.begun, no: this.no, end: this.end } = changes)
  }

  /** The table file lacks some of its changes. */
  get isUsed(): boolean {
    return this.no > 0
  }

  /** This run has had it for so long, and last used it so long ago. */
  isOlder(openMs: number, usedMs: number): boolean {
    const now = performance.now()
    return this.isUsed && now - this.openedAt > openMs && now - this.changedAt > usedMs
  }

  /** False when somebody else has written it. Of one that was removed, memory holds all that is left. */
  isCurrent(): boolean {
    if (this.table.size <= SMALL) return true
    const stamp = stampOf(journalOf(this.table.file))
    return stamp === null || stamp === this.stamp
  }

  /** Brings the table to these records. Answers false when it is better written whole, unless that has failed already. */
  async add(records: readonly object[], always = false): Promise<boolean> {
    const { size } = this.table
    if (size <= SMALL) return false
    const next = named(records)
    const entry = entryText(this.place, this.known, next, always ? Infinity : size / 2 - this.end)
    if (!entry) return false
    await this.write(entry)
    this.known = next
    return true
  }

  /** Notes that a table which is about to take the place of this one holds all that stands here. */
  async handOver(into: TableFile): Promise<void> {
    const { stamp } = this
    if (stamp === null) return
    try {
      // While another program holds the journal, the note has to stand beside it.
      await this.write(lastText(this.place, into)).catch(() =>
        writeLater(noteOf(into.file), noteText(this.stamp ?? stamp, into)),
      )
    } catch (error) {
      logLine('store', `没能注明改动已经并进表里 ${into.file}：${errorText(error)}`)
    }
  }

  private get place() {
    return { of: contentOf(this.table), begun: this.begun, no: this.no + 1 }
  }

  private write(entry: Buffer): Promise<void> {
    const target = journalOf(this.table.file)
    return whenFree(() => reachLater(target, () => this.append(target, entry)), PATIENCE_MS)
  }

  private async append(target: string, entry: Buffer): Promise<void> {
    const isNew = !this.isUsed
    if (isNew) {
      // The table may have come from a backup a moment ago, and without it the changes are worth nothing.
      await syncFile(this.table.file)
      // Always in a file of their own: after a power cut, parts of older changes could show up among them.
      if (this.stamp !== null && this.stamp === stampOf(target)) await fs.promises.rm(target)
    }
    const handle = await fs.promises.open(target, isNew ? 'wx' : 'r+')
    try {
      if (!isNew && (await stampOfOpen(handle)) !== this.stamp) throw new Error('The journal is not ours')
      try {
        // What a crash has left behind the last entry.
        await handle.truncate(this.end)
        for (let done = 0; done < entry.length;) {
          done += (await handle.write(entry, done, entry.length - done, this.end + done)).bytesWritten
        }
        const { stamp } = await stampNew(handle)
        await handle.sync()
        this.stamp = stamp
      } catch (error) {
        // Or the next start would find a change that was reported as failed.
        await handle.truncate(this.end).catch(() => undefined)
        this.stamp = (await stampNew(handle)).stamp
        throw error
      }
    } finally {
      await handle.close()
    }
    if (isNew) await syncName(target)
    this.no++
    this.end += entry.length
    this.changedAt = performance.now()
  }
}

/**
 * Clears what stands beside a table that was written whole: `ours` goes, and what belongs to another table or is damaged
 * is kept under another name. Answers the stamp of what stays and nobody needs.
 */
export async function clearJournal(file: string, ours: string | null): Promise<string | null> {
  const target = journalOf(file)
  const stamp = stampOf(target)
  if (stamp === null) return null
  try {
    if (stamp === ours) {
      await whenFree(() => reachLater(target, () => fs.promises.rm(target, { force: true })), PATIENCE_MS)
    } else {
      const kept = await whenFree(() => moveAside(target), PATIENCE_MS)
      logLine('store', `这份改动记录和现在的表对不上，另存为 ${kept}`)
    }
    // Or it could stand beside a later table after a power cut.
    await syncName(file)
    discard(noteOf(file))
    return null
  } catch (error) {
    logLine('store', `用过的改动记录没能清掉 ${target}：${errorText(error)}`)
    return stamp === ours ? stamp : null
  }
}
