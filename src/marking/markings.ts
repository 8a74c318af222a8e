/**
 * The markings that this window knows of, by assignment. They outlive their pane: a marking is paid for by the page, so
 * a pupil who leaves and comes back finds the one that runs.
 */
import { tabName } from '../../common/names'
import { create } from 'zustand'
import type { Events } from '../../common/bridge/contract'
import type { Assignment, HomeworkMark, Verdict } from '../../common/records/assignment'
import { bridge, canUse, plainMessage } from '../bridge'
import { readAssignment } from '../assignment/stored'
import { untilRead } from '../window/keepReading'
import { jobErrorText } from '../window/requestError'
import { reloadDay } from '../assignment/day'

type MarkProgress = Events['homework:progress'][1]

interface Failure {
  text: string
  /** Does again what failed, and only that: a marking costs money, a verdict doesn't. */
  retry: () => void
}

interface Marking {
  /** As the main process answered it last. */
  mark?: HomeworkMark
  running: boolean
  progress?: MarkProgress
  failure?: Failure
  /** Numbers of the questions that a model looks at again. */
  reviewing: readonly number[]
}

const IDLE: Marking = { running: false, reviewing: [] }

const useMarkings = create<Record<string, Marking | undefined>>(() => ({}))

const markingOf = (id: string): Marking => useMarkings.getState()[id] ?? IDLE

export const useMarking = (id: string): Marking => useMarkings((all) => all[id]) ?? IDLE

const change = (id: string, patch: Partial<Marking>) =>
  useMarkings.setState({ [id]: { ...markingOf(id), ...patch } })

/** The main process has stored it already; the other screens only have to read it. */
function show(id: string, mark: HomeworkMark): void {
  change(id, { mark })
  void reloadDay()
}

type Photographed = Pick<Assignment, 'id' | 'type' | 'images' | 'homeworkMark'>

/** Shows what is stored, and has photos marked that never were. A failure is a result too: only the pupil tries again. */
export async function openMarking(assignment: Photographed): Promise<void> {
  const { id } = assignment
  const isBusy = () => markingOf(id).running || markingOf(id).reviewing.length > 0
  if (isBusy()) return
  // What failed while the pupil looked at something else is still news.
  change(id, { mark: assignment.homeworkMark })
  // What is marked already isn't paid for again because its file is busy.
  const stored = (await untilRead('批改结果', () => readAssignment(id))) ?? assignment
  // What was marked while this was read is newer.
  if (isBusy() || markingOf(id).mark !== assignment.homeworkMark) return
  if (stored.homeworkMark) change(id, { mark: stored.homeworkMark })
  else if (stored.images.after.length && !markingOf(id).failure) await runMarking(stored)
}

/** One thing that is asked of the main process; a failure stays on the pane with the way to do the same again. */
async function attempt(
  id: string,
  member: keyof typeof ONLY_CLIENT,
  work: () => Promise<string | void>,
): Promise<void> {
  const retry = () => void attempt(id, member, work)
  const fail = (text: string) => change(id, { failure: { text, retry } })
  if (!canUse(member)) return fail(`${ONLY_CLIENT[member]}要在客户端里用（浏览器预览页没有这个接口）`)
  change(id, { failure: undefined })
  try {
    const problem = await work()
    if (problem) fail(jobErrorText(problem))
  } catch (error) {
    fail(jobErrorText(plainMessage(error)) || UNKNOWN[member])
  }
}

const ONLY_CLIENT = { markHomework: '批改', reviewQuestion: '复核', setMarkVerdict: '裁决' } as const
const UNKNOWN = { markHomework: '批改没成功', reviewQuestion: '复核没成功', setMarkVerdict: '没保存成功' }

export const runMarking = ({ id, type, images }: Photographed): Promise<void> =>
  attempt(id, 'markHomework', async () => {
    if (images.after.length === 0) {
      return `这份作业还没有上交照片，先到「${tabName('submit', type)}」页传上来，再回来批改`
    }
    if (markingOf(id).running) return
    change(id, { running: true, progress: undefined })
    const unsubscribe = bridge.onHomeworkProgress((of, progress) => {
      if (of === id) change(id, { progress })
    })
    try {
      const reply = await bridge.markHomework(id)
      show(id, reply.mark)
      if (!reply.ok) return reply.error || reply.mark.error || UNKNOWN.markHomework
    } finally {
      unsubscribe()
      change(id, { running: false, progress: undefined })
    }
  })

/** Has a model look at one question again. */
export const reviewQuestion = (id: string, no: number): Promise<void> =>
  attempt(id, 'reviewQuestion', async () => {
    if (markingOf(id).reviewing.includes(no)) return
    change(id, { reviewing: [...markingOf(id).reviewing, no] })
    try {
      const reply = await bridge.reviewQuestion(id, no)
      show(id, reply.mark)
      if (!reply.ok) return reply.error || UNKNOWN.reviewQuestion
    } finally {
      change(id, { reviewing: markingOf(id).reviewing.filter((one) => one !== no) })
    }
  })

/** Stores what a person says about a question; `null` takes it back. */
export const setVerdict = (id: string, no: number, v: Verdict | null, note: string): Promise<void> =>
  attempt(id, 'setMarkVerdict', async () => show(id, (await bridge.setMarkVerdict(id, no, v, note)).mark))

export function progressText(progress: MarkProgress | undefined): string {
  if (!progress) return '正在提交批改任务…'
  const { phase, page, pages } = progress
  if (phase === 'done') return '批改完成，正在整理结果…'
  if (phase === 'submit') return `正在提交第 ${page + 1}/${pages} 张照片…`
  return `第 ${page + 1}/${pages} 张：正在识别与批改（整卷通常要几十秒）…`
}
