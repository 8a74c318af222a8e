import type { CDPSession, Locator } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { startPupil, type Pupil } from './pupil'

let pupil: Pupil
let session: CDPSession
beforeAll(async () => {
  pupil = await startPupil()
  session = await pupil.page.context().newCDPSession(pupil.page)
  await pupil.page.locator(`[data-assign="${pupil.ids.math}"]`).getByRole('heading').click()
})

const act = (name: string): Locator => pupil.page.locator(`[data-act="${name}"]`).last()

type Point = [x: number, y: number]

/** Fingers on an element, in parts of it; none lifts them all. */
async function touch(type: 'touchStart' | 'touchMove' | 'touchEnd', stage: Locator, ...fingers: Point[]) {
  const { x, y, width, height } = (await stage.boundingBox())!
  const touchPoints = fingers.map(([fx, fy], id) => ({ id, x: x + fx * width, y: y + fy * height }))
  await session.send('Input.dispatchTouchEvent', { type, touchPoints })
}

test('a question cut out of a photo in its window waits in the drawer of the open board', async () => {
  await act('content-photo').click()
  await act('photo-crop-toggle').click()
  const stage = act('photo-stage')
  await touch('touchStart', stage, [0.3, 0.3])
  await touch('touchMove', stage, [0.5, 0.4])
  await touch('touchMove', stage, [0.7, 0.5])
  await touch('touchEnd', stage)
  await act('photo-crop-ask').click()
  await expect.poll(() => act('photo-crop-note').textContent()).toBe('截图已放进答疑的待发送图片')
  await pupil.page.locator('img[src^="data:image/jpeg"]').waitFor()

  // Turned here, it is turned on the page below too.
  const thumbnail = pupil.page.locator('[data-act="content-photo"] img').last()
  const shape = () =>
    thumbnail.evaluate((image: HTMLImageElement) => image.naturalWidth > image.naturalHeight)
  const before = await shape()
  await act('photo-rot-r').click()
  await expect.poll(shape).toBe(!before)
  await act('photo-close').click()
})

test('a second finger ends the box and zooms', async () => {
  await act('board-tab-lesson').click()
  await act('ls-stage-crop-toggle').click()
  const stage = act('ls-stage-stage')
  const box = act('ls-stage-crop-rect')
  await touch('touchStart', stage, [0.3, 0.3])
  await touch('touchMove', stage, [0.5, 0.4])
  await touch('touchMove', stage, [0.6, 0.5])
  await box.waitFor()
  await touch('touchStart', stage, [0.6, 0.5], [0.7, 0.7])
  await touch('touchMove', stage, [0.5, 0.4], [0.9, 0.9])
  await expect.poll(() => act('ls-stage-zoom').textContent()).not.toBe('100%')
  await touch('touchEnd', stage)
  expect(await box.count()).toBe(0)
})
