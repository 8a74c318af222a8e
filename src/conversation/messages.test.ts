/*
 * Checks what a model gets to read of a conversation, along with the ids, titles and error
 * wordings that go with messages. Small builders make the messages, and the history tests compare
 * just the texts that are left. Error wording takes part in the history rules as well: the text
 * that a failed request yields decides whether the question before it may still be sent. The
 * tables near the end pair a raw failure with the words expected for a pupil, for background work
 * or for a connection test.
 */
import { expect, test } from 'vitest'
import {
  buildHistory,
  buildHistoryIncluding,
  conversationTitle,
  dedupeMessageIds,
  NOT_HEARD_REPLY,
  RECEIPT_REPLY,
  sysMessageId,
  toHistory,
  voiceHistory,
  WELCOME_MESSAGE,
  type ChatMessage,
} from './messages'
import { adviceFor } from '../window/serviceFailures'
import { jobErrorText, requestErrorText } from '../window/requestError'

/**
 * Distinct ids matter, because the history functions find the question by its id; two messages
 * with one id would cut the history at the wrong place.
 */
let made = 0
/**
 * `more` is spread last, so a test can replace even the id.
 */
const message = (role: 'user' | 'ai', text: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id: `x${++made}`,
  role,
  text,
  ...more,
})
const user = (text: string, more?: Partial<ChatMessage>) => message('user', text, more)
const ai = (text: string, more?: Partial<ChatMessage>) => message('ai', text, more)
const texts = (entries: { text: string }[]) => entries.map(({ text }) => text)

// The entries fall to different rules: the welcome and the `sys-` notice by id, fixed sentences by
// their whole trimmed text, call, microphone and recognition notices by how they start, and the
// last ones by `interrupted`, `pending` or an empty text.
test('only what was really said goes into a history', () => {
  const unsaid = [
    WELCOME_MESSAGE,
    ai('深度回答没成功', { id: sysMessageId('deepfail') }),
    ai(RECEIPT_REPLY),
    ai(NOT_HEARD_REPLY),
    ai('没听清，请再说一遍。'),
    ai('🎤 麦克风无法开启：没找到麦克风：请确认电脑上插好了录音设备'),
    ai('📞 实时通话已结束。需要继续可以随时再接通。'),
    user('（语音识别中…）'),
    user(' （语音） '),
    user('停一下', { interrupted: true }),
    ai('正在写', { pending: true }),
    user(''),
  ]
  expect(toHistory(unsaid)).toEqual([])
  // The deep text stands in for the quick one though `showDeep` is not set: what the bubble shows
  // has no say in the history.
  const deep = ai('快答', { deepText: '深答' })
  expect(toHistory([...unsaid, user('第三题'), deep])).toEqual([
    { role: 'user', text: '第三题' },
    { role: 'ai', text: '深答' },
  ])
})

test('nothing that a service refused comes along with a later question', () => {
  const error = new Error(
    'HTTP 400 {"error":{"message":"The input text may contain sensitive information."}}',
  )
  // Both marks are needed for the cut: the reply is interrupted, and its text holds the refusal
  // wording. Building it with `requestErrorText` ties the two modules together, so a change of
  // wording on one side shows up here.
  const refusal = ai(requestErrorText(error), { interrupted: true })
  expect(refusal.text).toBe('请求失败：服务没有接受这次提问，请换个说法再问。')
  const said = [user('为啥打仗'), refusal, user('你好'), ai('你好呀')]
  // The refused question goes too, though it carries no mark itself, since everything up to and
  // including the refusal is cut off.
  expect(texts(toHistory(said))).toEqual(['你好', '你好呀'])
  // A busy service says nothing against the question, so the failed reply is dropped and 通分 stays.
  const busy = ai(requestErrorText(new Error('HTTP 503')), { interrupted: true })
  expect(texts(toHistory([user('通分'), busy, user('再问一次')]))).toEqual(['通分', '再问一次'])
})

test('a history holds the newest turns that fit, from a question of the pupil on', () => {
  const question = user('问')
  // Each row holds a name, the messages, the budget in characters and the texts kept. In the row
  // with the long reply, 4 characters already exceed 3, but no question has been met yet, so 旧 is
  // still taken; 好 then ends the walk. In the row before it 答 fits, with 2 of 3, but loses its
  // question and is cut from the front.
  const cases: [string, ChatMessage[], number, string[]][] = [
    ['nothing before', [question, ai('后')], 9, []],
    ['the newest alone, however long', [user('旧'), user('很长很长很长'), question], 3, ['很长很长很长']],
    ['exactly full', [user('一二'), ai('三四'), question], 4, ['一二', '三四']],
    ['no gap in the middle', [user('短'), ai('太长太长'), user('新'), question], 4, ['新']],
    ['no reply without its question', [user('很长很长'), ai('答'), user('新'), question], 3, ['新']],
    [
      'a long reply with its question',
      [user('早'), ai('好'), user('旧'), ai('很长很长'), question],
      3,
      ['旧', '很长很长'],
    ],
    ['replies only', [ai('答'), question], 9, []],
  ]
  for (const [name, messages, budget, kept] of cases) {
    expect(texts(buildHistory(messages, question, budget)), name).toEqual(kept)
  }
  // A question that is not in the list cuts nothing off, so the whole list counts as what came
  // before.
  const unknown = user('别处')
  expect(texts(buildHistory([question], unknown))).toEqual(['问'])
  // The half-written reply stays out, as it is what the model is to continue.
  expect(texts(buildHistoryIncluding([user('前'), question, ai('半句')], question))).toEqual(['前', '问'])
})

test('of replies that begin alike only the newest is told again', () => {
  // Without white space this is exactly 40 characters, the length that is compared, so 甲 and 乙
  // behind it make no difference. The blank and line break put into the second copy check that
  // white space is ignored.
  const start = '先看题目给了什么条件，再想想我们学过的哪个公式能用在这里，一步一步来，别着急哦。'
  const question = user('问')
  const messages = [
    user('一'),
    ai(start + '甲'),
    user('二'),
    ai(`${start.slice(0, 9)} \n${start.slice(9)}乙`),
  ]
  // 对的！ has 3 characters, below the 12 from which replies are compared, so both copies stay.
  messages.push(user('三'), ai('对的！'), user('四'), ai('对的！'), question)
  expect(texts(buildHistory(messages, question))).toEqual([
    '一',
    '二',
    `${start.slice(0, 9)} \n${start.slice(9)}乙`,
    '三',
    '对的！',
    '四',
    '对的！',
  ])
})

test('a spoken turn takes the last ten at most, from a question on', () => {
  const talk = Array.from({ length: 7 }, (_, i) => [user(`问${i}`), ai(`答${i}`)]).flat()
  const question = user('再问')
  // Of 14 messages the last ten begin with 问2, a question, so nothing more is cut.
  expect(texts(voiceHistory([...talk, question], question))).toEqual(texts(talk.slice(-10)))
  const odd = [...talk, user('插话'), question]
  // One more message shifts the ten to begin with 答2; that reply is dropped and 问3 leads.
  expect(texts(voiceHistory(odd, question))[0]).toBe('问3')
})

test('a loaded list gets an id for each message', () => {
  const loaded = [user('a', { id: 'k' }), ai('b', { id: 'k' }), ai('c', { id: '' }), ai('d', { id: 'z' })]
  const ids = dedupeMessageIds(loaded).map(({ id }) => id)
  expect(new Set(ids).size).toBe(4)
  // The first holder of `k` keeps it and `z` was never shared; the second `k` and the empty id are
  // replaced.
  expect([ids[0], ids[3]]).toEqual(['k', 'z'])
})

test('a conversation is named after the first words that the pupil wrote', () => {
  // The welcome is a reply and the next text is empty, so the title comes from the third message,
  // cut from 30 to 24 characters.
  expect(conversationTitle([WELCOME_MESSAGE, user(''), user('一'.repeat(30))])).toBe('一'.repeat(24))
  expect(conversationTitle([user('', { images: ['a.jpg'] })])).toBe('')
})

test('a failed request is worded for the pupil', () => {
  const badKey = '请求失败：API Key 无效，请打开「设置」检查并重新填写 API Key。'
  const broke = '请求失败：请检查大模型服务余额，及时充值。'
  // The hint about the settings follows failures that have no wording of their own; a bad key or
  // an empty account already says what to do.
  const other = (text: string) => `请求失败：${text}。可在"设置 → 测试连接"中排查（Key / 模型 / 余额）`
  // Rows that look alike guard the order of the checks: 已终止 wins over the 401 beside it, and `HTTP
  // 4021` is not taken for 402. Strings, plain objects and numbers are thrown values too.
  const cases: [unknown, string][] = [
    [new Error("Error invoking remote method 'chat:send': Error: 已终止本次请求"), '⏹ 已终止本次请求'],
    [
      new Error("error invoking remote method 'chat:send': error: 消息内容为空，未发送"),
      other('消息内容为空，未发送'),
    ],
    [new Error('HTTP 401 已终止'), '⏹ HTTP 401 已终止'],
    [new Error('HTTP 401 {"error":{}}'), badKey],
    ['The API key you gave is incorrect', badKey],
    [{ message: 'HTTP 402 Payment' }, broke],
    [new Error('HTTP 4021'), other('HTTP 4021')],
    [new Error('HTTP 503 {"error":{"code":"x"}}'), other('服务正忙，请过一会儿再试（HTTP 503）')],
    [
      new Error('语音识别连接失败：Unexpected server response: 401'),
      '请求失败：语音 API Key 无效，请打开「设置」检查并重新填写「豆包语音 API」那一把。',
    ],
    [
      new Error('流式识别连接失败：Unexpected server response: 403'),
      other('这把 Key 还不能用这项服务，请大人到控制台开通（HTTP 403）'),
    ],
    [new Error('语音合成 HTTP 503 busy'), other('服务正忙，请过一会儿再试（HTTP 503）')],
    [new Error('HTTP 400 {"error":{"message":"y"}}'), other('服务没有接受这次提问（HTTP 400）')],
    [new Error('insufficient_quota'), broke],
    [new Error('没能写入磁盘（ENOSPC）'), '没能写入磁盘（ENOSPC）'],
    [
      new Error('未配置火山方舟 API Key，请先在"设置"中填写并保存'),
      '未配置火山方舟 API Key，请先在"设置"中填写并保存',
    ],
    [
      new Error('语音识别失败（55）：忙'),
      '🎤 语音识别失败：忙（识别模型高峰期可能拥堵，稍后重试或先用文字输入）',
    ],
    [
      new Error('语音识别失败（45000292）：quota exceeded for types: concurrency'),
      '🎤 语音识别失败（识别模型高峰期可能拥堵，稍后重试或先用文字输入）',
    ],
    [new Error('流式识别连接失败：read ECONNRESET'), '请求失败：网络没有连上，请检查网络后再试。'],
    [
      new Error('HTTP 429 {"error":{"code":"SetLimitExceeded","message":"reached the set inference limit"}}'),
      expect.stringMatching(/^请求失败：大模型的用量到了上限.*请大人/) as string,
    ],
    [
      new Error('语音识别失败（45000292）：quota exceeded for types: audio_duration_lifetime'),
      expect.stringMatching(/^请求失败：语音服务的免费额度用完了.*请大人/) as string,
    ],
    [
      new Error('语音合成 HTTP 429 quota exceeded for types: concurrency'),
      other('服务正忙，请过一会儿再试（HTTP 429）'),
    ],
    [new Error('fetch failed'), '请求失败：网络没有连上，请检查网络后再试。'],
    [new Error('The operation was aborted due to timeout'), other('等待超时，一直没有回应，请再试一次')],
    [new Error('收藏没有保存成功，请检查磁盘空间后再试'), '收藏没有保存成功，请检查磁盘空间后再试'],
    // What a service says in the middle of an answer has no number.
    [new Error('Internal error, please retry'), other('服务正忙，请过一会儿再试')],
    [new Error('The model produced nothing'), other('服务出了错，请过一会儿再试')],
    [42, other('42')],
  ]
  // `toEqual` is needed here, as some rows expect a `stringMatching` matcher, which `toBe` would
  // compare by identity.
  for (const [error, text] of cases) expect(requestErrorText(error)).toEqual(text)
})

// The part that names the failed work stays, and what the service sent is replaced. An error cut
// off in the middle of its JSON must still be recognised, and a sentence already in plain words
// passes unchanged.
test.each([
  [
    '讲评报告没生成：HTTP 503 {"error":{"code":"ServiceUnavailable"}}',
    '讲评报告没生成：服务正忙，请过一会儿再试（HTTP 503）',
  ],
  [
    '识别没有成功：HTTP 404 {"error":{"code":"ModelNotOpen"}}',
    '识别没有成功：要用的模型还没有开通，请大人到火山方舟控制台的「开通管理」里开通（HTTP 404）',
  ],
  [
    '识别没有成功：HTTP 404 {"error":{"code":"InvalidEndpointOrModel.NotFound"}}',
    '识别没有成功：要用的模型没有开通，或者名称写错了，请大人到「设置 → 大模型配置」里检查（HTTP 404）',
  ],
  [
    '这一轮没能生成出内容（思维导图、边学边练·闪卡：HTTP 400 {"error":{"code":"Invalid…',
    '这一轮没能生成出内容（思维导图、边学边练·闪卡：服务没有接受这次提问',
  ],
  [
    '批改接口 HTTP 401（Key 无效或没开通）：{}',
    '卷面批改的 API Key 无效，请打开「设置」检查并重新填写「卷面批改」那一把',
  ],
  ['批改接口返回的不是 JSON：<html>502</html>', '服务正忙，请过一会儿再试'],
  ['讲课脚本解析失败：模型没返回有效的 segments 数组', '老师这次没有答完整，请再试一次'],
  ['模型这次没有给出有效的知识图谱，请重试', '老师这次没有答完整，请再试一次'],
  ['复核模型没有按要求返回 JSON：{"solve":"用勾股定理', '老师这次没有答完整，请再试一次'],
  ['fetch failed', '网络没有连上，请检查网络后再试'],
  ['连接模型服务超时，请检查网络后重试', '连接模型服务超时，请检查网络后重试'],
])('tells why background work failed without quoting a service: %s', (error, text) =>
  expect(jobErrorText(error)).toBe(text),
)

// `String` turns missing advice into the text `undefined`, which the last row expects: a bare 400
// gives a grown-up nothing to do.
test.each([
  ['语音合成实测（豆包语音 2.0）：语音合成 HTTP 401 {}', /豆包语音没有接受/],
  ['对话 Key（火山方舟）：HTTP 401', /火山方舟没有接受/],
  ['对话实测（方舟）：HTTP 404 {"error":{"code":"ModelNotOpen"}}', /「开通管理」/],
  ['对话实测（方舟）：HTTP 404 {"error":{"code":"InvalidEndpointOrModel.NotFound"}}', /名称写错了/],
  ['视觉识图实测（方舟）：HTTP 403 {}', /到它的控制台开通/],
  ['对话实测（方舟）：HTTP 429 {}', /过几分钟再测/],
  ['对话实测（方舟）：服务 30 秒没有回应', /没有回应/],
  ['对话实测（方舟）：HTTP 400 {}', /^undefined$/],
])('a grown-up learns from the connection test what to do: %s', (failure, advice) =>
  expect(String(adviceFor(failure))).toMatch(advice),
)
