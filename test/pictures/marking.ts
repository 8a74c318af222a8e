import type { Page } from 'playwright-core'
import type { Pupil } from '../app/pupil'
import type { Picture } from '.'
import { openTab as openBoardTab } from './board'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

/**
 * This opens the mathematics homework whatever the picture; the imported openBoardTab takes the
 * homework as an argument.
 */
async function openTab(page: Page, { ids }: Pupil, tab: string) {
  await page.locator(`[data-assign="${ids.math}"]`).click()
  await act(page, `board-tab-${tab}`).click()
}

async function openMarks(page: Page, pupil: Pupil) {
  await openTab(page, pupil, 'lesson')
  await act(page, 'lesson-view-mark').click()
  // The frame of a photo can stand before its image does, so the wait is for the img inside it.
  await act(page, 'hw-photo').locator('img').waitFor()
}

/**
 * A locator is looked up anew at each use, so question(page, 2) still finds its element after the
 * list has been drawn again.
 */
const question = (page: Page, no: number) => page.locator(`[data-act="hw-question"][data-no="${no}"]`)

/** As if the photos had never been marked. */
const forget = (page: Page, { ids }: Pupil) =>
  page.evaluate((id) => window.veskoAPI!.patchAssignment!(id, { homeworkMark: undefined }), ids.math)

export default [
  { name: 'marked', open: openMarks },
  {
    name: 'gap',
    open: async (page, pupil) => {
      // As if no question had been found on the last page.
      await page.evaluate(async (id) => {
        const { homeworkMark: mark } = (await window.veskoAPI!.getAssignment!(id))!
        // Pages count from zero. With three pages the last is 2, so questions with page 0 or 1
        // stay and those with page 2 go, while the page itself remains in the mark.
        const questions = mark!.questions.filter((question) => question.page < mark!.pages.length - 1)
        await window.veskoAPI!.patchAssignment!(id, { homeworkMark: { ...mark!, questions } })
      }, pupil.ids.math)
      // The patch went straight to the store, so the page is loaded again to read it.
      await page.reload()
      await openMarks(page, pupil)
      await act(page, 'hw-gap').scrollIntoViewIfNeeded()
    },
  },
  {
    name: 'judged',
    open: async (page, pupil) => {
      await openMarks(page, pupil)
      await act(page, 'hw-nav-toggle').click()
      await question(page, 2).locator('[data-act="hw-review"]').click()
      // The second opinion arrives some time after the press. Going on before it is there would
      // leave question 2 unfinished in the picture.
      await question(page, 2).locator('[data-src="ai"]').waitFor()
      await question(page, 3).locator('[data-act="hw-manual"]').click()
      await page.locator('[data-act="hw-vbtn"][data-v="bad"]').click()
      // Chips count from zero, so this is the third one.
      await page.locator('[data-act="hw-nav-chip"]').nth(2).click()
    },
  },
  {
    name: 'full',
    open: async (page, pupil) => {
      await openMarks(page, pupil)
      await act(page, 'hw-full').click()
      await page.locator('[data-act="hw-no"]').nth(1).click()
      for (const name of ['initial', 'review']) {
        // The key joins the question number and the round, so the loop opens 2:initial and then
        // 2:review.
        await page.locator(`[data-sub="2:${name}"] [data-act="hw-sub-head"]`).click()
      }
      await act(page, 'hw-mask').click()
    },
  },
  {
    name: 'review',
    open: async (page, pupil) => {
      await openTab(page, pupil, 'weak')
      await act(page, 'weak-review-cycle').waitFor()
    },
  },
  {
    name: 'operations',
    open: async (page, pupil) => {
      await openTab(page, pupil, 'weak')
      await act(page, 'weak-open-oplog').click()
    },
  },
  {
    name: 'questions',
    open: async (page, pupil) => {
      await openTab(page, pupil, 'weak')
      await act(page, 'weak-open-qalog').click()
    },
  },
  {
    name: 'outdated',
    open: async (page, pupil) => {
      // As if the pupil had exchanged the photos since.
      await page.evaluate(
        async ([id, other]) => {
          // The reading homework gets the photos of the mathematics one, while its own mark stays
          // as it was and so belongs to other photos.
          const { images } = (await window.veskoAPI!.getAssignment!(other!))!
          await window.veskoAPI!.patchAssignment!(id!, { images })
        },
        [pupil.ids.reading, pupil.ids.math],
      )
      await openBoardTab(page, pupil, 'reading', 'lesson')
      await act(page, 'lesson-view-mark').click()
      await act(page, 'hw-outdated').waitFor()
    },
  },
  {
    name: 'failed',
    open: async (page, pupil) => {
      // The failure is laid down before the old mark is forgotten and the page reloaded, so that
      // it is in place whenever the marking starts anew.
      pupil.marking.photos = [{ queries: [{ status: 'FAILED' }] }]
      await forget(page, pupil)
      await page.reload()
      await openMarks(page, pupil)
      await act(page, 'hw-error').waitFor()
    },
  },
  {
    name: 'waiting',
    open: async (page, pupil) => {
      // Nine entries, all the same object, so that further photos or repeated submissions stall as
      // well and the progress stays on screen.
      pupil.marking.photos = Array(9).fill({ submit: 'stall' })
      await forget(page, pupil)
      await page.reload()
      await openMarks(page, pupil)
      await act(page, 'hw-progress').waitFor()
    },
  },
] satisfies Picture[]
