/*
 * Brings the app, step by step, to the states that the exported pictures show. Each entry pairs a
 * name with an `open` function that starts from the pupil's mathematics assignment, picks a tab,
 * and ends once the wanted element is on the page. The lecture and reading paths share their
 * helpers, and replies of the speech service are changed through the pupil.
 */
import type { Page } from 'playwright-core'
import type { Picture } from '.'
import type { Pupil } from '../app/pupil'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

async function openTab(page: Page, { ids }: Pupil, tab: string): Promise<void> {
  await page.locator(`[data-assign="${ids.math}"]`).getByRole('heading').click()
  await act(page, `board-tab-${tab}`).click()
}

async function openLecture(page: Page, pupil: Pupil): Promise<void> {
  await openTab(page, pupil, 'lesson')
  await page.locator('[data-pane="lesson"] iframe').waitFor()
  await act(page, 'tutor-cta').click()
  await act(page, 'tutor-window').waitFor()
}

async function openReading(page: Page, pupil: Pupil, tab: 'map' | 'preview'): Promise<void> {
  await openTab(page, pupil, 'map')
  await act(page, `kb-tab-${tab}`).click()
  await act(page, `read-aloud-${tab}`).click()
  // The suffix match fits the tape of either reading tab, so both share this wait.
  await page.locator('[data-act$="-tape"]').waitFor()
  await page.waitForTimeout(1500)
}

export default [
  { name: 'ready', open: openLecture },
  {
    name: 'talking',
    open: async (page, pupil) => {
      await openLecture(page, pupil)
      await act(page, 'tutor-resume').click()
      await page.locator('[data-act="tutor-seg"][data-seg="1"][aria-current]').waitFor({ timeout: 90_000 })
      await page.waitForTimeout(1500)
    },
  },
  {
    name: 'failed',
    open: async (page, pupil) => {
      // Set before the lecture opens, so that speech already fails when playback is resumed.
      pupil.speech.say = { status: 503, body: 'busy' }
      await openLecture(page, pupil)
      await act(page, 'tutor-resume').click()
      await act(page, 'app-toast').waitFor()
      // The pupil object outlives this function, so the forced 503 is taken back.
      pupil.speech.say = undefined
    },
  },
  { name: 'reading-map', open: (page, pupil) => openReading(page, pupil, 'map') },
  { name: 'reading-list', open: (page, pupil) => openReading(page, pupil, 'preview') },
  {
    name: 'reading-large',
    open: async (page, pupil) => {
      await openTab(page, pupil, 'map')
      await act(page, 'kb-tab-preview').click()
      await act(page, 'html-fullscreen').click()
      await page.locator('[data-act="read-aloud-preview"][data-viewer]').click()
      await page.locator('[data-act$="-tape"]').waitFor()
    },
  },
] satisfies Picture[]
