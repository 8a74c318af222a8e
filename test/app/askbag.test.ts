/*
 * Fills the bag of questions in three ways, talks about them by subject and clears one subject out
 * again. The tests run on one page in this order: the typed question about physics from the first
 * is discussed in the second, then moved, mastered and deleted in the third. Open questions are
 * looked up as bubbles, mastered ones as bricks, both by a part of their title.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { speak } from '../services/speechSamples'
import { hearsASecond, openDevices, watchDevices } from './devices'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

const folder = mkdtempSync(join(tmpdir(), 'askbag-'))
let pupil: Pupil
beforeAll(async () => {
  const microphone = join(folder, 'microphone.wav')
  writeFileSync(microphone, speak('为什么这里要先算括号里面的'))
  pupil = await startPupil({
    args: ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${microphone}`],
  })
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`).first()
const bubble = (text: string) => pupil.page.locator(`[data-act="agb-bubble"][title*="${text}"]`)
const brick = (text: string) => pupil.page.locator(`[data-act="agb-brick"][title*="${text}"]`)
const subject = (name: string) => pupil.page.locator(`[data-act="agb-subject-tab"][data-subject="${name}"]`)
const row = (text: string) => pupil.page.locator('[data-act="agbl-item"]', { hasText: text })

test('what is selected on a board, typed and spoken goes into the bag', async () => {
  const { page, ids } = pupil
  await page.locator(`[data-assign="${ids.math}"]`).getByRole('heading').click()
  await act('board-tab-content').click()
  await page.getByText('勾股定理').last().click({ clickCount: 3 })
  await act('sel-bag').click()
  // The notice tells that the question has been taken, before the pupil leaves the board.
  await page.getByText('已放进').waitFor()
  await act('nav-askbag').click()
  await bubble('勾股定理').waitFor()

  await act('agb-add').click()
  // The spaces around the sentence are on purpose: typed again without them below, it still counts
  // as the same question.
  await act('agbd-text').fill('  浮力和体积有关吗？ ')
  await act('agbd-subject').fill('物理')
  await act('agbd-ok').click()
  await bubble('浮力和体积有关吗？').waitFor()

  // The same sentence again stays in the dialog, and is given up only when the pupil says so.
  await act('agb-add').click()
  await act('agbd-text').fill('浮力和体积有关吗？')
  await act('agbd-ok').click()
  await page.getByText('袋里已经有一模一样这一句了，没有重复加。').waitFor()
  await page.keyboard.press('Escape')
  // Refusing to throw the text away leaves the dialog open, and the next lines go on in it.
  await act('confirm-cancel').click()
  await act('agbd-text').fill('')
  await watchDevices(page)
  await act('agbd-voice').click()
  await hearsASecond(page)
  await act('agbd-voice').click()
  // The recording has thirteen characters. More than five show that words were recognised, without
  // asking for each of them to be right.
  await until('the spoken question', async () => (await act('agbd-text').inputValue()).length > 5)
  expect(await openDevices(page)).toEqual([])
  // The bubble is sought by what the field really holds, as the recognised wording may differ from
  // the spoken one.
  const said = await act('agbd-text').inputValue()
  await act('agbd-ok').click()
  await bubble(said).waitFor()
  // One selected, one typed and one spoken question were added and the repeated one was not, so
  // three open ones were there before.
  expect(await act('agb-open-count').textContent()).toBe('6')
})

test('each subject has its own conversation with the tutor', async () => {
  const { page, chat, ids } = pupil
  chat.when('带根号的数', '先看根号 4，它等于几？')
  chat.when('浮力和体积', '把一块橡皮泥捏成小船试试。')
  const talk = page.locator('[data-act="kb-msgs"]')
  await subject('数学').click()
  await bubble('为什么带根号').click()
  await act('sel-ask').click()
  // Read before sending, to find the very request by its whole text afterwards; `trim` is needed
  // because the field may hold spaces around it.
  const question = await act('kb-input').inputValue()
  await act('kb-send').click()
  await talk.getByText('先看根号 4').waitFor()
  const { system } = chat.asks.find(({ user }) => user === question.trim())!
  // The model gets a numbered list, and the question about physics must not be on it while maths
  // is discussed.
  expect(system).toContain('1. ')
  expect(system).not.toContain('浮力')

  await subject('物理').click()
  await bubble('浮力和体积').click()
  await act('sel-ask').click()
  await act('kb-send').click()
  await talk.getByText('把一块橡皮泥').waitFor()
  expect(await talk.textContent()).not.toContain('根号')
  await subject('数学').click()
  await talk.getByText('先看根号 4').waitFor()
  expect(await talk.textContent()).not.toContain('橡皮泥')

  // Both are there again after the room was left, which has them read from their files.
  await page.keyboard.press('Escape')
  await act('nav-home').click()
  await page.locator(`[data-assign="${ids.math}"]`).waitFor()
  // The number of messages in a stored conversation, or undefined while there is none. Two are a
  // question and its answer.
  const stored = (id: string) =>
    page.evaluate(async (id) => (await window.veskoAPI!.loadKbSession!(id, 'content'))?.messages.length, id)
  // Waits for physics, which was talked about last; the conversation about maths must be stored by
  // then too.
  await until('both to be stored', async () => (await stored('askbag:物理')) === 2)
  expect(await stored('askbag:数学')).toBe(2)
  await act('nav-askbag').click()
  await subject('物理').click()
  await act('agb-ask-open').click()
  await talk.getByText('把一块橡皮泥').waitFor()
  await page.keyboard.press('Escape')
})

test('questions move to another subject, sink when mastered, and go', async () => {
  const { page } = pupil
  await subject('').click()
  await act('agb-ledger-open').click()
  await row('浮力').locator('[data-act="agbl-edit"]').click()
  await act('agbd-subject').fill('科学')
  await act('agbd-ok').click()
  // The next Escape is meant for the list of questions, so the dialog above it has to be gone
  // first.
  await act('agbd-box').waitFor({ state: 'detached' })
  // Escape closes one layer at a time.
  await page.keyboard.press('Escape')
  await act('agbl-wrap').waitFor({ state: 'detached' })
  await subject('科学').click()

  await bubble('浮力').click()
  await act('sel-master').click()
  await brick('浮力').waitFor()
  // The only question of this subject is mastered, which leaves nothing to ask the tutor about.
  expect(await act('agb-ask-open').isDisabled()).toBe(true)
  await brick('浮力').click()
  await act('sel-del').click()
  // Deleting takes two presses of the same button.
  await act('sel-del').click()
  // With its last question the subject has gone, and the whole bag is shown.
  await subject('科学').waitFor({ state: 'detached' })
  await bubble('为什么带根号').waitFor()
  // Asks the store as well, since a brick that is gone from the page could still be kept there.
  const left = await page.evaluate(() => window.veskoAPI!.listAskBagItems!())
  expect(left.filter(({ text }) => text.includes('浮力'))).toEqual([])
  await page.keyboard.press('Escape')
  await page.locator('[data-act="nav-home"][aria-current]').waitFor()
})
