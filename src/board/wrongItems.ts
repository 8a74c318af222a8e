/** The wrong items of an assignment, and what the pupil does with them on its board. */
import { useMemo } from 'react'
import type { Assignment } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { refreshCounts, useCounts } from '../app/counts'
import { bridge } from '../bridge'
import { requestErrorText } from '../app/requestError'
import { assignmentWrongItems } from '../reward/rules'

/** In the order of the paper. */
export function useWrongItems({ id, wrongItemIds }: Assignment): WrongItem[] {
  const all = useCounts((state) => state.wrongItems)
  return useMemo(() => {
    const place = new Map(wrongItemIds.map((itemId, at) => [itemId, at]))
    const own = assignmentWrongItems({ id, wrongItemIds }, all)
    return own.sort((a, b) => (place.get(a.id) ?? 0) - (place.get(b.id) ?? 0))
  }, [id, wrongItemIds, all])
}

export const changeWrongItem = (id: string, change: Partial<WrongItem>): void =>
  useCounts.setState(({ wrongItems }) => ({
    wrongItems: wrongItems.map((item) => (item.id === id ? { ...item, ...change } : item)),
  }))

/** Shows the new state at once; answers why it could not be stored, if so. */
export async function setWrongState(
  { id, state: before }: WrongItem,
  state: WrongItem['state'],
): Promise<string> {
  changeWrongItem(id, { state })
  try {
    await bridge.setWrongItemState(id, state)
    return ''
  } catch (error) {
    changeWrongItem(id, { state: before })
    return requestErrorText(error)
  }
}

export async function setWrongSummary(id: string, selfSummary: string): Promise<string> {
  changeWrongItem(id, { selfSummary })
  try {
    await bridge.setWrongItemSummary(id, selfSummary)
    void refreshCounts()
    return ''
  } catch (error) {
    return `总结没存下来：${requestErrorText(error)}`
  }
}
