/*
 * Brings up the states of the question drawer beside the board of the maths homework: empty,
 * answered, with photos, failed, and with selected text. Each picture opens the drawer through the
 * same helper and ends when a mark of its state is visible. Answers are registered with the chat
 * service before the question is sent, matched by a part of its words.
 */
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import type { Picture } from '.'
import type { Pupil } from '../app/pupil'

const act = (page: Page, name: string) => page.locator(`[data-act="${name}"]`).first()

/**
 * The last two pictures pass `content`, because they need text of the homework to select; the
 * others stay on the map.
 */
async function openDrawer(page: Page, { ids }: Pupil, tab = 'map'): Promise<void> {
  await page.locator(`[data-assign="${ids.math}"]`).getByRole('heading').click()
  await act(page, `board-tab-${tab}`).click()
  await act(page, 'board-ask').click()
  await act(page, 'kb-msgs').waitFor()
}

async function ask(page: Page, text: string): Promise<void> {
  await act(page, 'kb-input').fill(text)
  await act(page, 'kb-send').click()
}

/**
 * Takes the visible send button as the sign that the answer is over, so the next question isn't
 * sent into a running one.
 */
const idle = (page: Page) => act(page, 'kb-send').waitFor()

/**
 * Holds bold text, formulas within a line and one on a line of its own, so a single picture shows
 * how each is set.
 */
const REPLY = `好问题。第 3 题给了两条直角边 $a=6$、$b=8$，要的是斜边。

先想想：哪条公式把**三条边**连在一起？

$$a^2 + b^2 = c^2$$

把 $a$ 和 $b$ 代进去，你先算出 $c^2$ 是多少，再告诉我。`

export default [
  { name: 'empty', open: (page, pupil) => openDrawer(page, pupil) },
  {
    name: 'answered',
    open: async (page, pupil) => {
      pupil.chat.when('第 3 题我不会', REPLY)
      // Two kinds of list in one answer would hide nothing here: a numbered one is enough, and the
      // finish `length` marks it as cut short.
      pupil.chat.when('那勾股数有哪些', {
        text: '常见的勾股数有三组：\n\n1. 3、4、5\n2. 5、12、13',
        finish: 'length',
      })
      await openDrawer(page, pupil)
      await ask(page, '第 3 题我不会，斜边怎么求？')
      await idle(page)
      await ask(page, '那勾股数有哪些？')
      await idle(page)
    },
  },
  {
    name: 'photos',
    open: async (page, pupil) => {
      await openDrawer(page, pupil)
      const photo = async (name: string) => ({
        name,
        mimeType: 'image/png',
        buffer: await sharp({ create: { width: 300, height: 400, channels: 3, background: '#fff' } })
          .png()
          .toBuffer(),
      })
      const files = page.locator('input[type=file]').last()
      await files.setInputFiles([await photo('1.png')])
      // The first photo must be read before the reader is disabled below. That change lives in the
      // page and is gone with the reload before the next picture.
      await act(page, 'attach-del-0').waitFor()
      // The next ones are never read, and the question waits for them.
      await page.evaluate(() => (FileReader.prototype.readAsDataURL = () => {}))
      await files.setInputFiles([await photo('2.png'), await photo('3.png')])
      // No waiting for an answer here, since the question is held back by the unread photos.
      await ask(page, '第 3 题的图和这两张一样吗？')
    },
  },
  {
    name: 'failed',
    open: async (page, pupil) => {
      pupil.chat.when('断网了吗', { status: 503 })
      await openDrawer(page, pupil)
      await ask(page, '断网了吗？')
      // Given a minute, because the page's default of 10 seconds is meant for screens that appear
      // at once.
      await act(page, 'kb-retry').waitFor({ timeout: 60_000 })
    },
  },
  {
    name: 'selected',
    open: async (page, pupil) => {
      await openDrawer(page, pupil, 'content')
      // Three clicks select the whole paragraph, which brings up the bar for selected text.
      await page.getByText('勾股定理').last().click({ clickCount: 3 })
      await act(page, 'sel-bar').waitFor()
    },
  },
  {
    name: 'pointed',
    open: async (page, pupil) => {
      await openDrawer(page, pupil, 'content')
      await page.getByText('勾股定理').last().click({ clickCount: 3 })
      await act(page, 'sel-ask').click()
      // Either control shows that the selection has become the subject of the question.
      await act(page, 'askf-x').or(act(page, 'kb-focus-clear')).waitFor()
    },
  },
] satisfies Picture[]
