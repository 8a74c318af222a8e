/** The ask bag as this window knows it: what the pupil didn't understand, and what he does about it. */
import type { AskBagItem, AskBagState } from '../../common/records/study'
import { bridge } from '../bridge'
import { putIntoAskBag } from '../selection/askBag'
import { recordList } from '../window/recordList'
import { requestErrorText } from '../window/requestError'

const bag = recordList('askbag', '疑问', () => bridge.listAskBagItems())

export const useAskBag = bag.useList
export const refreshAskBag = bag.refresh

/** Puts an item into the list in place of the one with its id, or takes that one out. */
const put = (id: string, item?: AskBagItem): void =>
  bag.change((items) => {
    const at = items.findIndex((one) => one.id === id)
    if (!item) return items.filter((one) => one.id !== id)
    return at < 0 ? [...items, item] : items.with(at, item)
  })

/** Shows a change at once. One that can't be stored is taken back; the answer says why. */
async function tryChange(
  id: string,
  change: (item: AskBagItem) => AskBagItem | undefined,
  store: () => Promise<string | void>,
): Promise<string> {
  const before = useAskBag.getState().items.find((item) => item.id === id)
  if (before) put(id, change(before))
  const problem = await store().catch(requestErrorText)
  if (!problem) return ''
  put(id, before)
  await refreshAskBag()
  return problem
}

export const setAskState = (id: string, state: AskBagState): Promise<string> =>
  tryChange(
    id,
    // A reopened question goes back to where it was.
    ({ masteredAt: _, ...item }) =>
      state === 'mastered' ? { ...item, state, masteredAt: Date.now() } : { ...item, state },
    () => bridge.setAskBagItemState(id, state),
  )

export const removeAskItem = (id: string): Promise<string> =>
  tryChange(
    id,
    () => undefined,
    () => bridge.removeAskBagItems([id]),
  )

export const updateAskItem = (id: string, text: string, subject: string): Promise<string> =>
  tryChange(
    id,
    (item) => ({ ...item, text, subject }),
    async () =>
      (await bridge.updateAskBagItem(id, { text, subject }))
        ? ''
        : '这条已经不在了（可能刚被删掉），已经按最新的刷新了一遍。',
  )

/** Answers why nothing was added, if so. */
export async function addAskItem(text: string, subject: string): Promise<string> {
  try {
    const { item, dup } = await putIntoAskBag(text, { subject, source: '手动登记' })
    if (dup) return '袋里已经有一模一样这一句了，没有重复加。'
    if (!item) return '没存住，再点一次试试。'
    put(item.id, item)
    return ''
  } catch (error) {
    return requestErrorText(error)
  }
}
