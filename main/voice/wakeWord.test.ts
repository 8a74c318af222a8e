/*
 * Drives the wake word from the page's side: handlers registered once ask a real engine in a child
 * process, which listens with a tone model made by the tests. The detector and its failed state
 * live in the module and outlast a test, so order matters: the first test needs a working engine,
 * and the second switches the wake word off for good. The self-test cases still work after that,
 * because each run makes a detector of its own. The choice among model files is checked without an
 * engine.
 */
import fs from 'node:fs'
import path from 'node:path'
import { app } from 'electron'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { buildMain } from '../../scripts/build.mjs'
import { openTestBed, type TestBed } from '../testing/testBed'
import { page } from '../testing/testPage'
import { registerWakeWord } from './wakeWord'
import { resolveModelFiles } from './wakeWordModel'
import { wakeWordSelfTest } from './wakeWordSelfTest'
import { spoken, wavOf, writeToneModel } from './toneModel'

// Vitest moves this call above the imports, so the factory has to import the test page itself.
vi.mock('electron', async (original) => (await import('../testing/testPage')).withPage(original))

const build = fs.mkdtempSync(path.join(app.getPath('temp'), 'kws-build-'))
const script = path.join(build, 'test.cjs')
beforeAll(async () => {
  await buildMain('electron', build)
  // The engine resolves its library from the folder of the built script, so this temporary folder
  // needs its own way to the modules.
  fs.symlinkSync(path.resolve('node_modules'), path.join(build, 'node_modules'), 'junction')
  // The library can end its process; a frame of one sample makes it do so here.
  fs.writeFileSync(
    script,
    `process.on('message', (m) => m.samples?.length === 1 && process.exit(255)); require('./kws.cjs')`,
  )
  registerWakeWord(script)
})
afterAll(() => fs.rmSync(build, { recursive: true, force: true }))

let bed: TestBed
let model: string
beforeEach(async () => {
  bed = await openTestBed()
  vi.spyOn(app, 'getAppPath').mockReturnValue(bed.dir)
  model = path.join(bed.dir, 'resources', 'kws')
  writeToneModel(model)
})

const start = () => page.ask('kws:start')
const stop = () => page.ask('kws:stop')
/** Sends sound as the page does, and waits until the engine has heard it. */
async function say(samples: Float32Array) {
  // A last piece of exactly one sample would end the engine; spoken() gives 17 full pieces and one
  // of 384.
  for (let at = 0; at < samples.length; at += 2048) await page.ask('kws:feed', samples.slice(at, at + 2048))
  // The engine answers in order, so this reply comes after those to the frames. A running engine
  // just goes on.
  await start()
}
const WAKE = ['kws:detected', '青禾青禾']

test('the wake phrase is heard each time it is said, and only while somebody listens', async () => {
  const ready = () => page.ask('kws:ready')
  fs.renameSync(model, `${model}-away`)
  const without = await ready()
  fs.renameSync(`${model}-away`, model)
  expect([without, await ready()]).toEqual([false, true])

  expect(await stop()).toBe(true)
  await page.ask('kws:feed', spoken())
  expect(await start()).toEqual({ ok: true })
  const keywords = path.join(bed.dir, 'kws', 'keywords.txt')
  expect(fs.readFileSync(keywords, 'utf8')).toBe('q īng h é q īng h é @青禾青禾\n')
  const { mtimeMs } = fs.statSync(keywords)

  // Everything is there in order except the second q īng.
  await say(spoken(['h', 'é', 'q', 'īng', 'h', 'é', 'h', 'é']))
  expect(page.events).toEqual([])
  await say(spoken())
  await say(spoken())
  expect(page.events).toEqual([WAKE, WAKE])

  await stop()
  for (const sample of [spoken(), spoken()]) await page.ask('kws:feed', sample)
  expect(await start()).toEqual({ ok: true })
  expect(page.events).toHaveLength(2)
  await say(spoken())
  expect(page.events).toHaveLength(3)
  expect(fs.statSync(keywords).mtimeMs).toBe(mtimeMs)
  expect(bed.logged.filter((line) => line.includes('🎯 唤醒词命中：青禾青禾'))).toHaveLength(3)
})

test('an engine that breaks down costs the wake word, and the page hears of it once', async () => {
  expect(await start()).toEqual({ ok: true })
  await page.ask('kws:feed', new Float32Array(1))
  // Sent right behind the fatal frame, so that two may fail together; the page must still get one
  // event.
  await page.ask('kws:feed', spoken())
  await vi.waitUntil(() => page.events.length > 0)
  expect(await start()).toEqual({ ok: false, reason: '唤醒模型不可用（详见日志）' })
  expect(await stop()).toBe(true)
  await page.ask('kws:feed', spoken())
  expect(page.events).toEqual([['kws:failed']])
  expect(bed.logged.at(-1)).toMatch(/^\[kws\] ⚠️ 检测异常（已停用唤醒词）：引擎进程意外结束（255）/)
})

async function selfTest(recording: Uint8Array): Promise<string> {
  const file = path.join(bed.dir, 'a.wav')
  fs.writeFileSync(file, recording)
  await wakeWordSelfTest(file, script)
  return bed.logged.at(-1)!.replace('[kws-selftest] ', '')
}

test('the self-test tells what it heard in a recording', async () => {
  const phrase = spoken(undefined, 0)
  expect(await selfTest(wavOf(phrase, 2))).toMatch(/^🎯 命中「青禾青禾」@1\.\d\ds（音频 1\.60s）$/)
  // 9600 samples are the first three tokens, so five remain: 16000 samples, or 1.00 s.
  expect(await selfTest(wavOf(phrase.subarray(9600)))).toBe('（未命中）音频 1.00s，词=青禾青禾')
  expect(await selfTest(Buffer.from('ID3'))).toBe('❌ 不是 WAV 文件')
  expect(await selfTest(wavOf(phrase).subarray(0, 36))).toBe('❌ WAV 缺少 data 块')
})

// The truncated encoder is not empty, so it passes checkModel and fails only in the library; its
// verdict is checked by the prefix alone. A missing folder throws before the engine's own error
// handling and so lacks that prefix.
test.each<[string, (at: (name: string) => string) => void, RegExp]>([
  ['no model', () => fs.rmSync(model, { recursive: true }), /^❌ ENOENT.*kws/],
  [
    'a model without a joiner',
    (at) => fs.rmSync(at('joiner.onnx')),
    /^❌ 引擎启动失败：唤醒模型不完整（缺 encoder\.onnx\/decoder\.onnx\/joiner\.onnx\/tokens\.txt）：.*kws$/,
  ],
  [
    'an empty file',
    (at) => fs.writeFileSync(at('decoder.onnx'), ''),
    /^❌ 引擎启动失败：唤醒模型加载失败：decoder\.onnx 是空文件$/,
  ],
  [
    'a damaged file',
    (at) => fs.truncateSync(at('encoder.onnx'), 500),
    /^❌ 引擎启动失败：唤醒模型加载失败：./,
  ],
  [
    'a model of other syllables',
    (at) => fs.writeFileSync(at('tokens.txt'), '<blk> 0\n<unk> 1\nq 2\nīng 3\nx 4\né 5\n'),
    /^❌ 引擎启动失败：唤醒模型加载失败：tokens\.txt 里没有唤醒词的音节「h」$/,
  ],
])('%s is one clear answer', async (_, damage, verdict) => {
  damage((name) => path.join(model, name))
  expect(await selfTest(wavOf(spoken()))).toMatch(verdict)
})

test('of several model files the quantised, then the chunk-16, then the larger one is chosen', () => {
  const dir = path.join(bed.dir, 'models')
  fs.mkdirSync(dir)
  const put = (name: string, size: number) => fs.writeFileSync(path.join(dir, name), Buffer.alloc(size))
  put('tokens.txt', 1)
  for (const kind of ['encoder', 'decoder', 'joiner']) {
    put(`${kind}.onnx`, 99)
    put(`${kind}-epoch-9-chunk-8.int8.onnx`, 50)
    put(`${kind}-epoch-9-chunk-16.int8.onnx`, 10)
    put(`${kind}-epoch-12-chunk-16.int8.onnx`, 20)
    put(`${kind}-epoch-12-chunk-16.onnx`, 80)
  }
  // For the encoder, int8 leaves the files of 50, 10 and 20 bytes, chunk-16 leaves 10 and 20, and
  // the larger wins. The decoder prefers a name without int8. The plain encoder.onnx loses despite
  // its 99 bytes, since it counts only when no longer name exists.
  expect(resolveModelFiles(dir)).toEqual({
    encoder: 'encoder-epoch-12-chunk-16.int8.onnx',
    decoder: 'decoder-epoch-12-chunk-16.onnx',
    joiner: 'joiner-epoch-12-chunk-16.int8.onnx',
    tokens: 'tokens.txt',
  })
})
