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
    const [open, bag, all] = await Promise.all([
      bridge.listWrongItems({ state: 'open' }),
      bridge.listAskBagItems({ state: 'open' }),
      bridge.listWrongItems(),
    ])
    if (!isNews()) return
    useCounts.setState(({ counts }) => ({
      counts: { ...counts, wrong: listOf(open).length, askbag: listOf(bag).length },
      wrongItems: listOf(all),
    }))
  } catch {
    if (!isNews()) return
    useCounts.setState(({ counts }) => ({ counts: { ...counts, wrong: 0, askbag: 0 }, wrongItems: [] }))
  }
}
