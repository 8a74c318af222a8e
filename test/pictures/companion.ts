/*
 * Brings up the companion pane of a homework before, during and after a session. `openPane` leads
 * to the pane, `begin` starts a session on the maths homework in the silent or the coaching mode,
 * and `stop` ends it. The running pictures need a camera, which comes from the devices the
 * application was started with.
 */
import type { Page } from 'playwright-core'
import type { Picture } from '.'
import type { HomeworkKey } from '../week/homework'
import type { Pupil } from '../app/pupil'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

async function openPane(page: Page, { ids }: Pupil, key: HomeworkKey): Promise<void> {
  await page.locator(`[data-assign="${ids[key]}"]`).getByRole('heading').click()
  await act(page, 'board-tab-companion').click()
  await act(page, 'companion-pane').waitFor()
}

async function begin(page: Page, pupil: Pupil, mode: 'silent' | 'coach'): Promise<void> {
  await openPane(page, pupil, 'math')
  await act(page, `companion-mode-${mode}`).click()
  await act(page, 'companion-start').click()
}

/**
 * The start button coming back is the sign that the session has really ended.
 */
const stop = async (page: Page) => {
  await act(page, 'companion-stop').click()
  await act(page, 'companion-start').waitFor()
}

export default [
  { name: 'new', open: (page, pupil) => openPane(page, pupil, 'math') },
  { name: 'recite', open: (page, pupil) => openPane(page, pupil, 'recite') },
  {
    name: 'silent',
    open: async (page, pupil) => {
      await begin(page, pupil, 'silent')
      await act(page, 'companion-mask').waitFor()
      // The mask appears before the camera's picture has settled, so some time is added.
      await page.waitForTimeout(2500)
    },
  },
  {
    name: 'stage',
    open: async (page, pupil) => {
      // Registered before the session starts, so the answer is ready whenever the question
      // arrives.
      pupil.chat.when('第 3 题', '先看看题目给了哪两条边，它们夹着什么角？')
      await begin(page, pupil, 'coach')
      await act(page, 'wb-stage').waitFor()
      await page.waitForTimeout(2500)
      await act(page, 'kb-input').fill('大概半小时写完。第 3 题从哪里下手？')
      await act(page, 'kb-send').click()
      await page.getByText('它们夹着什么角').waitFor()
      // Drags a selection over the camera picture in shares of its size. A box of 400 by 300 at
      // the corner is marked from 120, 90 to 320, 180.
      const { x, y, width, height } = (await act(page, 'wb-cam-sel').boundingBox())!
      await page.mouse.move(x + width * 0.3, y + height * 0.3)
      await page.mouse.down()
      // Moves in 4 steps, so the page sees the pointer travelling and not one jump.
      await page.mouse.move(x + width * 0.8, y + height * 0.6, { steps: 4 })
      await page.mouse.up()
    },
  },
  {
    name: 'running',
    open: async (page, pupil) => {
      await begin(page, pupil, 'coach')
      // The stage is folded away first, to get at the pane, where the first shot is awaited.
      await act(page, 'wb-collapse').click()
      await act(page, 'companion-shot-0').waitFor()
    },
  },
  {
    name: 'done',
    open: async (page, pupil) => {
      await begin(page, pupil, 'coach')
      await act(page, 'wb-collapse').click()
      await stop(page)
    },
  },
] satisfies Picture[]
