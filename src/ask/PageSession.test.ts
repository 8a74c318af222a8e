/*
 * Runs conversations about a page against a fake bridge and checks what is shown, what the model
 * is sent and what ends up in the files. `service` records each request and leaves it open until
 * it is answered, failed or stopped, so a test decides what happens in between. `open` gets the
 * session of the present assignment and starts reading its file, and `settled` is awaited before
 * looking at what promises have done. Timers are faked, so whatever waits for a delay is set off
 * by moving the clock.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ContinuedTurn, KbSession } from '../../common/records/conversation'
import { fakeBridge } from '../bridge'
import { settled } from '../voice/fakeDevices'
import { fitMaterial } from './material'
import { holdSessions, pageSession } from './pageSessions'
import { onParentSummaryDirty } from '../window/summaryDirty'
import { PageSession, type AskedPage } from './PageSession'

const page: AskedPage = {
  material: () => fitMaterial({ key: 'map', label: '知识大纲', icon: '' }, '密度 = 质量 ÷ 体积'),
  subject: '物理',
  title: '密度练习',
  emptyError: '还没有内容',
}

type Listener = (reqId: string, text: string) => void
/**
 * One request as the bridge gets it, with `answer` and `fail` to settle its promise. `turn` is
 * filled by `continueChat` only, `material` and `fresh` by `askBoard` only.
 */
interface Asked {
  reqId: string
  question: string
  history: { text: string }[]
  images: string[]
  turn?: ContinuedTurn
  fresh?: boolean
  material?: string
  answer: (text: string) => void
  fail: (message: string) => void
}

/** A main process that keeps conversations in files and answers when the test says so. */
function service() {
  const files = new Map<string, KbSession>()
  // Page and chat events share one set for each kind, so `say` reaches a listener whichever of the
  // two it subscribed to. The request id tells whose text it is.
  const listeners = { delta: new Set<Listener>(), finish: new Set<Listener>() }
  const asked: Asked[] = []
  const stopped: string[] = []
  const subscribe = (kind: keyof typeof listeners) => (listener: Listener) => {
    listeners[kind].add(listener)
    return () => listeners[kind].delete(listener)
  }
  // Records the request and returns a promise that stays open. A promise settles only once, so a
  // stop that comes after the answer changes nothing.
  const request = (
    reqId: string,
    question: string,
    history: unknown,
    images: unknown = [],
    turn?: ContinuedTurn,
    fresh?: boolean,
    material?: string,
  ) =>
    new Promise<string>((answer, reject) => {
      const fail = (message: string) => reject(new Error(message))
      asked.push({ reqId, question, history, images, turn, fresh, material, answer, fail } as Asked)
    })
  const load = vi.fn((id: string, block: string) => Promise.resolve(files.get(`${id}::${block}`) ?? null))
  // The clone keeps the file as it was when it was saved, even if the session's own messages
  // change later.
  const save = vi.fn((session: KbSession) => {
    files.set(`${session.assignmentId}::${session.block}`, structuredClone(session))
    return Promise.resolve(true as const)
  })
  fakeBridge({
    loadKbSession: load,
    saveKbSession: save,
    listKbSessions: () => Promise.resolve([]),
    saveImage: () => Promise.resolve('photo.jpg'),
    askBoard: (reqId, question, material, history, images, _subject, _explained, fresh) =>
      request(reqId, question, history, images, undefined, fresh, material),
    // The partial reply is recorded as the question. Its photos come inside `turn`, so `images`
    // stays empty here.
    continueChat: (partial, history, reqId, turn) => request(reqId!, partial, history, [], turn),
    // The session sees a stop as a request that failed, and has to tell it from a real failure.
    stopChat: (ids = []) => {
      for (const id of ids) {
        stopped.push(id)
        asked.find(({ reqId }) => reqId === id)?.fail('已终止本次回答')
      }
      return Promise.resolve(true as const)
    },
    onKbDelta: subscribe('delta'),
    onChatDelta: subscribe('delta'),
    onKbFinish: subscribe('finish'),
    onChatFinish: subscribe('finish'),
  })
  const say = (kind: keyof typeof listeners, text: string, reqId = asked.at(-1)!.reqId) =>
    listeners[kind].forEach((listener) => listener(reqId, text))
  // `assignment` is read at each call, so it means the id of the running test. The result is
  // undefined if nothing was saved for the block.
  const textsOf = (block: string, id = assignment) =>
    files.get(`${id}::${block}`)?.messages.map(({ text }) => text)
  return { files, asked, stopped, load, save, say, textsOf }
}

let assignment = ''
let number = 0
let main: ReturnType<typeof service>
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // `pageSession` can hand back a session it already has, so each test gets an id of its own: a1,
  // a2 and so on.
  assignment = `a${++number}`
  main = service()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  fakeBridge(null)
})

/**
 * Doesn't wait for the file, so a test can ask while the reading still goes on.
 */
const open = (block = 'map') => {
  const session = pageSession(assignment, block)
  void session.load()
  return session
}
const texts = ({ state }: ReturnType<typeof open>) => state.getState().messages.map(({ text }) => text)

it('puts what was said earlier in front of a question asked while it is read, and tells the model of it', async () => {
  // A promise runs its executor at once, so `read` already holds the real `resolve` when the
  // session gets this promise.
  let read = (_: KbSession) => {}
  main.load.mockReturnValueOnce(new Promise((resolve) => (read = resolve)))
  const session = open()
  session.ask({ text: '为什么要除以体积？' }, page)
  await settled()
  // The question and its empty reply are shown at once, but the model is not asked before the
  // history is known.
  expect(texts(session)).toEqual(['为什么要除以体积？', ''])
  expect(main.asked).toEqual([])
  const earlier = [
    { id: 'u1', role: 'user', text: '密度是什么？' },
    { id: 'a1', role: 'ai', text: '单位体积的质量。' },
  ]
  read({ messages: earlier } as KbSession)
  await settled()
  // The history ends before the question itself, which is sent apart from it.
  expect(main.asked[0]!.history.map(({ text }) => text)).toEqual(['密度是什么？', '单位体积的质量。'])
  main.asked[0]!.answer('这样才能比较。')
  await settled()
  expect(texts(session)).toEqual(['密度是什么？', '单位体积的质量。', '为什么要除以体积？', '这样才能比较。'])
})

it('sends what belongs to the question, found by what was said earlier too', async () => {
  const named = (text: string) => fitMaterial({ key: 'map', label: '', icon: '' }, text)
  const talk: AskedPage = {
    emptyError: '',
    // `complete` finds its text only if `question` contains '密度'. The words '为什么' don't, so the
    // earlier question must be passed in with them.
    material: (question) => ({
      ...named('袋子'),
      complete: () =>
        question.includes('密度')
          ? Promise.resolve(named('密度的原文'))
          : Promise.reject(new Error('被占用')),
    }),
  }
  const earlier = { id: 'u1', role: 'user', text: '密度是什么？' }
  main.load.mockResolvedValueOnce({ messages: [earlier] } as KbSession)
  const session = open()
  session.ask({ text: '为什么' }, talk)
  await settled()
  expect(main.asked.at(-1)!.material).toContain('密度的原文')
  // What can't be read keeps nobody from asking.
  open('weak').ask({ text: '为什么' }, talk)
  // This block has no earlier question, so `complete` rejects and the material goes out as it was,
  // with '袋子'.
  await settled()
  expect(main.asked.at(-1)!.material).toContain('袋子')
})

it('stores what is still being answered when its board closes, and shows it to the next one', async () => {
  // Marks the assignment's sessions as in use; the returned function lets go of them.
  const leave = holdSessions(assignment)
  const session = open()
  session.ask({ text: '第 3 题怎么想？' }, page)
  await settled()
  // The answer is still running, so letting go stores the question without its empty reply and
  // keeps the session alive.
  leave()
  await settled()
  expect(main.textsOf('map')).toEqual(['第 3 题怎么想？'])
  const comeBack = holdSessions(assignment)
  expect(open()).toBe(session)
  comeBack()
  main.say('delta', '先看')
  // New text is shown with a delay, and 50 ms are enough for it.
  vi.advanceTimersByTime(50)
  expect(texts(session).at(-1)).toBe('先看')
  // Nobody holds the session by now. It still has to store the finished answer, and only then may
  // `open` make a new one from the file.
  main.asked[0]!.answer('先看条件。')
  await settled()
  expect(main.textsOf('map')).toEqual(['第 3 题怎么想？', '先看条件。'])
  // From now on the file has it all.
  expect(open()).not.toBe(session)
})

it('stores a question at once, and an answer when its board closes before its time has come', async () => {
  // Whoever reads what was asked here must find it.
  const told = vi.fn(() => expect(main.save).toHaveBeenCalled())
  const end = onParentSummaryDirty(told)
  const leave = holdSessions(assignment)
  const [map, weak] = [open('map'), open('weak')]
  for (const session of [map, weak]) {
    session.ask({ text: '一句话说说' }, page)
    await settled()
    main.asked.at(-1)!.answer('好。')
    await settled()
  }
  // The clock hasn't moved, so the answers still wait for their delayed save and the files hold
  // only the questions.
  expect([main.textsOf('map'), main.textsOf('weak')]).toEqual([['一句话说说'], ['一句话说说']])
  // Letting go has to write at once what would otherwise wait for the clock.
  leave()
  await settled()
  end()
  expect(told).toHaveBeenCalledTimes(2)
  expect([main.textsOf('map'), main.textsOf('weak')]).toEqual([
    ['一句话说说', '好。'],
    ['一句话说说', '好。'],
  ])
})

it('writes nothing over a conversation that could not be read', async () => {
  main.files.set(`${assignment}::map`, {
    messages: [{ id: 'u1', role: 'user', text: '旧问题' }],
  } as KbSession)
  // Only the first read fails. The file is still there, and a later read gets it.
  main.load.mockRejectedValueOnce(new Error('EBUSY'))
  const session = open()
  await settled()
  session.ask({ text: '新问题' }, page)
  await settled()
  main.asked[0]!.answer('新回答')
  await settled()
  // The delayed save comes due. '旧问题' never reached the session at first, so the file must be read
  // again before it is written, or the old question would be lost.
  vi.advanceTimersByTime(1500)
  await settled()
  expect(main.textsOf('map')).toEqual(['旧问题', '新问题', '新回答'])
})

it('ends a running answer for a spoken question and drops a typed one', async () => {
  const session = open()
  session.ask({ text: '甲' }, page)
  await settled()
  // Asked during an answer with neither `interrupt` nor `waits`, so it is neither shown nor sent.
  session.ask({ text: '乙' }, page)
  session.ask({ text: '丙' }, page, { interrupt: true })
  await settled()
  expect(main.stopped).toHaveLength(1)
  expect(main.asked.map(({ question }) => question)).toEqual(['甲', '丙'])
  expect(texts(session)).toEqual(['甲', '（已停止）', '丙', ''])
  // The model never reads of the answer that was stopped.
  expect(main.asked[1]!.history.map(({ text }) => text)).toEqual(['甲'])
})

it('lets a question that is handed in wait for the running answer, once, and what is said go first', async () => {
  const session = open()
  const summary = { text: '我错在没有化单位' }
  session.ask({ text: '甲' }, page)
  await settled()
  session.ask(summary, page, { waits: true })
  // The same question handed in again must not wait twice.
  session.ask(summary, page, { waits: true })
  const { waiting } = session.state.getState()
  // A waiting question already has its empty reply behind it, as a running one does.
  expect(waiting.map(({ text }) => text)).toEqual([summary.text, ''])
  session.ask({ text: '乙' }, page, { interrupt: true })
  session.ask({ text: '丙' }, page, { interrupt: true })
  await settled()
  main.asked.at(-1)!.answer('好')
  await settled()
  // 丙 stops 乙 before it is answered, and the summary starts only once 丙 has its answer. The
  // interruptions leave it waiting and don't drop it.
  expect(texts(session)).toEqual(['甲', '（已停止）', '乙', '（已停止）', '丙', '好', summary.text, ''])
  expect([main.asked.at(-1)!.question, session.state.getState().waiting]).toEqual([summary.text, []])
})

it('sends nothing when the pupil stops while his photos are still being stored', async () => {
  const session = open()
  session.ask({ text: '', images: ['data:image/png;base64,AA=='] }, page)
  // Comes before the photo's stored name is back, so the session must still know of the stop when
  // that wait is over.
  session.stop()
  await settled()
  expect(main.asked).toEqual([])
  expect(session.state.getState()).toMatchObject({ running: false, canRetry: false })
  // The question stays in the conversation, with the stored name in place of the data URL.
  expect(session.state.getState().messages[0]!.images).toEqual(['photo.jpg'])
})

it('asks a failed question again in its own place, with its photos', async () => {
  const session = open()
  session.ask({ text: '看图', images: ['data:image/png;base64,AA=='] }, page)
  await settled()
  main.asked[0]!.fail('fetch failed')
  await settled()
  const { canRetry, error, messages } = session.state.getState()
  // The failed reply carries the same text as `error`; the drawer relies on this to say it only
  // once.
  expect([canRetry, messages[1]]).toMatchObject([true, { text: error, interrupted: true }])
  session.retry(page)
  await settled()
  main.asked[1]!.answer('是三角形。')
  await settled()
  expect(main.asked[1]!.images).toEqual(['photo.jpg'])
  // The retry fills the old reply's place, so there are two messages and not four.
  expect(texts(session)).toEqual(['看图', '是三角形。'])
  expect(session.state.getState().error).toBeUndefined()
})

it('shows the last photo again with the questions that follow, and says of others that they are gone', async () => {
  vi.mocked(main.load).mockResolvedValueOnce({
    messages: [
      { id: 'u1', role: 'user', text: '', images: ['old.jpg'] },
      { id: 'a1', role: 'ai', text: '卡在哪一步？' },
    ],
  } as unknown as KbSession)
  const session = open()
  // Puts the photos, the `fresh` flag and the texts of the history of one request into a single
  // list to compare.
  const ask = async (text: string, answer: string, images?: string[]) => {
    session.ask({ text, images }, page)
    await settled()
    const asked = main.asked.at(-1)!
    asked.answer(answer)
    await settled()
    return [asked.images, asked.fresh, ...asked.history.map((turn) => turn.text)]
  }
  const gone = '（学生这时发了 1 张照片，这一轮没有附上，你现在看不到）'
  const again = '（学生这时发了 1 张照片，就是这一轮又附上的）'
  // The new photo is the one attached, so `fresh` is true and the old photo is only mentioned. Its
  // turn had no words, so the note stands there alone.
  expect(await ask('这题呢', '你算到哪了？', ['new.jpg'])).toEqual([['new.jpg'], true, gone, '卡在哪一步？'])
  const talk = [gone, '卡在哪一步？', `这题呢\n${again}`, '你算到哪了？']
  // This question brings no photo, so the last one is attached again with `fresh` false. Its own
  // turn now has the note below its words.
  expect(await ask('我算出来是17，对不对', '对。')).toEqual([['new.jpg'], false, ...talk])
})

it('tells an earlier photo from the page that he has opened since', async () => {
  let session = open()
  // Puts a second page, `open`, beside the conversation's own material. Its hint names the
  // question just opened, so a changed hint stands for a newly opened page.
  const beside = (hint: string): AskedPage => {
    const seen = { ...fitMaterial({ key: 'lesson', label: '卷面快批', icon: '' }, '1. 对 2. 错'), hint }
    return { ...page, material: () => ({ ...page.material('')!, open: seen }) }
  }
  const ask = async (text: string, hint: string, images?: string[]) => {
    session.ask({ text, images }, beside(hint))
    await settled()
    main.asked.at(-1)!.answer('想想看。')
    await settled()
    return main.asked.at(-1)!.material!.includes('是他打开这一页以前发的')
  }
  expect(await ask('看图', '他刚点开的是第 1 题。', ['new.jpg'])).toBe(false)
  expect(await ask('为什么错了', '他刚点开的是第 1 题。')).toBe(false)
  // The photo was sent beside question 1, and now question 2 is open.
  expect(await ask('这题为什么错了', '他刚点开的是第 2 题。')).toBe(true)
  // A photo sent now belongs to the page that is open now, so the remark must go away again.
  expect(await ask('再看这张', '他刚点开的是第 2 题。', ['next.jpg'])).toBe(false)
  // A look at other homework closes the conversation, and may leave another tab open.
  const comeBack = async (afterMinutes: number) => {
    // Takes hold and lets go at once. This closes the conversation, so that the next `open` has to
    // build it from the file.
    holdSessions(assignment)()
    await settled()
    vi.setSystemTime(Date.now() + afterMinutes * 60_000)
    const before = session
    session = open()
    expect(session).not.toBe(before)
  }
  await comeBack(5)
  // Five minutes later, the page first seen on coming back doesn't yet make the photo an older
  // one. Only the move to question 3 does.
  expect(await ask('这题第二问呢', '')).toBe(false)
  expect(await ask('这题呢', '他刚点开的是第 3 题。')).toBe(true)
  await comeBack(24 * 60)
  // After a day the photo counts as older from the first question on, and the second question on
  // the same page must not undo that.
  for (const text of ['这题怎么做', '还是不会']) expect(await ask(text, '他刚点开的是第 3 题。')).toBe(true)
})

it('answers without an earlier photo that the model refuses', async () => {
  const session = open()
  session.ask({ text: '看图', images: ['bad.jpg'] }, page)
  await settled()
  main.asked[0]!.answer('好。')
  await settled()
  session.ask({ text: '然后呢' }, page)
  await settled()
  // This request carried the photo of the first question. After the refusal the session asks a
  // third time by itself, without the photo and with a note in the history; no test code calls
  // `retry`.
  main.asked[1]!.fail('HTTP 400 image')
  await settled()
  expect(main.asked[2]!.images).toEqual([])
  expect(main.asked[2]!.history[0]!.text).toContain('没有附上')
})

it('continues a cut reply until the model comes to its end', async () => {
  const session = open()
  session.ask({ text: '讲讲', images: ['data:image/png;base64,AA'] }, page)
  await settled()
  main.say('delta', '一、')
  // Some text had already come, so the failure leaves a cut reply that can be continued, not a
  // question to be retried.
  main.asked[0]!.fail('socket hang up')
  await settled()
  // Looked up at each call, since a change may put a new message object into the state.
  const reply = () => session.state.getState().messages[1]!
  expect(reply()).toMatchObject({ text: '一、', truncated: true })
  expect(session.state.getState()).toMatchObject({ canRetry: false, error: expect.any(String) as string })

  session.continueReply(reply(), page)
  await settled()
  // It is written on from what the question was answered from.
  expect(main.asked[1]!.turn).toMatchObject({ images: ['photo.jpg'], subject: '物理' })
  expect(main.asked[1]!.turn!.material).toContain('密度 = 质量 ÷ 体积')
  main.say('delta', '二、')
  main.say('finish', 'length')
  // The delta and the answer both carry '二、', but it may be added to the reply only once.
  main.asked[1]!.answer('二、')
  await settled()
  expect(reply()).toMatchObject({ text: '一、二、', truncated: true })

  session.continueReply(reply(), page)
  await settled()
  main.say('delta', '\n```\n三')
  main.say('finish', 'length')
  main.asked[2]!.answer('\n```\n三')
  await settled()
  // A block that was cut again stays open for its rest.
  expect(reply()).toMatchObject({ text: '一、二、\n```\n三', truncated: true })
  session.continueReply(reply(), page)
  await settled()
  // No 'length' was reported this time, so the reply is at its end: the open code block gets its
  // closing fence and `truncated` goes away.
  main.asked[3]!.answer('角形')
  await settled()
  expect(reply().text).toBe('一、二、\n```\n三角形\n```')
  expect(reply().truncated).toBeUndefined()
})

it('says why there is nothing to ask about', () => {
  const session = open()
  session.ask({ text: '?' }, { ...page, material: () => undefined })
  // Refused at once, with nothing awaited, and neither the question nor an empty reply is left
  // behind.
  expect(session.state.getState()).toMatchObject({ error: '还没有内容', running: false, messages: [] })
})

it('takes over what an earlier version kept under an id, but not what was said about its earlier bearer', async () => {
  main.files.set('wrongmaster:w01::lesson', {
    assignmentId: 'wrongmaster:w01',
    createdAt: 100,
    messages: [{ id: 'u1', role: 'user', text: '旧题怎么做？' }],
  } as unknown as KbSession)
  const heard = async (id: string, since: number) => {
    // Built directly and not through `pageSession`, so each call starts from the files.
    const session = new PageSession(id, 'lesson', { id: 'wrongmaster:w01', since })
    await session.load()
    await session.save()
    return session.state.getState().messages.length
  }
  // The old conversation was created at 100. A `since` of 100 still takes it over, while 101 means
  // that the id has passed to something else.
  expect([await heard('one', 100), await heard('other', 101)]).toEqual([1, 0])
  // A new marking changes nothing of it.
  expect(await heard('one', 500)).toBe(1)
})
