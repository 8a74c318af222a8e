/*
 * Takes wrong questions from explanation to mastery: one is read, asked about and practised, then
 * proved in writing, and another is proved aloud in a call. Prepared speech stands for the pupil's
 * voice and is given to the application through launch arguments, while `watchDevices` lets the
 * tests see which devices the page holds open. The three tests share one pupil and one open board;
 * cards are addressed by their place in the list.
 */
import { rmSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { deskDevices } from '../samples/desk'
import { speak } from '../services/speechSamples'
import { openDevices, watchDevices } from './devices'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

let pupil: Pupil
let folder: string
beforeAll(async () => {
  // Says a sentence and waits for the next question.
  const devices = await deskDevices(speak('先看哪条边对着直角', 9))
  // Remembered outside so that the samples can be removed once all tests are over.
  folder = devices.folder
  pupil = await startPupil({ args: devices.args })
  // Has to be in place before the page opens a device, since `openDevices` is asked about it
  // later.
  await watchDevices(pupil.page)
  const { page, ids } = pupil
  await page.locator(`[data-assign="${ids.math}"]`).getByRole('heading').click()
  await act('board-tab-weak').click()
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`).first()
const card = (at: number) => pupil.page.locator('[data-act="weak-wrong"]').nth(at)
/**
 * Leaves out elements whose name ends in `fly`, so a star still in motion isn't counted.
 */
const stars = () => pupil.page.locator('[data-act^="board-star-"]:not([data-act$="fly"])').count()

test('a wrong question is explained, asked about and practised, and all of it is there again', async () => {
  const { page, chat } = pupil
  await card(0).locator('[data-act="weak-master-open"]').click()
  // Heading five comes late in the explanation, so waiting for it gives the answer time to arrive.
  await page.getByRole('heading', { name: '五、回头看' }).waitFor()
  const large = { width: 1920, height: 1080 }
  await page.setViewportSize(large)
  await expect
    .poll(() => page.getByRole('dialog', { name: '学透' }).boundingBox())
    .toEqual({ x: 0, y: 0, ...large })
  await page.setViewportSize({ width: 1280, height: 820 })
  const steps = page.locator('[data-act="wm-para"]').nth(2)
  await steps.locator('[data-act="wm-para-read"]').click()
  // `and` asks for the same paragraph to carry the mark, not just any paragraph on the page.
  await steps.and(page.locator('[data-on="1"]')).waitFor()
  await act('wm-read').getByText('停止朗读').click()
  await act('wm-ask-open').click()
  await act('kb-input').fill('为什么要用直径？')
  await act('kb-send').click()
  const question = await until('it', () => chat.asks.find(({ user }) => user === '为什么要用直径？'))
  // The question alone doesn't say what it is about; the model has to be told which page the pupil
  // is reading.
  expect(question.system).toContain('【当前这一页的讲解：超详细解题】')
  await act('wm-ask-close').click()

  await act('wm-tab-drill').click()
  await act('wm-q-reveal').click()
  await act('wm-q-right').click()
  // One checked and one right are certain, while the number of questions still open is left free.
  expect(await act('wm-score').textContent()).toMatch(/^自评做对 1 \/ 已核对 1 题（还有 \d+ 题没核对）$/)
  // Put aside and asked for again, it comes back as the pupil left it.
  await act('modal-min').click()
  await card(0).locator('[data-act="weak-master-open"]').click()
  expect(await act('wm-score').textContent()).toContain('已核对 1 题')
  // The window is closed before its page has come.
  await act('wm-tab-knowledge').click()
  // Closing must not throw away the answer that is on its way.
  await act('modal-close').click()
  const asked = () => chat.asks.filter(({ user }) => user.includes('【这一道题】')).length
  // Explanation, exercises and knowledge were asked for once each, which makes three.
  await until('the third page', () => asked() === 3)
  await card(0).locator('[data-act="weak-master-open"]').click()
  await act('wm-tab-knowledge').click()
  await page.getByRole('heading', { name: '先认识要用到的概念' }).waitFor()
  // Still three: the page that arrived after closing was kept and is shown without a new request.
  expect(asked()).toBe(3)
  await act('modal-close').click()
})

test('the pupil shows in writing that he can do it, and earns a star', async () => {
  const before = await stars()
  await card(0).locator('[data-act="weak-mastered"]').click()
  // Put aside to look something up, the check goes on where it was.
  await pupil.page.locator('[data-act^="mc-wq-input"]').fill('两条直角边')
  await act('modal-min').click()
  await card(0).locator('[data-act="weak-mastered"]').click()
  await until('the answer begun', async () => {
    // The count is looked at first, because reading the value of several inputs at once would
    // throw.
    const answers = pupil.page.locator('[data-act^="mc-wq-input"]:visible')
    return (await answers.count()) === 1 && (await answers.inputValue()) === '两条直角边'
  })
  const answers = [
    '两条直角边的平方和等于斜边的平方',
    '先求出底面直径',
    '大约 10.3 cm',
    '直角边 6 和 8，斜边 10',
  ]
  for (const answer of answers) {
    // Answered inputs become read-only and stay in the page, so this finds just the one whose turn
    // it is.
    await pupil.page.locator('[data-act^="mc-wq-input"]:not([readonly])').fill(answer)
    await pupil.page.locator('[data-act^="mc-wq-submit"]').click()
    await act('mc-wq-result').waitFor()
    // After the last question there is no next one, so the button is pressed only while it can be.
    if (await act('mc-wnext').isEnabled()) await act('mc-wnext').click()
  }
  await act('mc-pass-ok').click()
  await card(0).and(pupil.page.locator('[data-state="mastered"]')).waitFor()
  expect(await stars()).toBe(before + 1)
})

test('and aloud, in a call that ends with the check', async () => {
  const { page, chat } = pupil
  // A single question keeps the call short enough for the one spoken sentence to finish the check.
  const asked = { no: 1, q: '哪条是斜边？', point: '斜边' }
  chat.when('【出题要求】', JSON.stringify({ questions: [asked] }))
  chat.when('【刚才问的与结果】', '记牢它。')
  await card(1).locator('[data-act="weak-mastered"]').click()
  const question = page.getByLabel('原题与作答').locator('p').first()
  // One line with a formula has nothing to scroll.
  expect(await question.evaluate((line) => line.scrollHeight - line.clientHeight)).toBe(0)
  await act('mc-tab-voice').click()
  await act('mc-vstart').click()
  // The pupil's own line appears once his speech has been heard, so the microphone must be open by
  // then.
  await page.locator('[role=log] [data-kind="me"]').waitFor()
  expect(await openDevices(page)).toEqual(['audio'])
  await act('mc-pass-ok').click()
  await card(1).and(page.locator('[data-state="mastered"]')).waitFor()
  // Passing the check has to end the call too and give the microphone back.
  expect(await openDevices(page)).toEqual([])
})
