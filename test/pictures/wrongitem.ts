/*
 * Opens the window about one wrong item, either to learn from it or to prove it mastered, and
 * leads it to the state to be shown. The small helpers return steps, functions of the page and the
 * pupil, which `about` runs one after another once the window is open. Order matters both within a
 * picture and in the list: devices must be gone before the voice check starts, and chat replies
 * set by `when` must be there before the press that asks for them.
 */
import type { Page } from 'playwright-core'
import type { Picture } from '.'
import type { Pupil } from '../app/pupil'
import { openTab } from './board'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()
/**
 * Returns a step instead of clicking at once. The click waits up to a minute for its button, so a
 * step that follows slow work needs no wait of its own.
 */
const press = (name: string) => (page: Page) => act(page, name).click({ timeout: 60_000 })
const seen = (selector: string) => (page: Page) => page.locator(selector).first().waitFor({ timeout: 60_000 })
/**
 * The prefix match allows for a suffix after the name. Without `first()`, Playwright demands that
 * exactly one element matches, so two inputs at once would throw.
 */
const write = (text: string) => (page: Page) => page.locator('[data-act^="mc-wq-input"]').fill(text)
const submit = (page: Page) => page.locator('[data-act^="mc-wq-submit"]').click()
const judged = seen('[data-act="mc-wq-result"]')

const noDevices = (page: Page) =>
  page.evaluate(() => {
    // Replaces the function in the loaded page, with the error name that browsers give when no
    // device is found. It has to run before `mc-vstart` is pressed, and a reload undoes it.
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('', 'NotFoundError'))
  })

/**
 * The result is `unknown` so that a step may return a promise or nothing; `about` awaits it either
 * way.
 */
type Step = (page: Page, pupil: Pupil) => unknown

/** A window about the first wrong item of today's mathematics, after some steps. */
const about = (name: string, opener: 'weak-master-open' | 'weak-mastered', ...steps: Step[]): Picture => ({
  name,
  open: async (page, pupil) => {
    await openTab(page, pupil, 'math', 'weak')
    await act(page, opener).click()
    // One at a time, since each step relies on what the one before left on the page.
    for (const step of steps) await step(page, pupil)
    await page.waitForTimeout(800)
  },
})
const learn = (name: string, ...steps: Step[]) => about(name, 'weak-master-open', ...steps)
const check = (name: string, ...steps: Step[]) => about(name, 'weak-mastered', ...steps)

const finished = seen('[data-act="wm-regen"]')
/**
 * Three steps to spread into a list: fill in, hand in, wait for the result. The next question
 * needs `mc-wnext` in between.
 */
const answered = (text: string) => [write(text), submit, judged] as const

export default [
  learn('solve', finished),
  learn('knowledge', finished, press('wm-tab-knowledge'), finished),
  learn('ask', press('wm-ask-open')),
  learn('drill', finished, press('wm-tab-drill'), seen('[data-act="wm-q"]')),
  learn(
    'drill-checked',
    press('wm-tab-drill'),
    press('wm-q-reveal'),
    press('wm-q-right'),
    press('wm-q-reveal'),
    (page) => page.locator('[data-act="wm-q-wrong"]').nth(1).click(),
  ),
  check('written', seen('[data-act="mc-wq"]')),
  check(
    'written-judged',
    seen('[data-act="mc-wq"]'),
    ...answered('勾股定理：两条直角边的平方和等于斜边的平方'),
  ),
  check(
    'written-passed',
    seen('[data-act="mc-wq"]'),
    ...answered('两条直角边的平方和等于斜边的平方'),
    press('mc-wnext'),
    ...answered('先求出底面直径 6 cm'),
    press('mc-wnext'),
    ...answered('$\\sqrt{8^2+6^2}=10$'),
    press('mc-wnext'),
    ...answered('直角边 6 和 8，斜边 10'),
  ),
  check(
    'written-slip',
    seen('[data-act="mc-wq"]'),
    ...answered('两条直角边的平方和等于斜边的平方'),
    press('mc-wnext'),
    ...answered('忘了'),
    press('mc-wnext'),
    ...answered('$\\sqrt{8^2+6^2}=10$'),
    press('mc-wnext'),
    ...answered('直角边 6 和 8，斜边 10'),
  ),
  check(
    'written-failed',
    seen('[data-act="mc-wq"]'),
    ...answered('不会'),
    press('mc-wnext'),
    ...answered('忘了'),
    press('mc-wnext'),
    ...answered('先找斜边'),
    press('mc-wnext'),
    ...answered('直角边 6 和 8，斜边 10'),
  ),
  check('voice-idle', press('mc-tab-voice')),
  check('voice-wait', press('mc-tab-voice'), press('mc-vstart'), seen('[data-act="mc-countdown"]')),
  check(
    'voice-failed',
    press('mc-tab-voice'),
    press('mc-vstart'),
    ...Array.from({ length: 4 }, () => (page: Page) => act(page, 'mc-skip').click({ timeout: 60_000 })),
    seen('[data-act="mc-result"]'),
  ),
  check(
    'voice-deaf',
    press('mc-tab-voice'),
    noDevices,
    press('mc-vstart'),
    seen('[data-act="mc-countdown"]'),
  ),
  check(
    'voice-left',
    press('mc-tab-voice'),
    noDevices,
    press('mc-vstart'),
    seen('[data-act="mc-countdown"]'),
    async (_, { app }) => {
      // The id is read while the window is open, because closing and showing it again both need
      // it.
      const { id } = await app.window()
      await app.control.closeWindow(id)
      await app.control.showWindow(id)
    },
    seen('[role="alert"]'),
  ),
  check(
    'written-photo',
    (page) => page.locator('[data-act^="mc-wq-capture"]').click(),
    press('mc-cap-take'),
    press('mc-cap-done'),
    seen('[data-act="mc-wq"] img'),
  ),
  // These let requests fail or hang, so they come last.
  learn(
    'writing',
    finished,
    (_, { chat }) =>
      chat.when('你是给学生讲题的辅导老师', {
        text: '## 一、这道题在问什么\n杯子里斜放的吸管，最长能有多长。\n\n## 二、题目给了什么',
        ending: 'stall',
      }),
    press('wm-regen'),
    seen('[data-act="wm-para"]'),
  ),
  learn(
    'failed',
    finished,
    press('wm-tab-drill'),
    finished,
    (_, { chat }) => chat.when('你是出题老师', { status: 503 }),
    press('wm-regen'),
    seen('[data-act="wm-state"][data-bad]'),
  ),
  check(
    'unset',
    seen('[data-act="mc-wq"]'),
    press('modal-close'),
    (_, { chat }) => chat.when('【出两个部分】', '好的'),
    press('weak-mastered'),
    seen('[role="alert"]'),
  ),
] satisfies Picture[]
