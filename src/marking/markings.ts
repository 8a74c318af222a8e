/**
 * The markings that this window knows of, by assignment. They outlive their pane: a marking is paid for by the page, so
 * a pupil who leaves and comes back finds the one that runs.
 */
import { create } from 'zustand'
import type { Events } from '../../common/bridge/contract'
import type { Assignment, HomeworkMark, Verdict } from '../../common/records/assignment'
import { bridge, canUse, plainMessage } from '../bridge'
import { reloadDay } from '../home/day'

export type MarkProgress = Events['homework:progress'][1]

export interface Marking {
  /** As the main process answered it last. */
  mark?: HomeworkMark
  running: boolean
  progress?: MarkProgress
  error: string
  /** Numbers of the questions that a model looks at again. */
  reviewing: readonly number[]
}

const IDLE: Marking = { running: false, error: '', reviewing: [] }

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

type Photographed = Pick<Assignment, 'id' | 'images' | 'homeworkMark'>

/** Shows what is stored, and has photos marked that never were. A failure is a result too: only the pupil tries again. */
export async function openMarking(assignment: Photographed): Promise<void> {
  const { id } = assignment
  const isBusy = () => markingOf(id).running || markingOf(id).reviewing.length > 0
  if (isBusy()) return
  useMarkings.setState({ [id]: { ...IDLE, mark: assignment.homeworkMark } })
  const stored = (await bridge.getAssignment(id).catch(() => null)) ?? assignment
  if (isBusy()) return
  if (stored.homeworkMark) change(id, { mark: stored.homeworkMark })
  else if (stored.images.after.length) await runMarking(stored)
}

export async function runMarking({ id, images }: Photographed): Promise<void> {
  if (!canUse('markHomework')) {
    return change(id, { error: '批改要在客户端里用（浏览器预览页没有这个接口）' })
  }
  if (images.after.length === 0) {
    return change(id, { error: '这份作业还没有上交照片，先到「作业上交」页传上来，再回来批改' })
  }
  if (markingOf(id).running) return
  change(id, { running: true, progress: undefined, error: '' })
  const unsubscribe = bridge.onHomeworkProgress((of, progress) => {
    if (of === id) change(id, { progress })
  })
  try {
    const reply = await bridge.markHomework(id)
    show(id, reply.mark)
    if (!reply.ok) change(id, { error: reply.error || reply.mark.error || '批改没成功' })
  } catch (error) {
    change(id, { error: plainMessage(error) || '批改没成功' })
  } finally {
    unsubscribe()
    change(id, { running: false, progress: undefined })
  }
}

/** Has a model look at one question again. */
export async function reviewQuestion(id: string, no: number): Promise<void> {
  if (!canUse('reviewQuestion')) {
    return change(id, { error: '复核要在客户端里用（浏览器预览页没有这个接口）' })
  }
  change(id, { reviewing: [...markingOf(id).reviewing, no], error: '' })
  try {
    const reply = await bridge.reviewQuestion(id, no)
    show(id, reply.mark)
    if (!reply.ok) change(id, { error: reply.error || '复核没成功' })
  } catch (error) {
    change(id, { error: plainMessage(error) || '复核没成功' })
  } finally {
    change(id, { reviewing: markingOf(id).reviewing.filter((one) => one !== no) })
  }
}

/** Stores what a person says about a question; `null` takes it back. */
export async function setVerdict(id: string, no: number, v: Verdict | null, note: string): Promise<void> {
  if (!canUse('setMarkVerdict')) {
    return change(id, { error: '裁决要在客户端里用（浏览器预览页没有这个接口）' })
  }
  change(id, { error: '' })
  try {
    show(id, (await bridge.setMarkVerdict(id, no, v, note)).mark)
  } catch (error) {
    change(id, { error: plainMessage(error) || '没保存成功' })
  }
}

export function progressText(progress: MarkProgress | undefined): string {
  if (!progress) return '正在提交批改任务…'
  const { phase, page, pages } = progress
  if (phase === 'done') return '批改完成，正在整理结果…'
  if (phase === 'submit') return `正在提交第 ${page + 1}/${pages} 张照片…`
  return `第 ${page + 1}/${pages} 张：正在识别与批改（整卷通常要几十秒）…`
}
