/*
 * Works through the room of knowledge maps as a pupil would: merging a week's days, asking about a
 * map, keeping it, moving between map and homework, and drawing a very large one. Answers of the
 * model are laid down with `chat.when` before the page asks, and `chat.asks` shows afterwards what
 * it was sent. Results are looked for on the page, through `window.veskoAPI` and in the files of
 * the data folder. The tests build on each other: the map merged in the first is asked about in
 * the second and renamed and removed in the third.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import type { Locator, Page } from 'playwright-core'
import type { KbSession } from '../../common/records/conversation'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

let pupil: Pupil
let page: Page
/**
 * `first()` is needed because Playwright refuses to click a locator that matches several elements.
 */
const act = (name: string): Locator => page.locator(`[data-act="${name}"]`).first()
const subject = (name: string) => page.locator(`[data-act="kbv-subject"][data-subject="${name}"]`)
/**
 * `hasText` matches a part of the text, so a few words of a long node are enough.
 */
const node = (text: string) => page.locator('me-tpc', { hasText: text }).first()
/**
 * Asks the application for its list and not the screen, so it tells what has been stored for a
 * week.
 */
const merged = () =>
  page.evaluate(async () =>
    (await window.veskoAPI!.listKb!()).filter(({ scope }) => scope === 'week').map(({ subject }) => subject),
  )

/** Answers what the model was told beside the question. */
async function ask(text: string, answer: string): Promise<string> {
  // The answer has to be known before the question is sent. Waiting for it on the page also makes
  // sure that the request is recorded by the time it is looked up.
  pupil.chat.when(text, answer)
  await act('kb-input').fill(text)
  await act('kb-send').click()
  await act('kb-msgs').getByText(answer).waitFor()
  // The first request with this very text counts, so each question should be worded differently
  // from those before it.
  return pupil.chat.asks.find(({ user }) => user === text)!.system
}

beforeAll(async () => {
  pupil = await startPupil()
  page = pupil.page
  await page.getByRole('button', { name: '盘一盘' }).click()
  // `nth` counts from zero, so this is the second week in the list.
  await page.locator('[data-act="kbv-week"]').nth(1).click()
})

test('the days of a subject become one map, after one try that is stopped and one that fails', async () => {
  const { chat } = pupil
  await subject('英语').click()
  // The answer breaks off without ending, which leaves the merge running until it is stopped.
  chat.when('这是【英语】', { text: '# 英语\n## 写到一半', ending: 'stall' })
  // A double press begins it and doesn't end it.
  await act('kbv-merge').dblclick()
  // Marks, blanks and the line break count too: 4 characters for the first heading, 1 for the
  // break and 7 for the second make 12.
  await act('kbv-merging').getByText('已经写了 12 字').waitFor()
  await node('一般过去时').waitFor()
  await act('kbv-merge-stop').click()
  // The merge button has to be back before the next try can be started.
  await act('kbv-merge').waitFor()
  // A plain sentence holds no map, so this try has to end in the error while the map of the days
  // stays in place.
  chat.when('这是【英语】', '我不太明白你的意思。')
  await act('kbv-merge').click()
  await act('kbv-merge-error').getByText('老师这次没有答完整').waitFor()
  await node('一般过去时').waitFor()
  // Neither the stopped nor the failed try may have stored anything for 英语; only the map that 数学
  // already had is listed.
  expect(await merged()).toEqual(['数学'])

  chat.when(
    '这是【英语】',
    '```markmap\n# 英语这一周\n## 时态\n- 过去的事用过去式\n## 礼貌\n- Could you please\n```',
  )
  await act('kbv-merge').click()
  // It takes nothing out of the pupil's sight while he reads.
  await act('kbv-merge-show').waitFor()
  await node('一般过去时').waitFor()
  await act('kbv-merge-show').click()
  await node('过去的事用过去式').waitFor()
  expect(await page.getByText('点图上作业的标题').count()).toBe(0)
})

test('two subjects are asked about in the same week, each in its own conversation', async () => {
  await node('过去的事用过去式').click()
  await act('sel-ask').click()
  expect(await act('kb-input').inputValue()).toContain('里的「过去的事用过去式」，我有点没懂。')
  // The column takes room from the map, which is small enough to be read as a whole beside it.
  await until('the whole map', () =>
    page.locator('[data-layout]').evaluate((stage) => {
      // The column must leave the map less than 70% of the window's width, and no node may stick
      // out of its stage to the left or right.
      const { left, right } = stage.getBoundingClientRect()
      const nodes = [...stage.querySelectorAll('me-tpc')].map((one) => one.getBoundingClientRect())
      return right < innerWidth * 0.7 && nodes.every((node) => node.left >= left && node.right <= right)
    }),
  )
  // Filling the box replaces the question that was prepared in it. The model must be told of the
  // merged map on show, in which 不规则动词 doesn't occur.
  const asked = await ask('过去式怎么变', '先看动词的结尾。')
  expect(asked).toContain('过去的事用过去式')
  expect(asked).not.toContain('不规则动词')

  await subject('数学').click()
  await act('kbv-merged').click()
  await node('勾股定理').waitFor()
  expect(await act('kb-msgs').textContent()).not.toContain('先看动词的结尾。')
  await ask('斜边在哪里', '直角对着的那条边。')
  await subject('英语').click()
  await act('kb-msgs').getByText('先看动词的结尾。').waitFor()
  expect(await act('kb-msgs').textContent()).not.toContain('直角对着的那条边。')

  // The dot in the pattern stands for any single character, a path separator of either kind
  // included. Each file is reduced to its subject and its last message, and sorting makes the
  // order independent of the folder's.
  const stored = () =>
    readdirSync(pupil.app.dataDir, { recursive: true, encoding: 'utf8' })
      .filter((file) => /kb.kbweek/.test(file))
      .map((file) => JSON.parse(readFileSync(join(pupil.app.dataDir, file), 'utf8')) as KbSession)
      .map(({ assignmentId, messages }) => [assignmentId.split(':')[1], messages.at(-1)?.text])
      .sort()
  const both = [
    ['数学', '直角对着的那条边。'],
    ['英语', '先看动词的结尾。'],
  ]
  // Arrays are equal only to themselves, so their JSON is compared; by character code 数学 sorts
  // before 英语.
  await until('both conversations to be stored', () => JSON.stringify(stored()) === JSON.stringify(both))
  await page.keyboard.press('Escape')
  await until(
    'the count of what was said',
    async () => (await act('kbv-ask').getAttribute('data-said')) === '2',
  )
})

test('a map is kept, renamed, found again and removed', async () => {
  await act('mindmap-fav').click()
  await page.getByText('已收藏到「盘一盘 · 其他收藏」').waitFor()
  await act('kbv-favorites').click()
  const kept = page.locator('[data-act="kbv-fav"]', { hasText: '英语' })
  const names = () => page.locator('[data-act="kbv-fav"] [data-pick]').allTextContents()
  await kept.locator('[data-act="kbv-fav-rename"]').click()
  // A blank name closes the dialog as well but changes nothing, as the pattern for the old name
  // shows below.
  await act('kbv-rename-name').fill(' ')
  await act('kbv-rename-name').press('Enter')
  await until('the dialog to close', async () => !(await act('kbv-rename').count()))
  expect((await names())[0]).toMatch(/^英语 .* 总图$/)
  await kept.locator('[data-act="kbv-fav-rename"]').click()
  await act('kbv-rename-name').fill('时态复习')
  await act('kbv-rename-ok').click()
  await until('the new name', async () => (await names())[0] === '时态复习')

  // Leaving the room and coming back shows that the new name was kept and not just drawn.
  await page.getByRole('button', { name: '聊一聊' }).click()
  await page.getByRole('button', { name: '盘一盘' }).click()
  await act('kbv-favorites').click()
  await page.getByText('时态复习').click()
  await node('过去的事用过去式').waitFor()
  // The next one lies under the second press.
  await page.locator('[data-act="kbv-fav-remove"]').first().dblclick()
  // If both presses had counted, none would be left.
  await until('one to be gone', async () => (await names()).length === 1)
  // The removed map was the one on show, so the hint to choose one takes its place.
  await page.getByText('从左侧选择一个收藏，查看它的导图。').waitFor()
})

test('the heading of a day opens its homework, from the large map too, and Escape closes one thing at a time', async () => {
  await subject('英语').click()
  await page.locator('[data-act="kbv-week"]').nth(1).click()
  const board = page.locator('[data-board]')
  await node('怎样请别人帮忙').click()
  await board.waitFor()
  expect(await board.getAttribute('data-board')).toBe(pupil.ids.requests)
  await page.keyboard.press('Escape')
  await until('the board to close', async () => !(await board.count()))

  await act('kbv-all').click()
  await act('kbv-ask').click()
  await act('mindmap-fullscreen').click()
  const viewer = act('cf-window')
  // The measured width includes the zoom, `offsetWidth` doesn't, so the quotient is the zoom
  // itself: 70 over 100 gives 0.7, which would do.
  const scale = await viewer
    .locator('me-root')
    .evaluate((root: HTMLElement) => root.getBoundingClientRect().width / root.offsetWidth)
  expect(scale).toBeGreaterThan(0.6)
  await viewer.getByPlaceholder('按知识点名字找').fill('用量筒测石块')
  await viewer.locator('me-tpc', { hasText: '用量筒测石块的体积' }).click()
  await until('the other board', async () => (await board.getAttribute('data-board')) === pupil.ids.cylinder)
  await page.keyboard.press('Escape')
  await act('mindmap-fullscreen').click()
  await viewer.waitFor()
  // Counts the three layers from the top down: large map, conversation, room. All open gives
  // [1,1,1], and each Escape may turn just one more of them into 0.
  const open = async () => Promise.all([viewer, act('kb-ask-dock'), act('kbv-ask')].map((one) => one.count()))
  for (const left of [
    [0, 1, 1],
    [0, 0, 1],
    [0, 0, 0],
  ]) {
    await page.keyboard.press('Escape')
    // Waiting after each press shows that one press closed one layer before the next is sent.
    await until(`${left} to be left`, async () => JSON.stringify(await open()) === JSON.stringify(left))
  }

  // A conversation that went with its map is not there to be closed.
  await page.getByRole('button', { name: '盘一盘' }).click()
  // Biology is younger than the oldest week.
  await page.locator('[data-act="kbv-week"]').last().click()
  // The conversation opens beside a map and then loses it to a subject without one. A single
  // Escape must now close the room.
  await act('kbv-ask').click()
  await subject('生物').click()
  await act('kbv-empty').waitFor()
  await page.keyboard.press('Escape')
  await until('the room to close', async () => !(await act('kbv-ask').count()))
})

test('a large map in a small window is drawn without styling the page for each of its branches', async () => {
  await page.setViewportSize({ width: 1080, height: 700 })
  // Nine points in each of 30 sections, with the sections and the root, make 270 + 30 + 1 = 301
  // nodes, most of them with a formula.
  const points = Array.from({ length: 9 }, (_, i) => `- 由 $F_${i}=ma$ 可知`).join('\n')
  const parts = Array.from({ length: 30 }, (_, i) => `## 第${i}节\n${points}\n`)
  await page.evaluate((code) => window.veskoAPI!.addFavorite!(code, '大图'), `# 力\n${parts.join('')}`)
  await page.getByRole('button', { name: '盘一盘' }).click()
  await act('kbv-favorites').click()
  // `RecalcStyleCount` is a running total, so only the difference between two readings tells what
  // drawing the map has cost.
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable')
  const styled = async () => {
    const { metrics } = await devtools.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'RecalcStyleCount')!.value
  }
  const before = await styled()
  await page.getByText('大图', { exact: true }).click()
  // The last section being there means that the map has been built to its end.
  await node('第29节').waitFor()
  // Fewer than 300 is less than one for each of the 301 nodes.
  expect((await styled()) - before).toBeLessThan(300)
})
