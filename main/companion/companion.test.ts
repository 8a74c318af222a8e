/*
 * Sends companion questions through their channel and checks the messages, the model and the
 * streamed reply, then does the same for readings of a desk photo. `ask` fills in empty facts and
 * history and uses the fixed request id "r"; `sent` reads the last request that the test bed
 * recorded. The bed is opened anew for each test, so slots and scripted replies don't carry over.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { LEFT_OUT } from '../../common/images/leftOut'
import { socraticGuardFor } from '../dialogue/answerGuard'
import { resolvePrompt } from '../settings/resolvePrompt'
import { openTestBed, photoUrl, type TestBed } from '../testing/testBed'
import { page } from '../testing/testPage'
import { registerCompanionChannels } from './channels'

vi.mock('electron', async (original) => (await import('../testing/testPage')).withPage(original))
registerCompanionChannels()

let bed: TestBed
beforeEach(async () => {
  bed = await openTestBed()
})

interface Options {
  facts?: string
  history?: object[]
  images?: string[]
  auto?: boolean
  fresh?: boolean
  subject?: string
}
const ask = (question: string, o: Options = {}) =>
  page.ask(
    'companion:ask',
    'r',
    question,
    o.facts ?? '',
    o.history ?? [],
    o.images,
    o.auto,
    o.fresh,
    o.subject,
  )
const sent = () => bed.chat.asks.at(-1)!
/**
 * Matched by a fragment, so the rest of the note's wording may change without breaking these
 * tests.
 */
const UNSEEN = { role: 'system', content: expect.stringContaining('做不到') as string }

test('persona, facts and answer rule come before the talk, and the reply streams to the page', async () => {
  const history = [{ role: 'ai', text: '卡在哪里？' }]
  const reply = await ask('直接告诉我答案', { facts: '已写 10 分钟', history })
  expect(sent()).toMatchObject({ model: 'fast', max_tokens: 1024, stream: true })
  // The facts take the second place, before the answer rule, and the earlier "ai" turn goes out
  // under the role "assistant".
  expect(sent().messages).toEqual([
    { role: 'system', content: resolvePrompt('companion.tutor') },
    { role: 'system', content: '已写 10 分钟' },
    { role: 'system', content: socraticGuardFor('直接告诉我答案') },
    UNSEEN,
    { role: 'assistant', content: '卡在哪里？' },
    { role: 'user', content: '直接告诉我答案' },
  ])
  expect(page.eventsOf('kb:delta').join('')).toBe(reply)
  expect(bed.usage).toMatchObject([{ capability: '作中陪伴' }])

  // With `auto` the question is not taken for the pupil's own wish: the rule is built from an
  // empty text although the question still goes out. Empty facts add no message.
  await ask('答案写好了吗', { auto: true })
  expect(sent().messages.map(({ content }) => content)).toEqual([
    resolvePrompt('companion.tutor'),
    socraticGuardFor(''),
    UNSEEN.content,
    '答案写好了吗',
  ])
  await expect(ask(' ')).rejects.toThrow('消息内容为空，未发送')
})

test('what stands beside the images of a turn', async () => {
  const images = ['a.jpg', 'b.jpg', 'c.jpg'].map((name) => bed.photo(name))
  await ask('这题怎么想', { images })
  expect(sent().images).toEqual(images.map(photoUrl))
  // The count line comes before the note here, and since `fresh` is left out the note is the one
  // for carried-on images.
  expect(sent().user).toBe(
    `本轮共 3 张图，按上面顺序分别为第 1 张到第 3 张。\n${resolvePrompt('chat.imageNote.reused')}\n学生本轮的提问：这题怎么想`,
  )
  await ask('', { images: ['a.jpg'], fresh: true })
  // A new photo without words gets a sentence of its own, in place of note and question.
  expect(sent().user).toBe('学生发来一张题图，请先读图、再按陪伴口径引导，不直接给答案。')
  expect(sent().system).toContain('【系统初判】')
})

// An image alone doesn't lead to `stem`: 初二物理 with an image does, 语文 with one goes to `vision`.
// When `visionStem` is empty, physics falls back to `vision` as well, and without an image it
// stays on `fast`.
test.each([
  ['初二物理', true, {}, 'stem'],
  ['初二物理', true, { visionStem: '' }, 'vision'],
  ['语文', true, {}, 'vision'],
  ['初二物理', false, {}, 'fast'],
])('%s, with an image: %s, slots %j: model %s', async (subject, pictured, models, model) => {
  bed.configure({}, models)
  await ask('怎么想', { subject, images: pictured ? [photoUrl('x')] : [] })
  expect(sent().model).toBe(model)
})

test('without a model that sees, a new photo is refused, and the page hears of one of before', async () => {
  bed.configure({}, { vision: '', visionStem: '' })
  // A new photo is what the question is about, so the pupil is told that a vision model has to be
  // set up.
  await expect(ask('看图', { images: [photoUrl('x')], fresh: true })).rejects.toThrow('还没配置视觉模型')
  // Without `fresh` the photo counts as one of an earlier turn, and the page gets the text it
  // knows for images left out.
  const again = ask('怎么想', { images: [photoUrl('x')] })
  await expect(again).rejects.toThrow(LEFT_OUT)
  // Both refusals come before a request is made.
  expect(bed.chat.asks).toEqual([])
})

// The spaces in "第 12 题" are dropped, the first of several numbers wins, and "识别不出" outweighs a
// number guessed after it.
test.each([
  ['第 12 题', '第12题'],
  ['识别不出', ''],
  ['做到第3题了，第4题还没动', '第3题'],
  ['识别不出，可能是第3题', ''],
])('a reading of the desk that says "%s" answers "%s"', async (reply, result) => {
  bed.chat.when('第几题', reply)
  expect(await page.ask('companion:progress', bed.photo('desk.jpg'))).toBe(result)
  // The reading uses the `extract` model with the desk photo as its one image, not the model that
  // answers questions.
  expect(sent()).toMatchObject({ model: 'extract', max_tokens: 512, images: [photoUrl('desk.jpg')] })
})
