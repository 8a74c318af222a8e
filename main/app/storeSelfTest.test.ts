/*
 * Runs the store self-test against a temporary data folder with one record of each kind in it, and
 * compares those records afterwards. Console output is collected in a shared array, which is
 * emptied before each test.
 */
import { app } from 'electron'
import { beforeEach, expect, test, vi } from 'vitest'
import { loadOpLog } from '../ledgers/opLog'
import { setDataRoot } from '../base/dataRoot'
import { assignment, freshDataRoot, job, wrongItem } from '../store/fixtures'
import * as knowledge from '../store/knowledge'
import { runStoreSelfTest } from './storeSelfTest'

const root = freshDataRoot()
const lines: string[] = []
beforeEach(() => {
  app.setPath('userData', root.at(''))
  setDataRoot(root.at('users/u1'))
  lines.length = 0
  vi.spyOn(console, 'log').mockImplementation((line) => void lines.push(String(line)))
  root.put('users/u1/assignments/index.json', [assignment('a1')])
  root.put('users/u1/wrongbook/index.json', [wrongItem('w1')])
  root.put('users/u1/jobs/index.json', [job('j1')])
  // Only the conversation itself is written, not a date index, so the index entry expected later
  // has to be derived from it.
  root.put('users/u1/conversations/2026-11-28.json', { title: '自检A', messages: [] })
})

const data = (name: string) =>
  (JSON.parse(root.read(`users/u1/${name}/index.json`)) as { data: unknown[] }).data

function expectNoTrace() {
  expect(data('assignments')).toEqual([assignment('a1')])
  expect(data('wrongbook')).toEqual([wrongItem('w1')])
  expect(data('jobs')).toEqual([job('j1')])
  expect(data('conversations')).toMatchObject([{ date: '2026-11-28', title: '自检A' }])
  expect(loadOpLog()).toEqual([])
}

test('the self-test passes on a healthy store and leaves no trace in the data of the pupil', async () => {
  expect(await runStoreSelfTest()).toBe(true)
  expect(lines.filter((line) => line.includes('✗'))).toEqual([])
  // The 24 is the sum of the checks by section: 3 paths, 5 dates, 5 assignments, 3 wrong items, 3
  // jobs, 3 knowledge and 2 cleaning up.
  expect(lines.at(-1)).toMatch(/^\n=== 自检结果：24 通过 \/ 0 失败 ===$/)
  expectNoTrace()
})

test('it reports a step that raises, and cleans up all the same', async () => {
  vi.spyOn(knowledge, 'loadKb').mockImplementation(() => {
    throw new Error('坏了')
  })
  expect(await runStoreSelfTest()).toBe(false)
  expect(lines.join('\n')).toContain('✗ 自检过程中抛出异常：Error: 坏了')
  expectNoTrace()
})
