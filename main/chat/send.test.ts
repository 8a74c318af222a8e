/*
 * Drives whole chat turns through the registered channels, with a mocked page on one side and a
 * test bed in the place of the model service on the other. `send` turns named options into the
 * positional arguments of the channel. `sent` then reads the last request that reached the
 * service, while `deltas` and `finishes` read the events that the page received. `bed` is opened
 * anew before each test and shared by these helpers, so a test has to script replies or change
 * slots before it sends.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { LEFT_OUT } from '../../common/images/leftOut'
import { socraticGuardFor } from '../dialogue/answerGuard'
import { registerOperationChannels } from '../operations/channels'
import { ops } from '../operations/ops'
import { resolvePrompt } from '../settings/resolvePrompt'
import { upsertAssignment } from '../store/assignments'
import { assignment } from '../store/fixtures'
import { LINE, looping, openTestBed, photoUrl, type TestBed } from '../testing/testBed'
import { page } from '../testing/testPage'
import { registerChatChannels } from './channels'

// Vitest hoists this call above the imports, so the factory loads its helper itself instead of
// using an imported name.
vi.mock('electron', async (original) => (await import('../testing/testPage')).withPage(original))
registerChatChannels()
registerOperationChannels()

let bed: TestBed
beforeEach(async () => {
  bed = await openTestBed()
})

interface Options {
  history?: { role: string; text: string }[]
  images?: string[] | string
  reqId?: string
  preferFast?: boolean
  imageFresh?: boolean
  sessionDate?: string
}
/**
 * Without `reqId` the reply still comes back as the return value, but the page gets no events;
 * tests that read `deltas` or `finishes` must pass one.
 */
const send = (text: string, o: Options = {}) =>
  page.ask('chat:send', text, o.history, o.images, o.reqId, o.preferFast, o.imageFresh, o.sessionDate)
/**
 * The last request, not the first: tests that send several turns check each one before they send
 * the next.
 */
const sent = () => bed.chat.asks.at(-1)!
const deltas = () => page.eventsOf('chat:delta').join('')
const finishes = () => page.eventsOf('chat:finish').flat()

test('prompt, homework of the conversation’s day, answer rule, the hour, history and question go out in this order', async () => {
  // Just `Date` is faked, so the timers that streaming depends on keep running. Months count from
  // 0: this is 5 November 2026, 19:08.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 5, 19, 8) })
  await upsertAssignment(assignment('a', { title: '昨天的卷子', date: '2026-11-04' }))
  await upsertAssignment(assignment('b', { title: '今天的卷子', date: '2026-11-05' }))
  const history = [
    { role: 'user', text: '你好' },
    { role: 'ai', text: '你好呀' },
  ]
  // The conversation began the day before the faked clock, which tells the day of the conversation
  // apart from today.
  const reply = await send('这题怎么做', { history, reqId: 'r', sessionDate: '2026-11-04' })
  const { messages } = sent()
  // Four system messages: tutor prompt, homework, answer rule and the note with the hour. A turn
  // with `preferFast` would have one more, after the homework.
  expect(messages.map(({ role }) => role)).toEqual([
    'system',
    'system',
    'system',
    'system',
    'user',
    'assistant',
    'user',
  ])
  expect(messages[0]!.content).toBe(resolvePrompt('chat.tutor'))
  // The sheet of 4 November is listed as today's. The pattern wants the closing remarks directly
  // after it, so an entry for the sheet of 5 November would fail here.
  expect(messages[1]!.content).toMatch(
    /^【今天的作业任务】\n- 数学｜昨天的卷子｜[^\n]+\n（更早[^\n]+\n（以上/,
  )
  expect(messages[2]!.content).toBe(socraticGuardFor('这题怎么做'))
  expect(messages[3]!.content).toContain('2026-11-05 19:08（周四）')
  expect(messages.slice(4).map(({ content }) => content)).toEqual(['你好', '你好呀', '这题怎么做'])
  expect(deltas()).toBe(reply)
  expect(finishes()).toEqual(['stop'])
  expect(bed.usage).toMatchObject([{ capability: '聊一聊', kind: 'text', success: true }])
})

test('images stand before exactly one text part, which ends with the pupil’s own words', async () => {
  const names = ['a.jpg', 'b.jpg', 'c.jpg'].map((name) => bed.photo(name))
  await send('第 2 张呢', { images: names, imageFresh: true })
  const note = resolvePrompt('chat.imageNote.fresh')
  // The count line ties "第 N 张" to the order in which the images stand in the message; the pupil's
  // question about the second one depends on it.
  const count = '（本轮共 3 张图，按上面顺序分别为第 1 张到第 3 张；学生提到"第 N 张"时按这个顺序对）'
  expect(sent().messages.at(-1)!.content).toEqual([
    ...names.map((name) => ({ type: 'image_url', image_url: { url: photoUrl(name) } })),
    { type: 'text', text: `${note}\n${count}\n学生本轮的提问：第 2 张呢` },
  ])

  // No question is made up for a photo without words.
  await send('', { images: 'a.jpg' })
  // A single name may be passed without an array. One image gets no count line, and since
  // `imageFresh` is left out the note for carried-on images is chosen.
  expect(sent().user).toBe(`${resolvePrompt('chat.imageNote.reused')}\n学生本轮的提问：`)
  expect(sent().images).toHaveLength(1)
  // Without words and without history there is no wish to judge, so the rule is built from an
  // empty text and the presence of an image.
  expect(sent().system).toContain('A 类（发题目直接要答案）')
  // Prompt, answer rule, unseen note and the pupil's turn; with no assignment stored the homework
  // message is left out.
  expect(sent().messages).toHaveLength(4)
  const history = [
    { role: 'user', text: '帮我看看做得对不对' },
    { role: 'ai', text: '好，拍给我。' },
  ]
  // Now the wish is taken from the pupil's last turn, "帮我看看做得对不对", so the same silent photo leads
  // to another rule.
  await send('', { images: 'a.jpg', history })
  expect(sent().system).not.toContain('A 类（发题目直接要答案）')
})

test('what can’t be answered is refused before any call', async () => {
  await expect(send(' ')).rejects.toThrow('消息内容为空，未发送')
  await expect(send('看图', { images: ['gone.jpg'], imageFresh: true })).rejects.toThrow('照片没有读出来')
  bed.configure({ llmApiKey: '' })
  // The text is blank here too, but the key is checked first, so the message about the key is the
  // one the pupil sees.
  await expect(send(' ')).rejects.toThrow('未配置火山方舟 API Key，请先在"设置"中填写并保存')
  expect(bed.chat.requests).toEqual([])
})

test('the model hears which photo it doesn’t see, and the page when there is none but old ones that are gone', async () => {
  const [first, third] = [bed.photo('a.jpg'), bed.photo('c.jpg')]
  // As long as one image can be read the turn goes out, whether the images are new or carried on.
  for (const imageFresh of [true, false]) {
    await send('第三张呢', { images: [first, 'gone.jpg', third], imageFresh })
    expect(sent().images).toEqual([photoUrl(first), photoUrl(third)])
    expect(sent().user).toContain('共 3 张图，其中第 2 张打不开，你看不到')
    // The two images sent keep their places in the pupil's count, 1 and 3; numbered anew, "第三张"
    // would point at nothing.
    expect(sent().user).toContain('上面的是第 1、3 张；')
  }
  // With every carried-on image gone the turn is refused with the text the page knows, although
  // the question has words of its own.
  await expect(send('你好吗', { images: ['gone.jpg'], imageFresh: false })).rejects.toThrow(LEFT_OUT)
  expect(bed.chat.asks).toHaveLength(2)
})

test('a question that the page sends three times reaches the model once', async () => {
  const again = { role: 'user', text: '为什么' }
  // Two copies in the history and the question itself make three in a row, which shrink to one.
  // Below, one copy and the question make two, and both stay.
  await send('为什么', { history: [again, again] })
  expect(sent().messages.filter(({ role }) => role === 'user')).toHaveLength(1)
  await send('为什么', { history: [again] })
  expect(sent().messages.filter(({ role }) => role === 'user')).toHaveLength(2)
})

test('the model is told which answers are read aloud', async () => {
  await send('今天还有什么没做')
  expect(sent().system).not.toContain('念给他听')
  await send('今天还有什么没做', { preferFast: true })
  expect(sent().system).toContain('念给他听')
})

/**
 * The part of a request that turns thinking on with a given effort.
 */
const on = (reasoning_effort: string) => ({ thinking: { type: 'enabled' }, reasoning_effort })

// Each row holds the question, the options, the slots to override and the fields expected. The sum
// "3+5等于多少" goes to `judge` on a spoken turn, but with `llmJudge` blank it is served by `llm`. A
// blank `llmFast` likewise falls back to `llm`, and takes over that slot's switched-off thinking
// too.
test.each<[string, Options, object, object]>([
  ['讲个故事', {}, {}, { model: 'llm', max_tokens: 8192, ...on('high') }],
  ['讲个故事', { preferFast: true }, {}, { model: 'fast', max_tokens: 4096 }],
  ['总结一下', { preferFast: true }, {}, { model: 'fast', max_tokens: 16384 }],
  ['3+5等于多少', { preferFast: true }, {}, { model: 'judge', max_tokens: 4096, ...on('medium') }],
  ['3+5等于多少', {}, { llmJudge: ' ' }, { model: 'llm' }],
  ['这题对不对', { images: photoUrl('x'), preferFast: true }, {}, { model: 'vision', max_tokens: 8192 }],
  // Model and thinking always come from the same slot.
  [
    '讲个故事',
    { preferFast: true },
    { llmFast: ' ', thinkLlm: false },
    { model: 'llm', thinking: { type: 'disabled' } },
  ],
  ['看图', { images: photoUrl('x') }, { vision: '', effortLlm: 'low' }, { model: 'llm', ...on('low') }],
  ['讲个故事', {}, { llm: '', effortLlmDeep: 'low' }, { model: 'deep', ...on('low') }],
])('"%s" with %j and the slots %j goes out as %j', async (text, options, models, expected) => {
  bed.configure({}, models)
  await send(text, options)
  // A partial match: fields that a row doesn't name are not checked.
  expect(sent()).toMatchObject(expected)
})

test('a reply that starts to loop is cut while it streams, and what came before is the answer', async () => {
  bed.chat.when('绕圈', { text: `${LINE}\n`, ending: 'loop', piece: 8 })
  expect(await send('绕圈', { reqId: 'r' })).toBe(LINE)
  // The call was aborted before the service gave a reason of its own, so "repeat" stands alone.
  expect(finishes()).toEqual(['repeat'])
  // The service notices the closed connection a little later than the answer returns, hence the
  // wait.
  await vi.waitFor(() => expect(bed.chat.requests[0]!.gone).toBe(true))
  // The page saw no more than what led to the test that hit.
  expect(deltas().length).toBeLessThan((LINE.length + 1) * 17)
  // Keeps the upper bound above from passing just because nothing was streamed.
  expect(deltas()).not.toBe('')
  expect(ops.dialogSize).toBe(0)
})

test('a loop too short to cut is trimmed at the end, and "repeat" follows "length"', async () => {
  // Seven rounds stay below what the watch cuts, so the stream runs out and reports "length"
  // first; the trimming of the finished reply adds "repeat".
  bed.chat.when('总结', { text: looping(7), finish: 'length' })
  expect(await send('总结', { reqId: 'r' })).toBe(looping(1))
  expect(finishes()).toEqual(['length', 'repeat'])
  // What has been streamed can't be taken back: the page has seen seven rounds, while the returned
  // answer holds one.
  expect(deltas()).toBe(looping(7))
  page.events = []
  expect(await send('总结')).toBe(looping(1))
  expect(page.events).toEqual([])
})

test('an answer that the service’s filter stops says so, on the screen and to the ear', async () => {
  bed.chat.when('历史', { text: '那一年，', finish: 'content_filter' })
  const told = '那一年，\n\n（后面的内容被大模型服务拦下了，可以换个说法再试。）'
  expect(await send('讲讲这段历史', { reqId: 'r' })).toBe(told)
  // The notice goes out as a delta as well, so the streamed text and the returned answer agree.
  expect(deltas()).toBe(told)
  expect(finishes()).toEqual(['content_filter'])
  bed.chat.when('历史', { finish: 'content_filter' })
  // With no text before it the notice comes first, without the blank line that otherwise sets it
  // apart.
  expect(await send('讲讲这段历史')).toMatch(/^（后面的内容被/)
})

test('a stop ends only its own turn, with its sentence', async () => {
  bed.chat.when('停下', { text: '说到一半', ending: 'stall' })
  bed.chat.when('继续说', { text: '我还在说呢。'.repeat(8), everyMs: 2 })
  const stopped = send('停下', { reqId: 'one' })
  const other = send('继续说', { reqId: 'two' })
  // "半" is the last character before the stall. Waiting for it makes sure that the stop meets a
  // stream already under way.
  await vi.waitFor(() => expect(page.events).toContainEqual(['chat:delta', 'one', '半']))
  await page.ask('chat:stop', ['one'])
  await expect(stopped).rejects.toThrow('已终止本次请求')
  expect(await other).toBe('我还在说呢。'.repeat(8))
  // Both turns have left the register of running operations, the stopped one as well as the
  // finished one.
  expect(ops.dialogSize).toBe(0)
})

test('a stop also reaches a turn whose photos are still being prepared', async () => {
  const turn = send('看图', { images: bed.photo('a.jpg'), reqId: 'r' })
  // `turn` is not awaited yet, so the stop arrives before a request has gone out, as the empty
  // list below confirms.
  await page.ask('chat:stop', ['r'])
  await expect(turn).rejects.toThrow('已终止本次请求')
  expect(bed.chat.requests).toEqual([])
  expect(ops.dialogSize).toBe(0)
})

test('a refusal passes unchanged, and a closed window lets the turn run to its end', async () => {
  bed.chat.when('忙', { status: 429 })
  await expect(send('忙', { reqId: 'r' })).rejects.toThrow(/^HTTP 429 /)
  page.open = false
  expect(await send('你好', { reqId: 'r' })).toContain('你好')
  expect(page.events).toEqual([])
  // The refused call is counted in the usage too, as a failure.
  expect(bed.usage.map(({ success }) => success)).toEqual([false, true])
})
