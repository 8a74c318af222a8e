import { create } from 'zustand'
import type { WrongItem } from '../../common/records/study'
import { bridge } from '../bridge'
import { inOrder } from './inOrder'

export type NavCounts = { wrong: number; askbag: number; files: number }

/** What still waits in the rooms of the navigation, and every wrong question, newest first. */
export const useCounts = create<{ counts: NavCounts; wrongItems: WrongItem[] }>(() => ({
  counts: { wrong: 0, askbag: 0, files: 0 },
  wrongItems: [],
}))

const listOf = <T>(answer: T[]): T[] => (Array.isArray(answer) ? answer : [])

export function setFileCount(files: number): void {
  useCounts.setState(({ counts }) => ({ counts: { ...counts, files } }))
}

const ask = inOrder()

export async function refreshCounts(): Promise<void> {
  const isNews = ask()
  try {
    // The book of a school year is long: it comes once, and the open ones are counted here.
    const [all, bag] = await Promise.all([bridge.listWrongItems(), bridge.listAskBagItems({ state: 'open' })])
    if (!isNews()) return
    const wrongItems = listOf(all)
    const wrong = wrongItems.filter(({ state }) => state === 'open').length
    useCounts.setState(({ counts }) => ({
      counts: { ...counts, wrong, askbag: listOf(bag).length },
      wrongItems,
    }))
  } catch {
    if (!isNews()) return
    useCounts.setState(({ counts }) => ({ counts: { ...counts, wrong: 0, askbag: 0 }, wrongItems: [] }))
  }
}
