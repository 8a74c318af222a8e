/*
 * Walks into reciting a text with the companion and stops at its stages: reading, listening,
 * covering words or lines, editing the text and leaving the full screen. start goes from the
 * homework to the session, open also waits for the text, and steps turns a list of button names
 * into a function that opens and presses them. The last pictures replace the stored text of the
 * homework, so they must stay at the end.
 */
import type { Page } from 'playwright-core'
import type { Picture } from '.'
import type { HomeworkKey } from '../week/homework'
import type { Pupil } from '../app/pupil'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

async function start(page: Page, { ids }: Pupil, key: HomeworkKey = 'recite'): Promise<void> {
  await page.locator(`[data-assign="${ids[key]}"]`).getByRole('heading').click()
  await act(page, 'board-tab-companion').click()
  await act(page, 'companion-mode-recite').click()
  await act(page, 'companion-start').click()
}
async function open(page: Page, pupil: Pupil): Promise<void> {
  await start(page, pupil)
  await act(page, 'recite-text').waitFor()
}

/** The teacher's message was pasted, and no text. */
const NOTICE = '今日语文作业：\n1.背诵《望天门山》\n2.抄写第17课生字词两遍\n3.课外阅读20分钟'
async function openNotice(page: Page, pupil: Pupil): Promise<void> {
  // The function is sent to the page as source and cannot see NOTICE or pupil, which is why both
  // values travel in one array.
  const give = ([id, content]: string[]) => window.veskoAPI!.patchAssignment!(id!, { content: content! })
  await page.evaluate(give, [pupil.ids.recite, NOTICE])
  await page.reload()
  // open would wait for recite-text here, but with a notice alone the session offers to edit the
  // content instead.
  await start(page, pupil)
  await act(page, 'recite-edit-content').waitFor()
}

/**
 * The result fits the open of a picture. With no names it stops at the text as it opens, and
 * otherwise each press waits for its button to be ready.
 */
const steps =
  (...names: string[]) =>
  async (page: Page, pupil: Pupil) => {
    await open(page, pupil)
    for (const name of names) await act(page, name).click()
  }

export default [
  { name: 'read', open: steps() },
  {
    name: 'listening',
    open: async (page, pupil) => {
      await steps('recite-read-done')(page, pupil)
      // Listening shows no element to wait for here, so the view simply gets a moment to settle.
      await page.waitForTimeout(1500)
    },
  },
  { name: 'word', open: steps('recite-mask-enter') },
  { name: 'odd', open: steps('recite-mask-enter', 'recite-mask-odd') },
  { name: 'all', open: steps('recite-mask-enter', 'recite-mask-all') },
  {
    name: 'peek',
    open: async (page, pupil) => {
      await steps('recite-mask-enter', 'recite-mask-even')(page, pupil)
      const { x, y, height } = (await page.locator('[data-act="recite-hide-line"]').nth(2).boundingBox())!
      // A long line may wrap into several rows, so the press aims into the first one: a height of
      // 90 gives 15 below the top, a height of 20 gives 10.
      await page.mouse.move(x + 20, y + Math.min(height, 30) / 2)
      // The button is not released, because the line is uncovered just as long as it is held.
      await page.mouse.down()
    },
  },
  {
    name: 'marking',
    open: async (page, pupil) => {
      await steps('recite-mask-enter', 'recite-words-toggle', 'recite-core-3')(page, pupil)
      // The position counts from the corner of the element, so the double click lands on a word
      // near its start and not in its middle.
      await page
        .getByText('都像刚睡醒')
        .first()
        .dblclick({ position: { x: 80, y: 12 } })
    },
  },
  { name: 'edit', open: steps('recite-edit-content') },
  {
    name: 'empty-text',
    open: async (page, pupil) => {
      await steps('recite-edit-content')(page, pupil)
      await act(page, 'recite-editor-area').fill('')
      await act(page, 'recite-finish-edit').click()
    },
  },
  { name: 'mini', open: steps('recite-mask-enter', 'recite-exit-fs') },
  {
    name: 'paused',
    open: async (page, pupil) => {
      await steps('recite-mask-enter', 'recite-exit-fs')(page, pupil)
      // Leaving the full screen shrinks the session; going back to it makes the page offer to
      // resume.
      await page.evaluate(() => document.documentElement.requestFullscreen())
      await act(page, 'recite-resume').waitFor()
    },
  },
  // These change the homework, so they come last.
  { name: 'nothing', open: openNotice },
  {
    name: 'nothing-edit',
    open: async (page, pupil) => {
      await openNotice(page, pupil)
      await act(page, 'recite-edit-content').click()
    },
  },
] satisfies Picture[]
