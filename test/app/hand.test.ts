// A child's hand: it presses twice where once is enough, and moves meanwhile.
import type { Locator } from 'playwright-core'
import sharp from 'sharp'
import { beforeAll, expect, test } from 'vitest'
import { picture } from './harness'
import { startPupil, type Pupil } from './pupil'

let pupil: Pupil
beforeAll(async () => (pupil = await startPupil()))

const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`)

/** Presses so many times, 4 pixels further each time: the browser counts each as a press of its own. */
async function pressFast(at: Locator, times = 2): Promise<void> {
  const { mouse } = pupil.page
  await at.scrollIntoViewIfNeeded()
  const { x, y, width, height } = (await at.boundingBox())!
  for (let press = 0; press < times; press++) {
    await mouse.move(x + width / 2 - 4 + press * 4, y + height / 2)
    await mouse.down()
    await mouse.up()
  }
}

test('a double click empties no conversation and stops no answer', async () => {
  const { chat } = pupil
  chat.when('慢慢讲', { text: '好，我们慢慢来。', everyMs: 30 })
  await act('nav-chat').click()
  await act('chat-input').fill('慢慢讲')
  await pressFast(act('chat-send'))
  await pupil.page.getByText('好，我们慢慢来。').waitFor()
  await pressFast(act('chat-clear'))
  expect(await act('chat-clear').innerText()).toBe('确定清空？')
  expect(await pupil.page.getByText('好，我们慢慢来。').count()).toBe(1)
})

test('in a practice page a double click turns one card, and wipes no marks', async () => {
  const { page, ids } = pupil
  await act('nav-home').click()
  await page.locator(`[data-assign="${ids.math}"]`).getByRole('heading').click()
  await act('board-tab-map').click()
  await act('kb-tab-practice').click()
  await act('practice-tab-flash').click()
  const frame = page.frameLocator('iframe[title="HTML 预览"]:visible')
  await pressFast(frame.locator('.fc-stage'))
  expect(await frame.locator('.fc-stage').getAttribute('class')).toContain('flipped')
  await pressFast(frame.locator('#fc-next'))
  const position = frame.locator('.fc-pos')
  expect(await position.innerText()).toMatch(/第 2 张/)
  // Who wants to get on presses on.
  await pressFast(frame.locator('#fc-next'), 3)
  expect(await position.innerText()).toMatch(/第 [34] 张/)

  await act('practice-tab-quiz').click()
  await frame.locator('[data-act=q-reveal]').first().click()
  await pressFast(frame.locator('[data-act=q-right]').first())
  expect(await frame.locator('.q.correct').count()).toBe(1)
  await pressFast(frame.locator('#quiz-reset'))
  expect(await frame.locator('#quiz-reset').innerText()).toBe('确定清空？')
  expect(await frame.locator('.q.correct').count()).toBe(1)
})

const photo = async (name: string, background: string) => ({
  name,
  mimeType: 'image/png',
  buffer: await sharp({ create: { width: 4000, height: 3000, channels: 3, background } })
    .png()
    .toBuffer(),
})

test('a question waits for its photos, and what can’t be read keeps it in the bar', async () => {
  const { page, chat } = pupil
  chat.when('这两题', '先看第一张。')
  await act('nav-chat').click()
  const bar = page.locator('[data-act="cta-main"]')
  await act('chat-input').fill('这两题怎么做')
  await bar
    .locator('input[type=file]')
    .setInputFiles([await photo('一.png', '#fff'), await photo('二.png', '#eee')])
  await act('chat-input').press('Enter')
  await picture(page, 'hand-waits')
  await page.getByText('先看第一张。').waitFor()
  expect(chat.asks.find(({ user }) => user.includes('这两题'))?.images).toHaveLength(2)

  const broken = { name: '坏.png', mimeType: 'image/png', buffer: Buffer.from('坏的') }
  await act('chat-input').fill('那这题呢')
  await bar.locator('input[type=file]').setInputFiles([broken])
  await act('chat-input').press('Enter')
  await page.getByText('图片处理失败').waitFor()
  await picture(page, 'hand-broken')
  expect(await act('chat-input').inputValue()).toBe('那这题呢')
  expect(chat.asks.some(({ user }) => user.includes('那这题呢'))).toBe(false)
})

test('after a look at other homework, the talk is still about the photo', async () => {
  const { page, chat, ids } = pupil
  chat.when('照片上这题', '先读题目。')
  chat.when('这题第二问', '看第二问。')
  const open = async (id: string) => {
    await page.locator(`[data-assign="${id}"]`).getByRole('heading').click()
    await act('board-ask').click()
  }
  await act('nav-home').click()
  await open(ids.math)
  await act('board-tab-map').click()
  await page.locator('[data-act="kb-input"]:visible').fill('照片上这题怎么做')
  await page
    .locator('input[type=file]')
    .last()
    .setInputFiles([await photo('一.png', '#fff')])
  await page.locator('[data-act="kb-input"]:visible').press('Enter')
  await page.getByText('先读题目。').waitFor()
  await open(ids.recite)
  await open(ids.math)
  await picture(page, 'hand-back')
  await page.locator('[data-act="kb-input"]:visible').fill('这题第二问呢')
  await page.locator('[data-act="kb-input"]:visible').press('Enter')
  await page.getByText('看第二问。').waitFor()
  const ask = chat.asks.find(({ user }) => user.includes('这题第二问'))!
  console.log(ask.images.length, ask.system.match(/【学生正看着的页[^】]*】[^]{0,400}/)?.[0])
})
