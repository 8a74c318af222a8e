/*
 * Sends questions over the registered channels as a page would, and compares what the model
 * service was asked, what the page received and what was logged. Each test first scripts the
 * service's reply or changes the settings on the test bed, then asks, then looks at the recorded
 * requests. The bed is opened anew before each test, while the channels are registered once for
 * all of them. The last test goes past the channels and calls the streaming function itself.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { LEFT_OUT } from '../../common/images/leftOut'
import { socraticGuardFor } from '../dialogue/answerGuard'
import { ops, setAbortReason, stopByReqIds } from '../operations/ops'
import { resolvePrompt } from '../settings/resolvePrompt'
import { createLLMClient } from '../services/llmClient'
import { openTestBed, photoUrl, watchArrivals, type TestBed } from '../testing/testBed'
import { page } from '../testing/testPage'
import { registerAskChannels } from './channels'

vi.mock('electron', async (original) => (await import('../testing/testPage')).withPage(original))
registerAskChannels()

let bed: TestBed
beforeEach(async () => {
  bed = await openTestBed()
})

/**
 * Puts named options into the channel's positional order. It leaves out the last two arguments, so
 * the answers count as not yet explained and the images as fresh.
 */
const askBoard = (
  question: string,
  more: { material?: string; images?: unknown; subject?: string; history?: object[]; reqId?: string } = {},
) =>
  page.ask(
    'kb:ask',
    more.reqId ?? 'r1',
    question,
    more.material ?? '',
    more.history,
    more.images,
    more.subject,
  )
const roles = () => bed.chat.asks.at(-1)!.messages.map(({ role }) => role)

test('an answer on a page that the service’s filter stops says so', async () => {
  bed.chat.when('历史', { text: '那一年，', finish: 'content_filter' })
  const told = await askBoard('讲讲这段历史')
  expect(told).toMatch(/^那一年，\n\n（后面的内容被大模型服务拦下了/)
  // The notice about the filter is streamed as well, not merely added to the returned text.
  expect(page.eventsOf('kb:delta').join('')).toBe(told)
})

test('a question on a page streams to the page that asked', async () => {
  bed.chat.when('斜边', { text: '先找直角。', reasoning: '想', finish: 'length', piece: 2 })
  const history = [
    { role: 'user', text: '你好' },
    { role: 'ai', text: '你好呀' },
  ]
  expect(await askBoard('斜边在哪一边', { material: '勾股定理', history })).toBe('先找直角。')
  // Five characters in pieces of two arrive as 2, 2 and 1. The reasoning does not show up among
  // the events, and the finish reason comes last.
  expect(page.events).toEqual([
    ['kb:delta', 'r1', '先找'],
    ['kb:delta', 'r1', '直角'],
    ['kb:delta', 'r1', '。'],
    ['kb:finish', 'r1', 'length'],
  ])
  const [{ messages, ...sent }] = bed.chat.asks as [(typeof bed.chat.asks)[0]]
  // Persona and material come first, then the two rules, then the history with "ai" turned into
  // "assistant", and the new question at the end.
  expect(messages).toEqual([
    { role: 'system', content: resolvePrompt('chat.tutor') },
    { role: 'system', content: '勾股定理' },
    { role: 'system', content: socraticGuardFor('斜边在哪一边') },
    { role: 'system', content: expect.stringContaining('做不到') },
    { role: 'user', content: '你好' },
    { role: 'assistant', content: '你好呀' },
    { role: 'user', content: '斜边在哪一边' },
  ])
  expect(sent).toMatchObject({ model: 'llm', max_tokens: 8192, thinking: { type: 'enabled' }, stream: true })
  expect(bed.usage).toMatchObject([{ capability: '本页答疑', success: true }])
  expect(bed.logged.filter((line) => line.startsWith('[kb]'))).toEqual([
    '[kb] 开始 model=llm 档=default 资料=4字 图=0张 历史=2条 问="斜边在哪一边"',
    expect.stringMatching(/^\[kb\] 结束 总耗时=\d+\.\ds 字数=5 finish=length 资料=4字$/),
  ])
})

// Without pictures the wording of the question picks the model; with pictures the subject does,
// physics going to the science model and Chinese to the general one. The logged 档 still comes from
// the wording in both cases, which is why the last two rows say judge.
test.each([
  ['3+5等于多少', undefined, '数学', 'judge', 'medium', '(判题档，原 llm) 档=calc'],
  ['这题对不对', 'a.jpg', '初二物理', 'stem', 'high', '（数理化专用） 档=judge'],
  ['这题对不对', ['a.jpg', 'a.jpg'], '语文', 'vision', 'high', ' 档=judge'],
])('"%s" with images %j in %s goes to %s', async (question, images, subject, model, effort, said) => {
  bed.photo('a.jpg')
  await askBoard(question, { images, subject })
  expect(bed.chat.asks[0]).toMatchObject({ model, reasoning_effort: effort })
  expect(bed.logged.join('\n')).toContain(`[kb] 开始 model=${model}${said}`)
})

test('images come first, and a turn without words says so', async () => {
  bed.photo('a.jpg')
  // The same photo given twice is sent twice, and the note to the model counts both.
  await askBoard('', { images: ['a.jpg', 'a.jpg'], subject: '语文' })
  const [{ messages }] = bed.chat.asks as [(typeof bed.chat.asks)[0]]
  const image = { type: 'image_url', image_url: { url: photoUrl('a.jpg') } }
  expect(messages.at(-1)!.content).toEqual([
    image,
    image,
    {
      type: 'text',
      text: expect.stringMatching(
        /^（上面的图是学生刚刚发来的.*\n（本轮共 2 张图，按上面顺序分别为第 1 张到第 2 张；学生提到"第 N 张"时按这个顺序对）\n.*（学生只发了图，没有写要求——按图片内容回答）$/,
      ) as string,
    },
  ])
  // Empty material adds no message, so the guard directly follows the persona. Its second argument
  // tells it that there are pictures.
  expect(messages[1]!.content).toBe(socraticGuardFor('', true))
})

test('where everything may be explained, no guess says that the pupil only wants the answer', async () => {
  const sent = async (explained: boolean) => {
    // The last argument is "explained". When it is true, the guard is built from an empty text
    // instead of the question, so nothing can be guessed from the wording.
    await page.ask('kb:ask', 'r', '这题怎么做', '', [], [], '数学', explained)
    return bed.chat.asks.at(-1)!.messages[1]!.content
  }
  expect([await sent(true), await sent(false)]).toEqual([
    socraticGuardFor(''),
    socraticGuardFor('这题怎么做'),
  ])
})

test('an earlier photo is told from a new one, and the page hears when no model sees it', async () => {
  bed.photo('a.jpg')
  // The two closing arguments are "explained" and "imageFresh"; the second marks the photo as
  // carried over from an earlier question.
  const again = () => page.ask('kb:ask', 'r', '我算出来是17，对不对', '', [], ['a.jpg'], '数学', false, false)
  await again()
  expect(bed.chat.asks[0]).toMatchObject({ model: 'stem', images: [photoUrl('a.jpg')] })
  expect(bed.chat.asks[0]!.user).toContain(resolvePrompt('chat.imageNote.reused'))
  bed.configure({}, { vision: '', visionStem: '' })
  await expect(again()).rejects.toThrow(LEFT_OUT)
  // Still the one request from before: the second attempt failed before anything was sent.
  expect(bed.chat.asks).toHaveLength(1)
})

test('without a model that sees, a photo is refused before anything is sent', async () => {
  bed.configure({}, { vision: '', visionStem: '' })
  // No photo is put in place here, as the missing model is noticed before any picture is loaded.
  await expect(askBoard('看图', { images: ['a.jpg'] })).rejects.toThrow('还没配置视觉模型')
  expect(bed.chat.asks).toEqual([])
})

test('a question on the report goes with its facts', async () => {
  const again = { role: 'user', text: '学得怎么样' }
  // Two equal turns in the history and the same question again make three in a row, of which one
  // is sent. The log line with 历史=2条 counts the history as it came in, before the folding.
  await page.ask('report:ask', 'r2', '学得怎么样', '错题 6 道', [again, again])
  expect(bed.chat.asks[0]).toMatchObject({ model: 'llm', max_tokens: 8192 })
  expect(bed.chat.asks[0]!.messages.map(({ content }) => content)).toEqual([
    resolvePrompt('report.analyst'),
    '错题 6 道',
    socraticGuardFor(''),
    '学得怎么样',
  ])
  expect(bed.logged.join('\n')).toContain(
    '上下文污染防护（report:ask）：连续 3 条相同提问，已折叠为 1 条（丢 2 条）"学得怎么样"',
  )
  expect(bed.logged.join('\n')).toContain('[report] 开始 model=llm 事实=6字 历史=2条 问="学得怎么样"')
  // Without facts there is no material message, which leaves persona and guard. The wording
  // plainly asks for the answer, yet no guess about it may appear, because the report always
  // passes an empty text to the guard.
  await page.ask('report:ask', 'r3', '直接告诉我答案', '')
  expect(roles()).toEqual(['system', 'system', 'user'])
  expect(bed.chat.asks.at(-1)!.system).not.toContain('【系统初判】')
  // The last argument is the beginning of a reply. It is added as the assistant's turn after the
  // question, followed by the prompt to go on.
  await page.ask('report:ask', 'r4', '好吗', '错题 6 道', [], '这周')
  expect(bed.chat.asks.at(-1)!.messages.slice(-3)).toEqual([
    { role: 'user', content: '好吗' },
    { role: 'assistant', content: '这周' },
    { role: 'user', content: resolvePrompt('chat.continue') },
  ])
})

test('nothing is sent without a key or without a question', async () => {
  await expect(askBoard(' ')).rejects.toThrow('消息内容为空，未发送')
  await expect(page.ask('report:ask', 'r', ' ', '')).rejects.toThrow('消息内容为空，未发送')
  bed.configure({ llmApiKey: '' })
  for (const channel of ['kb:ask', 'report:ask']) {
    await expect(page.ask(channel, 'r', '问', '')).rejects.toThrow(
      '未配置火山方舟 API Key，请先在"设置"中填写并保存',
    )
  }
  expect(bed.chat.asks).toEqual([])
})

test('one question is stopped, the other runs on, also when its window closes', async () => {
  bed.chat.when(({ user }) => user === '停', { text: '说到', ending: 'stall' })
  bed.chat.when(({ user }) => user === '走', { text: '一二三四五六', piece: 1, everyMs: 10 })
  const stopped = expect(askBoard('停', { reqId: 'a' })).rejects.toThrow('已终止本次请求')
  const other = askBoard('走', { reqId: 'b' })
  // Waits until both answers have begun, so that the stop meets one running stream and has another
  // to leave alone.
  await vi.waitFor(() => expect(new Set(page.events.map(([, id]) => id))).toEqual(new Set(['a', 'b'])))
  page.open = false
  const sent = page.events.length
  setAbortReason('已终止本次请求')
  stopByReqIds(['a'])
  await stopped
  expect(await other).toBe('一二三四五六')
  // With the page closed no further event arrives, although the other answer is still read to its
  // end and returned.
  expect(page.events).toHaveLength(sent)
  expect(ops.dialogSize).toBe(0)
  expect(bed.logged.join('\n')).toMatch(
    /\[kb\] 失败 \d+ms 字数=2 err=已终止本次请求\n\[kb\] 结束 .* 字数=2 finish=unknown/,
  )
})

test('an answer may take its time as long as the model thinks, and silence ends it', async () => {
  bed.chat.when('', { reasoning: '想'.repeat(60), piece: 1, everyMs: 5, ending: 'stall' })
  const nextPiece = watchArrivals()
  // Only the clock and the intervals are faked; setTimeout stays real.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
  const ended = expect(askBoard('想')).rejects.toThrow('等待回复超过 90 秒仍无新内容，已自动终止；请重试')
  // Four steps of 60 seconds make 240, far beyond the limit of 90, but a new piece arrives before
  // each step, so no single silence lasts that long.
  for (let i = 0; i < 4; i++) {
    await nextPiece()
    vi.advanceTimersByTime(60_000)
  }
  expect(ops.dialogSize).toBe(1)
  // The last pieces may still come.
  await vi.waitFor(() => {
    // Repeated on each attempt, since a piece that arrives late starts the silence anew.
    vi.advanceTimersByTime(92_000)
    expect(ops.dialogSize).toBe(0)
  })
  await ended
})

test('no answer takes longer than ten minutes', async () => {
  bed.chat.when('', { ending: 'stall' })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const ended = expect(askBoard('想')).rejects.toThrow('这次回复超过 10 分钟仍未结束，已自动终止')
  // Under faked timers waitFor moves the clock on by its interval at each attempt. An interval of
  // 1 ms uses up hardly any of the two seconds left before the limit.
  await vi.waitFor(() => expect(bed.chat.asks).toHaveLength(1), { interval: 1 })
  // 598,000 and 2,000 ms add up to the 600,000 of ten minutes: still running just before, ended at
  // the limit.
  vi.advanceTimersByTime(598_000)
  expect(ops.dialogSize).toBe(1)
  vi.advanceTimersByTime(2000)
  await ended
})

test('an asking feature that names no thinking gets none', async () => {
  const { streamMaterialAsk } = await import('./stream')
  // Without a thinking setting the request says "disabled" and names no effort; when it is enabled
  // without an effort, "low" is filled in.
  const ask = (thinking?: { type: 'enabled' }) =>
    streamMaterialAsk({
      sender: { window: null, send: () => {} },
      reqId: 'r',
      client: createLLMClient({ llmBaseUrl: bed.chat.url, llmApiKey: 'k' }, '学透这道题'),
      messages: [{ role: 'user', content: '讲讲' }],
      model: 'm',
      maxTokens: 5,
      thinking,
      logTag: 'wm',
      started: Date.now(),
    })
  await ask()
  await ask({ type: 'enabled' })
  expect(bed.chat.asks.map(({ thinking, reasoning_effort }) => [thinking!.type, reasoning_effort])).toEqual([
    ['disabled', undefined],
    ['enabled', 'low'],
  ])
})
