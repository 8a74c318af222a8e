// A school year: the sample week as it is, and before it all that a pupil leaves behind in 200 days of school.
import { load } from '../../scripts/setup/load.mjs'
import type { HomeworkKey } from '../week/homework'
import type * as Writer from './write'

/** Writes the year into an empty data folder, before the application opens it; answers the ids of the week's homework. */
export async function writeYear(dir: string): Promise<Record<HomeworkKey, string>> {
  const writer = (await load('test/year/write.ts', {
    electron: 'scripts/setup/windowless.ts',
  })) as typeof Writer
  return writer.write(dir)
}
