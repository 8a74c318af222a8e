/*
 * Checks which products a job is said to make, and which job is picked for a product that is
 * wanted. Both tables build their jobs with one helper and ask about the same homework, so its id
 * and its own switches bear on each row.
 */
import { expect, test } from 'vitest'
import { DEFAULT_AUTO_EXEC } from '../../common/assignment/types'
import type { Job, JobKind, JobMeta } from '../../common/records/job'
import { makeAssignment } from './records'
import { makes, workOn, type Product } from './products'

const homework = makeAssignment('2025-03-05', { id: 'a1', autoExec: { practiceMap: false } })
const all = ['content', 'map', 'preview', 'practice', 'report', 'mapScript', 'lessonScript'] as const
/**
 * Runs for `a1` unless `known`, spread last, says otherwise.
 */
const job = (kind: JobKind, meta?: JobMeta, known: Partial<Job> = {}) =>
  ({ id: 'j', kind, targetId: 'a1', status: 'running', ...(meta && { meta }), ...known }) as Job

test.each<[JobKind, JobMeta | undefined, string]>([
  ['analyze-assignment', undefined, 'content map preview'],
  ['analyze-assignment', { contentOnly: true }, 'content'],
  ['analyze-assignment', { preserveContent: true }, 'map preview'],
  ['analyze-assignment', { regenPane: 'map', regenItems: { list: true } }, 'preview'],
  ['analyze-assignment', { practicePane: 'map' }, 'practice'],
  ['grade-assignment', undefined, ''],
  ['grade-assignment', { force: true }, 'report'],
  ['tutor', { pane: 'lesson', mode: 'fast' }, 'lessonScript'],
])('%s with %j makes: %s', (kind, meta, made) => {
  // The homework says nothing of `lectureReport`, so this switch decides: a plain grading makes
  // nothing, a forced one still the report.
  const settings = { autoExec: { ...DEFAULT_AUTO_EXEC, lectureReport: false } }
  // Products are asked for one by one, so the expected names must stand in the order of `all`.
  expect(all.filter((one) => makes(job(kind, meta), homework, [one], settings)).join(' ')).toBe(made)
})

// The queued job stands first, so that taking simply the first match would fail.
test.each<[string, Job[], string | undefined]>([
  [
    'the one that runs',
    [job('tutor', { pane: 'map' }, { status: 'queued' }), job('tutor', { pane: 'map' })],
    'running',
  ],
  ['none that has ended', [job('tutor', { pane: 'map' }, { status: 'done' })], undefined],
  ['none of other homework', [job('tutor', { pane: 'map' }, { targetId: 'a2' })], undefined],
  ['nothing else', [job('grade-assignment', { force: true })], undefined],
])('waits for %s', (_, jobs, status) => {
  const wanted: Product[] = ['mapScript']
  expect(workOn(jobs, homework, ...wanted)?.status).toBe(status)
})
