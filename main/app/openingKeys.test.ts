// Whatever needs a key, in the seconds after the start in which Windows still opens those that are stored.
import { beforeAll, expect, test, vi } from 'vitest'
import { fakeProtection } from '../../test/services/keyProtection'
import { leaveShut, resetProtection } from '../settings/secureStore'
import { getSettings, invalidateSettingsCache, saveSettings } from '../settings/store'
import { getAssignment, upsertAssignment } from '../store/assignments'
import { assignment } from '../store/fixtures'
import { openTestBed } from '../testing/testBed'
import { page } from '../testing/testPage'
import { registerIpc } from './registry'

vi.mock('electron', async (original) =>
  (await import('../testing/testPage')).withPage(original as () => Promise<unknown>),
)

beforeAll(registerIpc)

test.each<[what: string, channel: string, ...args: unknown[]]>([
  ['the microphone', 'asr:transcribe', new Uint8Array(100)],
  ['reading aloud', 'tts:synthesize', '你好'],
  ['a live call', 'asr:stream:start', 's1'],
  ['the marking of a page', 'homework:mark', 'a1'],
  ['changing a text by voice', 'recite:aiEdit', { text: '春天来了', instruction: '改短一点' }],
  ['the connection test', 'connection:test'],
  ['the list of models', 'models:list'],
])('%s sends nobody to the settings for a key that is there', async (_what, channel, ...args) => {
  const bed = await openTestBed()
  const windows = fakeProtection(bed.dir)
  resetProtection(windows.machine)
  // Saved with the fake machine already in place, so that the three keys are stored under its
  // protection.
  await saveSettings({ llmApiKey: 'k1', voiceApiKey: 'k2', homework: { botId: 'bot', apiKey: 'k3' } })
  // Gives the marking a picture to work on, so that the missing key is what stops it.
  await upsertAssignment(assignment('a1', { images: { before: [], after: ['p.jpg'] } }))
  // From here on it is like a new start: the protection is set up afresh, the keys are left shut
  // and the settings are read again. The keys are stored but not open yet.
  resetProtection(windows.machine)
  leaveShut()
  invalidateSettingsCache()
  getSettings()
  const answer = await page.ask(channel, ...args).catch((error: unknown) => String(error))
  // Comes before the checks, so that a failing one doesn't leave the fake machine to the next row.
  resetProtection()
  expect(JSON.stringify(answer)).toContain('电脑刚启动，还在打开保存好的 API Key，请过一分钟再试')
  // A refusal that is over in a minute must not stay with the homework as the result of a marking.
  expect(getAssignment('a1')!.homeworkMark).toBeUndefined()
})
