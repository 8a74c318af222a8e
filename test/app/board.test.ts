/*
 * Works through the board of a homework: its text, its outline and exercises, the report, the list
 * of mistakes and the search. One pupil and one page serve all tests, and each test picks the
 * homework it needs first. What the exercises hold is compared as the HTML inside their frame,
 * which shows whether the pupil's answers outlast a change of tab or room.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { startPupil, type Pupil } from './pupil'

let pupil: Pupil
let page: Page
beforeAll(async () => {
  pupil = await startPupil()
  page = pupil.page
})

const act = (name: string) => page.locator(`[data-act="${name}"]`).first()
const pick = (id: string) => page.locator(`[data-assign="${id}"]`).getByRole('heading').click()

test('a pupil corrects the text of a homework and lets its outline be written', async () => {
  const { ids } = pupil
  await pick(ids.physics)
  await act('content-edit').click()
  const text = await act('content-edit-area').inputValue()
  // Adds a line to the text that is there, so the rest of the homework stays as it was.
  await act('content-edit-area').fill(`${text}\n9. 老师补充：水的密度是多少？`)
  await act('content-edit-save').click()
  await act('content-card-body').getByText('老师补充').waitFor()

  await act('board-next').click()
  await act('gen-map').getByRole('button', { name: '手动生成' }).click()
  // These are written along with the outline; the steps below open the list and the exercises.
  for (const key of ['brief', 'list', 'practice']) await act(`confirm-check-${key}`).check()
  await act('confirm-ok').click()
  // The new material appears by itself, and the button can be pressed again.
  await page.locator('me-root').waitFor()
  await expect.poll(() => act('regen-map').getAttribute('data-busy')).toBe('0')
  await act('kb-tab-preview').click()
  await page.frameLocator('iframe').getByText('密度课后练习 · 知识清单').waitFor()
  await act('kb-tab-practice').click()
  await act('practice-tab-quiz').click()
  const quiz = page.frameLocator('[data-act="practice-pane-quiz"] iframe')
  const content = () => quiz.locator('body').innerHTML()
  await quiz.getByRole('button').first().waitFor()
  // Taken once a button is there, since an empty frame would differ from anything.
  const untouched = await content()
  await quiz.getByRole('button').first().click()
  const left = await content()
  // If the click changed nothing, the comparisons below would hold even for exercises that had
  // been reset.
  expect(left).not.toBe(untouched)
  // The exercises wait while the pupil looks something up.
  await act('kb-tab-map').click()
  await page.locator('me-root').waitFor()
  await act('kb-tab-practice').click()
  // Polled, because the frame may need a moment to show its content again after the change of tab.
  await expect.poll(content).toBe(left)
  await act('nav-chat').click()
  await act('chat-title').waitFor()
  await act('nav-home').click()
  await quiz.getByRole('button').first().waitFor()
  // Compared at once and not polled: when the buttons are back, the pupil's answer has to be there
  // with them.
  expect(await content()).toBe(left)
})

test('the report jumps to the question that went wrong, and the summary lists it', async () => {
  await pick(pupil.ids.math)
  await act('board-tab-lesson').click()
  await page.locator('[data-act="lecture-nav-item"][data-no="5"]').click()
  await page.locator('[data-pane="lesson"] [data-locate="1"]').waitFor()

  // The main button leads to handing in, which comes first.
  await act('board-tab-weak').click()
  const wrong = page.locator('[data-act="weak-wrong"]')
  await expect.poll(() => wrong.count()).toBe(3)
  await wrong.first().locator('[data-act="weak-ignore"]').click()
  // Asks the store how many mistakes are set aside. The list on the page could lose a row without
  // anything being saved.
  const states = () =>
    page.evaluate(async () => (await window.veskoAPI!.listWrongItems!({ state: 'ignored' })).length)
  await expect.poll(states).toBe(1)

  // The tab stays when the pupil looks at another homework that has it.
  await pick(pupil.ids.recite)
  await expect.poll(() => act('board-tab-weak').getAttribute('aria-selected')).toBe('true')
})

test('whoever searches a long list still sees his words when it has moved to the first hit', async () => {
  await pick(pupil.ids.math)
  await act('board-tab-map').click()
  await act('kb-tab-preview').click()
  // Until the frame has grown it scrolls by itself, and the window doesn't have to.
  const text = page.frameLocator('iframe:visible').getByText('逆定理').first()
  // Runs inside the frame, so `document` and `innerHeight` are the frame's own. Once its content
  // is no higher than the frame, only the window around it can scroll.
  const isWhole = () => document.documentElement.scrollHeight <= innerHeight
  await expect.poll(() => text.evaluate(isWhole)).toBe(true)
  await act('board-find-input').fill('逆定理')
  // A negative top means that the section has been scrolled past the upper edge. The point five
  // pixels inside the field must then belong to the field itself, which fails when it is out of
  // sight or something lies over it.
  const isSeenAbove = (field: Element) => {
    const { left, top } = field.getBoundingClientRect()
    const hasMoved = field.closest('section')!.getBoundingClientRect().top < 0
    return hasMoved && document.elementFromPoint(left + 5, top + 5) === field
  }
  await expect.poll(() => act('board-find-input').evaluate(isSeenAbove)).toBe(true)
})
