import { beforeAll, expect, test } from 'vitest'
import { filesFromParents, newWorksheet } from '../samples/fromParents'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

let pupil: Pupil
beforeAll(async () => (pupil = await startPupil()))

const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`)
const fileRow = (name: string) => act('fs-row').filter({ hasText: name })
const asked = (path: string) => pupil.parents.requests.filter((request) => request.path.endsWith(path)).length

/** The pictures that reach the printer, with their widths; the dialog of the system stays closed. */
const watchPrinter = () =>
  pupil.page.evaluate(() => {
    const printed: number[][] = []
    Object.assign(window, { printed })
    new MutationObserver((changes) => {
      for (const node of changes.flatMap(({ addedNodes }) => [...addedNodes])) {
        const sheet = node instanceof HTMLIFrameElement ? node.contentWindow : null
        if (!sheet) continue
        sheet.print = () =>
          void printed.push([...sheet.document.images].map(({ naturalWidth }) => naturalWidth))
      }
    }).observe(document.body, { childList: true })
  })
const printed = () => pupil.page.evaluate(() => (window as unknown as { printed: number[][] }).printed)

test('a parent binds the computer, sends a worksheet, and sees the day', async () => {
  const { parents, page } = pupil
  expect(parents.requests).toEqual([])
  await act('open-settings').click()
  await act('nav-set-parent').click()
  await act('pl-gen').click()
  const code = await act('pl-pair-code').textContent()
  const photo = (await filesFromParents()).find(({ mime }) => mime === 'image/jpeg')!
  parents.send(await newWorksheet())
  parents.send({ ...photo, fileName: '第 2 页：订正①（50%）.JPG' })
  parents.askForNews()
  expect(parents.type(code!, '妈妈')).toBe(true)
  await act('pl-parent-row').getByText('妈妈').waitFor()
  await act('modal-close').click()

  await page.locator('[data-badge="files"][data-n="2"]').waitFor()
  const [today, summary] = await until('the summary', () => [...parents.summaries].at(0))
  expect(summary).toMatchObject({ studentName: '小满', study: { assignmentsTotal: 5, completed: 0 } })
  // What the application prepared by itself has not been begun.
  const states = (summary.assignments as { status: string }[]).map(({ status }) => status)
  expect(states).toContain('todo')
  const homework = await page.evaluate((day) => window.veskoAPI!.listAssignments!(day), today)
  const count = homework.reduce(
    (sum, { images: { before, after } }) => sum + (after.length || before.length),
    0,
  )
  await until('all photos of the day', () => parents.photos.size === count)
})

test('the worksheet and the photo are looked at and printed', async () => {
  await act('nav-files').click()
  const picture = act('fs-lightbox').locator('img')
  const widths = () => picture.evaluateAll((all) => all.map((one) => (one as HTMLImageElement).naturalWidth))
  await fileRow('补充练习').locator('[data-act="fs-preview"]').click()
  await until('both pages', async () => (await widths()).join() === '1654,1654')
  await act('fs-lightbox-close').click()
  await fileRow('订正').locator('[data-act="fs-thumb"]').click()
  await until('the photo', async () => (await widths())[0])
  await pupil.page.keyboard.press('Escape')

  await watchPrinter()
  await fileRow('补充练习').locator('[data-act="fs-print"]').click()
  await until('the printer', async () => (await printed()).length === 1)
  await fileRow('订正').locator('[data-act="fs-print"]').click()
  const [worksheet, photo] = await until('the printer', async () =>
    (await printed()).length === 2 ? printed() : undefined,
  )
  expect(worksheet).toEqual([1654, 1654])
  expect(photo).toEqual([expect.any(Number)])
  await until(
    'the receipts',
    () => pupil.parents.receipts.filter(({ kind }) => kind === 'printed').length === 2,
  )
})

test('marked photos go to the parents and are listed', async () => {
  const { page, ids, parents } = pupil
  await page.keyboard.press('Escape')
  await page.locator(`[data-assign="${ids.math}"]`).getByRole('heading').click()
  await act('board-tab-submit').click()
  await page.setViewportSize({ width: 1280, height: 560 })
  await act('submit-send-parent').click()
  await act('submit-note').getByText('已把 2 张作答照片发给家长小程序').waitFor()
  const isInSight = await act('submit-note').evaluate((note) => {
    const { x, y } = note.getBoundingClientRect()
    return note.contains(document.elementFromPoint(x + 2, y + 2))
  })
  expect(isInSight).toBe(true)
  await page.setViewportSize({ width: 1280, height: 820 })
  expect(parents.uploads.map(({ note }) => note)).toEqual(
    Array(2).fill(expect.stringMatching(/^作业：勾股定理/)),
  )
  await act('nav-files').click()
  await act('fs-sec-sent').getByText('我发送的文件（2）').waitFor()
})

test('the week is told once, and nothing any more after the link has ended', async () => {
  const { page, parents } = pupil
  const photos = asked('/photopush') + asked('/chunk')
  for (let i = 0; i < 2; i++) {
    const summaries = asked('/summarypush')
    await page.reload()
    await until('the summary', () => asked('/summarypush') > summaries)
    // The page has to learn that it was taken.
    await until('the review', () => page.evaluate(() => localStorage.getItem('parent-weekly-review')))
  }
  expect(parents.weekly?.text).toMatch(/^【作业数量】近 7 天共登记 14 份作业。/)

  await act('open-settings').click()
  await act('nav-set-parent').click()
  await act('pl-unlink').click()
  expect([asked('/weeklypush'), asked('/photopush') + asked('/chunk')]).toEqual([1, photos])
  await act('confirm-ok').click()
  await act('pl-gen').waitFor()
  const { length } = parents.requests
  await page.reload()
  await act('nav-files').click()
  await act('fs-unlinked').waitFor()
  expect(parents.requests).toHaveLength(length)
})
