/*
 * Takes pictures of the capture dialog and of the two places where a photo is cropped by dragging.
 * The photos come from the mathematics homework: photosOf reads their names, and capture turns
 * them into files and feeds them to the hidden input of the dialog. The editor and the window then
 * drag with the real mouse, at fractions of the stage's size.
 */
import type { Page } from 'playwright-core'
import type { Picture } from '.'

/**
 * The last match is taken, since a dialog opened later tends to stand later in the document than
 * what it covers.
 */
const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).last()

/** The capture dialog of the registration, with a few pages of the week as files in its pile. */
async function capture(page: Page, photos: string[]) {
  await act(page, 'home-add').click()
  await act(page, 'capture-before').click()
  const input = page.locator('[data-act$="-local-input"]').last()
  // The images are read inside the page, where window.veskoAPI lives, and come back as data URLs.
  // Promise.all keeps the order of the names.
  const files = await page.evaluate(
    (names) => Promise.all(names.map((name) => window.veskoAPI!.readImage!(name))),
    photos,
  )
  await input.setInputFiles(
    files.map((url, at) => ({
      name: `${at}.jpg`,
      mimeType: 'image/jpeg',
      buffer: Buffer.from(url.split(',')[1]!, 'base64'),
    })),
  )
  // The caption of the last photo shows that the whole pile has arrived; for three photos it is 第
  // 3 张. An empty list would wait for a photo 0 that does not come.
  await page.getByAltText(`第 ${photos.length} 张`, { exact: true }).last().waitFor()
}

/**
 * The id is handed over as an argument because a function run in the page cannot see the variables
 * of this process.
 */
const photosOf = async (page: Page, id: string) =>
  page.evaluate(async (id) => (await window.veskoAPI!.getAssignment!(id))!.images.before, id)

export default [
  {
    name: 'capture',
    open: async (page, { ids }) => capture(page, await photosOf(page, ids.math)),
  },
  {
    name: 'editor',
    open: async (page, { ids }) => {
      await capture(page, await photosOf(page, ids.math))
      await page.locator('[data-act$="-edit-0"]').last().click()
      const stage = page.locator('[data-act$="-pe-overlay"]')
      // boundingBox gives null for an element that is not visible, so the stage has to be on
      // screen by now.
      const { x, y, width, height } = (await stage.boundingBox())!
      await page.mouse.move(x + width * 0.1, y + height * 0.15)
      await page.mouse.down()
      // The steps send moves in between, as a hand would. On a stage 1000 wide the frame runs from
      // 100 to 900.
      await page.mouse.move(x + width * 0.9, y + height * 0.7, { steps: 3 })
      await page.mouse.up()
    },
  },
  {
    name: 'window',
    open: async (page, { ids }) => {
      await capture(page, await photosOf(page, ids.math))
      await page.locator('[data-act$="-done"]').last().click()
      await page.getByTitle('点击看大图').first().click()
      await act(page, 'photo-crop-toggle').click()
      const { x, y, width, height } = (await act(page, 'photo-stage').boundingBox())!
      await page.mouse.move(x + width * 0.2, y + height * 0.2)
      await page.mouse.down()
      await page.mouse.move(x + width * 0.8, y + height * 0.5, { steps: 3 })
      await page.mouse.up()
    },
  },
] satisfies Picture[]
