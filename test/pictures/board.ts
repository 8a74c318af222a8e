/*
 * Brings up the boards of several homeworks, each at one tab and some after further presses.
 * `board` and `partial` build the entries of the list, and both go through `openTab`, which finds
 * the day in the calendar, then the homework, then the tab. The waiting is a fixed pause where the
 * tabs have no common sign of being ready.
 */
import type { Page } from 'playwright-core'
import type { Picture } from '.'
import { calendarDay } from '../app/calendar'
import type { Pupil } from '../app/pupil'
import type { HomeworkKey } from '../week'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

/** Opens a homework of any day at a tab of its board. */
export async function openTab(page: Page, { ids }: Pupil, key: HomeworkKey, tab: string): Promise<void> {
  // The id names the day: a20260305-01.
  const day = ids[key].replace(/^a(....)(..)(..).*/, '$1-$2-$3')
  // The day comes first, since a homework of another day isn't on the screen to be clicked. The
  // outer wait is for the click, the inner one for the day's element.
  await (await calendarDay(page, day)).click()
  await page.locator(`[data-assign="${ids[key]}"]`).getByRole('heading').click()
  await act(page, `board-tab-${tab}`).click()
}

/** The board of a homework, at a tab, after some more presses. */
const board = (key: HomeworkKey, tab: string, ...presses: string[]): Picture => ({
  name: [tab, key, ...presses].join('-'),
  // The presses run in order and also make up the name, so two entries with different presses
  // never write to the same picture.
  open: async (page, pupil) => {
    await openTab(page, pupil, key, tab)
    for (const press of presses) await act(page, press).click()
    await page.waitForTimeout(800)
  },
})

/** As if the check had been stopped before it came to the last photo. */
const partial = (key: HomeworkKey, tab: string): Picture => ({
  name: `${tab}-${key}-partial`,
  open: async (page, pupil) => {
    await page.evaluate(async (id) => {
      const { board, images } = (await window.veskoAPI!.getAssignment!(id))!
      // Of 3 photos the first 2 remain. The list is cut from the homework's photos and not from
      // the stored `lecturePhotos`, so a second run gives the same 2 again.
      const lecturePhotos = images.after.slice(0, -1)
      await window.veskoAPI!.patchAssignment!(id, { board: { ...board, lecturePhotos } })
    }, pupil.ids[key])
    // The page is loaded anew, so that it reads the changed record and not what it already held.
    await page.reload()
    await openTab(page, pupil, key, tab)
  },
})

/**
 * The partial ones stand last, because their change to the maths record is stored and would show
 * in later pictures of it.
 */
export default [
  board('math', 'content'),
  board('math', 'content', 'content-edit'),
  board('words', 'content'),
  board('preview', 'content'),
  board('preview', 'content', 'content-recognize'),
  board('math', 'map'),
  board('math', 'map', 'kb-tab-preview'),
  board('math', 'map', 'kb-tab-practice'),
  board('math', 'map', 'regen-map'),
  board('physics', 'map'),
  board('recite', 'map', 'kb-tab-practice'),
  board('math', 'lesson'),
  board('physics', 'lesson'),
  board('words', 'lesson'),
  board('sprouts', 'lesson'),
  board('sprouts', 'lesson', 'regen-lesson', 'confirm-check-report', 'confirm-ok'),
  board('math', 'lesson', 'board-ask'),
  board('math', 'weak'),
  board('words', 'weak'),
  board('recite', 'weak'),
  partial('math', 'lesson'),
  partial('math', 'weak'),
] satisfies Picture[]
