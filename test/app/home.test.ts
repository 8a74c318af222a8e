/*
 * Works through the home page as a pupil does: choosing days and cards, editing and removing
 * homework, drawing prizes, retrying failed work and scrolling a very long day. The tests act on
 * the page and then compare it with the records or the reward ledger read through the page's API.
 * They share one page and run in order, so a test that resizes the window or opens a dialog
 * restores the page for the next.
 */
import { beforeAll, expect, test } from 'vitest'
import type { Locator, Page } from 'playwright-core'
import { calendarDay } from './calendar'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

let pupil: Pupil
let page: Page

const act = (name: string): Locator => page.locator(`[data-act="${name}"]`)
const card = (id: string): Locator => page.locator(`[data-act="s-card"][data-assign="${id}"]`)
/**
 * Lists the homework of the cards in the order of the page.
 */
const cards = (): Promise<string[]> =>
  page
    .locator('[data-act="s-card"]')
    .evaluateAll((all) => all.map((one) => (one as HTMLElement).dataset.assign ?? ''))
const stored = (id: string) => page.evaluate((one) => window.veskoAPI!.getAssignment!(one), id)

beforeAll(async () => {
  pupil = await startPupil()
  page = pupil.page
  // The tests may start once the list has been filled.
  await card(pupil.ids.math).waitFor()
})

test('an afternoon with the keyboard alone: another day, another card, its subject, and away with it', async () => {
  const { ids } = pupil
  const yesterday = (await stored(ids.sprouts))!.date
  await (await calendarDay(page, yesterday)).press('Enter')
  await card(ids.sprouts).waitFor()
  await card(ids.sprouts).locator('h3 button').press('Enter')
  // `until` takes a count of 0 as not yet and 1 as an answer.
  await until('the card to be chosen', () => card(ids.sprouts).locator('h3 button[aria-current]').count())

  await card(ids.sprouts).getByText('生物', { exact: true }).press('Enter')
  const title = page.getByRole('dialog').getByLabel('标题')
  await title.fill('绿豆观察（改）')
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).press('Enter')
  // The title is looked up in the store, not on the card, so this waits until the change is really
  // saved.
  await until('the new title', async () => (await stored(ids.sprouts))?.title === '绿豆观察（改）')

  await card(ids.sprouts).locator('[data-act="remove"]').press('Enter')
  await act('confirm-ok').press('Enter')
  await until('the card to be gone', async () => !(await cards()).includes(ids.sprouts))
  expect(await stored(ids.sprouts)).toBeNull()
})

test('zoomed in the smallest window, the top bar keeps everything in reach and the wheel gives the focus back', async () => {
  await page.setViewportSize({ width: 720, height: 467 })
  const settings = (await act('open-settings').boundingBox())!
  // The right edge of the button is its left edge plus its width: at 680 with a width of 32 it
  // ends at 712, within the 720.
  expect(settings.x + settings.width).toBeLessThanOrEqual(720)
  await page.locator('[data-act="s-card"] h3 button').first().press('Enter')
  await act('board-ask').waitFor()
  await act('open-reward').press('Enter')
  await act('reward-dialog').waitFor()
  await page.keyboard.press('Escape')
  // The focus is read only after the dialog has left the page, since it goes back to the button on
  // closing.
  await act('reward-dialog').waitFor({ state: 'detached' })
  expect(await act('open-reward').evaluate((stars) => stars === document.activeElement)).toBe(true)
  await page.setViewportSize({ width: 1280, height: 820 })
})

test('a double click draws one prize, pays for one, and marks one as handed over', async () => {
  // A day that is settled stays as it is, and the answer comes after what was asked for before.
  const ledger = () => page.evaluate(() => window.veskoAPI!.rewardSettle!('2020-01-01', 50, false))
  const before = await ledger()
  await act('open-reward').press('Enter')
  // The prize is drawn while the second half is still held down.
  await act('reward-spin').dblclick({ delay: 200 })
  await page.getByText('再抽一次').waitFor()
  // One draw costs 10, so a second one would show as 20 less.
  expect((await ledger()).balance).toBe(before.balance - 10)

  await act('reward-tab-history').click()
  await act('reward-redeem').first().dblclick({ delay: 200 })
  await act('reward-unredeem').waitFor()
  // A prize that is handed over carries `redeemedAt`; two of them would mean that the second click
  // reached the next prize.
  expect((await ledger()).ledger.spins.filter(({ redeemedAt }) => redeemedAt)).toHaveLength(1)
  await page.keyboard.press('Escape')
})

test('work that failed is tried again from its card', async () => {
  const { ids } = pupil
  await (await calendarDay(page, (await stored(ids.preview))!.date)).click()
  await card(ids.preview).locator('[data-act="retry-job"]').click()
  // The comparison makes an answer out of none left: a bare count of 0 would be taken for not yet.
  await until(
    'the failure to be gone',
    async () => (await card(ids.preview).locator('[data-act="retry-job"]').count()) === 0,
  )
})

test('two hundred pieces of homework on one day scroll without redrawing a card', async () => {
  const first = (await stored(pupil.ids.math))!
  await page.evaluate(async (like) => {
    const add = (_: unknown, at: number) => {
      // Numbers are filled up to two digits and never cut: the first piece ends in 01, the last in
      // 200.
      const id = `a20260301-${String(at + 1).padStart(2, '0')}`
      const title = `第 ${at + 1} 份作业`
      return window.veskoAPI!.upsertAssignment!({ ...like, id, date: '2026-03-01', title })
    }
    await Promise.all(Array.from({ length: 200 }, add))
  }, first)
  // The records were written past the list, so the window is told that it has the focus again
  // before the day is opened.
  await page.evaluate(() => dispatchEvent(new Event('focus')))
  await (await calendarDay(page, '2026-03-01')).click()
  // It is enough that the last card is in the document, and this shows that the whole day is there
  // before the scrolling is watched.
  await card('a20260301-200').waitFor({ state: 'attached' })

  const redrawn = await page.evaluate(async () => {
    const list = document.querySelector('[data-act="s-card"]')!.parentElement!
    let changes = 0
    const observer = new MutationObserver((records) => (changes += records.length))
    observer.observe(list, { subtree: true, childList: true, attributes: true, characterData: true })
    list.scrollTop = list.scrollHeight
    // The first frame handles the scrolling, and the second begins when the first has been drawn,
    // so changes caused by it are counted.
    await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))
    observer.disconnect()
    // Without real scrolling, no changes would prove nothing; more than 5000 pixels shows that the
    // list did move.
    return { changes, atEnd: list.scrollTop > 5000 }
  })
  expect(redrawn).toEqual({ changes: 0, atEnd: true })
})
