// A child's hand: it presses twice where once is enough, and moves meanwhile.
import type { Locator } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { photo, startPupil, type Pupil } from './pupil'

/**
 * The tests share this one pupil and run in order: the last one finds, in the question log, what
 * the photo test asked.
 */
let pupil: Pupil
beforeAll(async () => (pupil = await startPupil()))

const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`)

/**
 * Presses so many times, 4 pixels further each time: the browser counts each as a press of its own. With times of their
 * own, since a busy machine would put seconds between them.
 */
async function pressFast(at: Locator, times = 2): Promise<void> {
  // The events below take coordinates within the viewport, so the box is measured after the
  // scrolling.
  await at.scrollIntoViewIfNeeded()
  const { x, y, width, height } = (await at.boundingBox())!
  const session = await pupil.page.context().newCDPSession(pupil.page)
  const end = Date.now() / 1000
  // For two presses, the first lies 4 pixels left of the middle and is stamped 0.2 s before `end`;
  // the second lies in the middle, stamped `end`. With three, the last lies 4 pixels to the right.
  // No stamp is in the future.
  for (let press = 1; press <= times; press++)
    for (const type of ['mouseMoved', 'mousePressed', 'mouseReleased'] as const)
      await session.send('Input.dispatchMouseEvent', {
        type,
        x: x + width / 2 - 8 + press * 4,
        y: y + height / 2,
        button: type === 'mouseMoved' ? 'none' : 'left',
        clickCount: 1,
        timestamp: end - (times - press) * 0.2,
      })
  await session.detach()
}

/** The button asks first, for three seconds only. */
const pressToClear = (button: Locator) =>
  Promise.all([button.filter({ hasText: '确定清空？' }).waitFor(), pressFast(button)])

test('a double click empties no conversation and stops no answer', async () => {
  const { chat } = pupil
  chat.when('慢慢讲', { text: '好，我们慢慢来。', everyMs: 30 })
  await act('nav-chat').click()
  await act('chat-input').fill('慢慢讲')
  await pressFast(act('chat-send'))
  // The whole sentence has to come, so a second press that cut the answer short would fail here.
  await pupil.page.getByText('好，我们慢慢来。').waitFor()
  // `pressToClear` starts waiting for the question before it presses, so the label can't come and
  // go unseen. Had the second press counted as the yes, the count below would be 0.
  await pressToClear(act('chat-clear'))
  expect(await pupil.page.getByText('好，我们慢慢来。').count()).toBe(1)
})

test('in a practice page a double click turns one card, and wipes no marks', async () => {
  const { page, ids } = pupil
  await act('nav-home').click()
  await page.locator(`[data-assign="${ids.math}"]`).getByRole('heading').click()
  await act('board-tab-map').click()
  await act('kb-tab-practice').click()
  await act('practice-tab-flash').click()
  // The locator is looked up anew at each use, so after the change of tab below it finds the quiz
  // that is then visible.
  const frame = page.frameLocator('iframe[title="HTML 预览"]:visible')
  await pressFast(frame.locator('.fc-stage'))
  // A second turn would have put the card back and taken the class away.
  expect(await frame.locator('.fc-stage').getAttribute('class')).toContain('flipped')
  await pressFast(frame.locator('#fc-next'))
  const position = frame.locator('.fc-pos')
  expect(await position.innerText()).toMatch(/第 2 张/)
  // Who wants to get on presses on.
  await pressFast(frame.locator('#fc-next'), 3)
  // From card 2, three presses lead to card 5, or to 4 if one of them is dropped as part of a
  // double click. Card 3 would mean that fast presses are swallowed altogether.
  expect(await position.innerText()).toMatch(/第 [45] 张/)

  await act('practice-tab-quiz').click()
  await frame.locator('[data-act=q-reveal]').first().click()
  await pressFast(frame.locator('[data-act=q-right]').first())
  expect(await frame.locator('.q.correct').count()).toBe(1)
  await pressToClear(frame.locator('#quiz-reset'))
  expect(await frame.locator('.q.correct').count()).toBe(1)
})

/** Chooses photos and sends the question while they are still being read. */
async function sendAtOnce(text: string, photos: Parameters<Locator['setInputFiles']>[0]): Promise<void> {
  const { page } = pupil
  await act('chat-input').fill(text)
  // Holds back the reading of files until a key is let go, so that the question is surely sent
  // before its photos are ready.
  await page.evaluate(() => {
    const read = FileReader.prototype.readAsDataURL
    const sent = new Promise((resolve) => window.addEventListener('keyup', resolve, { once: true }))
    FileReader.prototype.readAsDataURL = function (file) {
      // On a second call `read` is the wrapper of the first, whose promise is long settled, so it
      // passes the file straight on.
      void sent.then(() => read.call(this, file))
    }
  })
  await page.locator('[data-act="cta-main"] input[type=file]').setInputFiles(photos)
  await act('chat-input').focus()
  // The key goes down to send and stays down: its release is what lets the reading start. The note
  // about waiting must therefore be seen in between.
  await page.keyboard.down('Enter')
  await page.getByText('读好就发出去').waitFor()
  await page.keyboard.up('Enter')
}

test('a question waits for its photos, and stays in the bar when none can be read', async () => {
  const { page, chat } = pupil
  const asksWith = (text: string) => chat.asks.filter(({ user }) => user.includes(text))
  chat.when('这两题', '先看第一张。')
  await act('nav-chat').click()
  await sendAtOnce('这两题怎么做', [await photo('一.png', '#fff'), await photo('二.png', '#eee')])
  await page.getByText('先看第一张。').waitFor()
  // One number means one request, and 2 means that it carried both photos.
  expect(asksWith('这两题').map(({ images }) => images.length)).toEqual([2])

  // Name and type promise a PNG, but the bytes are plain text, so decoding fails.
  await sendAtOnce('那这题呢', [{ name: '坏.png', mimeType: 'image/png', buffer: Buffer.from('坏的') }])
  await page.getByText('图片处理失败').waitFor()
  expect(await act('chat-input').inputValue()).toBe('那这题呢')
  expect(asksWith('那这题呢')).toEqual([])
})

test('after a look at other homework, the talk is still about the photo', async () => {
  const { page, chat, ids } = pupil
  chat.when('照片上这题', '先读题目。')
  chat.when('这题第二问', '看第二问。')
  const math = `[data-assign="${ids.math}"]`
  const open = async (homework: string) => {
    await page.locator(homework).first().getByRole('heading').click()
    await act('board-ask').click()
  }
  await act('nav-home').click()
  await open(math)
  await act('board-tab-map').click()
  await act('kb-tab-practice').click()
  await page.locator('[data-act="kb-input"]:visible').fill('照片上这题怎么做')
  await page
    .locator('input[type=file]')
    .last()
    .setInputFiles([await photo('一.png', '#fff')])
  await page.locator('[data-act="kb-input"]:visible').press('Enter')
  await page.getByText('先读题目。').waitFor()
  // A small window has no room for the list beside the talk.
  await page.locator('[data-act$="-ask-close"]:visible').click()
  // Any homework but maths will do for the detour.
  await open(`[data-assign]:not(${math})`)
  await page.locator('[data-act$="-ask-close"]:visible').click()
  await open(math)
  await page.locator('[data-act="kb-input"]:visible').fill('这题第二问呢')
  await page.locator('[data-act="kb-input"]:visible').press('Enter')
  await page.getByText('看第二问。').waitFor()
  const { images, system } = chat.asks.find(({ user }) => user.includes('这题第二问'))!
  // The second question was sent without choosing a photo, so this one comes from the first.
  expect(images).toHaveLength(1)
  expect(system).toContain('【学生正看着的页：知识大纲 · 思维导图】')
  // Going away and back must not make the photo count as sent before this page was opened.
  expect(system).not.toContain('是他打开这一页以前发的')
})

test('the question log leads to what was said on a day that the chat no longer holds', async () => {
  const { page, app } = pupil
  const at = Date.now() - 20 * 86_400_000
  // The date is put together from local parts, since an ISO string would give the day in UTC,
  // which can be another one near midnight. Padding turns 5 March into 03-05.
  const date = await page.evaluate(async (at) => {
    const day = new Date(at)
    const date = [day.getFullYear(), day.getMonth() + 1, day.getDate()]
      .map((part) => String(part).padStart(2, '0'))
      .join('-')
    const messages = [
      { id: 'old1', role: 'user' as const, text: '蜗牛有牙齿吗', at },
      { id: 'old2', role: 'ai' as const, text: '有，而且很多。', at },
    ]
    const times = { createdAt: at, updatedAt: at }
    await window.veskoAPI!.saveConversation!({ id: 'old', date, title: '蜗牛', ...times, messages })
    return date
  }, at)
  await act('nav-report').click()
  await act('report-qalog').click()
  const linkOf = (text: string) => act('qa-item').filter({ hasText: text }).locator('[data-act=qa-open-chat]')
  await linkOf('蜗牛有牙齿吗').click()
  // The old day opens in a page of its own, told apart by its address, while the log stays where
  // it is for the next link.
  const history = await app.page(({ url }) => url.includes('history='))
  expect(history.url()).toContain(date)
  await history.getByText('有，而且很多。').waitFor()
  // This question was asked today by the photo test, so its link leads to the chat itself.
  await linkOf('这两题怎么做').click()
  await act('chat-input').waitFor()
})
