import type { Page } from 'playwright-core'
import type { Picture } from '.'
import { openTab } from './board'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

async function openBook(page: Page): Promise<void> {
  await act(page, 'nav-wrong').click()
  await act(page, 'wb-item').waitFor()
}

const book = (name: string, more: (page: Page) => Promise<void> = async () => {}): Picture => ({
  name,
  open: async (page) => {
    await openBook(page)
    await more(page)
  },
})

export default [
  book('open'),
  book('all', async (page) => {
    await act(page, 'wb-state').click()
    await page.locator('[data-act="wb-item"][data-state="mastered"]').first().scrollIntoViewIfNeeded()
  }),
  book('source', async (page) => {
    await act(page, 'wb-state').click()
    await act(page, 'wbc-source-row').click()
  }),
  book('folded', (page) => act(page, 'wbc-fold').click()),
  book('nothing', async (page) => {
    await act(page, 'wbc-fold').click()
    await act(page, 'wb-search').fill('鸡兔同笼')
    await act(page, 'wb-date-from').fill('2026-03-10')
    await act(page, 'wb-date-to').fill('2026-03-01')
    await act(page, 'wb-empty').waitFor()
  }),
  {
    name: 'causes',
    open: async (page, pupil) => {
      await openTab(page, pupil, 'math', 'weak')
      await act(page, 'weak-graph-open').click()
      await act(page, 'wg-svg').waitFor()
    },
  },
] satisfies Picture[]
