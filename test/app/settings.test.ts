/*
 * Goes through the settings dialog as a parent would: entering and testing keys, replacing a
 * stored key, minimising the dialog, and making and importing backups. A local set of services
 * answers the calls, and all tests use the same application and data folder. Their order matters,
 * because the keys entered in the first are the stored ones of the second. Results are checked on
 * the page, through the API of the preload bridge and in the settings file itself.
 */
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import { startServices, type Services } from '../services/all'
import { launch, until, type Application } from './harness'

let services: Services
let app: Application
let page: Page
beforeAll(async () => {
  services = await startServices()
  services.chat.key = 'sk-chat-0001'
  // As after the installation, but for the address of the service.
  const { llmBaseUrl, homework } = services.settings
  // No key is written here, and that is what makes the first screen ask for one.
  const settings = { llmBaseUrl, homework: { baseUrl: homework.baseUrl } }
  app = await launch({
    env: services.env,
    prepare: async (dataDir) => writeFileSync(join(dataDir, 'settings.json'), JSON.stringify(settings)),
  })
  page = await app.page()
})
afterAll(() => services.close())

const act = (name: string) => page.locator(`[data-act="${name}"]`)
const stored = () => readFileSync(join(app.dataDir, 'settings.json'), 'utf8')
const shown = (text: string) => page.getByText(text, { exact: true }).waitFor()

test('a parent gets from the first screen to a working call, and sees what was still missing', async () => {
  await act('missing-key-open').click()
  // The field that is missing has the focus.
  await page.locator('[data-act="set-llm-key"]:focus').waitFor()
  // Goes to whatever has the focus, so no click is needed, and the text would be lost if the field
  // didn't have it.
  await page.keyboard.insertText('sk-wrong')
  await act('set-test').click()
  await shown('存在问题 ✕')
  await page.getByText('没有接受这把 Key').waitFor()
  await act('set-llm-key').click()
  // Nothing clears the refused key first. It has to give way by itself, or the two would be joined
  // and the next test of the key would fail.
  await page.keyboard.insertText('sk-chat-0001')
  await act('set-test').click()
  await page.getByText('对话和识图已经能用了').waitFor()
  await act('set-voice-key').click()
  // Until now the test of the keys could confirm talking and reading pictures, but not the voice.
  await page.keyboard.insertText('voice-0001')
  await act('set-test').click()
  await shown('全部通过 ✓')
  await act('modal-close').click()
  await act('missing-key').waitFor({ state: 'detached' })
})

test('a stored key stands as its mask, which is never saved and gives way to what is typed', async () => {
  await act('open-settings').click()
  await act('nav-set-keys').click()
  await act('set-llm-key').click()
  await page.keyboard.press('End')
  // One Backspace must empty the whole field, because a mask that lost a single dot would look
  // like a new key.
  await page.keyboard.press('Backspace')
  await expect.poll(() => act('set-llm-key').inputValue()).toBe('')
  // The field is empty now and the test still passes, so an emptied field leaves the stored key in
  // force.
  await act('set-test').click()
  await shown('全部通过 ✓')

  await act('nav-set-keys').focus()
  // Right into the dots.
  await act('set-voice-key').click({ position: { x: 30, y: 16 } })
  await page.keyboard.type('voice-0002')
  await act('modal-close').click()
  // Saving may end after the dialog has closed, so the settings are polled. Keys come back masked
  // with their last four characters, which are enough to tell the new one.
  const keys = await until('the new key', async () => {
    const settings = await page.evaluate(() => window.veskoAPI!.getSettings!())
    return settings.voiceApiKey.endsWith('0002') ? settings : undefined
  })
  expect(keys.llmApiKey).toBe('••••••0001')
  expect(stored()).not.toContain('•')
})

test('the models come back from the pill: moving their suggestions in the page would crash it', async () => {
  await act('open-settings').click()
  await act('nav-set-model').click()
  await act('modal-min').click()
  await act('home-add').click()
  await act('modal-restore').click()
  // It lies above the dialog that was opened meanwhile.
  await act('set-model-llm').click()
  // Two dialogs are open and each has such a button, so this one is looked up within the settings.
  // The next click can do without that, as a single dialog remains.
  await act('settings-dialog').locator('[data-act="modal-close"]').click()
  await act('modal-close').click()
  await act('modal-close').waitFor({ state: 'detached' })
})

const HOMEWORK: Omit<Assignment, 'id'> = {
  date: '2026-03-10',
  subject: '数学',
  type: 'paper',
  title: '勾股定理练习',
  description: '',
  requirement: '',
  images: { before: [], after: [] },
  analysisStatus: 'done',
  studyStatus: 'todo',
  meta: {},
  wrongItemIds: [],
  createdAt: 1,
  updatedAt: 1,
}

test('a backup is brought in from the settings, and the page of before writes nothing over it', async () => {
  const usb = join(app.home, 'usb')
  mkdirSync(usb)
  await act('open-settings').click()
  await act('set-nickname').fill('小明')
  await act('nav-set-data').click()
  // Set before the button is pressed, because the dialog for the folder takes its answer from
  // here.
  await app.control.answerDialog([usb])
  // The backup is meant to hold the nickname, so it must be stored before the backup is made.
  await until('the nickname', () =>
    page.evaluate(async () => (await window.veskoAPI!.getSettings!()).nickname),
  )
  const addHomework = (id: string) =>
    page.evaluate((homework) => window.veskoAPI!.upsertAssignment!(homework), { ...HOMEWORK, id })
  await addHomework('a1')
  await act('set-backup').click()
  await act('set-backup-ok').waitFor()
  // Added after the backup, as is the second nickname below. The backup therefore knows a1 and 小明,
  // but neither a2 nor 小红.
  await addHomework('a2')
  await act('nav-set-users').click()
  await act('set-nickname').fill('小红')
  await act('nav-set-data').click()
  // The backup is the one entry in this folder, whatever name it was given.
  await app.control.answerDialog([join(usb, readdirSync(usb)[0]!)])
  await act('set-import-pick').click()
  await act('set-import').click()
  await act('set-import-confirm-yes').click()
  // What the backup lacks comes back at one press.
  await page.getByText('原来有 1 份作业，备份里没有').waitFor()
  await act('set-import-back').click()
  await act('settings-dialog').waitFor({ state: 'detached' })
  const heads = () => page.evaluate(() => window.veskoAPI!.listAssignmentHeads!())
  // The import alone would leave a1; taking back what the backup lacks adds a2 again.
  expect((await heads()).map(({ id }) => id)).toEqual(['a1', 'a2'])
  await act('open-settings').click()
  await act('nav-set-data').click()
  await app.control.answerDialog([join(usb, readdirSync(usb)[0]!)])
  await act('set-import-pick').click()
  await act('set-import').click()
  await act('set-import-confirm-yes').click()
  // This time nothing is taken back, so a1 remains alone after the reload.
  await act('set-import-reload').click()
  await act('settings-dialog').waitFor({ state: 'detached' })
  expect((await heads()).map(({ id }) => id)).toEqual(['a1'])
  await page.getByText('小明').first().waitFor()
  // The page had 小红 in its field before the import. Finding 小明 in the store shows that it didn't
  // save its old state over the imported one.
  const { nickname } = await page.evaluate(() => window.veskoAPI!.getSettings!())
  expect(nickname).toBe('小明')

  // Another child's backup shows nothing here until somebody switches to him, so the page says it first.
  const list = join(usb, readdirSync(usb)[0]!, 'users.json')
  const { users, ...rest } = JSON.parse(readFileSync(list, 'utf8')) as { users: object[] }
  // Only the nickname and the time of creation differ from the first user, and that is enough for
  // the import to add a child and not replace the one who is there.
  writeFileSync(list, JSON.stringify({ ...rest, users: [{ ...users[0], nickname: '小川', createdAt: 1 }] }))
  await act('open-settings').click()
  await act('nav-set-data').click()
  await app.control.answerDialog([dirname(list)])
  await act('set-import-pick').click()
  await act('set-import').click()
  await act('set-import-confirm-yes').click()
  await page.getByText('多了「小川」').waitFor()
  await act('set-import-reload').click()
  await act('settings-dialog').waitFor({ state: 'detached' })
  await act('open-settings').click()
  await act('set-user-list').getByText('小川').waitFor()
})
