/*
 * Writes marked sample records through the store's own functions, reads them back, and removes
 * them again. One Report is handed through all the steps; it prints each result and keeps the two
 * counters from which the verdict is taken. The checks run one after the other under a single
 * guard, and the cleaning up follows under a guard of its own. The sample builders at the end
 * supply records whose values the checks rely on, so the two have to be changed together.
 */
import fs from 'node:fs'
import path from 'node:path'
import { app } from 'electron'
import type { Assignment } from '../../common/records/assignment'
import type { Job, JobStatus } from '../../common/records/job'
import type { KbEntry, WrongItem } from '../../common/records/study'
import { isValidDate, todayStr } from '../../common/time/date'
import { machineRoot } from '../base/dataRoot'
import { conversationPath } from '../conversations/days'
import { removeOpsOf } from '../ledgers/opLog'
import * as assignments from '../store/assignments'
import * as dates from '../store/conversationDays'
import * as jobs from '../store/jobs'
import * as knowledge from '../store/knowledge'
import { indexPaths } from '../store/tables'
import * as wrong from '../store/wrongItems'

/** Every record of the test has such an id and a day far ahead, so that it never meets the pupil's own. */
const PREFIX = 'sel-'
/**
 * Pads to two digits, 7 to "07", as the day in a YYYY-MM-DD date needs.
 */
const two = (n: number) => String(n).padStart(2, '0')

/** Drives the tables in the real main process, cleans up, and ends the process with the verdict. */
export async function storeSelfTest(): Promise<void> {
  // Exit code 0 means passed and 1 failed. Unlike app.quit, app.exit raises neither before-quit
  // nor will-quit, so the handlers that could hold up the end are passed by.
  app.exit((await runStoreSelfTest()) ? 0 : 1)
}

/**
 * Gives the verdict back without ending the process, which lets a test call it directly.
 */
export async function runStoreSelfTest(): Promise<boolean> {
  const report = new Report()
  const now = Date.now()
  // The remainder is 0 to 26, so the day is 01 to 27 and exists in February too.
  const day = two((now % 27) + 1)
  const d1 = `2099-01-${day}`
  const d2 = `2099-02-${day}`
  // The days run from 01 to 20, which makes all dates distinct, while the months go round from 1
  // to 9: index 0 gives 2098-01-01, index 9 gives 2098-01-10 and index 19 gives 2098-02-20.
  const many = Array.from({ length: 20 }, (_, i) => `2098-0${(i % 9) + 1}-${two(i + 1)}`)

  console.log('=== 数据存储自检（在真实的主进程里运行） ===')
  console.log(`数据目录 = ${machineRoot()}`)
  console.log(`索引路径 = ${JSON.stringify(indexPaths(), null, 2)}`)
  // An exception in one check skips the checks after it, but not the cleaning up.
  await report.guard(async () => {
    checkPaths(report, d1)
    await checkDates(report, d1, d2, many)
    await checkAssignments(report, d1)
    await checkWrongItems(report, d1)
    await checkJobs(report)
    await checkKnowledge(report, d1)
  })
  // A separate guard, so that records written before an exception are still looked for. The set
  // names every date that may have been written, whether or not the run got that far.
  await report.guard(() => cleanUp(report, new Set([d1, d2, ...many])))
  console.log(`\n=== 自检结果：${report.passed} 通过 / ${report.failed} 失败 ===`)
  return report.failed === 0
}

class Report {
  passed = 0
  failed = 0

  section(name: string): void {
    console.log(`\n[${name}]`)
  }

  check(passed: boolean, label: string, detail = ''): void {
    if (passed) this.passed++
    else this.failed++
    // The detail is shown for a failed check only; an empty one adds nothing, not even the arrow.
    console.log(passed ? `  ✓ ${label}` : `  ✗ ${label}${detail && `  → ${detail}`}`)
  }

  async guard(step: () => Promise<void>): Promise<void> {
    try {
      await step()
    } catch (error) {
      // However many checks an exception skips, it counts as one failure, which is enough to turn
      // the verdict.
      this.failed++
      console.log(`\n✗ 自检过程中抛出异常：${error instanceof Error ? error.stack : String(error)}`)
    }
  }
}

function checkPaths(report: Report, date: string): void {
  // With the separator at the end, a sibling folder such as "data-old" does not pass for a path
  // inside "data".
  const root = machineRoot() + path.sep
  const { dateIndex } = indexPaths()
  report.section('路径')
  report.check(dateIndex.startsWith(root), 'dateIndex 位于数据目录之内', dateIndex)
  report.check(conversationPath(date).startsWith(root), '对话路径位于数据目录之内')
  report.check(isValidDate(todayStr()), 'todayStr() 产出合法日期', todayStr())
}

async function checkDates(report: Report, d1: string, d2: string, many: string[]): Promise<void> {
  // Asks the store again on each call, so the answer reflects what was written in between.
  const has = (date: string) => dates.loadDateIndex().some((entry) => entry.date === date)
  report.section('日期索引')
  await dates.upsertDateEntry({ date: d1, title: '自检A', messageCount: 1, updatedAt: 1 })
  await dates.upsertDateEntry({ date: d2, title: '自检B', messageCount: 2, updatedAt: 2 })
  for (const date of [d1, d2]) report.check(has(date), '写入的日期能读回', date)
  // All 20 writes are started before any is awaited. If two of them read the same old index and
  // each wrote it back with its own entry, one entry would be lost and the count below would fall
  // short.
  await Promise.all(
    many.map((date) =>
      dates.upsertDateEntry({ date, title: `并发${date}`, messageCount: 1, updatedAt: Date.now() }),
    ),
  )
  const kept = many.filter(has).length
  report.check(kept === many.length, '并发写入 20 个日期，一个都不丢', `实际保留 ${kept}/20`)

  report.section('索引重建')
  // Only the result's type and the index file are checked. Whether entries without a conversation
  // survive a rebuild is left open, and the cleaning up covers both cases.
  report.check(Array.isArray(await dates.rebuildDateIndex()), 'rebuildDateIndex 返回数组')
  report.check(fs.existsSync(indexPaths().dateIndex), '重建后索引文件存在')
}

async function checkAssignments(report: Report, date: string): Promise<void> {
  const id = `${PREFIX}a1`
  report.section('作业')
  await assignments.upsertAssignment(sampleAssignment(id, date))
  report.check(
    assignments.loadAssignments(date).some((row) => row.id === id),
    '作业写入后可按日期查到',
  )
  // Names a single field, so the one picture from the sample must still be there afterwards.
  await assignments.patchAssignment(id, { analysisStatus: 'done' })
  const stored = assignments.getAssignment(id)
  report.check(stored?.analysisStatus === 'done', 'patch 生效')
  report.check(stored?.images.before.length === 1, 'patch 未抹掉未提到的 images.before')
  await assignments.patchAssignment(id, { meta: { checked: true } })
  const flagged = assignments.getAssignment(id)
  report.check(flagged?.meta.checked === true, 'meta 深合并生效')
  report.check(flagged?.subject === '数学', '顶层未提到字段未被抹掉')
}

async function checkWrongItems(report: Report, date: string): Promise<void> {
  report.section('错题本')
  // The id is built from the question, so the second q1 repeats both the id and the assignment of
  // the first. Three additions therefore have to leave two items, with the later reason on q1.
  await wrong.addWrongItems([sampleWrong('q1', '错因1', date), sampleWrong('q2', '错因2', date)])
  await wrong.addWrongItems([sampleWrong('q1', '错因1改', date)])
  const items = wrong
    .loadWrongItems({ subject: '数学' })
    .filter((item) => item.assignmentId === `${PREFIX}a1`)
  report.check(items.length === 2, '同题去重（应 2 条）', `实际 ${items.length}`)
  report.check(items.find((item) => item.question === 'q1')?.reason === '错因1改', '重复时更新错因')
  await wrong.setWrongItemState(`${PREFIX}w-q1`, 'mastered')
  report.check(
    wrong.loadWrongItems({ state: 'mastered' }).some((item) => item.id === `${PREFIX}w-q1`),
    'state 可改',
  )
}

async function checkJobs(report: Report): Promise<void> {
  const [running, done] = [`${PREFIX}j1`, `${PREFIX}j2`]
  report.section('任务队列')
  await jobs.enqueueJob(sampleJob(running, 'running'))
  await jobs.enqueueJob(sampleJob(done, 'done'))
  await jobs.patchJob(running, { progress: { done: 2, total: 3, label: '推进' } })
  report.check(jobs.loadJobs().find((job) => job.id === running)?.progress.done === 2, '任务进度可更新')
  // Both statuses are read from the list that the reset returns: the running job must be queued
  // again, and the finished one must stay as it is.
  const all = await jobs.resetStaleJobs()
  report.check(all.find((job) => job.id === running)?.status === 'queued', 'running 被复位（防假死）')
  report.check(all.find((job) => job.id === done)?.status === 'done', 'done 不被误改')
}

async function checkKnowledge(report: Report, date: string): Promise<void> {
  const id = `${PREFIX}kb1`
  // Takes its filter type from loadKb, so it follows that signature. Without a filter it searches
  // all entries, which is what the check after the removal needs.
  const listed = (filter?: Parameters<typeof knowledge.loadKb>[0]) =>
    knowledge.loadKb(filter).some((entry) => entry.id === id)
  report.section('知识库')
  await knowledge.upsertKb(sampleEntry(id, date))
  report.check(listed({ subject: '数学' }), '知识库写入可读回')
  report.check(listed({ scope: 'day' }), '按 scope 过滤生效')
  await knowledge.removeKb(id)
  report.check(!listed(), '知识库删除生效')
}

async function cleanUp(report: Report, testDates: ReadonlySet<string>): Promise<void> {
  const ofTest = ({ id }: { id: string }) => id.startsWith(PREFIX)
  // A function rather than a value, because it is needed twice: to find what has to go, and to
  // look again once it is gone.
  const left = () => ({
    wrong: wrong.loadWrongItems().filter(ofTest),
    jobs: jobs.loadJobs().filter(ofTest),
    assignments: assignments.loadAssignments().filter(ofTest),
    dates: dates.loadDateIndex().filter((entry) => testDates.has(entry.date)),
  })
  report.section('清理')
  await assignments.removeAssignment(`${PREFIX}a1`)
  report.check(assignments.getAssignment(`${PREFIX}a1`) === null, '作业删除生效')

  // Gathered after the assignment is removed, so anything that went along with it is not asked for
  // again.
  const rest = left()
  for (const { id } of rest.assignments) await assignments.removeAssignment(id)
  await wrong.removeWrongItems(rest.wrong.map((item) => item.id))
  await jobs.removeJobsByIds(rest.jobs.map((job) => job.id))
  // Takes out all 22 dates, the two single ones and the 20 written at once, without looking which
  // are present.
  await dates.removeDateEntries([...testDates])
  await removeOpsOf(PREFIX)

  const ghosts = left()
  report.check(
    Object.values(ghosts).every((list) => list.length === 0),
    '自检数据已全部清干净（不留幽灵记录）',
    `错题${ghosts.wrong.length} 任务${ghosts.jobs.length} 作业${ghosts.assignments.length} 日期${ghosts.dates.length}`,
  )
}

/**
 * The subject and the single picture in images.before are what the patch checks look for.
 */
function sampleAssignment(id: string, date: string): Assignment {
  const now = Date.now()
  return {
    id,
    date,
    subject: '数学',
    type: 'paper',
    title: `作业${id}`,
    description: '自检用',
    requirement: '',
    images: { before: [`${id}.jpg`], after: [] },
    analysisStatus: 'pending',
    studyStatus: 'todo',
    meta: {},
    wrongItemIds: [],
    createdAt: now,
    updatedAt: now,
  }
}

function sampleWrong(question: string, reason: string, date: string): WrongItem {
  return {
    id: `${PREFIX}w-${question}`,
    assignmentId: `${PREFIX}a1`,
    subject: '数学',
    question,
    questionText: '',
    reason,
    knowledgePoint: '自检知识点',
    diagnosis: { kp: [], combo: '', step: '', cause: '', ver: 1 },
    date,
    state: 'open',
    createdAt: Date.now(),
  }
}

/**
 * Progress starts at 0 of 3, so that the 2 read back can only come from the patch.
 */
function sampleJob(id: string, status: JobStatus): Job {
  const now = Date.now()
  return {
    id,
    kind: 'analyze-assignment',
    targetId: `${PREFIX}a1`,
    status,
    progress: { done: 0, total: 3, label: '自检' },
    createdAt: now,
    updatedAt: now,
  }
}

/**
 * Scope and subject have to match the filters in checkKnowledge.
 */
function sampleEntry(id: string, period: string): KbEntry {
  return {
    id,
    subject: '数学',
    scope: 'day',
    period,
    title: '自检图谱',
    sourceIds: [`${PREFIX}a1`],
    knowledgeMap: '- 自检\n  - 分支',
    lessonPlan: '',
    createdAt: Date.now(),
  }
}
