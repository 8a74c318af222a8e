/*
 * Talks with the AI in the chat by typing, by photo and by voice, and checks the bubbles, the
 * stored conversation and the microphone. The answers are laid down beforehand with chat.when, and
 * chat.asks keeps what the app has sent, so a test can check the question as well as the answer.
 * The tests share one conversation and run in order, which is why bubbles are often looked up with
 * last().
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { SPOKEN_ASK } from '../../common/text/spokenAsk'
import { speak } from '../services/speechSamples'
import { openDevices, speaks, watchDevices } from './devices'
import { until } from './harness'
import { photo, startPupil, type Pupil } from './pupil'

const folder = mkdtempSync(join(tmpdir(), 'conversation-'))
let pupil: Pupil

beforeAll(async () => {
  // Talks without a pause, until a test silences him.
  const microphone = join(folder, 'microphone.wav')
  writeFileSync(microphone, speak('这道题我不太会能给我一点提示吗'))
  pupil = await startPupil({
    week: false,
    args: ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${microphone}`],
  })
  await watchDevices(pupil.page)
  await act('nav-chat').click()
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/**
 * Takes neither the first nor the last match, so a click fails when a name is there twice.
 */
const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`)
const bubble = (role: 'user' | 'ai') => pupil.page.locator(`[data-role="${role}"]`)

test('a question with two photos is answered, cut, continued and read aloud', async () => {
  const { page, chat, speech } = pupil
  chat.when('这两题怎么做', { text: '先看第一张图，找出已知条件，', finish: 'length' })
  // Accepts both ways of asking for the rest: a last message that says so, or the unfinished
  // answer itself sent as the last message.
  chat.when(
    ({ messages }) =>
      JSON.stringify(messages.at(-1)).includes('继续') || messages.at(-1)?.role === 'assistant',
    '再想想缺哪一个。',
  )
  await page
    .locator('[data-act="cta-main"] input[type=file]')
    .setInputFiles([await photo('一.png', '#fff'), await photo('二.png', '#eee')])
  // Both previews have to be there before sending, or the question could leave with fewer
  // pictures.
  await page.locator('[data-act="attach-preview"][data-n="2"]').waitFor()
  await act('chat-input').fill('这两题怎么做')
  await act('chat-input').press('Enter')
  await page.getByText('继续生成').click()
  // The rest must join the cut answer in the same bubble, with nothing between them.
  await bubble('ai').getByText('找出已知条件，再想想缺哪一个。').waitFor()
  const question = chat.asks.find(({ user }) => user.includes('这两题怎么做'))
  expect(question?.images).toHaveLength(2)
  expect(await act('bubble-images').getAttribute('data-n')).toBe('2')

  await bubble('ai').last().getByTitle('朗读这条回复').click()
  await page.getByText('语音 朗读中').waitFor()
  expect(speech.requests.some(({ path }) => path.includes('tts'))).toBe(true)
  await bubble('ai').last().getByTitle('停止朗读').click()
})

test('a running answer is stopped, and what was written before stays', async () => {
  const { page, chat } = pupil
  chat.when('慢慢讲', { text: '好，我们慢慢来。', ending: 'stall' })
  await act('chat-input').fill('慢慢讲')
  await act('chat-send').click()
  await bubble('ai').getByText('好，我们慢慢来。').waitFor()
  await act('chat-stop').click()
  await act('chat-send').waitFor()
  expect(await bubble('ai').last().innerText()).toContain('好，我们慢慢来。')
  await until('the conversation to be stored', () =>
    page.evaluate(async () => {
      const stored = await window.veskoAPI!.loadChatConversation!()
      // Equal, not just containing: the stored text must be what was written and no more.
      return stored?.messages.at(-1)?.text === '好，我们慢慢来。'
    }),
  )
})

test('an answer that goes on leaves the reader where he reads, and his next question leads to the end', async () => {
  const { page, chat } = pupil
  const lines = (count: number) => Array.from({ length: count }, (_, at) => `第 ${at + 1} 步。\n\n`).join('')
  // Holds the second answer back until the test calls finish. A promise runs its function at once,
  // so the empty function is replaced before anyone can call it.
  let finish = () => {}
  const said = new Promise<void>((resolve) => (finish = resolve))
  const box = page.getByRole('log').locator('..')
  // Pixels left below the visible part. Less than 2 counts as the end, since scrollTop can be a
  // fraction.
  const toEnd = () =>
    box.evaluate(({ scrollHeight, scrollTop, clientHeight }) => scrollHeight - scrollTop - clientHeight)
  chat.when('讲长一点', { text: lines(1500), piece: 12, everyMs: 20 })
  chat.when('再问一句', async () => {
    await said
    return '好。'
  })
  await act('chat-input').fill('讲长一点')
  await act('chat-input').press('Enter')
  await bubble('ai').last().getByText('第 20 步').waitFor()
  expect(await toEnd()).toBeLessThan(2)

  // A touchpad moves by a few pixels at a time.
  await bubble('ai').last().hover()
  // Four moves of 3 pixels lead at most 12 away from the end, and that must be enough to stop the
  // following.
  for (let step = 0; step < 4; step++) await page.mouse.wheel(0, -3)
  await act('chat-jump-latest').waitFor()
  // By then the last of these moves has come, too.
  await bubble('ai').last().getByText('第 60 步').waitFor()
  const place = await box.evaluate(({ scrollTop }) => scrollTop)
  await bubble('ai').last().getByText('第 120 步').waitFor()
  // Sixty more steps have come in below, and the place is still the same to the pixel.
  expect(await box.evaluate(({ scrollTop }) => scrollTop)).toBe(place)

  await act('chat-stop').click()
  await act('chat-input').fill('再问一句')
  await act('chat-input').press('Enter')
  await bubble('user').getByText('再问一句').waitFor()
  await until('the question to be in view', async () => (await toEnd()) < 2)
  // The end of the answer takes no selected text away.
  await bubble('user').last().getByText('再问一句').selectText()
  // Leaves the body as the active element, so an input that takes the focus when the answer ends
  // would be noticed.
  await bubble('user')
    .last()
    .evaluate(() => (document.activeElement as HTMLElement).blur())
  finish()
  await act('chat-send').waitFor()
  expect(await page.evaluate(() => [String(getSelection()), document.activeElement?.tagName])).toEqual([
    '再问一句',
    'BODY',
  ])
})

test('a call of three turns, in which the pupil interrupts, leaves no microphone on', async () => {
  const { page, chat } = pupil
  // Counts the requests made by voice, known by the text SPOKEN_ASK in their system message.
  const spoken = () => chat.asks.filter(({ system }) => system.includes(SPOKEN_ASK)).length
  const before = spoken()
  // Matches every request and stays laid down for the next test, whose own answers must win over
  // it.
  chat.when(() => true, `先看题目给了什么。${'再想一想，这里为什么可以这样做呢？'.repeat(12)}`)
  const phase = (name: string) => page.locator(`[data-act="call-stage"][data-phase="${name}"]`).waitFor()
  await act('chat-call').click()
  for (let turn = 1; turn <= 3; turn++) {
    // From the second turn on it silences the answer.
    await phase('hearing')
    // Silence ends his turn and lets the answer begin. Speaking into that answer must bring the
    // hearing phase back, or the next turn waits in vain.
    await speaks(page, false)
    await phase('speaking')
    await page.getByText('通话中 · AI 朗读中（可插话）').waitFor()
    await speaks(page, true)
  }
  expect(spoken()).toBeGreaterThanOrEqual(before + 3)
  // Three turns and the interruptions between them must not leave a second microphone open.
  expect(await openDevices(page)).toHaveLength(1)
  await act('nav-home').click()
  await until('the microphone to be off', async () => (await openDevices(page)).length === 0)
  await act('nav-chat').click()
  expect(await act('call-stage').count()).toBe(0)
})

test('replies that can’t be meant as Markdown leave the conversation usable, also after a restart', async () => {
  const { page, chat } = pupil
  // Six thousand quotes inside one another, then two thousand fractions. With a depth of 2 the
  // formula would be $\frac{\frac{1}{2}}{2}$. Both are expected on the page as the plain text that
  // was sent.
  const quotes = `${'>'.repeat(6000)}a`
  const formula = `$${'\\frac{'.repeat(2000)}1${'}{2}'.repeat(2000)}$`
  for (const [question, text] of Object.entries({ 引用: quotes, 公式: formula })) {
    chat.when(question, { text, piece: 500 })
    await act('chat-input').fill(question)
    await act('chat-input').press('Enter')
    await bubble('ai').last().getByText(text).waitFor()
  }
  await act('chat-stop').waitFor({ state: 'detached' })
  // The formula is asked last, so the stored conversation has to end with its closing {2}$.
  await until('the conversation to be stored', () =>
    page.evaluate(async () =>
      (await window.veskoAPI!.loadChatConversation!())?.messages.at(-1)?.text.endsWith('{2}$'),
    ),
  )
  // The reload also drops what watchDevices has put into the page, so a device check after it
  // would need that call again.
  await page.reload()
  await act('nav-chat').click()
  await bubble('ai').getByText(quotes).waitFor()
  // Exact, because the question 确定清空？ contains the same word.
  await page.getByText('清空', { exact: true }).click()
  await page.getByText('确定清空？').click()
  await until('the conversation to be empty', async () => (await bubble('user').count()) === 0)
})
