// Pictures of every screen in the sample week, by `npm run pictures` (all) or `npm run pictures -- home` (those whose
// file or name contains the word). They appear in build/pictures as <file>-<name>-<height>.png.
//
// A feature adds its screens in a file of its own here, say `wrongbook.ts`, which is found by itself:
//
//   import type { Picture } from '.'
//   export default [
//     { name: 'list', open: (page) => page.getByRole('button', { name: '错题本' }).click() },
//     { name: 'board', open: async (page, { ids }) => { … } },
//   ] satisfies Picture[]
//
// `open` finds the freshly loaded main window and ends when the screen is there. A picture of another window is
// returned by it: `open: async (_, { app }) => { …; return app.page(({ url }) => url.includes('history')) }`.
// Runs side by side are safe, since each has an application of its own.
import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { BUILD, say } from '../../scripts/setup/root.mjs'
import { startPupil, type Pupil } from '../app/pupil'
import { deskDevices } from '../samples/desk'

export interface Picture {
  name: string
  open: (page: Page, pupil: Pupil) => Promise<Page | void>
}

/** The usual window, the smallest, and what a laptop of 1920×1080 leaves at 150 %. */
const SIZES = [
  { width: 1280, height: 820 },
  { width: 1080, height: 700 },
  { width: 1280, height: 640 },
]

/** Takes the pictures of each file; answers how many could not be taken. */
export async function takePictures(files: { file: string; pictures: Picture[] }[]): Promise<number> {
  const folder = join(BUILD, 'pictures')
  mkdirSync(folder, { recursive: true })
  const { folder: devices, args } = await deskDevices()
  const pupil = await startPupil({ running: true, linked: true, args })
  const { page } = pupil
  // What a screen lacks should not hold up the pictures of the others.
  page.setDefaultTimeout(10_000)
  let failed = 0
  for (const { file, pictures } of files) {
    for (const { name, open } of pictures) {
      const title = `${file}-${name}`
      try {
        await page.setViewportSize(SIZES[0]!)
        await page.reload()
        await page.waitForFunction(() => document.getElementById('root')?.childElementCount)
        const shown = (await open(page, pupil)) ?? page
        for (const size of shown === page ? SIZES : [undefined]) {
          if (size) await page.setViewportSize(size)
          // Lists measure themselves anew, and late pictures arrive.
          await shown.waitForTimeout(300)
          const path = join(folder, `${title}${size ? `-${size.height}` : ''}.png`)
          await shown.screenshot({ path, animations: 'disabled' })
          say(path)
        }
      } catch (error) {
        failed++
        say(`✗ ${title}: ${error instanceof Error ? error.message : String(error)}`)
      }
    }
  }
  rmSync(devices, { recursive: true, force: true })
  return failed
}
