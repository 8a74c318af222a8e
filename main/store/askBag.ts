import type { AskBagFilter, AskBagItem, AskBagState } from '../../common/records/study'
import { copyOf } from './copy'
import { queue } from './queue'
import { askBag } from './tables'

/** The open questions, oldest first; mastered ones alone are in the order in which they were mastered. */
export function loadAskBagItems(filter?: AskBagFilter): AskBagItem[] {
  const at = (item: AskBagItem) =>
    (filter?.state === 'mastered' ? item.masteredAt || item.createdAt : item.createdAt) || 0
  return copyOf(askBag.where(filter).sort((a, b) => at(a) - at(b)))
}

/** Adds a question, unless the same one is still open; that one is answered then. */
export function addAskBagItem(item: AskBagItem): Promise<{ item: AskBagItem; dup: boolean }> {
  return queue(() => {
    const text = item.text.trim()
    const open = askBag.rows().find((row) => row.state === 'open' && row.text.trim() === text)
    if (open) return { item: copyOf(open), dup: true }
    return { item: copyOf(askBag.add({ ...item, text })), dup: false }
  })
}

export async function setAskBagItemState(id: string, state: AskBagState): Promise<void> {
  await queue(() =>
    // A reopened question goes back to its old place, so it must not keep the time of its mastering.
    askBag.edit(id, ({ masteredAt: _, ...item }) =>
      state === 'mastered' ? { ...item, state, masteredAt: Date.now() } : { ...item, state },
    ),
  )
}

export async function setAskBagItemSubject(id: string, subject: string): Promise<void> {
  await queue(() => askBag.edit(id, (item) => ({ ...item, subject })))
}

/** Changes text and subject, nothing else; null when the item has gone. */
export function updateAskBagItem(
  id: string,
  patch: { text?: string | undefined; subject?: string | undefined },
): Promise<AskBagItem | null> {
  return queue(() => {
    const changed = askBag.edit(id, (item) => ({
      ...item,
      text: typeof patch.text === 'string' ? patch.text : item.text,
      subject: typeof patch.subject === 'string' ? patch.subject : item.subject,
    }))
    return copyOf(changed)
  })
}

export async function removeAskBagItems(ids: readonly string[]): Promise<void> {
  await queue(() => askBag.remove((item) => ids.includes(item.id)))
}
