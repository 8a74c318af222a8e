/*
 * Drives the continue and deepen channels through a test page against a scripted model, and checks
 * what is asked, what the page is sent and what comes back. Requests with images are readings,
 * those without are answers, and counting the two shows when a stored transcript was used. The bed
 * is opened anew and the transcript cache emptied before each test, because the cache lives in a
 * module and would carry readings over.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { socraticGuardFor } from '../dialogue/answerGuard'
import { resolvePrompt } from '../settings/resolvePrompt'
import { upsertAssignment } from '../store/assignments'
import { assignment } from '../store/fixtures'
import { looping, openTestBed, photoUrl, type TestBed } from '../testing/testBed'
import { page } from '../testing/testPage'
import { registerChatChannels } from './channels'
import { transcriptCache } from './transcriptCache'

// Vitest hoists this above the imports, so the channels below are registered on the test page and
// `page.ask` can reach them.
vi.mock('electron', async (original) => (await import('../testing/testPage')).withPage(original))
registerChatChannels()

let bed: TestBed
beforeEach(async () => {
  bed = await openTestBed()
  transcriptCache.clear()
})

const answers = () => bed.chat.asks.filter(({ images }) => images.length === 0)
const reads = () => bed.chat.asks.filter(({ images }) => images.length > 0)

test('a continuation follows the cut reply, and only what is new comes back', async () => {
  const history = [{ role: 'user', text: '直接告诉我答案' }]
  // The reply runs into its budget while repeating itself, so both ways of ending badly meet in
  // one answer.
  bed.chat.when(/./, { text: looping(7), finish: 'length' })
  expect(await page.ask('chat:continue', '先看题', history, 'r')).toBe(looping(1))
  // First the model's own reason, then a second event because the repeated tail was removed.
  expect(page.eventsOf('chat:finish')).toEqual([['length'], ['repeat']])
  // Arrays must match in length here, so this also shows that no homework message is sent when
  // there is none.
  expect(bed.chat.asks[0]).toMatchObject({
    model: 'llm',
    max_tokens: 8192,
    messages: [
      { role: 'system', content: resolvePrompt('chat.tutor') },
      { role: 'system', content: socraticGuardFor('') },
      { role: 'user', content: '直接告诉我答案' },
      { role: 'assistant', content: '先看题' },
      { role: 'user', content: resolvePrompt('chat.continue') },
    ],
  })
  expect(bed.usage).toMatchObject([{ capability: '继续生成' }])
  await expect(page.ask('chat:continue', ' ')).rejects.toThrow('没有可继续的内容')
})

test('a continuation has the photos and the material of its question at hand', async () => {
  const history = [{ role: 'user', text: '讲讲这张卷子' }]
  bed.photo('a.jpg')
  const turn = { images: ['a.jpg'], material: '【资料】密度', subject: '物理' }
  await page.ask('chat:continue', '第 3 题：', history, 'r', turn)
  const { model, images, messages } = bed.chat.asks[0]!
  // A picture and a subject lead to another model than the "llm" of the test above.
  expect([model, images]).toEqual(['stem', [photoUrl('a.jpg')]])
  // The three system messages are the tutor prompt, the material and the guard. Only one user turn
  // stands before the partial reply: the question was rebuilt with its photo, not added a second
  // time.
  expect(messages.map(({ role }) => role)).toEqual([
    'system',
    'system',
    'system',
    'user',
    'assistant',
    'user',
  ])
  expect(messages[1]!.content).toBe('【资料】密度')
  expect(JSON.stringify(messages[3])).toContain('学生本轮的提问：讲讲这张卷子')
})

test('a deep answer without images goes straight to the deep model', async () => {
  bed.chat.when('为什么', { text: looping(20) })
  const history = [{ role: 'ai', text: '早' }]
  expect(await page.ask('chat:deepen', '为什么', history, [], 'r')).toBe(looping(1))
  expect(page.eventsOf('chat:phase')).toEqual([['deep']])
  // Never cut while it streams.
  expect(page.eventsOf('chat:delta').join('')).toBe(looping(20))
  // The model's ordinary end is not reported to the page; this one event comes from trimming the
  // finished reply.
  expect(page.eventsOf('chat:finish')).toEqual([['repeat']])
  expect(bed.chat.asks).toHaveLength(1)
  expect(bed.chat.asks[0]).toMatchObject({
    model: 'deep',
    max_tokens: 16384,
    messages: [
      { role: 'system', content: resolvePrompt('chat.deepTutor') },
      { role: 'system', content: expect.stringContaining(socraticGuardFor('为什么')) },
      { role: 'system', content: expect.stringContaining('做不到') },
      { role: 'assistant', content: '早' },
      { role: 'user', content: '为什么' },
    ],
  })
  await expect(page.ask('chat:deepen', ' ')).rejects.toThrow('没有可重新回答的内容')
})

test('the deep model knows the homework that the answer before knew', async () => {
  // Found only because the same day is passed as the session date below; without it the summary
  // would be built for the current day.
  await upsertAssignment(assignment('a', { date: '2026-03-10', title: '绿豆发芽，连续三天' }))
  await page.ask('chat:deepen', '绿豆要记几天', [], [], 'r', false, '2026-03-10')
  expect(answers()[0]!.system).toContain('绿豆发芽，连续三天')
})

test('images are read one by one, and each only once', async () => {
  bed.chat.when(
    ({ images }) => images[0] === photoUrl('a.jpg'),
    ({ model }) => `第一页（${model}）`,
  )
  // Nine pieces of 100 characters against a progress step of 400: reports are due at 400 and 800,
  // and the last 100 bring none.
  bed.chat.when(({ images }) => images[0] === photoUrl('b.jpg'), { text: '字'.repeat(900), piece: 100 })
  const deepen = (images: string[] | string, fresh = false) =>
    page.ask('chat:deepen', '讲讲', [], images, 'r', fresh)

  await deepen(bed.photo('a.jpg'))
  expect(reads()[0]).toMatchObject({ model: 'extract', max_tokens: 4000, stream: true })
  expect(reads()[0]!.user).toBe('请完整转写这张图片里的全部学习内容。')
  expect(answers()[0]!.user).toBe(
    '【图片转写内容（由读图模型转录，个别地方可能有识别误差）】\n第一页（extract）\n\n【学生的要求】\n讲讲\n\n（这些图是学生之前发过的旧图，本轮并没有新发图）',
  )

  page.events = []
  await deepen(['a.jpg', bed.photo('b.jpg')], true)
  // One reading from the turn before and one for b.jpg; a.jpg came from the cache.
  expect(reads()).toHaveLength(2)
  // The 12 characters are those of "第一页（extract）", brackets included.
  expect(page.eventsOf('chat:phase')).toEqual([
    ['reading', '第 1/2 张已缓存（12字）'],
    ['reading', '第 2/2 张：0字'],
    ['reading', '第 2/2 张：400字'],
    ['reading', '第 2/2 张：800字'],
    ['deep'],
  ])
  expect(answers()[1]!.user).toContain('【第 1 张图】\n第一页（extract）\n\n【第 2 张图】\n字')
  expect(answers()[1]!.user).toMatch(/（这些图是学生本轮新发的）$/)

  // Another reading model reads anew.
  bed.configure({}, { visionExtract: 'extract-2' })
  await deepen('a.jpg')
  expect(answers().at(-1)!.user).toContain('第一页（extract-2）')
})

test('a photo that was turned is read again', async () => {
  // The file name stays the same in both turns and only the content differs, so the second reading
  // depends on the photo's mark being part of the cache key.
  bed.chat.when(
    ({ images }) => images.length > 0,
    ({ images }) => (images[0] === photoUrl('upright') ? '看清了' : '看错了'),
  )
  await page.ask('chat:deepen', '讲讲', [], bed.photo('a.jpg', 'sideways'))
  await page.ask('chat:deepen', '讲讲', [], bed.photo('a.jpg', 'upright'))
  expect(answers().map(({ user }) => /看.了/.exec(user)?.[0])).toEqual(['看错了', '看清了'])
})

test('eight readings are kept, the oldest goes first, and an empty, refused or half one is none', async () => {
  // The narrower rules that follow win over this general one.
  bed.chat.when(({ images }) => images.length > 0, '读到了')
  bed.chat.when(({ images }) => images[0] === photoUrl('blank'), ' ')
  bed.chat.when(({ images }) => images[0] === photoUrl('refused'), '抱歉，我无法查看这张图片')
  bed.chat.when(({ images }) => images[0] === photoUrl('half'), { text: '读到一半', finish: 'length' })
  const read = (name: string) => page.ask('chat:deepen', '讲讲', [], bed.photo(name))
  for (const name of ['blank', 'refused']) {
    await read(name)
    expect(answers().at(-1)!.user).toContain('（这张图没能识别出来）')
  }
  for (const name of ['half', 'half']) await read(name)
  // A blank or refused reading is tried a second time at once, a half one is not: 2 + 2 for the
  // first two photos, then 1 + 1 for "half", which is read anew because it was not kept.
  expect(reads()).toHaveLength(6)
  // Emptied so that the counts below start from zero.
  bed.chat.asks.length = 0
  for (const name of '12345678') await read(name)
  expect(reads()).toHaveLength(8)
  // Still in the cache, so the count stays at 8.
  await read('1')
  expect(reads()).toHaveLength(8)
  // The ninth reading pushes out "1", although it was used just before: a hit does not make an
  // entry younger. Reading "1" again therefore gives 8 + 1 + 1 = 10.
  await read('9')
  await read('1')
  expect(reads()).toHaveLength(10)
})
