import fs from 'node:fs'
import path from 'node:path'
import type { Assignment } from '../../common/records/assignment'
import { whenFree } from '../base/busy'
import { readBytes, readJsonFileLater } from '../base/files'
import { readAhead, readRecordFile } from '../store/recordFile'
import { isWhole } from '../store/recordText'
import { entriesLater } from './copyTree'
import { importShouldRead } from './rules'

/* What the homework of a backup means for that of the same child on this computer. */

export const tableOf = (home: string) => path.join(home, 'assignments', 'index.json')

type Homework = Pick<Assignment, 'id' | 'createdAt' | 'updatedAt'>

/** Each homework of a folder by its number. */
async function homeworkOf(home: string): Promise<Map<string, Homework>> {
  const file = tableOf(home)
  const { records } = await readAhead(file, {}, () => {}).catch(() => whenFree(() => readRecordFile(file)))
  return new Map(
    (records as Homework[]).map(({ id, createdAt, updatedAt }) => [id, { id, createdAt, updatedAt }]),
  )
}

/** Homework of `one` that `other` has not, or as it was earlier. Another one may have the same number. */
const newerIn = (one: Map<string, Homework>, other: Map<string, Homework>): Homework[] =>
  [...one.values()].filter(({ id, createdAt, updatedAt }) => {
    const same = other.get(id)
    // What is left of a damaged one may lack its times.
    return !same || same.createdAt !== createdAt || same.updatedAt < updatedAt
  })

/** Whether a backup has homework for a child that isn't here, or goes further there. */
export const hasNews = async (brought: string, home: string): Promise<boolean> =>
  newerIn(await homeworkOf(brought), await homeworkOf(home)).length > 0

/** What a start and a look around write. */
const FROM_THE_START = /[\\/](?:chat[\\/]session|reward[\\/]ledger|oplog[\\/][\d-]+)\.json$/
/** Somebody has said something there, earned a star or won a prize, or done more than to open a page. */
const DONE = /"role"|"stars":\s*[1-9]|"prize"|"action":\s*"(?!nav\.)/

/** Whether a child has done anything here yet. */
export async function hasWorked(home: string): Promise<boolean> {
  if (!fs.existsSync(home)) return false
  for await (const { from, stat } of entriesLater({ source: home, target: '', keep: importShouldRead })) {
    if (stat.isDirectory()) continue
    if (!FROM_THE_START.test(from) || DONE.test((await readBytes(from)).toString())) return true
  }
  return false
}

/** Folders whose records name the homework that they belong to. */
const ABOUT_HOMEWORK = ['kb', 'companion', 'quiz', 'wrongbook', 'askbag', 'jobs', 'knowledge', 'oplog']

/**
 * `home` is the folder of a child here, `brought` what is about to come into it, where the present table may stay. Answers
 * how many homeworks are missing there or newer here, and the records that would belong to other homework from now on,
 * since that has the number of theirs.
 */
export async function compareHomework(home: string, brought: string, stays: boolean) {
  if (stays && !fs.existsSync(tableOf(brought))) return { newer: 0, strays: [] }
  const [here, there] = [await homeworkOf(home), await homeworkOf(brought)]
  const newer = newerIn(here, there)
  const taken = newer.filter(({ id, createdAt }) => (there.get(id) ?? { createdAt }).createdAt !== createdAt)
  const strays: string[] = []
  for (const folder of taken.length > 0 ? ABOUT_HOMEWORK : []) {
    const names = await fs.promises.readdir(path.join(home, folder)).catch(() => [])
    for (const name of names.filter((one) => one.endsWith('.json'))) {
      if (fs.existsSync(path.join(brought, folder, name))) continue
      const file = path.join(home, folder, name)
      const bytes = await readBytes(file)
      if (taken.some(({ id }) => bytes.includes(id))) strays.push(file)
    }
  }
  return { newer: newer.length, strays }
}

/** A table of homework is too long to be parsed at once. */
const LONG = 1_000_000

export async function isDamaged(file: string): Promise<boolean> {
  const { size } = await fs.promises.stat(file)
  if (size > LONG) {
    const look = (record: object) => {
      if (!isWhole(record)) throw new Error('damaged')
    }
    try {
      await readAhead(file, {}, look)
      return false
    } catch {
      // It may be laid out differently.
    }
  }
  return (await whenFree(() => readJsonFileLater(file))).state === 'damaged'
}
