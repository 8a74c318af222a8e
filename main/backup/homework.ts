import fs from 'node:fs'
import path from 'node:path'
import type { Assignment } from '../../common/records/assignment'
import { whenFree } from '../base/busy'
import { readBytes, readJsonFileLater } from '../base/files'
import { readAhead, readRecordFile } from '../store/recordFile'
import { isWhole } from '../store/recordText'

/* What the homework of a backup means for that of the same child on this computer. */

const tableOf = (home: string) => path.join(home, 'assignments', 'index.json')

/** When each homework of a folder was made, by its number. */
async function homeworkOf(home: string): Promise<Map<string, number>> {
  const file = tableOf(home)
  const { records } = await readAhead(file, {}, () => {}).catch(() => whenFree(() => readRecordFile(file)))
  return new Map((records as Assignment[]).map(({ id, createdAt }) => [id, createdAt]))
}

/** Folders whose records name the homework that they belong to. */
const ABOUT_HOMEWORK = ['kb', 'companion', 'quiz', 'wrongbook', 'askbag', 'jobs']

export interface Outcome {
  /** Whether the child has homework here. */
  has: boolean
  /** Whether the backup has any that isn't here. */
  brings: boolean
  /** How many homeworks the backup lacks. */
  missing: number
  /** Records that would belong to other homework from now on, since that has the number of theirs. */
  strays: string[]
}

/** `home` is the folder of a child here, `brought` what is about to come into it. */
export async function compareHomework(home: string, brought: string): Promise<Outcome> {
  const [here, there] = [await homeworkOf(home), await homeworkOf(brought)]
  const has = here.size > 0
  const brings = [...there].some(([id, createdAt]) => here.get(id) !== createdAt)
  // Without a table of its own the backup leaves the present one.
  if (!fs.existsSync(tableOf(brought))) return { has, brings, missing: 0, strays: [] }
  const missing = [...here].filter(([id, createdAt]) => there.get(id) !== createdAt).map(([id]) => id)
  const taken = missing.filter((id) => there.has(id)).map((id) => Buffer.from(id))
  const strays: string[] = []
  for (const folder of taken.length > 0 ? ABOUT_HOMEWORK : []) {
    const names = await fs.promises.readdir(path.join(home, folder)).catch(() => [])
    for (const name of names.filter((one) => one.endsWith('.json'))) {
      if (fs.existsSync(path.join(brought, folder, name))) continue
      const file = path.join(home, folder, name)
      const bytes = await readBytes(file)
      if (taken.some((id) => bytes.includes(id))) strays.push(file)
    }
  }
  return { has, brings, missing: missing.length, strays }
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
