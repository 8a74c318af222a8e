/*
 * Selects text in chat messages and in embedded pages with real mouse movements, and checks what
 * arrives in the input field, on the clipboard or in the selection. One conversation with two
 * identical formula-laden answers is set up once and used by the tests in turn; the last test also
 * needs the exercise page that the one before it has brought into the chat. Screen positions come
 * from measuring the words themselves, since clicks and drags have to land on certain characters.
 */
import type { Locator } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { startPupil, type Pupil } from './pupil'

let pupil: Pupil
const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`)

/**
 * Raw, because an ordinary template would read the \f of \frac as a form feed.
 */
const REPLY = String.raw`先算 $2\frac{1}{2}+\frac{1}{3}$ 再乘以二。

最后填 $x+____=9$，这是 $25%$ 的答案。

$5\frac{2}{7}-3\frac{5}{700}+\frac{a}{b}+\sqrt{\frac{1}{2}}$`

/**
 * Index 0 is a message that stands before the two answers, so the tests use 1 and 2.
 */
const reply = (nth: number) => pupil.page.locator('[data-role="ai"]').nth(nth)

/** The place of some words in the window, wherever they stand in their line. */
const spot = (within: Locator, words: string) =>
  within.evaluate((element, words) => {
    // Words are found only when they lie within one text node, and the first place wins. The
    // numbers are relative to the window of the element's own document, which inside an iframe is
    // the frame.
    const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    while (walker.nextNode()) {
      const text = walker.currentNode as Text
      const at = text.data.indexOf(words)
      if (at < 0) continue
      const range = document.createRange()
      range.setStart(text, at)
      range.setEnd(text, at + words.length)
      const { left, right, top, bottom } = range.getBoundingClientRect()
      // Two pixels inside the edges, so that a press hits the first or last character and not its
      // neighbour.
      return { left: left + 2, right: right - 2, y: (top + bottom) / 2 }
    }
    throw new Error(`${words} is nowhere.`)
  }, words)

beforeAll(async () => {
  pupil = await startPupil({ week: false })
  await pupil.page.setViewportSize({ width: 1280, height: 1000 })
  await act('nav-chat').click()
  // The second question waits for the second occurrence of the closing words, as the first answer
  // already shows them.
  for (const question of ['第一问', '第二问']) {
    pupil.chat.when(question, REPLY)
    await act('chat-input').fill(question)
    await act('chat-input').press('Enter')
    await pupil.page
      .getByText('的答案。')
      .nth(question === '第一问' ? 0 : 1)
      .waitFor()
    // Those words end the middle paragraph, so the send button tells when the rest has come too.
    await act('chat-send').waitFor()
  }
})

test('a triple click takes the whole paragraph, formulas as they are written in a line', async () => {
  const { page } = pupil
  await act('chat-input').fill('我想问')
  for (const [words, paragraph] of [
    ['先算', '先算 2又1/2+1/3 再乘以二。'],
    ['再乘以二', '先算 2又1/2+1/3 再乘以二。'],
    ['最后填', '最后填 x+____=9，这是 25% 的答案。'],
  ] as const) {
    const { left, y } = await spot(reply(1), words)
    await page.mouse.click(left, y, { clickCount: 3 })
    await act('sel-ask').click()
    // What was begun stays, and what comes behind has a line of its own.
    await expect.poll(() => act('chat-input').inputValue()).toBe(`我想问\n${paragraph}\n`)
    // Puts the draft back, since each round compares the whole field.
    await act('chat-input').fill('我想问')
  }
})

test('no fraction takes the presses on the lines above it', async () => {
  const paragraphs = reply(1).locator('p')
  const strange = await paragraphs.evaluateAll((all) =>
    all.filter((paragraph) => {
      // Probes a grid of points two pixels apart. A point whose topmost element lies outside the
      // paragraph means that something from elsewhere covers it there.
      const { left, right, top, bottom } = paragraph.getBoundingClientRect()
      for (let y = top + 3; y < bottom - 3; y += 2)
        for (let x = left + 3; x < right - 3; x += 2)
          if (!paragraph.contains(document.elementFromPoint(x, y))) return true
      return false
    }),
  )
  expect(strange).toHaveLength(0)
})

test('what is dragged over two messages is copied by the bar and by the keys', async () => {
  const { page } = pupil
  const from = await spot(reply(1), '再乘')
  const to = await spot(reply(2), '先算')
  await page.mouse.move(from.left, from.y)
  await page.mouse.down()
  // One pixel short of the end of the words, which is far enough to take in their last character.
  await page.mouse.move(to.right + 1, to.y, { steps: 6 })
  await page.mouse.up()
  await act('sel-bar').waitFor()
  const copied = () => page.evaluate(() => navigator.clipboard.readText())
  // Emptied before each way of copying, so that text left from earlier can't satisfy the check.
  await page.evaluate(() => navigator.clipboard.writeText(''))
  await page.keyboard.press('Control+c')
  await expect.poll(copied).toMatch(/^再乘以二。\s+最后填 x\+____=9，这是 25% 的答案。\s[^]*第二问\s[^]*先算/)
  const byKeys = await copied()
  await page.evaluate(() => navigator.clipboard.writeText(''))
  await act('sel-copy').click()
  await expect.poll(copied).toBe(byKeys)
})

test('a page is copied with the blanks of its exercise and the labels of its report', async () => {
  const { page, chat } = pupil
  // The blank has no text of its own, only an attribute with the answer; four underscores must be
  // copied and never that answer.
  const mask = '<span class="mask" data-answer="平方和"></span>'
  const report = '<h2 data-verdict="bad">第 1 题</h2><p><strong>解题思路</strong>：用勾股定理</p>'
  chat.when('出一题', `\`\`\`html\n${report}<p>两条直角边的${mask}，等于斜边的${mask}。</p>\n\`\`\``)
  await act('chat-input').fill('出一题')
  await act('chat-input').press('Enter')
  for (const [words, copied] of [
    ['两条直角边的', '两条直角边的____，等于斜边的____。'],
    ['用勾股定理', '解题思路：用勾股定理'],
  ] as const) {
    const line = page.frameLocator('iframe').getByText(words)
    await line.click({ clickCount: 3, position: { x: 30, y: 20 } })
    await page.keyboard.press('Control+c')
    // A refused read counts as empty text, so the poll tries again and doesn't fail at once.
    await expect.poll(() => page.evaluate(() => navigator.clipboard.readText()).catch(() => '')).toBe(copied)
  }
})

test('words in a page that are marked already can be marked anew', async () => {
  const { page } = pupil
  const body = page.frameLocator('iframe').locator('body')
  const { left, right, y } = await spot(body, '两条直角边的')
  // The mouse moves in the window of the whole page, so the frame's place is added to what was
  // measured inside it.
  const frame = (await page.locator('iframe').boundingBox())!
  // The second round starts in the middle of the six characters that the first has marked, leaving
  // the last three. A press on marked text would normally begin to drag that text away.
  for (const [from, marked] of [
    [left, '两条直角边的'],
    [(left + right) / 2, '角边的'],
  ] as const) {
    await page.mouse.move(frame.x + from, frame.y + y)
    await page.mouse.down()
    await page.mouse.move(frame.x + right, frame.y + y, { steps: 5 })
    await page.mouse.up()
    expect(await body.evaluate(() => String(getSelection()))).toBe(marked)
  }
})
