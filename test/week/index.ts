// The sample week: two screens of homework in every state, with all that a pupil does around it.
import { load } from '../../scripts/setup/load.mjs'
import type { HomeworkKey } from './homework'
import type * as Writer from './write'
import type { WeekOptions } from './write'

export type { HomeworkKey, WeekOptions }

/** Writes the week into an empty data folder, before the application opens it; answers the ids of its homework. */
export async function writeWeek(dir: string, options?: WeekOptions): Promise<Record<HomeworkKey, string>> {
  const writer = (await load('test/week/write.ts', {
    electron: 'scripts/setup/windowless.ts',
  })) as typeof Writer
  return writer.write(dir, options)
}
