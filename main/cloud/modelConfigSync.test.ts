/*
 * Runs the pull of model slots against a local service and a settings file in a temporary folder,
 * then compares the result, the stored settings and at times the file itself. The store and the
 * sync module are imported after folder and address are set, and the tests share both. Before each
 * test the settings start afresh, while what a test puts into `service.stages` stays until the
 * next one replaces it.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { app } from 'electron'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { ModelSlots } from '../../common/records/settings'
import type * as Store from '../settings/store'
import { startModelConfigService, type ModelConfigService } from '../../test/services/modelConfig'

import type * as Cloud from './modelConfigSync'

const TECHNICAL = '云端暂时取不到模型配置，本地配置保持不变，可继续使用'

let dir: string
let service: ModelConfigService
let cloud: typeof Cloud
let store: typeof Store

beforeAll(async () => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'model-config-'))
  app.setPath('userData', dir)
  Object.assign(app, { setLoginItemSettings: () => {}, getAppPath: () => dir })
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  service = await startModelConfigService()
  // The address is read once, when the module loads.
  vi.stubEnv('CLOUD_API_BASE', `${service.url}//`)
  // Static imports would run before this hook and miss the folder and the address.
  store = await import('../settings/store')
  cloud = await import('./modelConfigSync')
})
afterAll(async () => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  await service.close()
  fs.rmSync(dir, { recursive: true, force: true })
})
beforeEach(async () => {
  fs.rmSync(path.join(dir, 'settings.json'), { force: true })
  // Deleting the file is not enough: settings held in memory would carry over from the test
  // before.
  store.invalidateSettingsCache()
  await store.changeSettings({ nickname: '小明', llmApiKey: 'mine' })
})

/**
 * Scripts a good reply of version 7 for the senior stage; `rest` overrides its fields.
 */
const offer = (models: unknown, rest = {}) => {
  service.stages.senior = { ok: true, stage: 'senior', version: 7, models, ...rest }
}

test('only slots of the asked stage change, and only by values of their own kind', async () => {
  // Good and bad values mixed: a switch may come as "false", but `true` is no model name, "no" and
  // 0 are no switches and "ultra" is no effort.
  offer({
    llm: 'new',
    llmDeep: true,
    thinkLlm: 'false',
    thinkVision: 'true',
    thinkLlmDeep: 0,
    thinkLlmFast: 'no',
    effortLlm: 'ultra',
    effortVision: 'low',
    llmApiKey: 'theirs',
    prompts: { a: 'b' },
  })
  const before = store.getSettings()
  // `thinkVision` was accepted but is on already, so it is missing from the diff.
  expect(await cloud.syncModelConfig('senior')).toEqual({
    ok: true,
    changed: true,
    stage: 'senior',
    version: 7,
    diff: {
      llm: { from: before.models.llm, to: 'new' },
      thinkLlm: { from: 'true', to: 'false' },
      effortVision: { from: 'high', to: 'low' },
    },
  })
  const after = store.getSettings()
  const changed: Partial<ModelSlots> = { llm: 'new', thinkLlm: false, effortVision: 'low' }
  // Comparing the whole settings shows that the offered key and prompts went nowhere.
  expect(after).toEqual({
    ...before,
    modelStages: { ...before.modelStages, senior: { ...before.modelStages.senior, ...changed } },
    modelsFromCloud: { stage: 'senior', applied: { senior: 7 }, at: expect.any(Number) as number },
  })
})

test('a pull without news only writes its stamp', async () => {
  // A version sent as text is passed back as it came, but stored as 0, as the stamp further down
  // shows.
  offer(undefined, { version: '8' })
  expect(await cloud.syncModelConfig('senior')).toEqual({
    ok: true,
    changed: false,
    stage: 'senior',
    version: '8',
  })
  await cloud.syncModelConfig('junior')
  expect(store.getSettings().modelsFromCloud).toMatchObject({
    stage: 'junior',
    applied: { senior: 0, junior: 1 },
  })
})

test('an edit saved while the service thinks is kept', async () => {
  offer({ llm: 'new' })
  const pull = cloud.syncModelConfig('senior')
  // Saved while the pull is still open. The pull must build on the slots stored when it writes, or
  // this edit would be lost.
  await store.changeSettings({ models: { llm: 'edited junior' } })
  await pull
  expect(store.getSettings().modelStages).toMatchObject({
    junior: { llm: 'edited junior' },
    senior: { llm: 'new' },
  })
})

test.each([
  ['a gateway page', 502, TECHNICAL],
  ['a database error', { ok: false, error: 'PGRST116: no rows' }, TECHNICAL],
  ['a connection that ends early', { ok: false, error: 'terminated' }, TECHNICAL],
  ['an explanation for people', { ok: false, error: '高中的配置还在准备' }, '高中的配置还在准备'],
  ['no explanation', { ok: false }, '服务端未返回模型配置'],
  [
    'another stage',
    { ok: true, stage: 'junior', models: { llm: 'x' } },
    '服务端返回的学段(junior)与请求(senior)不一致，已忽略',
  ],
])('%s leaves the settings as they were', async (_, reply, error) => {
  service.stages.senior = reply
  // The raw text is compared, so even a new stamp would show.
  const before = fs.readFileSync(path.join(dir, 'settings.json'), 'utf8')
  expect(await cloud.syncModelConfig('senior')).toEqual({ ok: false, changed: false, stage: 'senior', error })
  expect(fs.readFileSync(path.join(dir, 'settings.json'), 'utf8')).toBe(before)
})

test('a service that never answers is given up after eight seconds', async () => {
  service.stall = true
  // Faked before the pull starts, so that its limit runs on this clock; the network is left alone.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const pull = cloud.syncModelConfig('senior')
  // Exactly the limit that `req` sets for one request.
  await vi.advanceTimersByTimeAsync(8000)
  expect(await pull).toMatchObject({ ok: false, error: TECHNICAL })
  vi.useRealTimers()
  service.stall = false
})
