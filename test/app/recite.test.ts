import { rmSync } from 'node:fs'
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Assignment, HintSpan } from '../../common/records/assignment'
import { deskDevices } from '../samples/desk'
import { speak } from '../services/speechSamples'
import { openDevices, watchDevices } from './devices'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

const FORMULA = '$a^2+b^2=c^2$'
const TEXT = [
  '勾股歌',
  '〔今〕佚名',
  '春风吹绿了柳枝，小鸟在枝头唱歌。',
  '直角三角形真奇妙，三条边里藏着宝🌱；',
  `短边叫勾，长边叫股，${FORMULA}要记牢。`,
  '勾三股四弦是五，古人早已量得巧。',
  '木匠弯腰画直线，一拉绳子就知道。',
  '风筝飞上蓝天去，线有多长算得到。',
  '梯子靠着高墙站，离墙几步也能找。',
  '小船斜斜过河去，水流推它多少。',
  '先画图形再列式，别把斜边弄错了。',
  '歌儿唱完合上书，明天课堂比一比！',
].join('\n')

let pupil: Pupil
let folder: string
beforeAll(async () => {
  const devices = await deskDevices(speak('春风吹绿了柳枝小鸟在枝头唱歌'))
  folder = devices.folder
  pupil = await startPupil({ args: devices.args })
  // The service understands what stands in the text.
  pupil.speech.hear = ({ kind }, recognition) => {
    if (kind === 'config' || recognition.frames.length < 4) return
    // A sentence alone is not the text.
    const text = TEXT.replace(FORMULA, '').replaceAll('\n', '')
    const utterances = [{ text, start_time: 0, end_time: 900, definite: true }]
    recognition.respond({ text, utterances }, kind === 'last')
  }
  await watchDevices(pupil.page)
  await pupil.page.evaluate(
    ([id, content]) => window.veskoAPI!.patchAssignment!(id!, { content: content! }),
    [pupil.ids.recite, TEXT],
  )
  await pupil.page.reload()
  await watchDevices(pupil.page)
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`)
const practice = async () => {
  const read = (id: string) => window.veskoAPI!.getAssignment!(id)
  return ((await pupil.page.evaluate(read, pupil.ids.recite)) as Assignment).practice!
}
const words = async () => {
  const { text, tokens } = (await practice()).script!.paragraphs[0]!
  return tokens.map(({ s, e, on }: HintSpan) => (on ? '' : '-') + text.slice(s, e))
}
const open = async () => {
  await pupil.page.locator(`[data-assign="${pupil.ids.recite}"]`).getByRole('heading').click()
  await act('board-tab-companion').click()
  await act('companion-mode-recite').click()
  await act('companion-start').click()
  await act('recite-text').waitFor()
}

/** Where the first character of a text stands, at its left edge. */
const placeOf = (line: Locator, wanted: string): Promise<number[]> =>
  line.evaluate((element, wanted) => {
    const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    while (!texts.nextNode()?.textContent?.includes(wanted));
    const range = document.createRange()
    range.setStart(texts.currentNode, texts.currentNode.textContent!.indexOf(wanted))
    const { left, top, height } = range.getBoundingClientRect()
    return [left + 2, top + height / 2]
  }, wanted)

/** Draws over a text from its first character on. */
async function select(line: Locator, wanted: string, width: number): Promise<void> {
  const { mouse } = pupil.page
  const [x, y] = await placeOf(line, wanted)
  await mouse.move(x!, y!)
  await mouse.down()
  await mouse.move(x! + width, y!, { steps: 3 })
  await mouse.up()
}

/** Presses on a covered block, and answers whether it is open while it is held. */
async function peek(name: string, nth: number): Promise<boolean> {
  const { page } = pupil
  const block = act(name).nth(nth)
  const { x, y } = (await block.boundingBox())!
  await page.mouse.move(x + 8, y + 12)
  await page.mouse.down()
  const opened = (await block.getAttribute('data-open')) === '1'
  await page.mouse.up()
  await until('the block to be covered', async () => (await block.getAttribute('data-open')) === '0')
  return opened
}

/** A finger that scrolls goes down on a covered block just as one that looks. */
async function scrollOver(name: string, nth: number): Promise<void> {
  const block = act(name).nth(nth)
  const { x, y } = (await block.boundingBox())!
  const session = await pupil.page.context().newCDPSession(pupil.page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...up: number[]) =>
    session.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: up.map((up) => ({ x: x + 8, y: y + 12 - up })),
    })
  await touch('touchStart', 0)
  for (const up of [20, 40, 60]) await touch('touchMove', up)
  await until('the block to be covered', async () => (await block.getAttribute('data-open')) === '0')
  await touch('touchEnd')
  await session.detach()
}

/** Holds a finger on a text until its word is marked and the bar offers it; answers the word. */
async function holdFinger(line: Locator, wanted: string): Promise<string> {
  const { page } = pupil
  const [x, y] = (await placeOf(line, wanted)).map(Math.round)
  const session = await page.context().newCDPSession(page)
  const press = (type: 'mousePressed' | 'mouseReleased') =>
    session.send('Input.emulateTouchFromMouseEvent', { type, x: x!, y: y!, button: 'left', clickCount: 1 })
  // Of the touches that can be sent, only these mark a word when they last.
  await session.send('Emulation.setEmitTouchEventsForMouse', { enabled: true })
  await press('mousePressed')
  await act('recite-sel-add').waitFor()
  await press('mouseReleased')
  await session.send('Emulation.setEmitTouchEventsForMouse', { enabled: false })
  await session.detach()
  return page.evaluate(() => String(getSelection()))
}

test('a text is read aloud, masked by the model’s and the pupil’s words, and recited with two looks', async () => {
  const { page } = pupil
  await open()
  expect(await act('recite-record').textContent()).toContain('选「背诵工作台」再点「开始背诵」')
  expect((await practice()).script!.paragraphs[0]!.text).toBe(TEXT)
  await until('the model’s words', async () => (await practice()).script!.by === 'model')
  await act('recite-read-done').click()
  await until('a sentence', async () => (await act('recite-read-tape').inputValue()).includes('柳枝'))
  await act('recite-read-done').click()
  await page.getByText('出声读三遍（1次）').waitFor()
  expect(await openDevices(page)).toEqual([])

  await act('recite-mask-enter').click()
  const [, , , fourth] = await words()
  expect(await act('recite-core-word').nth(3).textContent()).toBe(fourth)
  await act('recite-words-toggle').click()
  await act('recite-core-0').click()
  // Behind a formula, whose source counts although nobody sees it.
  await select(act('recite-ln-4'), '记牢', 50)
  await act('recite-sel-add').click()
  await until('the pupil’s word', async () => (await words()).includes('记牢'))
  expect((await words())[0]).toMatch(/^-/)
  const held = await holdFinger(act('recite-ln-6'), '直线')
  await act('recite-sel-add').click()
  await until('the finger’s word', async () => (await words()).includes(held))
  await act('recite-words-toggle').click()

  expect(await peek('recite-hide-token', 1)).toBe(true)
  await act('recite-mask-odd').click()
  expect(await peek('recite-hide-line', 2)).toBe(true)
  await scrollOver('recite-hide-line', 2)
  await act('recite-finish').click()
  await act('recite-rec-0').waitFor()
  const { logs, script } = await practice()
  expect(logs).toHaveLength(1)
  expect(logs![0]).toMatchObject({
    kind: 'recite',
    endedAt: expect.any(Number),
    stats: { paragraphs: 1, pauses: 0, rounds: 1, items: [{ i: 0, peeks: 2 }] },
  })
  expect(logs![0]!.readChars).toBeGreaterThanOrEqual(14)
  expect(logs![0]!.stats.items[0]!.modes.map(({ key, flips }) => [key, flips])).toEqual([
    ['word', 0],
    ['odd', 1],
  ])

  const asked = () => pupil.chat.asks.filter(({ user }) => user.includes('"paragraphs"')).length
  const before = asked()
  await act('companion-start').click()
  await act('recite-mask-enter').click()
  expect(await act('recite-core-word').allTextContents()).toContain('记牢')
  expect((await practice()).script).toEqual(script)
  expect([before, asked()]).toEqual([1, 1])
})

test('the text is changed by talking, and an empty one is refused', async () => {
  const { page, chat } = pupil
  const shorter = `${TEXT.split('\n').slice(0, 6).join('\n')}`
  chat.when('春风吹绿了柳枝', JSON.stringify({ text: shorter, reply: '只留下前面六行了。' }))
  await act('recite-edit-content').click()
  await act('recite-ai-edit').click()
  await act('recite-stream-caption-send').click()
  await page.getByText('只留下前面六行了。').waitFor()
  expect(await act('recite-editor-area').inputValue()).toBe(shorter)
  await act('recite-editor-area').fill(' ')
  await act('recite-finish-edit').click()
  await page.getByText('这里还是空的').waitFor()
  await act('recite-editor-area').fill(shorter)
  await act('recite-finish-edit').click()
  await act('recite-mask-enter').click()
  expect(await openDevices(page)).toEqual([])
  expect((await practice()).script).toMatchObject({ edited: true, paragraphs: [{ text: shorter }] })
})

test('waits in a small card while the pupil looks elsewhere, and survives a crash', async () => {
  const { page } = pupil
  await page.keyboard.press('Escape')
  await act('recite-mini').waitFor()
  const { x, y } = (await act('recite-mini').boundingBox())!
  await page.mouse.move(x + 20, y + 20)
  await page.mouse.down()
  await page.mouse.move(x - 300, y - 2000, { steps: 3 })
  await page.mouse.up()
  expect((await act('recite-mini').boundingBox())!.y).toBeLessThan(60)
  expect(await act('recite-stage').isVisible()).toBe(false)
  // Systems often refuse it.
  await page.evaluate(() => {
    document.documentElement.requestFullscreen = () => Promise.reject(new TypeError('no gesture'))
  })
  await act('recite-mini').click()
  await act('recite-core-word').first().waitFor()
  expect(await peek('recite-hide-token', 0)).toBe(true)
  await until('the running log', async () => (await practice()).logs?.[1]?.stats.items[0]?.peeks === 1)
  await page.reload()
  const { logs } = await practice()
  expect(logs).toHaveLength(2)
  expect(logs![1]).toMatchObject({ stats: { pauses: 1 } })
  expect(logs![1]!.endedAt).toBeUndefined()
})

test('a notice without its text leads through the editor into the recitation, and so does a text that comes later', async () => {
  const { page, ids } = pupil
  const give = (content: string) =>
    page.evaluate(
      ([id, content]) => window.veskoAPI!.patchAssignment!(id!, { content: content! }),
      [ids.recite, content],
    )
  const start = async () => {
    await page.locator(`[data-assign="${ids.recite}"]`).getByRole('heading').click()
    await act('board-tab-companion').click()
    await act('companion-mode-recite').click()
    await act('companion-start').click()
  }
  const notice = '今日语文作业：\n1.背诵《春晓》\n2.抄写生字两遍'
  await give(notice)
  await page.reload()
  await start()
  await act('recite-edit-content').click()
  expect(await act('recite-editor-area').inputValue()).toBe(notice)
  await act('recite-cancel-edit').click()
  await act('recite-exit-fs').click()
  await act('board-tab-content').click()
  await act('content-edit').click()
  await act('content-edit-area').fill(`${notice}\n春眠不觉晓，处处闻啼鸟。`)
  await act('content-edit-save').click()
  await act('content-edit').waitFor()
  await act('recite-mini').click()
  await until('the text', async () => (await act('recite-text').textContent()) === '春眠不觉晓，处处闻啼鸟。')
  await act('recite-edit-content').click()
  await act('recite-editor-area').fill('处处闻啼鸟。')
  await act('recite-finish-edit').click()
  await until('the part', async () => (await act('recite-text').textContent()) === '处处闻啼鸟。')
  await act('recite-finish').click()
  await give(TEXT)
  await page.reload()
})

test('a question finds its homework from any room, and the card goes when that is deleted', async () => {
  const { page, ids } = pupil
  await open()
  await act('recite-exit-fs').click()
  // On a low window the card would lie on what sends a question.
  await page.setViewportSize({ width: 1080, height: 640 })
  await page.getByRole('button', { name: '聊一聊' }).click()
  await act('chat-input').fill('在吗')
  await act('chat-send').click({ trial: true })
  await page.setViewportSize({ width: 1280, height: 820 })
  await page.getByRole('button', { name: '盘一盘' }).click()
  await act('recite-mini').click()
  await select(act('recite-ln-2'), '春风', 60)
  await act('sel-ask').click()
  await until('the question', async () => (await act('kb-input').inputValue()).includes('里的「春风'))
  expect(await page.locator('[data-board]').getAttribute('data-board')).toBe(ids.recite)
  // Nothing lies on the field.
  await act('kb-input').click()

  await page.keyboard.press('Escape')
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: '作业', exact: true }).click()
  const card = page.locator(`[data-assign="${ids.recite}"]`)
  await card.hover()
  await card.locator('[data-act="remove"]').click()
  await act('confirm-ok').click()
  await act('recite-mini').waitFor({ state: 'detached' })
})
