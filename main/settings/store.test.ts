/*
 * Checks how the settings record is read, migrated, merged with packaged values, saved and shown
 * to the page, with real files in a fresh folder for each test. `write` puts a file there,
 * `restart` drops the cached record and reads again, and `onDisk` shows what was really stored.
 * `saveFromPage` goes through the masks, as the page gets to see keys in masked form. Tests about
 * keys switch to the fake Windows with `resetProtection(windows.machine)` and count its runs;
 * calling that again before `restart` plays a new process that has to open the stored keys anew.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { app } from 'electron'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AppSettings, SettingsPatch } from '../../common/records/settings'
import { resolvePrompt } from './resolvePrompt'
import { fakeProtection, type FakeProtection } from '../../test/services/keyProtection'
import { DEFAULT_SETTINGS } from './defaults'
import { maskSettingsForRenderer } from './secrets'
import { openKeys, protectKeysLater } from './laterKeys'
import { requireChatKey } from '../services/chatKey'
import { areSecretsOpening, leaveShut, resetProtection } from './secureStore'
import { getSettings, invalidateSettingsCache, resolveMaskedSecrets, saveSettings } from './store'

let dir: string
let file: string
let windows: FakeProtection
const setLoginItemSettings = vi.fn()
/** Log lines of all tests, since some are written once in a process. */
const logged: string[] = []

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'settings-'))
  file = path.join(dir, 'settings.json')
  app.setPath('userData', dir)
  Object.assign(app, { setLoginItemSettings, getAppPath: () => dir })
  Object.assign(process, { resourcesPath: dir })
  install(false)
  windows = fakeProtection(dir)
  // Off unless a test switches to `windows.machine`, so ordinary tests start no process and keep
  // keys in plain text.
  resetProtection({ platform: 'linux' })
  invalidateSettingsCache()
  vi.spyOn(console, 'log').mockImplementation((line: string) => void logged.push(line))
})
afterEach(() => {
  vi.restoreAllMocks()
  resetProtection()
  fs.rmSync(dir, { recursive: true, force: true })
})

type Json = Record<string, unknown>
const write = (value: unknown, name = 'settings.json') =>
  fs.writeFileSync(path.join(dir, name), typeof value === 'string' ? value : JSON.stringify(value))
const onDisk = () => JSON.parse(fs.readFileSync(file, 'utf8')) as Json
const install = (isPackaged: boolean, version = '1.0.0') =>
  Object.assign(app, { isPackaged, getVersion: () => version })
/** The settings as a fresh start of the application reads them. */
function restart(): AppSettings {
  // Drops the store's cached record only. What secureStore remembers stays, so a test that wants a
  // truly cold start calls `resetProtection` first.
  invalidateSettingsCache()
  return getSettings()
}
const asides = () => fs.readdirSync(dir).filter((name) => name.startsWith('settings.json.corrupt-'))
/** What the page does: it sends a patch and sees a masked record. */
const saveFromPage = async (patch: SettingsPatch) =>
  maskSettingsForRenderer(await saveSettings(resolveMaskedSecrets(patch)))

test('without a file the defaults serve and the first save writes every key', async () => {
  const settings = getSettings()
  expect(settings).toEqual({ ...DEFAULT_SETTINGS, homework: { botId: '', apiKey: '' } })
  expect(fs.existsSync(file)).toBe(false)
  await saveSettings({ nickname: ' 小明 ' })
  expect(Object.keys(onDisk())).toEqual(expect.arrayContaining(Object.keys(settings)))
  expect(restart().nickname).toBe('小明')
})

test('stored values are laid over the defaults, each by its own rule', () => {
  write({
    providerV: 4,
    stage: 'Senior',
    nickname: '',
    camera: { deviceId: 5, mirrored: 'yes', rotate: 45, afterRotate: 270 },
    prompts: {},
    ttsVoice: 'v',
    oldFeature: [1],
    modelStages: { primary: { llm: 'p' }, junior: { llm: 'j' }, senior: {}, other: {} },
    baseUrl: 'https://old',
  })
  const settings = getSettings()
  // `Senior` with a capital is no known stage, so `junior` is used and its slot gives `j`. A turn
  // of 45 comes out as 90, while 270 is kept. The unknown member `oldFeature` survives, but the
  // old `baseUrl` is emptied.
  expect(settings).toMatchObject({
    stage: 'junior',
    nickname: '',
    camera: { deviceId: '', mirrored: true, flipV: false, rotate: 90, afterRotate: 270 },
    ttsVoice: 'v',
    oldFeature: [1],
    baseUrl: '',
    models: { llm: 'j', visionStem: '', effortVisionStem: 'high' },
  })
  expect(settings.prompts).toEqual({})
  expect(Object.keys(settings.modelStages)).toEqual(['primary', 'junior', 'senior'])
})

// A record of version 2 loses its models and voice; one of version 3 hands both on, its flat model
// filling all three stages, even the one stored as null.
test.each([
  [2, DEFAULT_SETTINGS.models.llm, ''],
  [3, 'my-model', 'my-voice'],
])('a flat record of version %i', (providerV, llm, voice) => {
  const modelStages = { primary: {}, junior: {}, senior: null }
  write({ providerV, models: { llm: 'my-model' }, ttsVoice: 'my-voice', modelStages })
  const settings = getSettings()
  expect(Object.values(settings.modelStages).map((slots) => slots.llm)).toEqual([llm, llm, llm])
  expect(settings.ttsVoice).toBe(voice)
})

test('old type ids leave the file at the first read, and a page can’t bring them back', async () => {
  const old = { assignTypes: [{ id: '背诵', label: '背课文' }], typeFeatures: { 背诵: { tabs: ['map'] } } }
  const clean = {
    assignTypes: [{ id: 'recite', label: '背课文', code: 'recite' }],
    typeFeatures: { recite: { tabs: ['map'] } },
  }
  // Protection is off here, so this value can't be opened; the rewrite must carry it along as it
  // is.
  write({ ...old, llmApiKey: 'dpapi:AAAA' })
  expect(getSettings()).toMatchObject(clean)
  // An exact match: the clean-up at the first read adds no defaults to the file.
  expect(onDisk()).toEqual({ ...clean, llmApiKey: 'dpapi:AAAA' })
  await saveSettings(old as unknown as SettingsPatch)
  expect(onDisk()).toMatchObject(clean)
})

test('slots are saved into the stage they belong to', async () => {
  await saveSettings({ stage: 'senior', models: { llm: 's' } })
  const { modelStages, models } = restart()
  expect([modelStages.junior.llm, modelStages.senior.llm, models.llm]).toEqual([
    DEFAULT_SETTINGS.models.llm,
    's',
    's',
  ])
  // Where a patch has both forms, `modelStages` wins over the flat `models`: the senior slot
  // becomes `given`, not `ignored`.
  const given = { ...modelStages, senior: { ...modelStages.senior, llm: 'given' } }
  expect((await saveSettings({ modelStages: given, models: { llm: 'ignored' } })).models.llm).toBe('given')
})

test.each(['chat.tutor', 'companion.tutor'] as const)(
  'no prompt of a family takes the way out of danger from %s',
  async (id) => {
    // Once without an override and once with one that forbids other topics; in both cases the last
    // line must still put a pupil in danger before all other rules and name 110 and 120.
    for (const prompts of [{}, { [id]: '只谈作业，别的话题一律引回作业。' }]) {
      await saveSettings({ prompts })
      const lines = resolvePrompt(id).split('\n')
      expect(lines.at(-1)).toMatch(/优先于.*所有规则.*不想活.*大人.*110 或 120/)
    }
  },
)

test('models are told of drawings only where the build can draw them, also in a stored copy of a prompt', () => {
  const texts = () => (['chat.tutor', 'companion.tutor'] as const).map(resolvePrompt)
  for (const text of texts()) expect(text).not.toMatch(/geogebra|几何作图/i)
  vi.stubEnv('VITE_GEOGEBRA_SCRIPT_URL', 'https://draw.example/applet.js')
  vi.stubEnv('VITE_GEOGEBRA_SCRIPT_DIGEST', 'sha256-x')
  for (const text of texts()) expect(text).toContain('geogebra')
  vi.unstubAllEnvs()
  // The record holds the passage even now that the variables are gone, so it is resolving a prompt
  // that leaves it out.
  expect(getSettings().prompts['companion.tutor']).toContain('geogebra')
})

test('overrides of prompts are kept by a save without them and replaced whole by one with them', async () => {
  await saveSettings({ prompts: { a: '1', b: '2' } })
  expect((await saveSettings({ nickname: 'x' })).prompts).toEqual({ a: '1', b: '2' })
  expect((await saveSettings({ prompts: { b: '3' } })).prompts).toEqual({ b: '3' })
  expect((await saveSettings({ prompts: null })).prompts).toEqual({})

  await saveSettings({ prompts: { 'quiz.ask': '只说一句' } })
  expect(resolvePrompt('quiz.ask')).toBe('只说一句')
  await saveSettings({ prompts: {} })
  expect(resolvePrompt('quiz.ask')).toContain('出题人')
})

test('a development build takes what is missing from its .env file, but never stores a key from there', async () => {
  // Of two lines with the same name the later wins. Blanks around the name and the `=` are
  // dropped, but quotes and a trailing `# x` stay part of the value.
  const env = [
    '# ARK_API_KEY=no',
    'ARK_API_KEY=first',
    '  ARK_API_KEY = "second" # x ',
    'ark_base_url=no',
    'export VOICE_API_KEY=no',
    'VOICE_API_KEY=',
    'ARK_BASE_URL=https://env/api/v3',
    'HOMEWORK_BOT_ID=bot',
  ]
  write(env.join('\r\n'), '.env')
  expect(getSettings()).toMatchObject({
    llmApiKey: '"second" # x',
    llmBaseUrl: 'https://env/api/v3',
    voiceApiKey: '',
    homework: { botId: 'bot', apiKey: '' },
  })
  expect((await saveFromPage({ nickname: 'x' })).llmApiKey).toBe('')
  expect(onDisk()).toMatchObject({ llmApiKey: '', llmBaseUrl: 'https://env/api/v3' })
  write('ARK_API_KEY=third', '.env')
  expect(restart().llmApiKey).toBe('third')
})

test('packaged settings are applied once per version and leave what belongs to the machine', async () => {
  install(true, '1.1.0')
  write({
    camera: { deviceId: 'cam-1', rotate: 90 },
    homework: { apiKey: 'k', botId: 'old', baseUrl: 'https://old' },
    llmApiKey: 'mine',
    subjects: ['数学'],
    __factoryVer: '1.0.0',
  })
  write({ arkBaseUrl: 'https://packed/api/v3', arkApiKey: 'never' }, 'pack-config.json')
  // Only `pack-config.json` is there yet, so the version mark stays at 1.0.0 and the settings
  // packed below still get their turn under 1.1.0.
  expect(getSettings().subjects).toEqual(['数学'])
  expect(onDisk().__factoryVer).toBe('1.0.0')

  const packed = {
    providerV: 4,
    camera: { deviceId: 'x', rotate: 180 },
    homework: { botId: 'new', apiKey: 'no' },
  }
  write({ ...packed, llmApiKey: 'no', reward: { costStars: 5, prizes: ['书'] } }, 'pack-settings.json')
  // The device id and the keys stay those of the machine, whatever the package holds. The
  // rotation, bot id and reward come from the package, and `subjects`, which it lacks, are left
  // alone.
  expect(restart()).toMatchObject({
    llmBaseUrl: 'https://packed/api/v3',
    llmApiKey: 'mine',
    camera: { deviceId: 'cam-1', rotate: 180 },
    homework: { botId: 'new', apiKey: 'k' },
    reward: { costStars: 5 },
    subjects: ['数学'],
  })
  expect(onDisk()).toMatchObject({ __factoryVer: '1.1.0', homework: { botId: 'new', apiKey: 'k' } })

  await saveSettings({ reward: { costStars: 7, prizes: ['笔'] } })
  // The mark now equals the version, so the package isn't laid over the saved 7 again; version
  // 1.2.0 below brings back its 5.
  expect(restart().reward.costStars).toBe(7)
  install(true, '1.2.0')
  expect(restart().reward.costStars).toBe(5)
})

test('packaged settings don’t revive the models and the voice of an earlier provider', () => {
  install(true)
  write({ providerV: 4 }, 'pack-settings.json')
  // The stored record is of version 2 and the package of version 4. Taking over the packed number
  // before judging the old record would make `gone` look like a current model.
  write({ providerV: 2, models: { llm: 'gone' }, ttsVoice: 'gone', nickname: '小明' })
  const { models, ttsVoice, nickname } = getSettings()
  expect([models.llm, ttsVoice, nickname]).toEqual([DEFAULT_SETTINGS.models.llm, '', '小明'])
})

test('members of the wrong type count as what they mean, or as nothing', () => {
  write({ providerV: 4, nickname: '小明', subjects: 12, prompts: { a: 1 }, reward: 'x', typeFeatures: [] })
  const { nickname, subjects, prompts, reward, typeFeatures } = getSettings()
  // `typeFeatures` comes out undefined, and `toEqual` treats that as absent.
  expect({ nickname, subjects, prompts, reward, typeFeatures }).toEqual({
    nickname: '小明',
    subjects: [],
    prompts: { a: '1' },
    reward: DEFAULT_SETTINGS.reward,
  })
})

test('a damaged file is kept beside the one that replaces it', () => {
  write('{"llmApiKey":"dpapi:AA')
  expect(getSettings().llmApiKey).toBe('')
  // Reading leaves the damaged file in place; the copy is made when something has to be written,
  // here the packaged settings.
  expect(fs.readFileSync(file, 'utf8')).toBe('{"llmApiKey":"dpapi:AA')
  install(true)
  write({ providerV: 4 }, 'pack-settings.json')
  restart()
  expect(onDisk()).toMatchObject({ providerV: 4 })
  expect(asides().map((name) => fs.readFileSync(path.join(dir, name), 'utf8'))).toEqual([
    '{"llmApiKey":"dpapi:AA',
  ])
})

test('a file that is locked for a while keeps everything, whatever is asked meanwhile', async () => {
  install(true)
  write({ providerV: 4 }, 'pack-settings.json')
  write({ nickname: '小明', llmApiKey: 'k', __factoryVer: '0.9.0' })
  // Taken before the spy is set, or the pass-through below would call itself.
  const read = fs.readFileSync
  const locked = vi.spyOn(fs, 'readFileSync').mockImplementation(((target: string, ...rest: []) => {
    if (target === file) throw Object.assign(new Error('EBUSY: resource busy'), { code: 'EBUSY' })
    return read(target, ...rest)
  }) as typeof fs.readFileSync)
  // Defaults here instead of an error would let the next save write them over a good file.
  expect(() => getSettings()).toThrow('占用')
  await expect(saveSettings({ autostart: true })).rejects.toThrow('占用')
  locked.mockRestore()
  expect(onDisk()).toEqual({ nickname: '小明', llmApiKey: 'k', __factoryVer: '0.9.0' })
  expect(getSettings()).toMatchObject({ nickname: '小明', llmApiKey: 'k' })
})

test('a save that can’t write says so and leaves the record as it was', async () => {
  await saveSettings({ nickname: '小明' })
  const before = fs.readFileSync(file, 'utf8')
  fs.chmodSync(file, 0o444)
  await expect(saveSettings({ nickname: '小红' })).rejects.toThrow('只读')
  expect(getSettings().nickname).toBe('小明')
  expect(fs.readFileSync(file, 'utf8')).toBe(before)
})

test('every save applies start at login, also below a folder with a blank', async () => {
  Object.assign(app, { getAppPath: () => `${dir}/a b` })
  install(true)
  await saveSettings({ autostart: true })
  await saveSettings({ nickname: 'x' })
  install(false)
  await saveSettings({})
  await saveSettings({ autostart: false })
  // The mock may also hold calls from earlier tests, hence the last four. A packaged program needs
  // no argument; a development build passes its folder as one unquoted element, blank included. An
  // empty patch counts as a save too.
  expect(setLoginItemSettings.mock.calls.slice(-4).map(([item]) => item as Json)).toEqual([
    { openAtLogin: true, args: [] },
    { openAtLogin: true, args: [] },
    { openAtLogin: true, args: [`${dir}/a b`] },
    { openAtLogin: false, args: [`${dir}/a b`] },
  ])
})

/**
 * The keys all contain `-key-`, which the file and the log are searched for, and end in different
 * digits, so that their masks can be told apart.
 */
const KEYS = {
  llmApiKey: 'chat-key-0001',
  voiceApiKey: 'voice-key-0002',
  homework: { botId: 'b', apiKey: 'mark-key-0003' },
}

test('keys are protected in the file, masked for the page, and cost no process while they stay', async () => {
  resetProtection(windows.machine)
  const shown = await saveFromPage(KEYS)
  const masks = {
    llmApiKey: '••••••0001',
    voiceApiKey: '••••••0002',
    homework: { botId: 'b', apiKey: '••••••0003' },
  }
  expect(shown).toMatchObject(masks)
  expect(windows.runs()).toEqual(['protect'])
  const stored = onDisk()
  expect(JSON.stringify(stored)).not.toMatch(/-key-/)

  resetProtection(windows.machine)
  expect(restart()).toMatchObject(KEYS)
  expect(await saveFromPage(shown)).toMatchObject(masks)
  // An empty key from the page means no change, while the blanks sent further down clear it. A
  // `homework` patch without `apiKey` keeps the stored one as well.
  expect((await saveFromPage({ llmApiKey: '', homework: { botId: 'b2' } })).homework).toMatchObject({
    botId: 'b2',
    apiKey: '••••••0003',
  })
  expect(windows.runs().slice(1)).toEqual(['unprotect'])
  // Opening a key also remembers its protected form, so later saves write the same text without
  // another run.
  expect(onDisk()).toMatchObject({ llmApiKey: stored.llmApiKey, voiceApiKey: stored.voiceApiKey })

  expect(await saveFromPage({ llmApiKey: '  ', voiceApiKey: ' new-key-0004 ' })).toMatchObject({
    llmApiKey: '',
    voiceApiKey: '••••••0004',
  })
  expect(getSettings()).toMatchObject({ llmApiKey: '', voiceApiKey: 'new-key-0004' })
  expect(windows.runs().slice(2)).toEqual(['protect'])
})

/** Lets the minute pass after which something about the keys is done. */
async function aMinuteAfter(begin: () => unknown): Promise<void> {
  // Only these two are faked, so promises and child processes go on as usual. `begin` has to set
  // its timer while they are, and the real clock returns afterwards so that `vi.waitFor` can poll.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await begin()
  vi.advanceTimersByTime(60_000)
  vi.useRealTimers()
}

test('plain keys of an older file are protected without holding up the start', async () => {
  resetProtection(windows.machine)
  write({ llmApiKey: '  chat-key ', subjects: ['英语'] })
  expect(getSettings().llmApiKey).toBe('chat-key')
  // The plain key is readable at once; protecting it waits for the timer set by
  // `protectKeysLater`.
  expect(windows.runs()).toEqual([])
  await aMinuteAfter(protectKeysLater)
  await vi.waitFor(
    () =>
      expect(onDisk()).toMatchObject({
        llmApiKey: expect.stringMatching(/^dpapi:/) as string,
        subjects: ['英语'],
      }),
    20_000,
  )
  expect(getSettings().llmApiKey).toBe('chat-key')
})

test('stored keys open beside the start, and are neither missing nor lost meanwhile', async () => {
  resetProtection(windows.machine)
  await saveSettings(KEYS)
  resetProtection(windows.machine)
  // Must come before the read, which would otherwise open the keys in a run that blocks.
  leaveShut()
  restart()
  const goOn = vi.fn()
  const opening = openKeys(goOn)
  expect(areSecretsOpening()).toBe(true)
  expect(requireChatKey).toThrow('还在打开保存好的 API Key')
  const shown = maskSettingsForRenderer(getSettings())
  // A mask without digits: a key is there, but its end can't be read yet. Sent back with the next
  // save, it must not replace the key.
  expect(shown).toMatchObject({ llmApiKey: '••••••', voiceApiKey: '••••••' })
  await saveFromPage({ ...shown, nickname: 'x' })
  await opening
  expect([getSettings(), areSecretsOpening()]).toMatchObject([{ ...KEYS, nickname: 'x' }, false])
  expect(requireChatKey().llmApiKey).toBe(KEYS.llmApiKey)
  expect(goOn).toHaveBeenCalledOnce()
  expect(windows.runs()).toEqual(['protect', 'unprotect'])
})

test.each(['hang', 'fail'] as const)(
  'keys that Windows did not open at the start (%s) are there a minute later, whatever is saved before',
  async (behaviour) => {
    resetProtection(windows.machine)
    await saveSettings(KEYS)
    resetProtection({ ...windows.machine, timeLimitMs: 2500 })
    windows.set({ behaviour })
    leaveShut()
    expect(restart().llmApiKey).toBe('')
    const goOn = vi.fn()
    await aMinuteAfter(async () => {
      await openKeys(goOn)
      // The first try has failed, yet the keys still count as opening, and `goOn` waits for the
      // second try.
      expect([areSecretsOpening(), goOn.mock.calls.length]).toEqual([true, 0])
      const runs = windows.runs().length
      // The page has no key to show and sends an empty one. That must neither erase the stored key
      // nor start a run.
      await saveFromPage({ nickname: 'x', llmApiKey: '' })
      expect(windows.runs()).toHaveLength(runs)
      windows.set({ behaviour: 'work' })
    })
    await vi.waitFor(() => expect(goOn).toHaveBeenCalledOnce(), 20_000)
    expect([getSettings(), areSecretsOpening()]).toMatchObject([{ ...KEYS, nickname: 'x' }, false])
  },
)

test('keys that Windows opens neither at the start nor a minute later count as missing', async () => {
  resetProtection(windows.machine)
  await saveSettings(KEYS)
  const { llmApiKey } = onDisk()
  resetProtection(windows.machine)
  windows.set({ behaviour: 'fail' })
  leaveShut()
  restart()
  const goOn = vi.fn()
  await aMinuteAfter(() => openKeys(goOn))
  await vi.waitFor(() => expect(goOn).toHaveBeenCalledOnce(), 20_000)
  // After the second failure the waiting ends: the page sees no key, and the error speaks of a
  // missing one, no longer of opening.
  expect(maskSettingsForRenderer(getSettings()).llmApiKey).toBe('')
  expect(requireChatKey).toThrow('未配置火山方舟 API Key')
  // Another day they may open.
  expect(onDisk()).toMatchObject({ llmApiKey })
})

test('where Windows protects nothing, only a new key is tried, and once', async () => {
  resetProtection(windows.machine)
  windows.set({ behaviour: 'fail' })
  await saveSettings(KEYS)
  for (const nickname of ['x', 'y']) await saveSettings({ nickname })
  expect(windows.runs()).toEqual(['protect'])
  await saveSettings({ llmApiKey: 'another' })
  await saveSettings({ nickname: 'z' })
  expect(windows.runs()).toEqual(['protect', 'protect'])
  // The next start sees to them beside the pupil's work, so that no save has to wait.
  resetProtection(windows.machine)
  expect(restart()).toMatchObject({ ...KEYS, llmApiKey: 'another' })
  await saveSettings({ nickname: 'next day' })
  // The reset also emptied the memory of failed values, so the count stays at 2 because a save
  // leaves keys alone that were already in the file.
  expect(windows.runs()).toHaveLength(2)
})

test('a key of another Windows user is cleared once; one that could not be tried stays', async () => {
  resetProtection(windows.machine)
  await saveSettings(KEYS)
  const stored = onDisk()

  // Without protection nothing can be tried, which is no refusal, so the stored forms survive the
  // read and the save.
  resetProtection({ ...windows.machine, platform: 'linux' })
  expect(restart().llmApiKey).toBe('')
  await saveFromPage({ nickname: 'x', llmApiKey: '' })
  expect(onDisk()).toMatchObject({ llmApiKey: stored.llmApiKey, homework: stored.homework })

  resetProtection(windows.machine)
  // Now Windows itself answers no. That is final, so the keys are emptied in the file at the read,
  // while `botId` beside them stays.
  windows.set({ user: 'papa' })
  expect(restart().llmApiKey).toBe('')
  expect(onDisk()).toMatchObject({ llmApiKey: '', voiceApiKey: '', homework: { botId: 'b', apiKey: '' } })
  const runs = windows.runs().length
  restart()
  expect(windows.runs()).toHaveLength(runs)
})

test('without protection a key is kept in plain text, for its owner only, and the log names no key', async () => {
  expect(await saveFromPage(KEYS)).toMatchObject({ llmApiKey: '••••••0001' })
  expect(onDisk()).toMatchObject(KEYS)
  const own = path.join(dir, 'own')
  // A sample with mode 0o600 gives the value to compare with, since `stat` reports the file type
  // bits too and not every system keeps the mode as given.
  fs.writeFileSync(own, '', { mode: 0o600 })
  expect(fs.statSync(file).mode).toBe(fs.statSync(own).mode)
  expect(restart()).toMatchObject(KEYS)
  expect(logged.filter((line) => line.includes('明文'))).toHaveLength(1)
  expect(logged.join()).not.toMatch(/-key-/)
})

test('a hanging protection holds up one save, not every one', async () => {
  resetProtection({ ...windows.machine, timeLimitMs: 2500 })
  windows.set({ behaviour: 'hang' })
  await saveSettings(KEYS)
  // `isSlow` is set by now, so this save starts no run.
  await saveSettings({ nickname: 'x' })
  // On a busy machine it was ended before it could even begin.
  expect(windows.runs().length).toBeLessThan(2)
  expect(getSettings()).toMatchObject(KEYS)
})
