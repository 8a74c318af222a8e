/** The one way into the ask bag, from selected text and from the bag's own dialog. */
import type { AskBagItem } from '../../common/records/study'
import { bridge } from '../bridge'

/** What the button says that puts selected text there. */
export const INTO_BAG = '👜 放疑问袋'

/** Where a text comes from. */
export type AskBagPlace = Pick<AskBagItem, 'subject' | 'source' | 'assignmentId' | 'focus'>

/** An open question with the same text stays alone; `dup` says that there was one. */
export const putIntoAskBag = (
  text: string,
  place: AskBagPlace,
): Promise<{ item: AskBagItem; dup: boolean }> =>
  bridge.addAskBagItem({
    id: `bag${Date.now().toString(36)}${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`,
    ...place,
    text: text.trim(),
    state: 'open',
    createdAt: Date.now(),
  })
