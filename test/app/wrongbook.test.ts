/*
 * Follows a wrong question through the book, the tutor and the board of its homework. The first
 * test searches, writes and speaks a summary and sends it to the tutor; the second changes what is
 * mastered, once through the bridge and once by a press, and compares the places that show it.
 * Both share one application with a spoken sound file as its microphone. The second reloads the
 * page first, so that it starts from a fresh screen but with the same stored data.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { speak } from '../services/speechSamples'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

const folder = mkdtempSync(join(tmpdir(), 'wrongbook-'))
let pupil: Pupil
beforeAll(async () => {
  const microphone = join(folder, 'microphone.wav')
  writeFileSync(microphone, speak('这道题我不太会能给我一点提示吗'))
  pupil = await startPupil({
    args: ['--use-fake-device-for-media-stream', `--use-file-for-fake-audio-capture=${microphone}`],
  })
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`).first()
const items = () => pupil.page.locator('[data-act="wb-item"]')

test('a pupil finds a question, says why it went wrong, and the tutor answers on its board', async () => {
  const { page, chat } = pupil
  await act('nav-wrong').click()
  await act('wb-search').fill('吸管')
  await expect.poll(() => items().count()).toBe(1)
  // Emptied first, so that the 3 questions below come from the source row and not from a narrowed
  // list.
  await act('wb-search').fill('')
  await act('wbc-source-row').click()
  await expect.poll(() => items().count()).toBe(3)

  await act('wb-graph-open').click()
  await act('wg-svg').locator('tspan', { hasText: '勾股定理' }).waitFor()
  await act('wg-summary-input').fill('我把半径当成了直径。')
  await act('wg-summary-mic').click()
  // Waits for a digit other than zero in the button's text: a time like 0:00 doesn't pass, 0:01
  // does.
  await until('a second of speech', async () => /[1-9]/.test((await act('wg-summary-mic').textContent())!))
  await act('wg-summary-mic').click()
  const written = () => act('wg-summary-input').inputValue()
  // The dot doesn't match a line break, so the typed words must still stand on their line and
  // something spoken must follow on the next. Typed text alone, or speech that replaced it,
  // doesn't pass.
  await until('what was said to follow what was typed', async () => /半径.+\n./.test(await written()))
  const whole = await written()
  // A window closed by mistake gives back what was not sent.
  await page.keyboard.press('Escape')
  await act('wb-graph-open').click()
  // The draft comes back whole, with the typed and the spoken part.
  expect(await written()).toBe(whole)
  await act('wg-summary-send').click()

  // First the request must reach the chat service, then the question shows in the conversation,
  // and last the summary on the board.
  await until('the question', () => chat.asks.some(({ user }) => user.includes('我先自己总结了一下')))
  await act('kb-msgs').getByText('我先自己总结了一下').waitFor()
  await page.locator('[data-act="weak-wrong-summary"]').getByText('半径').waitFor()
})

test('book, board, badge and stars agree on what is mastered', async () => {
  const { page, ids } = pupil
  await page.reload()
  // The first number in the text. Without one the result is NaN, which like 0 keeps `until`
  // waiting, so the counts are compared only once they have loaded.
  const stars = async () => Number(/\d+/.exec((await act('open-reward').textContent()) ?? '')?.[0])
  const badge = async () => Number(/\d+/.exec((await act('nav-wrong').textContent()) ?? '')?.[0])
  await until('the stars', stars)
  await until('the badge', badge)
  // Kept as a pair, for the check that both counts have moved: from 12 stars and 5 open questions
  // to 13 and 4.
  const before = [await stars(), await badge()]
  const id = `${ids.math}-w01`
  // Set through the bridge and not by a press, so the page must learn of the change without a
  // reload.
  await page.evaluate((id) => window.veskoAPI!.setWrongItemState!(id, 'mastered'), id)
  await expect.poll(async () => [await stars(), await badge()]).toEqual([before[0]! + 1, before[1]! - 1])

  await page.locator(`[data-assign="${ids.math}"]`).getByRole('heading').click()
  await act('board-tab-weak').click()
  await page.locator(`[data-act="weak-wrong"][data-id="${id}"][data-state="mastered"]`).waitFor()
  await act('board-open-wrong').click()
  // Puts the question back among the open ones; the badge, the board and the stars must all return
  // to where they were.
  await page.locator(`[data-act="wb-item"][data-id="${id}"]`).getByText('还要复习').click()
  await expect.poll(badge).toBe(before[1])
  await act('nav-home').click()
  await page.locator(`[data-act="weak-wrong"][data-id="${id}"][data-state="open"]`).waitFor()
  await expect.poll(stars).toBe(before[0])
})
