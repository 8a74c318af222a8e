/*
 * Opens the book of wrong items in various states: filtered, folded, empty, refused, or with its
 * graph of causes. Most entries go through `book`, which opens the list and then runs a few more
 * steps. The others first change something outside the list, such as the data folder or the stored
 * items, or start from the assignment's tab.
 */
import { mkdirSync, rmdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import type { Picture } from '.'
import { openTab } from './board'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

async function openBook(page: Page): Promise<void> {
  await act(page, 'nav-wrong').click()
  await act(page, 'wb-item').waitFor()
}

/**
 * Without `more` the picture is the plain list. The steps in `more` can count on at least one
 * visible item, because `openBook` waits for it first.
 */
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
    // The range starts on 10 March and ends on 1 March, so no date can lie within it.
    await act(page, 'wb-date-from').fill('2026-03-10')
    await act(page, 'wb-date-to').fill('2026-03-01')
    await act(page, 'wb-empty').waitFor()
  }),
  // Mistakes of one week alone have no bars.
  book('week', (page) =>
    page.locator('[data-act="wbc-trend-bar"], [data-act="wbc-trend-note"]').first().click(),
  ),
  {
    name: 'refused',
    open: async (page, { app }) => {
      await openBook(page)
      // Nothing can be written where a folder lies in the way.
      const inTheWay = join(app.dataDir, 'users/u_default/wrongbook/index.json.tmp')
      // Not recursive, so the wrongbook folder must exist and this one must not, or the call
      // throws.
      mkdirSync(inTheWay)
      await act(page, 'wb-ignore').click()
      await act(page, 'wb-err').waitFor()
      // Removed after the error has shown; earlier, the write could still succeed.
      rmdirSync(inTheWay)
    },
  },
  {
    name: 'causes',
    open: async (page, pupil) => {
      await openTab(page, pupil, 'math', 'weak')
      await act(page, 'weak-graph-open').click()
      await act(page, 'wg-svg').waitFor()
    },
  },
  {
    // A marking of earlier days, which left a whole map with formulas.
    name: 'causes-whole',
    open: async (page) => {
      // The function runs inside the browser page, so it can't use anything from this module;
      // `pit` and `graph` are therefore defined within it.
      await page.evaluate(async () => {
        const [item] = await window.veskoAPI!.listWrongItems!()
        const pit = (name: string, ...causes: string[]) => ({ name, causes })
        const graph = [
          {
            kp: '勾股定理 $a^2+b^2=c^2$',
            pits: [
              pit('没先找直角，就急着代公式', '把最长的那条边当成了直角边', '看到两个数就相减'),
              pit('半径和直径混用', '题目给的是半径，底面横着穿过的是直径 $d=2r$'),
            ],
            causes: [],
          },
          {
            kp: '平方根估算',
            pits: [pit('开方后忘了按要求取近似值', '没有圈出“精确到”')],
            causes: ['计算太赶'],
          },
        ]
        // The first item serves as a template. The fields after the spread override its own, and
        // the suffix keeps the new id apart from the original.
        const id = `${item!.assignmentId}-w09`
        await window.veskoAPI!.addWrongItems!([
          { ...item!, id, question: '第1题', createdAt: Date.now(), state: 'open', graph },
        ])
      })
      await openBook(page)
      await act(page, 'wb-graph-open').click()
      await act(page, 'wg-svg').waitFor()
      await act(page, 'wg-summary-input').fill('我把半径当成了直径，下次先在图上标出直角。')
    },
  },
] satisfies Picture[]
