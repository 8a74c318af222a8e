/*
 * Sits the pupil down with the companion, silent or coaching, before a faked camera and
 * microphone, and checks that devices, wake lock and log follow the end of the sitting. The
 * function record reads the stored homework, while openDevices and staysAwake read what
 * watchDevices has noted in the page. One app serves the tests in order and the log of the math
 * homework grows through them, so a sitting added or left out changes the lengths that later tests
 * wait for.
 */
import { rmSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import { deskDevices } from '../samples/desk'
import { speak } from '../services/speechSamples'
import { openDevices, staysAwake, watchDevices } from './devices'
import { until } from './harness'
import { startPupil, type Pupil } from './pupil'

let pupil: Pupil
let folder: string
beforeAll(async () => {
  // Says a sentence and waits for the answer.
  const devices = await deskDevices(speak('这道题我不太会能给我一点提示吗', 12))
  folder = devices.folder
  pupil = await startPupil({ args: devices.args })
  // Must run before any sitting starts, as devices are noted only from here on.
  await watchDevices(pupil.page)
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const act = (name: string) => pupil.page.locator(`[data-act="${name}"]`).first()
const record = (id: string): Promise<Assignment> =>
  pupil.page.evaluate((id) => window.veskoAPI!.getAssignment!(id), id) as Promise<Assignment>
const open = (id: string) => pupil.page.locator(`[data-assign="${id}"]`).getByRole('heading').click()

test('sits silently beside the pupil, photographs the desk and lets go of the camera', async () => {
  const { app, ids } = pupil
  await open(ids.math)
  await act('board-tab-companion').click()
  await act('companion-start').click()
  await act('companion-mask').waitFor()
  const small = await app.page(({ title }) => title.startsWith('摄像头'))
  await small.locator('[data-act="camwin-img"]').waitFor()
  // The photo reaches the record some time after the click, so the record is read again until it
  // is there.
  await until('a photo', async () => (await record(ids.math)).companion?.shots.length === 1)
  // Sitting silently takes no microphone, so the video track must be alone.
  expect(await openDevices(pupil.page)).toEqual(['video'])
  expect(await staysAwake(pupil.page)).toBe(true)
  await act('companion-stop-mask').click()
  await act('companion-shot-0').waitFor()
  await until('the log', async () => (await record(ids.math)).companionLog?.length === 1)
  expect((await record(ids.math)).companionLog).toMatchObject([{ mode: 'silent', shots: 1 }])
  expect(await openDevices(pupil.page)).toEqual([])
  expect(await staysAwake(pupil.page)).toBe(false)
})

test('coaches by voice and with a boxed question, until the pupil turns to other homework', async () => {
  const { page, ids, chat } = pupil
  chat.when('给我一点提示', '先说说题目给了哪两条边。')
  chat.when('框里这题', '先把根号化简。')
  await act('companion-mode-coach').click()
  // The second press meets the button that would end it.
  await act('companion-start').dblclick({ delay: 60 })
  // Left edges of the call button and its neighbours. Taken while he speaks and again with the
  // answer there, they show whether a changed label has pushed the buttons about.
  const buttons = () =>
    act('kb-call').evaluate((call) =>
      [...call.parentElement!.children].map((button) => button.getBoundingClientRect().x),
    )
  await act('kb-call').getByText('你在说…').waitFor()
  const whileSpeaking = await buttons()
  await page.getByText('先说说题目给了哪两条边。').first().waitFor()
  expect(await buttons(), 'where they were').toEqual(whileSpeaking)

  const { x, y, width, height } = (await act('wb-cam-sel').boundingBox())!
  await page.mouse.move(x + width * 0.4, y + height * 0.4)
  await page.mouse.down()
  // Lets go 30 pixels beyond the corner, so the box must cope with a pointer that leaves the
  // picture.
  await page.mouse.move(x + width + 30, y + height + 30, { steps: 4 })
  await page.mouse.up()
  await act('wb-shot').click()
  await page.locator('[data-act="wb-chat"] img').first().waitFor()
  await act('kb-input').fill('框里这题怎么想？')
  await act('kb-send').click()
  await page.getByText('先把根号化简。').waitFor()
  // The boxed part travels with the typed question as its one picture.
  expect(chat.asks.find(({ user }) => user.includes('框里这题'))!.images).toHaveLength(1)
  // Sorted, because the kinds come in the order in which the devices were opened.
  expect((await openDevices(pupil.page)).sort()).toEqual(['audio', 'video'])
  expect(await staysAwake(pupil.page)).toBe(true)

  await act('wb-collapse').click()
  // Folding the board away leaves the coach running, as the tag shows. Opening other homework is
  // what ends it.
  await act('coach-tag').waitFor()
  await open(ids.physics)
  await act('coach-tag').waitFor({ state: 'detached' })
  expect(await openDevices(pupil.page)).toEqual([])
  await until('the log', async () => (await record(ids.math)).companionLog?.length === 2)
  const { companionLog, companionChat } = await record(ids.math)
  expect(companionLog![1]).toMatchObject({ mode: 'coach' })
  expect(companionChat!.map(({ text }) => text)).toContain('先把根号化简。')
  // The sitting must leave no trace in the homework that was opened meanwhile.
  expect((await record(ids.physics)).companion).toBeUndefined()
})

test('the coach ends with the board that lay over the book of mistakes', async () => {
  const { page } = pupil
  await act('nav-wrong').click()
  await act('wb-open-board').click()
  // The helper act takes the first match in the whole page, so the names are looked up inside the
  // board here.
  const board = page.locator('[data-board]')
  await board.locator('[data-act="board-tab-companion"]').click()
  await board.locator('[data-act="companion-mode-coach"]').click()
  await board.locator('[data-act="companion-start"]').click()
  await until('both devices', async () => (await openDevices(page)).length === 2)
  await act('wb-collapse').click()
  await board.locator('[data-act="board-close"]').click()
  await until('both to be off', async () => (await openDevices(page)).length === 0)
  await act('nav-home').click()
})

test('nothing sees or hears the pupil from a window that he has closed', async () => {
  const { app, ids } = pupil
  await open(ids.math)
  await act('companion-start').click()
  await act('companion-mask').waitFor()
  await until('the camera', async () => (await openDevices(pupil.page)).length === 1)
  const main = (await app.control.windows()).find(({ title }) => title === 'Pelomi')!
  // The page still answers after its window is closed, so its tracks can be asked for, and the
  // same id serves for the later closings.
  await app.control.closeWindow(main.id)
  await until('the camera to be off', async () => (await openDevices(pupil.page)).length === 0)
  // Four counts the entries of earlier sittings too, so this test can't run alone.
  await until('the log', async () => (await record(ids.math)).companionLog?.length === 4)

  await open(ids.recite)
  await act('board-tab-submit').click()
  await act('submit-up-audio').click()
  await act('rec-start').click()
  // Waits for a digit other than 0: a state such as 0:00 doesn't match, 0:01 does.
  await until('some sound', async () => /[1-9]/.test((await act('rec-state').textContent())!))
  await app.control.closeWindow(main.id)
  await until('the microphone to be off', async () => (await openDevices(pupil.page)).length === 0)
  // What he has read until then is still there.
  await act('rec-confirm').click()
  await act('submit-file').waitFor()

  await act('nav-chat').click()
  await act('chat-call').click()
  await until('the call', async () => (await openDevices(pupil.page)).length === 1)
  await app.control.closeWindow(main.id)
  await until('the microphone to be off', async () => (await openDevices(pupil.page)).length === 0)

  await act('attach-photo').click()
  await until('the camera', async () => (await openDevices(pupil.page)).length === 1)
  await app.control.closeWindow(main.id)
  await until('the camera to be off', async () => (await openDevices(pupil.page)).length === 0)
  // The focus event alone has to bring the camera back; nothing is clicked for it.
  await pupil.page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await until('the camera to be back', async () => (await openDevices(pupil.page)).length === 1)
})
