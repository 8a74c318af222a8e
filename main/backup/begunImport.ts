import fs from 'node:fs'
import path from 'node:path'
import { isRecord } from '../../common/settings/normalize'
import { reach, whenFree } from '../base/busy'
import { machineRoot } from '../base/dataRoot'
import { readJsonFile, writeAtomic } from '../base/files'

/** Stands among the data for as long as only a part of a backup may have come into them. */
export const IMPORT_MARK = 'import-begun.json'
const markFile = () => path.join(machineRoot(), IMPORT_MARK)

export const noteImportBegun = (dir: string): void => writeAtomic(markFile(), JSON.stringify({ dir }))

export const forgetImport = (): Promise<void> =>
  whenFree(() => reach(markFile(), () => fs.rmSync(markFile(), { force: true })))

/** The name of the folder whose import has not come to its end; empty where its name is lost, nothing without one. */
export async function unfinishedImport(): Promise<string | undefined> {
  const read = await whenFree(() => readJsonFile(markFile()))
  if (read.state === 'missing') return undefined
  const dir = read.state === 'ok' && isRecord(read.value) ? read.value.dir : ''
  return typeof dir === 'string' ? path.basename(dir) : ''
}
