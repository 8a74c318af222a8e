/*
 * Shows how new homework is registered: by voice, by photos, or from a stack of files that is
 * sorted into subjects. drawStack draws sample pages and writes them into the home directory of
 * the app, and openStack hands them over through the file dialog. The edit picture opens nothing
 * by itself and goes on from the sorted stack, so it has to follow that picture.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import type { Picture } from '.'
import type { Pupil } from '../app/pupil'
import { PAPERS, SHEETS } from '../samples/exercises'
import { drawPage, drawSheet } from '../samples/drawing'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

/** Files with pages of three subjects. */
async function drawStack({ app }: Pupil) {
  // Four pages make three subjects, since the two in the middle belong to one paper.
  const pages = [
    await drawPage(PAPERS.density, 0, false),
    await drawPage(PAPERS.pythagoras, 0, true),
    await drawPage(PAPERS.pythagoras, 1, true),
    await drawSheet(SHEETS.spring),
  ]
  const files = pages.map((_, index) => join(app.home, `page${index}.jpg`))
  // The files are written synchronously, so they are all on disk before their paths are returned.
  files.forEach((file, index) => writeFileSync(file, pages[index]!))
  return files
}

const openStack = async (page: Page, pupil: Pupil) => {
  await act(page, 'home-add').click()
  // The dialog for speaking opens by itself and covers the page, so it is dismissed before the
  // import can be pressed.
  await act(page, 'voice-dialog').getByText('取消').click()
  // The answer to the system's file dialog is laid down before the press that opens it, for
  // Playwright cannot operate that dialog.
  await pupil.app.control.answerDialog(await drawStack(pupil))
  await act(page, 'empty-import').click()
}

export default [
  {
    name: 'start',
    open: async (page) => {
      await act(page, 'home-add').click()
      await act(page, 'voice-dialog').getByText('取消').click()
    },
  },
  {
    name: 'ways',
    open: async (page) => {
      await act(page, 'home-add').click()
      await act(page, 'rv-photo-tip').waitFor()
    },
  },
  {
    name: 'photos',
    open: async (page, pupil) => {
      await act(page, 'home-add').click()
      await act(page, 'capture-before').click()
      // Of the four pages slice(1, 3) takes those at 1 and 2, the two pages of the same paper.
      await act(page, 'rvcap-local-input').setInputFiles((await drawStack(pupil)).slice(1, 3))
      // Photos count from zero, so the button for turning number 1 shows that the second photo has
      // arrived too.
      await act(page, 'rvcap-rotl-1').waitFor()
      // While the photos are being worked on the button carries aria-busy; the selector holds the
      // press back until that is gone.
      await page.locator('[data-act="rvcap-done"]:not([aria-busy])').click()
      // The title is filled in later. A missing field gives undefined and an unfilled one an empty
      // string, both falsy, so the wait goes on until there is text.
      await page.waitForFunction(
        () => document.querySelector<HTMLInputElement>('[data-act="assign-title-input"]')?.value,
      )
    },
  },
  {
    name: 'voice',
    open: async (page) => {
      await act(page, 'home-add').click()
      await act(page, 'rv-tab-ai').click()
    },
  },
  {
    name: 'stack',
    open: async (page, pupil) => {
      await openStack(page, pupil)
      await act(page, 'subject-1').waitFor()
    },
  },
  {
    name: 'edit',
    open: async (page) => {
      await page.getByTitle('改科目 / 改标题 / 加照片').first().click()
      await act(page, 'before-photo-0').waitFor()
    },
  },
] satisfies Picture[]
