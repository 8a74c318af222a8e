/*
 * Holds a faked system dialog open to check that a second request counts as cancelled and a later
 * one is shown again.
 */
import { dialog } from 'electron'
import { expect, test, vi } from 'vitest'
import { askOpenPaths } from './dialogs'

test('a double click brings one dialog, and the next click another', async () => {
  let answer = (_: { canceled: boolean; filePaths: string[] }) => {}
  const show = vi
    .spyOn(dialog, 'showOpenDialog')
    .mockImplementation(() => new Promise((resolve) => (answer = resolve)))
  const from = { window: null } as unknown as Parameters<typeof askOpenPaths>[0]
  const [first, second] = [askOpenPaths(from, {}), askOpenPaths(from, {})]
  // Awaited before `answer` is called: a second dialog would leave this waiting for good.
  expect(await second).toEqual([])
  answer({ canceled: false, filePaths: ['a.jpg'] })
  expect(await first).toEqual(['a.jpg'])
  void askOpenPaths(from, {})
  expect(show).toHaveBeenCalledTimes(2)
})
