/*
 * Drives the study of one wrong item, from visiting a page to storing its text, with a faked
 * bridge whose requests end only when a test says so. The fake records what was asked, stopped and
 * stored, and keeps the listeners so that a test can send partial text or a reason for the end.
 * Most cases settle a request by hand, wait with `settled`, and then compare the page on show with
 * what was stored.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WrongItem, WrongMastery } from '../../../common/records/study'
import { fakeBridge } from '../../bridge'
import { settled } from '../../voice/fakeDevices'
import { useWrongBook } from '../items'
import { studyOf } from './MasterStudy'
import type { MasterPage } from './prompts'

/**
 * A request under way: `answer` ends it with the whole text, `fail` with an error.
 */
interface Asked {
  id: string
  answer: (text: string) => void
  fail: (why: string) => void
}
let asked: Asked[]
let stored: WrongMastery[]
let stopped: string[]
/**
 * What the fake store gives back; a test may put a pending promise here to hold storing open.
 */
let storing: Promise<void>
/**
 * Set only when the tested code subscribes, so a study has to exist before a test calls it. The
 * same holds for `finish`.
 */
let say: (id: string, text: string) => void
let finish: (id: string, reason: string) => void

const ITEM = {
  id: 'a-w01',
  question: '第1题',
  questionText: '题',
  subject: '数学',
  createdAt: 1,
} as WrongItem

beforeEach(() => {
  asked = []
  stored = []
  stopped = []
  storing = Promise.resolve()
  useWrongBook.setState({ items: [ITEM] })
  fakeBridge({
    askWrongMaster: (id) =>
      new Promise((answer, reject) => asked.push({ id, answer, fail: (why) => reject(new Error(why)) })),
    onKbDelta: (listener) => {
      say = listener
      return () => {}
    },
    onKbFinish: (listener) => {
      finish = listener
      return () => {}
    },
    // Notes the ids but leaves the requests pending; a test must fail them itself to play the late
    // end of a stopped one.
    stopChat: (ids = []) => {
      stopped.push(...ids)
      return Promise.resolve(true as const)
    },
    setWrongItemMastery: (_id, mastery) => {
      // Recorded when storing begins, not when it is done.
      stored.push(mastery!)
      return storing
    },
  })
})
afterEach(() => {
  fakeBridge(null)
  vi.useRealTimers()
})

/**
 * `page` reads the store anew at each call, so it can be asked again after every step. Calling
 * `open` twice plays a window that was closed and opened again.
 */
const open = (item = ITEM) => {
  const study = studyOf(item, '题', '题')
  return { study, page: (name: MasterPage) => study.state.getState()[name] }
}

test('a stopped request says nothing more, neither to its page nor to the request that follows it', async () => {
  const { study, page } = open()
  study.visit('solve')
  study.visit('knowledge')
  say(asked[1]!.id, '知识讲到一半')
  study.stop('solve')
  study.stop('knowledge')
  // Asks anew while the first request has not failed yet; its late failure must not touch this
  // one.
  void study.write('solve')
  expect(stopped).toEqual([asked[0]!.id, asked[1]!.id])
  asked[0]!.fail('已终止本次请求')
  asked[1]!.fail('已终止本次请求')
  await settled()
  expect(page('solve')).toMatchObject({ running: true, error: '', stopped: false })
  expect(page('knowledge')).toMatchObject({ running: false, error: '', stopped: true, text: '知识讲到一半' })
  // A visit does not restart a page that was stopped: the three requests are the two visits and
  // the rewrite.
  study.visit('knowledge')
  expect(asked).toHaveLength(3)

  asked[2]!.answer('完整的解答')
  await settled()
  // Half a page would come back as a whole one.
  expect(stored).toMatchObject([{ solve: '完整的解答', knowledge: '', ver: 4 }])
})

test('a closed window’s request is met again, and its page is stored with the item', async () => {
  const { study } = open()
  study.visit('solve')
  const again = open()
  again.study.visit('solve')
  expect(asked).toHaveLength(1)
  asked[0]!.answer('解答')
  await settled()
  expect(again.page('solve').text).toBe('解答')
  // The book's item now carries the stored page, so a study opened from it counts that page as
  // tried, but not the exercises.
  const [item] = useWrongBook.getState().items
  const later = open(item)
  expect([later.page('solve').text, later.page('solve').tried, later.page('drill').tried]).toEqual([
    '解答',
    true,
    false,
  ])
})

test('a question whose text was corrected is explained anew, and keeps its talk', async () => {
  const { study } = open()
  study.visit('solve')
  asked[0]!.answer('解答')
  await settled()
  // Takes the item with its stored pages from the book and changes only the wording.
  const corrected = (stem: string) => studyOf(useWrongBook.getState().items[0]!, stem, stem)
  const next = corrected('改过的题')
  expect(next.state.getState().solve.tried).toBe(false)
  next.visit('solve')
  asked[1]!.answer('新的解答')
  await settled()
  const last = corrected('又改过的题')
  expect([next.talkHash, last.talkHash]).toEqual([study.talkHash, study.talkHash])
})

test('a page that is still being stored is not asked for again', async () => {
  // Keeps storing open until `free` is called, so the second window opens between the answer and
  // the end of storing.
  let free = () => {}
  storing = new Promise((resolve) => (free = resolve))
  open().study.visit('solve')
  asked[0]!.answer('解答')
  await settled()
  const again = open()
  again.study.visit('solve')
  expect([again.page('solve').text, asked.length]).toEqual(['解答', 1])
  free()
})

test('an item that has become another question keeps its own pages', async () => {
  open().study.visit('solve')
  // The id is the same, but another `createdAt` makes it another question, so the late answer must
  // not be stored under it.
  useWrongBook.setState({ items: [{ ...ITEM, questionText: '新的题', createdAt: 2 }] })
  asked[0]!.answer('旧题的解答')
  await settled()
  expect(stored).toEqual([])
})

test('a failure and an empty reply are told, and the text so far stays', async () => {
  const { study, page } = open()
  study.visit('solve')
  say(asked[0]!.id, '讲了一半')
  asked[0]!.fail('fetch failed')
  study.visit('drill')
  // A reply of nothing but a blank counts as empty and becomes an error.
  asked[1]!.answer(' ')
  await settled()
  expect(page('solve')).toMatchObject({
    text: '讲了一半',
    running: false,
    error: expect.stringContaining('网络'),
  })
  expect(page('drill').error).toContain('重新生成')
  expect(stored).toEqual([])
})

test.each(['length', 'content_filter'])(
  'a page that ends by %s is shown, but never stored',
  async (reason) => {
    const { study, page } = open()
    study.visit('solve')
    // The reason arrives before the text, and has to be remembered until the request itself ends.
    finish(asked[0]!.id, reason)
    asked[0]!.answer('讲了一半')
    await settled()
    expect(page('solve')).toMatchObject({ text: '讲了一半', error: expect.stringContaining('没有写完') })
    expect(stored).toEqual([])
  },
)

test('a page is kept without the greeting before it and the offer below it', async () => {
  const { study, page } = open()
  study.visit('solve')
  // The greeting before the heading, the rule and the offer after it are cut. The page and the
  // stored copy must both come out as the same two lines.
  asked[0]!.answer('好的，我来讲讲这道题。\n\n## 四、答案\n5 cm\n\n---\n如果还有哪一步不明白，随时问我！')
  await settled()
  expect([page('solve').text, stored[0]?.solve]).toEqual(Array(2).fill('## 四、答案\n5 cm'))
})
