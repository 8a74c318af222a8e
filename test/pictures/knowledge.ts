// The room in which a week is looked over. Last week has mathematics as one map already.
import type { Page } from 'playwright-core'
import type { Picture } from '.'
import type { Pupil } from '../app/pupil'

/**
 * Several elements may carry the same data-act, and Playwright refuses to press a locator that
 * matches more than one, so the first match is taken.
 */
const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()
/**
 * The map is drawn after the press that asks for it, so its root element is the sign that there is
 * something to look at.
 */
const drawn = (page: Page) => page.locator('me-root').waitFor()

/**
 * Without a subject the room stays as it opens, and with lastWeek false so does the week. The week
 * buttons are counted from zero, so nth(1) is the second of them.
 */
async function enter(page: Page, subject?: string, lastWeek = true): Promise<void> {
  await page.getByRole('button', { name: '盘一盘' }).click()
  await drawn(page)
  if (subject) await page.locator(`[data-subject="${subject}"]`).click()
  if (lastWeek) await page.locator('[data-act="kbv-week"]').nth(1).click()
}

/** Asks for the map of last week's English; the stand-in does with it what `reply` says. */
async function merge(
  page: Page,
  { chat }: Pupil,
  reply: Parameters<Pupil['chat']['when']>[1],
): Promise<void> {
  chat.when('这是【英语】', reply)
  await enter(page, '英语')
  await act(page, 'kbv-merge').click()
}

async function favorites(page: Page): Promise<void> {
  await enter(page)
  await act(page, 'kbv-favorites').click()
  // A selector list matches in document order, so this presses whichever comes first in a
  // favorite, its heading or a button.
  await page.locator('[data-act="kbv-fav"] h3, [data-act="kbv-fav"] button').first().click()
  await drawn(page)
}

export default [
  { name: 'all', open: (page) => enter(page, undefined, false) },
  { name: 'subject', open: (page) => enter(page, '英语') },
  {
    name: 'merging',
    // The long text fills the view while the stalled ending keeps the merge from finishing, so the
    // picture catches it under way.
    open: (page, pupil) => merge(page, pupil, { text: '# 英语 · 上周\n'.repeat(30), ending: 'stall' }),
  },
  {
    name: 'merge-failed',
    open: async (page, pupil) => {
      await merge(page, pupil, { status: 503 })
      await act(page, 'kbv-merge-error').waitFor()
    },
  },
  {
    name: 'merged',
    open: async (page) => {
      await enter(page, '数学')
      await act(page, 'kbv-merged').click()
    },
  },
  {
    name: 'asked',
    open: async (page) => {
      await enter(page, '英语')
      await page.locator('me-tpc', { hasText: '一般过去时' }).first().click()
      await act(page, 'sel-ask').click()
      await act(page, 'kb-send').click()
      await page.locator('[data-act="kb-speak"]').first().waitFor()
    },
  },
  { name: 'favorite', open: favorites },
  {
    name: 'rename',
    open: async (page) => {
      await favorites(page)
      await act(page, 'kbv-fav-rename').click()
    },
  },
  {
    name: 'empty',
    open: async (page) => {
      await enter(page, undefined, false)
      // Biology is younger than the oldest week.
      await page.locator('[data-act="kbv-week"]').last().click()
      // The subject is pressed after the week here, the other way round than in enter, because the
      // picture is about this subject within the oldest week.
      await page.locator('[data-subject="生物"]').click()
      await act(page, 'kbv-empty').waitFor()
    },
  },
  {
    name: 'done',
    open: async (page, pupil) => {
      await merge(
        page,
        pupil,
        '```markmap\n# 英语\n## Unit 3\n- Could you please 的用法\n## 时态\n- 一般过去时\n```',
      )
      await act(page, 'kbv-merge-show').waitFor()
    },
  },
] satisfies Picture[]
