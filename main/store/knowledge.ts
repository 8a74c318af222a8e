import type { KbEntry, KbFilter } from '../../common/records/study'
import { copyOf } from './copy'
import { queue } from './queue'
import { knowledge } from './tables'

/** The knowledge entries, newest first. */
export function loadKb(filter?: KbFilter): KbEntry[] {
  return copyOf(knowledge.where(filter).sort((a, b) => (b.createdAt || 0) - (a.createdAt || 0)))
}

/** Stores an entry whole, in place of one with the same id. */
export function upsertKb(entry: KbEntry): Promise<KbEntry> {
  return queue(() => copyOf(knowledge.put(entry)))
}

export async function removeKb(id: string): Promise<void> {
  await queue(() => knowledge.remove((entry) => entry.id === id))
}
