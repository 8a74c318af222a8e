/*
 * Talks to the tutor in the column beside a homework, in a running application whose model answers
 * with what `chat.when` has laid down. The tests share one pupil and one page and need their
 * order: each goes on with the board and the column that the one before left open. What the model
 * was asked is read from `chat.asks`, what was kept from the pupil's files, and the rest from the
 * page.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { KbSession } from '../../common/records/conversation'
import { speak } from '../services/speechSamples'
import { openDevices, watchDevices } from './devices'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

const folder = mkdtempSync(join(tmpdir(), 'ask-'))
let pupil: Pupil
beforeAll(async () => {
  const microphone = join(folder, 'microphone.wav')
  writeFileSync(microphone, speak('这道题我不太会能给我一点提示吗'))
  // With `%noloop` Chromium plays the recording once, so the call at the end hears one question
  // and not the same one over and over.
  pupil = await startPupil({
    args: ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${microphone}%noloop`],
  })
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`).first()
const open = (id: string) => pupil.page.locator(`[data-assign="${id}"]`).getByRole('heading').click()
/**
 * The list of requests grows through the whole file. A text must therefore belong to one test, or
 * `[0]` would be the request of an earlier one.
 */
const asksWith = (text: string) => pupil.chat.asks.filter(({ user }) => user.includes(text))

async function ask(text: string): Promise<void> {
  await act('kb-input').fill(text)
  await act('kb-send').click()
}

test('a question about a page is answered and kept, also when the pupil turns to other homework at once', async () => {
  const { page, ids, chat } = pupil
  // Sixteen characters, two at a time every 60 ms, take about half a second, which leaves the
  // answer unfinished while the pupil turns away.
  chat.when('斜边怎么求', { text: '先想想哪条公式把三条边连在一起。', piece: 2, everyMs: 60 })
  await open(ids.math)
  await act('board-ask').click()
  const topOf = async (name: string) => (await act(name).boundingBox())?.y
  await act('kb-send').waitFor()
  expect(await topOf('kb-send'), 'all buttons in one row').toBe(await topOf('kb-call'))
  await ask('第 3 题的斜边怎么求？')
  // Only a question that has reached the model can be answered behind the pupil's back, so he
  // doesn't leave before.
  await until('the question to arrive', () => asksWith('斜边怎么求').length > 0)
  await open(ids.recite)
  await act('board-ask').click()
  await act('kb-msgs').waitFor()
  expect(await act('kb-msgs').textContent()).not.toContain('斜边')

  // Searches anew at each call, because the file may not exist yet; until then there are no
  // messages.
  const stored = () => {
    const folder = pupil.app.dataDir
    const name = readdirSync(folder, { recursive: true, encoding: 'utf8' }).find((file) =>
      file.includes(`${ids.math}__companion.json`),
    )
    return name ? (JSON.parse(readFileSync(join(folder, name), 'utf8')) as KbSession).messages : []
  }
  await until('the answer to be stored', () => {
    const messages = stored()
    // The question is message 0 and the answer message 1. Part of an answer may be stored earlier,
    // so the text has to be complete and not marked as cut.
    return messages[1]?.text === '先想想哪条公式把三条边连在一起。' && !messages[1].truncated
  })
  await open(ids.math)
  await act('board-ask').click()
  await page.getByRole('log').getByText('先想想哪条公式把三条边连在一起。').waitFor()
  // The model was given the homework itself and the rule not to begin with the answer.
  expect(asksWith('斜边怎么求')[0]!.system).toContain('<资料 页="作业要求与作业内容">')
})

test('the tutor knows which page is open beside the talk, down to the part of it that the pupil chose', async () => {
  const { chat } = pupil
  chat.when('第二个分支', '先看图的中间。')
  chat.when('选B为什么错', '再读一遍题目。')
  await act('board-tab-map').click()
  await ask('左边图里第二个分支讲的是啥')
  await until('the question about the map', () => asksWith('第二个分支').length > 0)
  // `[^]*` runs across line breaks, which a dot wouldn't. The two spaces before the dash ask for a
  // nested entry, so a bare heading of the outline isn't enough.
  expect(asksWith('第二个分支')[0]!.system).toMatch(/学生正看着的页：知识大纲 · 思维导图】[^]*\n {2}- /)
  await act('kb-tab-practice').click()
  await act('practice-tab-quiz').click()
  await pupil.page.getByText('先看图的中间。').waitFor()
  await ask('我第1题选B为什么错')
  await until('the question about the exercises', () => asksWith('选B为什么错').length > 0)
  const [{ system }] = asksWith('选B为什么错') as [(typeof chat.asks)[0]]
  expect(system).toMatch(/知识大纲 · 自测练习】[^]*\n1\. [^]*标准答案：/)
  expect(system).not.toContain('【系统初判】')
  await pupil.page.getByText('再读一遍题目。').waitFor()
})

test('selected text becomes a question, and a cut answer goes on', async () => {
  const { page, chat } = pupil
  chat.when('有点没懂', { text: '勾股定理说的是', finish: 'length' })
  // Answers only a request that asks to go on and also quotes what was already written. If the
  // first half were not sent along, this reply would never come.
  chat.when(
    (request) => /继续|接着/.test(request.prompt) && request.prompt.includes('勾股定理说的是'),
    '直角三角形的三条边。',
  )
  await act('board-tab-content').click()
  // Formulas come along as a pupil would write them.
  await page
    .getByText('这四个数中')
    .last()
    .evaluate((line) => getSelection()!.selectAllChildren(line))
  // A selection made by script comes without any key or mouse event. Shift supplies one and leaves
  // the selection as it is.
  await page.keyboard.press('Shift')
  await act('sel-ask').click()
  await expect.poll(() => act('kb-input').inputValue()).toContain('在 √9、√5、22/7、π 这四个数中')
  // Empties the field, so that the next question holds nothing of this selection.
  await act('kb-input').fill('')

  await page.getByText('勾股定理').last().click({ clickCount: 3 })
  await act('sel-ask').click()
  await act('kb-focus-clear').waitFor()
  await ask(await act('kb-input').inputValue())
  await act('kb-continue').click()
  // Both halves stand in one message without a gap, as if the answer had never been cut.
  await page.getByText('勾股定理说的是直角三角形的三条边。').waitFor()
  expect(await act('kb-continue').count()).toBe(0)
})

test('what is said in a call beside the page is answered aloud, and closing the column ends the call', async () => {
  const { page, chat, speech } = pupil
  chat.when('给我一点提示', '先看题目给了哪两条边。')
  await watchDevices(page)
  const read = () => speech.requests.filter(({ path }) => path.includes('tts')).length
  // Counted before the call, since earlier requests to the speech service stay in the list.
  const before = read()
  await act('kb-call').click()
  await page.locator('[data-act="kb-msgs"]').getByText('先看题目给了哪两条边。').waitFor()
  await until('the answer to be read aloud', () => read() > before)
  // One more request and no second one: the short answer is read aloud once.
  expect(read()).toBe(before + 1)
  expect(await openDevices(page)).toHaveLength(1)
  await page.locator('[data-act$="-ask-close"]').click()
  await until('the microphone to be off', async () => (await openDevices(page)).length === 0)
})
