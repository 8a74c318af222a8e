/*
 * Follows one paper through its marking: a failed try, a second one, a question judged by the
 * pupil, and the traces of all this in the review and its log. The marking service is played by
 * `pupil.marking`, which is told how a photo fares and records each request, so that needless
 * submissions show. The second test goes on in the board the first left open and needs its two
 * tries in the log.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { startPupil, type Pupil } from './pupil'

let pupil: Pupil
let page: Page
beforeAll(async () => {
  pupil = await startPupil()
  page = pupil.page
})

const act = (name: string) => page.locator(`[data-act="${name}"]`).first()
const question = (no: number) => page.locator(`[data-act="hw-question"][data-no="${no}"]`)
/**
 * Counts what was handed to the service and so shows whether reopening a view submits the paper
 * again.
 */
const submits = () => pupil.marking.requests.filter(({ path }) => path.endsWith('/submit')).length
const stored = () => page.evaluate((id) => window.veskoAPI!.getAssignment!(id), pupil.ids.math)

/**
 * Leads from the list to the marks. A reload loses the open board, so the whole way is gone again
 * after it.
 */
async function openMarks() {
  await page.locator(`[data-assign="${pupil.ids.math}"]`).click()
  await act('board-tab-lesson').click()
  await act('lesson-view-mark').click()
}

test('a pupil has the paper marked, tries again after a failure, and judges a question', async () => {
  // As if the photos had just been handed in; the first try fails.
  await page.evaluate(
    (id) => window.veskoAPI!.patchAssignment!(id, { homeworkMark: undefined }),
    pupil.ids.math,
  )
  // One photo whose first query answers with a failure.
  pupil.marking.photos = [{ queries: [{ status: 'FAILED' }] }]
  await openMarks()
  await act('hw-error').getByText('批改任务被服务端标记为失败').waitFor()
  // Coming back to the failure pays for nothing.
  await page.reload()
  await openMarks()
  await act('hw-retry').waitFor()
  // Still the one submission of the first try: neither the reload nor the reopened view added
  // another.
  expect(submits()).toBe(1)

  await act('hw-retry').click()
  // Away and back while the service is at work.
  await act('board-tab-content').click()
  await act('board-tab-lesson').click()
  await act('lesson-view-mark').click()
  // The tally appears only when the service is done, hence the polling. 3 right, 2 wrong and 1
  // unanswered make the 6.
  await expect.poll(() => act('hw-tally').textContent()).toBe('共 6 题 · 对 3 · 错 2 · 未作答 1')
  // One submission from the failed try and two from the retry; going away and back added none.
  expect(submits()).toBe(3)

  // The mark on the photo leads to its question, which says in large what is wrong.
  await page.locator('[data-act="hw-no"][data-no="2"]').click()
  await question(2).getByAltText('卷面上的第 2 题').waitFor()
  await question(2).locator('[data-act="hw-review"]').click()
  await question(2).getByText('没先判断哪条边是斜边').first().waitFor()

  // Question 3 was the unanswered one, so judging it right moves one from 未作答 to 对: 3 and 1 become
  // 4 and 0.
  await question(3).locator('[data-act="hw-manual"]').click()
  await act('hw-vinput').fill('写在背面了')
  await page.locator('[data-act="hw-vbtn"][data-v="ok"]').click()
  await expect.poll(() => act('hw-tally').textContent()).toBe('共 6 题 · 对 4 · 错 2 · 未作答 0')

  await act('hw-full').click()
  // The pane fills the window once its left edge is at 0.
  await expect.poll(async () => (await act('hw-pane').boundingBox())?.x).toBe(0)
  await page.keyboard.press('Escape')
  expect(await act('hw-pane').getAttribute('data-full')).toBe('0')
  // The list counts from zero, so index 2 holds question 3.
  expect((await stored())?.homeworkMark?.questions[2]?.verdict).toMatchObject({ v: 'ok', note: '写在背面了' })
})

test('the review tells how it went, and its log closes without the board', async () => {
  await act('board-tab-weak').click()
  await expect.poll(() => act('weak-review-cycle').textContent()).toContain('还没有标记完成')
  await act('weak-open-oplog').click()
  await act('op-action-filter').selectOption('hw.mark')
  // Both tries are listed, the later success above the earlier failure.
  expect(await page.locator('[data-act="op-result"]').allTextContents()).toEqual(['成功', '失败'])
  await page.keyboard.press('Escape')
  await act('weak-fs').waitFor({ state: 'detached' })
  // Escape took away the log alone; the review under it is still there.
  await act('weak-review').waitFor()
})
