// One launch of the real application in the middle of a pupil's week, with stand-in services and settings:
//
//   let pupil: Pupil
//   beforeAll(async () => (pupil = await startPupil()))
//   test('…', async () => {
//     const { page, ids, app, chat } = pupil
//     await page.getByText('背诵《春》').click()          // drives the main window
//     ids.math                                             // the homework of test/week/homework.ts by name
//     chat.when('某句提示词', '回答')                       // scripts a reply; `chat.asks` has the requests
//   })
//
// Every launch has folders, ports and a browser of its own, so any number may run at once. Everything ends and is
// removed after the file's tests. `running` leaves an analysis under way that doesn't end, for pictures of it; the
// queue does nothing else then. `week: false` starts with the settings alone.
//
// A click within half a second and 12 pixels of the last one is the second half of a double click, and presses no other
// button: where two of them lie so near, press the second with `press('Enter')`.
//
// Tests build the page first. While other code of it is unfinished, take it from a development server instead:
// `npx vite --port 5200 --strictPort &` and `DEV_SERVER_URL=http://127.0.0.1:5200/ npx vitest run --project app …`
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { PAPERS } from '../samples/exercises'
import { startServices, type Services } from '../services/all'
import { writeWeek, type HomeworkKey } from '../week'
import { afterwards } from './afterwards'
import { launch, type Application, type LaunchOptions } from './harness'

export interface PupilOptions extends Omit<LaunchOptions, 'dataDir'> {
  running?: boolean
  week?: boolean
  /** The computer is paired with the parents' phones, which sent and got some files. */
  linked?: boolean
}

export interface Pupil extends Services {
  app: Application
  /** The main window. */
  page: Page
  ids: Record<HomeworkKey, string>
}

export async function startPupil({
  running,
  week = true,
  linked,
  env,
  prepare,
  ...options
}: PupilOptions = {}): Promise<Pupil> {
  const services = await startServices()
  // Says a little and then nothing more.
  if (running) services.chat.when(PAPERS.density.title, { text: '第一块：作业内容总结\n', ending: 'stall' })
  afterwards(() => services.close())
  let ids = {} as Record<HomeworkKey, string>
  const app = await launch({
    ...options,
    env: { ...services.env, ...env },
    prepare: async (dataDir) => {
      if (week)
        ids = await writeWeek(dataDir, { running, link: linked ? services.parents.firstLink : undefined })
      writeFileSync(join(dataDir, 'settings.json'), JSON.stringify(services.settings))
      await prepare?.(dataDir)
    },
  })
  return { ...services, app, page: await app.page(), ids }
}

/** A photo of one colour, as a chooser for files takes it. */
export const photo = async (name: string, background: string) => ({
  name,
  mimeType: 'image/png',
  buffer: await sharp({ create: { width: 900, height: 600, channels: 3, background } })
    .png()
    .toBuffer(),
})
