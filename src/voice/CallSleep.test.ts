/*
 * Runs `CallSleep` against a fake wake engine and fake timers: calls doze off, wake, compete for
 * the engine and end while it starts. The tests move time with `pass`, play the engine's part
 * through `engine.hit` and `engine.fail`, and read what the handlers were told from `events`. The
 * claim on the engine outlives a test, so tests that leave a call active end it in their last
 * step.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { KwsStartReply } from '../../common/records/voice'
import { fakeBridge } from '../bridge'
import { CallSleep } from './CallSleep'
import { settled } from './fakeDevices'

/** Subscriptions last as long as the page, so these tests share one engine. */
const engine = {
  running: false,
  starting: undefined as Promise<KwsStartReply> | undefined,
  fed: 0,
  hit: () => {},
  fail: () => {},
}
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockImplementation(() => {})
  // `hit` and `fail` are left out on purpose: a subscription made in an earlier test isn't made
  // again, and a reset would cut it off.
  Object.assign(engine, { running: false, starting: undefined, fed: 0 })
  fakeBridge({
    kwsStart: async () => {
      // Without a promise in `starting` the engine starts at once. `running` changes when the
      // reply comes, not when the start is asked for.
      const reply = (await engine.starting) ?? { ok: true }
      engine.running = reply.ok
      return reply
    },
    kwsStop: () => {
      engine.running = false
      return Promise.resolve(true)
    },
    kwsFeed: () => void engine.fed++,
    onKwsDetected: (heard) => {
      engine.hit = () => heard('青禾青禾')
      return () => {}
    },
    onKwsFailed: (failed) => {
      engine.fail = failed
      return () => {}
    },
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  fakeBridge(null)
})

function call() {
  const events: string[] = []
  const sleep = new CallSleep({
    onWake: (text) => events.push(text),
    onNotice: (text) => events.push(text),
    muteFor: (ms) => events.push(String(ms)),
  })
  return { sleep, events }
}
const quiet = { active: true, idle: true }
/**
 * The timer fires while time advances, but dozing then awaits the engine, so the promises must
 * settle before anything is checked.
 */
async function pass(seconds: number) {
  vi.advanceTimersByTime(seconds * 1000)
  await settled()
}

test('a quiet call dozes off after half a minute and answers to the wake phrase', async () => {
  const { sleep, events } = call()
  sleep.update(quiet)
  await pass(20)
  // The ping at 20 s moves the end of the count from 30 s to 50 s, so the call is still awake at
  // 40 s.
  sleep.ping()
  await pass(20)
  sleep.update({ ...quiet, idle: false })
  await pass(60)
  sleep.update({ ...quiet, activity: 1 })
  await pass(29)
  sleep.onFrame(new Float32Array(1))
  expect([sleep.blocked(), engine.running, engine.fed]).toEqual([false, false, 0])
  await pass(1)
  sleep.onFrame(new Float32Array(1))
  expect([sleep.blocked(), engine.running, engine.fed]).toEqual([true, true, 1])
  engine.hit()
  expect([sleep.blocked(), engine.running, events]).toEqual([false, false, ['收到，需要做什么？', '2500']])
  // An awake call ignores a late hit, so no second greeting or mute follows.
  engine.hit()
  expect(events).toHaveLength(2)

  // Waking began a new count by itself, so half a minute is enough here without a ping.
  await pass(30)
  engine.fail()
  expect([sleep.blocked(), events.at(-1)]).toEqual([false, '唤醒词引擎异常，已恢复普通通话。'])
  await pass(30)
  sleep.update({ active: false, idle: true })
  expect([sleep.blocked(), engine.running]).toEqual([false, false])
})

test('only one call sleeps at a time', async () => {
  const [first, second] = [call().sleep, call().sleep]
  first.update(quiet)
  second.update(quiet)
  await pass(30)
  expect([first.blocked(), second.blocked()]).toEqual([true, false])
  first.update({ active: false, idle: true })
  // The refused call set no new timer, so it needs a sign of life before it counts again.
  second.ping()
  await pass(30)
  expect([second.blocked(), engine.running]).toEqual([true, true])
  second.update({ active: false, idle: true })
})

test('a call that ends while the engine starts leaves it to the next one', async () => {
  const [first, second] = [call().sleep, call().sleep]
  let started = (_: KwsStartReply) => {}
  engine.starting = new Promise((resolve) => (started = resolve))
  first.update(quiet)
  await pass(30)
  first.update({ active: false, idle: true })
  second.update(quiet)
  await pass(30)
  // Both calls have asked for the engine by now. The first one's outdated claim must not stop it
  // for the second.
  started({ ok: true })
  await settled()
  expect([first.blocked(), second.blocked(), engine.running]).toEqual([false, true, true])
  second.update({ active: false, idle: true })

  // This time nobody else wants the engine. The fake marks it as running when the reply comes, so
  // a stop sent earlier wouldn't be enough.
  engine.starting = new Promise((resolve) => (started = resolve))
  first.update(quiet)
  await pass(30)
  first.update({ active: false, idle: true })
  started({ ok: true })
  await settled()
  expect(engine.running).toBe(false)
})

test('without the engine a call stays awake', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  engine.starting = Promise.resolve({ ok: false, reason: '唤醒模型不可用（详见日志）' })
  const { sleep } = call()
  sleep.update(quiet)
  await pass(30)
  expect([sleep.blocked(), warn.mock.calls.length]).toEqual([false, 1])
  sleep.update({ active: false, idle: true })
})
