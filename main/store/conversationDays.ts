/*
 * Keeps a small table with one summary for each day of conversation, so that a list of days needs
 * no reading of whole conversations. Changes run through the store's queue, and each answers the
 * full list as it stands afterwards. Since the rows derive from the day files, they can be thrown
 * away and rebuilt.
 */
import fs from 'node:fs'
import path from 'node:path'
import type { DateIndexEntry } from '../../common/records/assignment'
import { isRecord } from '../../common/settings/normalize'
import { isValidDate } from '../../common/time/date'
import { readJsonFile } from '../base/files'
import { copyOf } from './copy'
import { queue } from './queue'
import { dateBar } from './tables'

/** One row for each day that has a conversation, newest first. The day files are the truth. */
export function loadDateIndex(): DateIndexEntry[] {
  return copyOf(newestFirst(dateBar.rows()))
}

export function upsertDateEntry(entry: DateIndexEntry): Promise<DateIndexEntry[]> {
  return queue(() => {
    // Looked up inside the queue, so that it sees the changes queued before. Members of the new
    // entry win; those it leaves out keep their stored value.
    const stored = dateBar.rows().find((row) => row.date === entry.date)
    dateBar.put({ ...stored, ...entry })
    return loadDateIndex()
  })
}

export function removeDateEntry(date: string): Promise<DateIndexEntry[]> {
  return removeDateEntries([date])
}

export function removeDateEntries(dates: readonly string[]): Promise<DateIndexEntry[]> {
  return queue(() => {
    // Dates without a row are passed over.
    dateBar.remove((row) => dates.includes(row.date))
    return loadDateIndex()
  })
}

/** Makes the rows anew from the conversations on the disk. */
export function rebuildDateIndex(): Promise<DateIndexEntry[]> {
  return queue(() => {
    const folder = path.dirname(dateBar.path)
    // Without the folder there are no days, and the table becomes empty.
    const names = fs.existsSync(folder) ? fs.readdirSync(folder) : []
    // '2026-11-05.json' gives '2026-11-05'; a name that is no date, such as 'index', is sorted out
    // below.
    const days = names.filter((name) => name.endsWith('.json')).map((name) => name.slice(0, -5))
    dateBar.replace(newestFirst(days.filter(isValidDate).map((date) => summaryOf(folder, date))))
    return loadDateIndex()
  })
}

function summaryOf(folder: string, date: string): DateIndexEntry {
  const file = path.join(folder, `${date}.json`)
  const read = readJsonFile(file)
  // A damaged day still gets its row, with an empty title and zero messages, so it does not vanish
  // from the list.
  if (read.state === 'damaged') {
    console.warn(`[indexstore] 读取失败（保留原文件）：${file}`, read.error.message)
  }
  const { title, messages, updatedAt } = read.state === 'ok' && isRecord(read.value) ? read.value : {}
  return {
    date,
    title: typeof title === 'string' ? title : '',
    messageCount: Array.isArray(messages) ? messages.length : 0,
    updatedAt: typeof updatedAt === 'number' ? updatedAt : 0,
  }
}

/**
 * Dates written as year, month and day sort correctly as texts. The copy leaves the table's own
 * array in its order.
 */
const newestFirst = (rows: readonly DateIndexEntry[]) =>
  [...rows].sort((a, b) => (a.date < b.date ? 1 : a.date > b.date ? -1 : 0))
