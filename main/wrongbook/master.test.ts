/*
 * Sends requests over the wrong:master channel as a page would, then looks at what reached the
 * chat service and what was noted in the log. The channel is registered once for the file, while
 * the test bed is opened anew before each test. A log entry hangs on the study id, so the ask
 * helper makes up a fresh one unless a test passes its own.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { socraticGuardFor } from '../dialogue/answerGuard'
import { loadOpLog } from '../ledgers/opLog'
import { SAFETY_RULE } from '../prompts/safety'
import { openTestBed, photoUrl, type TestBed } from '../testing/testBed'
import { page } from '../testing/testPage'
import { registerWrongBookChannels } from './channels'

// Vitest hoists this above the imports, so the channel code already loads with the replaced
// electron.
vi.mock('electron', async (original) => (await import('../testing/testPage')).withPage(original))
registerWrongBookChannels()

let bed: TestBed
beforeEach(async () => {
  bed = await openTestBed()
})

let items = 0
/**
 * Leaving out `studied` gives w1, w2 and so on, which keeps requests from merging into one log
 * entry; an empty string marks the check of an answer.
 */
const ask = (text: string, role = '', images?: string[] | string, studied = `w${++items}`) =>
  page.ask('wrong:master', 'wm1', text, role, images, studied)
const sent = () => bed.chat.asks.at(-1)!
const details = () => loadOpLog().map(({ detail }) => detail)

test('the role of the page and the answer rule come first; the reply streams, and the work is noted', async () => {
  const text = '讲'.repeat(50)
  const reply = await ask(` ${text} `, ' 你是出题老师 ')
  expect(sent()).toMatchObject({ model: 'llm', max_tokens: 8192, stream: true })
  expect(sent().messages.map(({ content }) => content)).toEqual(['你是出题老师', socraticGuardFor(''), text])
  expect(page.eventsOf('kb:delta').join('')).toBe(reply)
  expect(loadOpLog()).toMatchObject([
    { action: 'wrong.master', result: 'ok', trigger: 'manual', detail: `「${'讲'.repeat(40)}」` },
  ])
  expect(bed.usage).toMatchObject([{ capability: '学透这道题' }])
})

// The empty string among the images is dropped, so three entries count as 2 photos. The log lists
// the newest entry first.
test('photos of an answer go to the model that sees, with or without words', async () => {
  const one = bed.photo('a.jpg')
  await ask('', '', one)
  expect(sent()).toMatchObject({ model: 'vision', images: [photoUrl('a.jpg')] })
  expect(sent().messages[0]!.content).toBe('你是给基础薄弱的学生讲题的辅导老师。')
  expect(sent().user).toBe('学生只发来了作答的照片，请先读图，再按上面的口径处理。')
  await ask('批这一题', '', [one, '', photoUrl('b')])
  expect(sent().user).toBe('本轮共 2 张图，按上面顺序分别为第 1 张到第 2 张。\n学生本轮的内容：批这一题')
  expect(details()).toEqual(['「批这一题」 · 图 2 张', '（只发了图） · 图 1 张'])
  bed.configure({}, { vision: '' })
  await expect(ask('批这一题', '', one)).rejects.toThrow('还没配置视觉模型')
})

test('a check hears the child, so the safety rule goes along', async () => {
  await ask('判一下', '', [], '')
  expect(sent().messages.map(({ content }) => content)).toContain(SAFETY_RULE)
})

// Five requests leave two entries: three share one id, two of them even at the same time, 第2题 adds
// its own, and the empty id adds none.
test('the pages about a question are one study of a day, and the check of an answer is none', async () => {
  await Promise.all([ask('讲解', '', [], 'w 第1题'), ask('知识点', '', [], 'w 第1题')])
  await ask('练习', '', [], 'w 第1题')
  await ask('另一题', '', [], 'w 第2题')
  await ask('判一下', '', [], '')
  expect(details()).toHaveLength(2)
})

test('nothing to explain, no key and a refusal fail with a sentence and are not noted as work', async () => {
  await expect(ask(' ', '', [''])).rejects.toThrow('这一道题没有留下题干，讲不了')
  bed.chat.when('讲', { status: 401 })
  await expect(ask('讲')).rejects.toThrow('401')
  bed.configure({ llmApiKey: '' })
  await expect(ask('讲')).rejects.toThrow('未配置火山方舟 API Key，请先在"设置"中填写并保存')
  expect(details()).toEqual([])
})
