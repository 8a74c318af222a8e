/*
 * Brings the report page into its states: an old talk, a fresh start, answers that run, fail or
 * are cut short, own questions and the logs. enter opens the page as it was left, and fresh also
 * clears the talk. Where the answer matters, chat.when lays it down first, under words that occur
 * in the question asked afterwards. Talks and own questions stay for the pictures that follow,
 * which is why some of them start with fresh.
 */
import type { Page } from 'playwright-core'
import type { Picture } from '.'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

async function enter(page: Page): Promise<void> {
  await act(page, 'nav-report').click()
  await act(page, 'report-title').waitFor()
}

async function fresh(page: Page): Promise<void> {
  await enter(page)
  // The page opens either with a talk to clear or with none. Waiting for one of the two keeps
  // isVisible, which does not wait, from looking too early.
  await act(page, 'report-first').or(act(page, 'report-clear')).waitFor()
  if (await act(page, 'report-clear').isVisible()) {
    await act(page, 'report-clear').click()
    // Clearing takes a second press on the same button. The delay is the time between pressing and
    // releasing the mouse.
    await act(page, 'report-clear').click({ delay: 50 })
  }
  await act(page, 'report-first').waitFor()
}

const preset = (page: Page, id: string) => page.locator(`[data-act="rp-side"] [data-id="${id}"]`)
/**
 * The send button is back once no answer is running, so its presence stands for the end of one.
 */
const idle = (page: Page) => act(page, 'rp-send').waitFor()

/** Higher than a page card begins. */
const CHART = `每天的错题画在下面，周四最多。

\`\`\`html
<svg viewBox="0 0 600 317" width="100%" role="img" aria-label="每天的错题数">
${['周一', '周二', '周三', '周四', '周五', '周六', '周日']
  .map((day, i) => {
    const wrong = [2, 3, 1, 5, 0, 2, 4][i]!
    return `  <text x="10" y="${i * 44 + 30}" font-size="16">${day}</text>
  <rect x="70" y="${i * 44 + 10}" width="${wrong * 80}" height="28" fill="#D64545"></rect>
  <text x="${80 + wrong * 80}" y="${i * 44 + 30}" font-size="16">${wrong} 道</text>`
  })
  .join('\n')}
</svg>
\`\`\``

export default [
  { name: 'talk', open: enter },
  { name: 'first', open: fresh },
  {
    name: 'answer',
    open: async (page) => {
      await fresh(page)
      await preset(page, 'subject').click()
      await idle(page)
      // The end of the answer is not the end of drawing, so the view gets a moment more.
      await page.waitForTimeout(800)
    },
  },
  {
    name: 'chart',
    open: async (page, { chat }) => {
      // The words are part of the question typed below. In the chart, Thursday's 5 mistakes make a
      // bar 400 wide with its label at 480, and the seventh row ends at 302 of the 317 in height.
      chat.when('画一张图', { text: CHART })
      await fresh(page)
      await act(page, 'rp-input').fill('各科的错题分布，画一张图给我看。')
      await act(page, 'rp-send').click()
      await idle(page)
      const card = page.locator('iframe').last()
      await card.scrollIntoViewIfNeeded()
      await page.waitForTimeout(800)
    },
  },
  {
    name: 'waiting',
    open: async (page, { chat }) => {
      chat.when('接下来两周', { text: '先说结论：', ending: 'stall' })
      await enter(page)
      await preset(page, 'plan').click()
      await page.getByText('先说结论').waitFor()
    },
  },
  {
    name: 'failed',
    open: async (page, { chat }) => {
      chat.when('断网了吗', { status: 503 })
      await enter(page)
      await act(page, 'rp-input').fill('断网了吗？')
      await act(page, 'rp-send').click()
      // The error can take longer to show than Playwright's usual 30 seconds, so the wait is given
      // a minute.
      await act(page, 'report-error').waitFor({ timeout: 60_000 })
    },
  },
  {
    name: 'cut',
    open: async (page, { chat }) => {
      // A finish of length means the model ran into its limit in the middle of the answer, and
      // that is what brings up report-go-on.
      chat.when('薄弱学科', { text: '这 30 天里，**数学**的错题最多，其次是物理。', finish: 'length' })
      await fresh(page)
      await preset(page, 'newWeak').click()
      await act(page, 'report-go-on').waitFor()
    },
  },
  {
    name: 'own',
    open: async (page) => {
      await enter(page)
      for (const [label, question] of [
        ['英语单词背了吗', '把这段时间英语的抄写和背诵作业列出来，说说背单词要不要加时间。'],
        ['周末怎么安排', '根据这周的错题，周末先复习哪两块？'],
      ] as const) {
        await act(page, 'rp-add').click()
        await act(page, 'rp-edit-label').fill(label)
        await act(page, 'rp-edit-question').fill(question)
        await act(page, 'rp-edit-save').click()
        // The label in the list shows that the question was saved; the next round presses rp-add
        // and needs the editor closed.
        await page.getByText(label).first().waitFor()
      }
      // The own questions stand at the end of the list, so it is scrolled down before the pointer
      // rests on the second of them.
      await act(page, 'rp-side-body').evaluate((body) => body.scrollTo(0, body.scrollHeight))
      await page.getByText('周末怎么安排').first().hover()
    },
  },
  {
    name: 'editor',
    open: async (page) => {
      await enter(page)
      await act(page, 'rp-add').click()
      await act(page, 'rp-edit-label').waitFor()
    },
  },
  {
    name: 'operations',
    open: async (page) => {
      await enter(page)
      await act(page, 'report-oplog').click()
      await act(page, 'op-table').waitFor()
    },
  },
  {
    name: 'questions',
    open: async (page) => {
      await enter(page)
      await act(page, 'report-qalog').click()
      await act(page, 'qa-table').waitFor()
    },
  },
  {
    name: 'folded',
    open: async (page) => {
      await enter(page)
      await act(page, 'rp-side-collapse').click()
    },
  },
] satisfies Picture[]
