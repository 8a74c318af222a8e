import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import type { ClassifiedGroup } from '../../common/records/assignment'
import type { AppSettings } from '../../common/records/settings'
import type { ReciteAiEditReply, ReciteAiEditRequest } from '../../common/records/recite'
import { registerAssignment } from '../assignment/save'
import { fakeBridge } from '../bridge'
import { applySettings } from '../window/settings'
import { Registration } from './registration'

vi.mock('../assignment/save', () => ({ registerAssignment: vi.fn() }))

const register = vi.mocked(registerAssignment)
const group = (change: Partial<ClassifiedGroup>): ClassifiedGroup => ({
  subject: '数学',
  type: 'paper',
  title: '练习',
  description: '',
  imageIndexes: [0],
  ...change,
})

/** Requests that the test answers itself, in any order. */
function pending<A, R>() {
  const open: { asked: A; answer: (result: R) => void; fail: (error: Error) => void }[] = []
  const ask = (asked: A) => new Promise<R>((answer, fail) => void open.push({ asked, answer, fail }))
  return { open, ask }
}
const settled = () => new Promise((resolve) => setTimeout(resolve))

beforeEach(() => {
  register.mockReset().mockResolvedValue(true)
})
afterEach(() => fakeBridge(null))

it('fills in what the latest recognition finds, except where the pupil has chosen', async () => {
  const { open, ask } = pending<string[], ClassifiedGroup[]>()
  fakeBridge({ classifyPhotos: ask })
  const form = new Registration('recite')
  form.addPhotos(['1', '2', '3', '4'])
  form.addPhotos(['5', '6', '7', '8'])
  form.set('subject', '物理')
  expect(open.map(({ asked }) => asked.length)).toEqual([4, 6])
  expect(await form.submit()).toBe(false)
  open[1]!.answer([group({ type: 'copy' }), group({ title: '别的' })])
  await settled()
  open[0]!.answer([group({ title: '旧的' })])
  await settled()
  expect(form.state.getState()).toMatchObject({
    subject: '物理',
    title: '练习',
    type: 'copy',
    reading: false,
  })
})

it('names the homework by the photos that are left, except where the pupil has chosen', async () => {
  const { open, ask } = pending<string[], ClassifiedGroup[]>()
  fakeBridge({ classifyPhotos: ask })
  const form = new Registration()
  form.addPhotos(['physics', 'maths', 'more'])
  open[0]!.answer([group({ subject: '物理', title: '质量与密度' })])
  await settled()
  form.set('type', 'copy')
  form.removePhoto(0)
  expect(open[1]!.asked).toEqual(['maths', 'more'])
  open[1]!.answer([group({ subject: '数学', title: '分数' })])
  await settled()
  expect(form.state.getState()).toMatchObject({ subject: '数学', title: '分数', type: 'copy' })
  form.removePhoto(0)
  open[2]!.fail(new Error('没网'))
  await settled()
  expect(form.state.getState()).toMatchObject({ subject: '', title: '', type: 'copy', unread: true })
})

it('shows the last words of a pupil who registers right behind them, instead of the text before', async () => {
  const form = new Registration('', 'ai')
  form.setContent('口算一页')
  const surface = { becomingText: true, hangUp: vi.fn() }
  form.editing.attach(surface)
  expect(await form.submit()).toBe(false)
  expect(register).not.toHaveBeenCalled()
  expect(surface.hangUp).toHaveBeenCalled()
  surface.becomingText = false
  expect(await form.submit()).toBe(true)
})

it('takes a recognition that recognised nothing for a failure', async () => {
  const nothing = group({ subject: '未识别', type: 'other', title: '待确认的照片' })
  fakeBridge({ classifyPhotos: () => Promise.resolve([nothing]) })
  const form = new Registration()
  form.addPhotos(['1'])
  await settled()
  expect(form.state.getState()).toMatchObject({ subject: '', title: '', type: '', unread: true })
  await form.submit()
  expect(register.mock.lastCall![0]).toMatchObject({ subject: '', type: 'paper', titleUnread: true })
  form.set('title', '背诵《静夜思》')
  await form.submit()
  expect(register.mock.lastCall![0]).toMatchObject({ type: 'recite', title: '背诵《静夜思》' })
})

it('goes on without the recognition when it fails or the pupil will not wait', async () => {
  const { open, ask } = pending<string[], ClassifiedGroup[]>()
  fakeBridge({ classifyPhotos: ask })
  const form = new Registration()
  form.addPhotos(['1'])
  open[0]!.fail(new Error('fetch failed'))
  await settled()
  expect(form.state.getState()).toMatchObject({
    reading: false,
    unread: true,
    unreadWhy: expect.stringMatching(/^网络没有连上/) as string,
    photos: ['1'],
  })
  void form.readPhotos()
  form.stopReading()
  open[1]!.answer([group({})])
  await settled()
  expect(form.state.getState()).toMatchObject({ subject: '', reading: false })
  expect(await form.submit()).toBe(true)
  expect(register).toHaveBeenCalledWith(
    expect.objectContaining({
      subject: '',
      titleUnread: true,
      type: 'paper',
      images: ['1'],
      content: '',
      asDone: false,
    }),
  )
})

it('registers once however often the button is pressed, and keeps everything when that fails', async () => {
  const form = new Registration('copy')
  expect(await form.submit()).toBe(false)
  expect(form.state.getState().submitError).toContain('请先上传作业照片')
  form.setContent('抄写第 3 课生字')
  expect(form.state.getState().submitError).toBe('')
  register.mockResolvedValueOnce(false)
  expect(await Promise.all([form.submit(), form.submit()])).toEqual([false, false])
  expect(register).toHaveBeenCalledTimes(1)
  expect(form.state.getState()).toMatchObject({ content: '抄写第 3 课生字', submitting: false })
  expect(await form.submit()).toBe(true)
})

it('carries out what is said one by one, each on the text before it', async () => {
  const { open, ask } = pending<ReciteAiEditRequest, ReciteAiEditReply>()
  fakeBridge({ reciteAiEdit: ask })
  const form = new Registration('preview', 'ai')
  const spoken: string[] = []
  const say = (text: string) => form.editing.instruct(text, (reply) => spoken.push(reply))
  void say('预习《山地回忆》')
  void say(' ')
  void say('标出生字')
  void say('再加一条')
  expect(open).toHaveLength(1)
  expect(await form.submit()).toBe(false)
  open[0]!.answer({ text: '预习《山地回忆》', reply: '写好了' })
  await settled()
  expect(open[1]!.asked).toMatchObject({
    text: '预习《山地回忆》',
    history: [{ text: '预习《山地回忆》' }, { text: '写好了' }],
  })
  open[1]!.fail(new Error('超时了'))
  await settled()
  open[2]!.answer({ text: '', reply: '' })
  await settled()
  const { content, title, subject } = form.state.getState()
  const { tape, writing } = form.editing.state.getState()
  expect({ content, title, subject, writing }).toEqual({
    content: '预习《山地回忆》',
    title: '山地回忆',
    subject: '语文',
    writing: false,
  })
  expect(tape.map(({ text }) => text)).toEqual([
    '预习《山地回忆》',
    '标出生字',
    '再加一条',
    '写好了',
    '没改成：超时了，作业内容没动。',
    '按你说的整理好了。',
  ])
  expect(spoken).toEqual(['写好了', '按你说的整理好了。'])
})

it('leaves the text as it is when the pupil says stop', async () => {
  const { open, ask } = pending<ReciteAiEditRequest, ReciteAiEditReply>()
  fakeBridge({ reciteAiEdit: ask })
  const form = new Registration('preview', 'ai')
  form.setContent('预习《山地回忆》')
  const { editing } = form
  void editing.instruct('全部删掉', () => {})
  editing.stop()
  open[0]!.answer({ text: '空', reply: '删掉了' })
  await settled()
  expect([form.state.getState().content, editing.state.getState().writing]).toEqual([
    '预习《山地回忆》',
    false,
  ])
  expect(editing.state.getState().tape.at(-1)!.text).toBe('好，停下了，作业内容没动。')
})

test.each([
  ['HTTP 401 invalid', '稿', '没改成：API Key 无效，请打开「设置」检查并重新填写 API Key，作业内容没动。'],
  [
    'HTTP 402 AccountOverdueError',
    '',
    '先把你说的这句记下来了，还没有整理：请检查大模型服务余额，及时充值。',
  ],
  ['整理背诵内容超时了', '稿', '再说一遍'],
])(
  'editing that ended with "%s" tells the reason where saying it again won’t help',
  async (error, text, told) => {
    fakeBridge({ reciteAiEdit: () => Promise.resolve({ text: text || '背诗', reply: '再说一遍', error }) })
    const form = new Registration('', 'ai')
    form.setContent(text)
    await form.editing.instruct('背诗', () => {})
    expect(form.editing.state.getState().notice).toBe(told)
  },
)

test.each([
  ['recite', '沁园春 长沙'],
  ['preview', '我的标题'],
])('a text of the type %s that the pupil has named is registered as "%s"', async (type, expected) => {
  const form = new Registration(type, 'ai')
  form.set('title', '我的标题')
  form.setContent('《沁园春 长沙》\n独立寒秋')
  await form.submit()
  expect(register.mock.lastCall![0].title).toBe(expected)
})

test.each([
  ['背诵《春晓》', 'recite'],
  ['预习第三课，把生字抄下来', 'preview'],
  ['抄写生字', 'copy'],
  ['朗读《背影》三遍', 'reading'],
  ['看图写话', 'essay'],
  ['口算第 12 页', 'paper'],
  ['把听力做完', 'paper'],
])('"%s" is registered as %s when no type was chosen', async (said, type) => {
  fakeBridge({ reciteAiEdit: () => Promise.resolve({ text: '春眠不觉晓，\n处处闻啼鸟。', reply: '' }) })
  const spoken = new Registration('', 'ai')
  await spoken.editing.instruct(said, () => {})
  await spoken.submit()
  expect(register.mock.lastCall![0].type).toBe(type)
  const written = new Registration('', 'ai')
  written.setContent(said)
  await written.submit()
  expect(register.mock.lastCall![0].type).toBe(type)
  const chosen = new Registration('other', 'ai')
  await chosen.editing.instruct(said, () => {})
  expect(chosen.state.getState().type).toBe('other')
})

it('registers what is said in the subject that the family renamed', async () => {
  applySettings({ subjects: ['语文', '小学数学'] } as AppSettings)
  for (const [said, text] of [
    ['数学口算一页', '口算一页'],
    ['三角形的面积那一页', '三角形的面积'],
  ] as const) {
    fakeBridge({ reciteAiEdit: () => Promise.resolve({ text, reply: '' }) })
    const form = new Registration('', 'ai')
    await form.editing.instruct(said, () => {})
    expect(form.state.getState().subject).toBe('小学数学')
  }
  applySettings({} as AppSettings)
})

it('names the homework anew when what was misheard at first is corrected', async () => {
  const form = new Registration('', 'ai')
  const texts = ['我想再听一遍', '抄写第三课生字']
  fakeBridge({ reciteAiEdit: () => Promise.resolve({ text: texts.shift()!, reply: '' }) })
  await form.editing.instruct('我想再听一遍', () => {})
  await form.editing.instruct('抄写第三课生字', () => {})
  expect(form.state.getState()).toMatchObject({ title: '抄写第三课生字', type: 'copy' })
})

it('takes words with their meaning for something to learn, also below a heading', () => {
  const form = new Registration('', 'ai')
  form.setContent('Unit 5 Words\n1. leaf /liːf/ n. 叶\n2. go fishing 去钓鱼\n3. be made of 由……制成')
  form.nameWritten()
  expect(form.state.getState()).toMatchObject({ subject: '英语', title: 'Unit 5 Words', type: 'recite' })
})

it('names a recitation by itself, not by the other homework of its line', () => {
  const form = new Registration('', 'ai')
  form.setContent('周末作业：1、背诵《观潮》第3、4自然段，周一抽背 2、数学练习册32~33页')
  form.nameWritten()
  expect(form.state.getState()).toMatchObject({ subject: '语文', title: '观潮', type: 'recite' })
})

it('sends what was taken out of the text along, until the form is cleared', async () => {
  const form = new Registration('', 'ai')
  const texts = ['标题\n上阕\n下阕', '标题\n上阕', '上阕', '标题\n上阕\n下阕']
  const earlier: unknown[] = []
  fakeBridge({
    reciteAiEdit: (request) => {
      earlier.push(request.earlier)
      return Promise.resolve({ text: texts.shift()!, reply: '' })
    },
  })
  for (const said of ['背这首词', '只要上阕', '标题也不要', '还是把后面的加回来'])
    await form.editing.instruct(said, () => {})
  expect(earlier).toEqual([[], [], ['标题\n上阕\n下阕'], ['标题\n上阕', '标题\n上阕\n下阕']])
})

it('drops an answer that comes after the way was changed', async () => {
  const { open, ask } = pending<ReciteAiEditRequest, ReciteAiEditReply>()
  fakeBridge({ reciteAiEdit: ask })
  const form = new Registration('', 'ai')
  const answer = vi.fn()
  void form.editing.instruct('背诵《春》', answer)
  form.switchWay('photo')
  open[0]!.answer({ text: '背诵《春》', reply: '好' })
  await settled()
  expect(form.state.getState()).toMatchObject({ content: '', way: 'photo' })
  expect(form.editing.state.getState()).toMatchObject({ tape: [], writing: false })
  expect(answer).not.toHaveBeenCalled()
})

it('puts an edited photo where the old one is by now, and says when it was not stored', async () => {
  const form = new Registration()
  form.addPhotos(['1', '2', '3'])
  const editing = pending<null, string>()
  const edited = form.replacePhoto(1, editing.ask(null))
  form.removePhoto(0)
  editing.open[0]!.answer('2b')
  await edited
  expect(form.state.getState().photos).toEqual(['2b', '3'])
  await form.replacePhoto(0, Promise.reject(new Error('编辑后没存住')))
  expect(form.state.getState()).toMatchObject({ photos: ['2b', '3'], error: '编辑后没存住' })
})

it('writes down why the voice hears nothing, and not that a call began', () => {
  const { editing } = new Registration('', 'ai')
  editing.heard('📞 实时通话已接通。直接开口说就行。')
  editing.heard('🎤 我还听不见你说话：没有填「语音 API Key」。')
  expect(editing.state.getState().tape.map(({ text }) => text)).toEqual([expect.stringContaining('听不见')])
})
