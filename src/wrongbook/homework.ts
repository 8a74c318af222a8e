/** The homework that the wrong items come from, as far as the book shows it. */
import { useEffect, useMemo } from 'react'
import { create } from 'zustand'
import type { AssignmentBrief } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { useDay } from '../assignment/day'
import { wrongItemStem, type AskedQuestion } from '../question/question'
import { bridge } from '../bridge'
import { keepReading } from '../window/keepReading'

interface Homework {
  /** By id; nothing until the first ones have come. */
  briefs?: ReadonlyMap<string, AssignmentBrief>
  /** Why the last read failed; the rest is then as it was before. */
  problem: string
}

const useHomework = create<Homework>(() => ({ problem: '' }))

/** Backups and earlier versions may bring a record without its photos. */
const whole = (brief: AssignmentBrief): AssignmentBrief => ({
  ...brief,
  images: { before: brief.images?.before ?? [], after: brief.images?.after ?? [] },
})

let wanted: string[] = []

const { refresh } = keepReading({
  what: '错题所在的作业',
  read: () => bridge.listAssignmentBriefs(wanted),
  take: (list) => useHomework.setState({ briefs: new Map(list.map((one) => [one.id, whole(one)])) }),
  tell: (problem) => useHomework.setState({ problem }),
})

/** Reads them again whenever the list of the day was, which follows every change. */
export function useHomeworkOf(items: readonly WrongItem[]): Homework {
  const ids = useMemo(
    () => [...new Set(items.map(({ assignmentId }) => assignmentId))].sort().join('\n'),
    [items],
  )
  useEffect(() => {
    wanted = ids ? ids.split('\n') : []
    void refresh()
    return useDay.subscribe(({ assignments }, before) => {
      if (assignments !== before.assignments) void refresh()
    })
  }, [ids])
  return useHomework()
}

interface Found extends AskedQuestion {
  content: string | undefined
  stem: string
}
const found = new Map<string, Found>()

/** The questions as the pupil reads them. Each is looked for in its homework once, also when all are read anew. */
export const stemFinder = (briefs: Homework['briefs']) => (item: WrongItem) => {
  const { id, assignmentId, questionText, question, asked } = item
  const content = briefs?.get(assignmentId)?.content
  const known = found.get(id)
  const same =
    known?.content === content &&
    known?.questionText === questionText &&
    known?.question === question &&
    known?.asked === asked
  if (known && same) return known.stem
  const stem = wrongItemStem(item, content)
  found.set(id, { content, questionText, question, asked, stem })
  return stem
}
