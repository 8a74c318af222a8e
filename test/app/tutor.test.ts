/*
 * Follows a pupil through two ways of being read to: the spoken lecture about his mistakes, and
 * the reading of a preview in the large view. Both tests share one application, started with a
 * sound file as its microphone, and the second goes on from the board that the first leaves open,
 * so they must run in this order. What was said is judged from the requests that reached the
 * speech service, and what was kept from the stored homework record.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { speak } from '../services/speechSamples'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

const folder = mkdtempSync(join(tmpdir(), 'tutor-'))
let pupil: Pupil
beforeAll(async () => {
  const microphone = join(folder, 'microphone.wav')
  // The marks are a pause that ends a sentence.
  writeFileSync(microphone, speak('勾股定理说的是直角三角形。。。。'))
  pupil = await startPupil({
    args: ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${microphone}`],
  })
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/**
 * The locator is looked up anew at every use, so it can be made before the element exists. Where a
 * name occurs several times, the first in the document counts.
 */
const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`).first()
/**
 * Texts sent to be spoken, in the order of the requests; the filter on the path leaves out other
 * speech requests, such as recognition.
 */
const spoken = () =>
  pupil.speech.requests
    .filter(({ path }) => path.includes('tts'))
    .map(({ json }) => (json as { req_params: { text: string } }).req_params.text)

test('a lecture talks about the mistakes while the report lights up the place, and waits while the pupil is away', async () => {
  const { page, ids } = pupil
  await page.locator(`[data-assign="${ids.math}"]`).getByRole('heading').click()
  await act('board-tab-lesson').click()
  await act('tutor-cta').click()
  await page.locator('[data-act="tutor-play-from"][data-seg="1"]').click()
  await page.locator('[data-pane="lesson"] [data-locate="1"]').waitFor()
  // The sound really plays: the second sentence is only asked for at the end of the first.
  await until('the second sentence', () => spoken().length === 2)
  // Nobody is spoken to from a room that isn't shown; the lecture waits there at its place.
  await act('nav-chat').click()
  // Hidden is also fulfilled by an element that has left the document.
  await act('tutor-window').waitFor({ state: 'hidden' })
  await act('nav-home').click()
  await act('tutor-resume').waitFor()
  expect(await page.locator('[data-act="tutor-seg"][aria-current]').getAttribute('data-seg')).toBe('1')
  // A look at the marked paper doesn't end the lecture.
  await act('lesson-view-mark').click()
  await act('lesson-view-detail').click()
  await act('tutor-again').click()
  // The count goes from 2 to 3 with the repeated sentence. Had the lecture gone on while the pupil
  // was away, the third text would be a new one and the check against the first two would fail.
  await until('a sentence once more', () => spoken().length === 3)
  expect(spoken()[0]).not.toBe(spoken()[1])
  expect(spoken().slice(0, 2)).toContain(spoken()[2])

  await act('tutor-close').click()
  await page.locator('[data-pane="lesson"] [data-locate="0"]').waitFor()
  // Counting doesn't wait, so it comes after the place has moved back to 0.
  expect(await act('tutor-window').count()).toBe(0)
})

test('what is read aloud in the large view is kept, also what was just being said when it is closed', async () => {
  const { page, ids } = pupil
  await act('board-tab-map').click()
  await act('kb-tab-preview').click()
  await act('html-fullscreen').click()
  await page.locator('[data-act="read-aloud-preview"][data-viewer]').click()
  const part = (name: string) => page.locator(`[data-act$="-ra-preview-${name}"]`)
  await until('a sentence on the tape', async () => (await part('tape').inputValue()).length > 0)
  // Taken as a fixed copy, because the tape goes on growing. A caption longer than this copy means
  // that the next sentence has begun.
  const tape = await part('tape').inputValue()
  await until('the next one to begin', async () => {
    const words = await part('stream-caption').locator('span').nth(1).textContent()
    return words!.length > tape.length
  })
  await part('close').click()
  const stored = () =>
    page.evaluate(async (id) => (await window.veskoAPI!.getAssignment!(id))?.readAloud, ids.math)
  await until('the reading to be stored', async () => ((await stored())?.preview ?? 0) > 0)
  const text = (await stored())?.previewText ?? ''
  // With 12 characters on the tape and 20 in the caption at closing, the stored text must begin
  // with those 12 and be longer than them.
  expect(text.startsWith(tape)).toBe(true)
  expect(text.length).toBeGreaterThan(tape.length)
})
