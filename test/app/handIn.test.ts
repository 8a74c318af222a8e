/*
 * Hands in two pieces of homework through the real windows, a photographed paper and a recorded
 * recitation, and then reads the stored record and the operation log to see that both were kept. A
 * sound file takes the place of the microphone, so it has to be written before the application
 * starts. Each test opens its own homework, and both share one pupil.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { drawPage } from '../samples/drawing'
import { PAPERS } from '../samples/exercises'
import { speak } from '../services/speechSamples'
import type { HomeworkKey } from '../week'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

const folder = mkdtempSync(join(tmpdir(), 'hand-in-'))
let pupil: Pupil

beforeAll(async () => {
  // Tells a sentence, and is quiet long enough for it to count as the whole answer.
  const microphone = join(folder, 'microphone.wav')
  // The browser gets the path of this file as a switch when it starts, so the file must be there
  // by then.
  writeFileSync(microphone, speak('这次不太难，第三题我没有把握', 8))
  pupil = await startPupil({
    args: ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${microphone}`],
  })
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`)

const openSubmit = async (key: HomeworkKey) => {
  await pupil.page.locator(`[data-assign="${pupil.ids[key]}"]`).getByRole('heading').click()
  await act('board-tab-submit').click()
}
const stored = (key: HomeworkKey) =>
  pupil.page.evaluate((id) => window.veskoAPI!.getAssignment!(id), pupil.ids[key])
/**
 * Gives lines such as `assign.done ok` for one piece of homework; the filter keeps out what the
 * other test has logged.
 */
const logged = (key: HomeworkKey) =>
  pupil.page.evaluate(async (id) => {
    const entries = (await window.veskoAPI!.opLog!()).filter(({ assignmentId }) => assignmentId === id)
    return entries.map(({ action, result }) => `${action} ${result}`)
  }, pupil.ids[key])

test('a paper is photographed, talked about in a call, and done', async () => {
  await openSubmit('physics')
  // With nothing handed in yet, the homework can't be called done.
  expect(await act('submit-done').isDisabled()).toBe(true)
  await act('submit-capture').click()
  const photo = await drawPage(PAPERS.density, 0, true)
  await act('cap-local-input').setInputFiles({ name: '1.jpg', mimeType: 'image/jpeg', buffer: photo })
  // The selector matches only once the button is neither busy nor disabled, so the click waits for
  // the photo to be processed.
  await pupil.page.locator('[data-act="cap-done"]:not([aria-busy]):not([disabled])').click()
  await act('submit-photo').waitFor()

  await act('submit-done').click()
  await act('sum-start').click()
  await act('sum-pass').click()
  // The button to take it back shows that the homework counts as done; the record is read after
  // that.
  await act('submit-undone').waitFor()
  const { studyStatus, expression, images } = (await stored('physics'))!
  expect([studyStatus, images.after.length, expression?.summaryAt]).toEqual([
    'submitted',
    1,
    expect.any(Number),
  ])
  expect(await logged('physics')).toEqual(expect.arrayContaining(['assign.summary ok', 'assign.done ok']))
  expect(await act('submit-capture').isDisabled()).toBe(true)
})

test('a recitation is recorded, typed to a teacher who can hear nothing, and done', async () => {
  await openSubmit('recite')
  await act('submit-up-audio').click()
  await act('rec-start').click()
  // A text with nothing but zeros doesn't pass; the first digit from 1 to 9 does.
  await until('some sound', async () => /[1-9]/.test((await act('rec-state').textContent())!))
  await act('rec-stop').click()
  // It lies where 停止 was: a click would be taken for the second half of a double click.
  await act('rec-confirm').press('Enter')
  await act('submit-file').waitFor()
  expect(await act('submit-note').textContent()).toMatch(/^已提交「录音-.*\.webm」/)
  const player = pupil.page.locator('[data-act="submit-file"] audio')
  // A recorded WebM often reports an infinite length, and one that isn't loaded yet reports NaN;
  // both fail this comparison and are asked again.
  await until('the recording to be playable, with its length', () =>
    player.evaluate((audio: HTMLAudioElement) => audio.duration > 0 && audio.duration < Infinity),
  )

  await act('submit-done').click()
  // From here the spoken way ends in a message about the key, so the pupil has to type. Setting it
  // back to undefined lets the rest go on.
  pupil.speech.key = 'another'
  await act('quiz-start').click()
  await pupil.page.getByText('API Key 无效').waitFor()
  pupil.speech.key = undefined
  await act('quiz-type').fill('盼望着，盼望着，东风来了，春天的脚步近了。')
  await act('quiz-type-send').click()
  // Who has read it doesn't hear it out.
  await act('quiz-stop-speak').click()
  await act('quiz-content-review').waitFor()
  await act('quiz-soft-pass').click()
  await act('submit-undone').waitFor()
  expect(await stored('recite')).toMatchObject({
    studyStatus: 'submitted',
    expression: { quizAt: expect.any(Number) as number },
    submitFiles: [{ kind: 'audio' }],
  })
  // The homework is submitted all the same, but the log keeps that the quiz was passed only in
  // part.
  expect(await logged('recite')).toContain('assign.quiz partial')
})
