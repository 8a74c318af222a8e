import { renderHook, waitFor } from '@testing-library/react'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import type { QaEntry } from '../../common/records/conversation'
import type { OpEntry } from '../../common/records/ledger'
import saidToTutors from '../../test/fixtures/saidToTutors.txt?raw'
import { makeAssignment } from '../assignment/records'
import { cleanAskGist, cleanQuizGist } from './gists'
import { filterOpEvents, opActionGroup, opActionLabel } from './operations'
import { filterQaEntries, qaAssignmentCounts } from './questions'
import { asksOf, buildProcessReview, describeQuizTurns } from './summary'
import { useGist } from './useGist'

beforeAll(() => void vi.useFakeTimers({ now: new Date(2026, 4, 3, 20), toFake: ['Date'] }))
afterAll(() => void vi.useRealTimers())

const time = (hour: number, minute = 0) => new Date(2026, 4, 3, hour, minute).getTime()
const op = (action: string, more: Partial<OpEntry> = {}): OpEntry => ({
  id: action,
  at: time(10, 10),
  action,
  result: 'ok',
  trigger: 'manual',
  ...more,
})
const qa = (text: string, more: Partial<QaEntry> = {}): QaEntry => ({
  id: text,
  text,
  at: time(9),
  kind: 'kb',
  assignmentId: 'a1',
  block: 'lesson',
  ...more,
})

test('answers and what parents ask are no questions of the pupil', () => {
  const coach = { kind: 'workbench' } as const
  const asked = [
    qa('借位怎么借'),
    qa('b o r o w', { kind: 'quiz' }),
    qa('孩子最近怎么样', { kind: 'report' }),
    qa('二十分钟', coach),
    qa('大概半小时吧', coach),
    qa('二十分钟能写完吗？', coach),
    qa('第三题怎么列式', coach),
  ]
  expect(asksOf(asked)).toEqual([asked[0], ...asked.slice(5)])
})

test('what pupils ask is told from what they only say', () => {
  const rows = saidToTutors.trim().split('\n')
  const isMisread = (row: string) => {
    const [, kind, asks, text] = /^(\S+) (\S+) (.+)$/.exec(row)!
    return asksOf([qa(text!, { kind: kind as QaEntry['kind'] })]).length !== Number(asks === 'asks')
  }
  const wrong = rows.filter(isMisread)
  expect(wrong.length / rows.length, wrong.join('\n')).toBeLessThan(0.04)
})

test('a photo asks, and a topic doesn’t where the tutor waits for an answer', () => {
  expect(asksOf([qa('好的', { kind: 'workbench', withImage: true })])).toHaveLength(1)
  expect(asksOf([qa('平行四边形')])).toHaveLength(1)
  expect(asksOf([qa('平行四边形', { answers: true })])).toEqual([])
  expect(asksOf([qa('平行四边形是什么', { refused: true })])).toEqual([])
  expect(asksOf([qa('平行四边形是什么', { answers: true })])).toHaveLength(1)
})

const worked = (minutes: number) => ({
  mode: 'coach' as const,
  startedAt: time(9, 20),
  endedAt: time(9, 20) + minutes * 60_000,
  plannedMinutes: null,
  shots: 0,
})
const homework = makeAssignment('2026-05-03', { id: 'a1', title: '分数练习', createdAt: time(9, 5) })
const START = '5月3日 09:05 登记，5月3日 09:20 首次点击开始做作业，作答过程累计 '

test.each([
  ['45 minutes', 45, '45 分钟'],
  ['half a minute', 0.5, '不到 1 分钟'],
  ['almost an hour', 59.6, '1 小时'],
  ['more than an hour', 61, '1 小时 1 分钟'],
])('the course of the homework: %s', (_case, minutes, text) => {
  const done = { ...homework, studyStatus: 'submitted' as const, companionLog: [worked(minutes)] }
  expect(buildProcessReview(done, [op('assign.done')], []).cycle).toBe(
    `${START}${text}，5月3日 10:10 标记完成`,
  )
})

test('homework that was done otherwise, or not at all', () => {
  const done = { ...homework, studyStatus: 'summarized' as const }
  const end = (assignment: typeof homework) => buildProcessReview(assignment, [], []).cycle.split('，').at(-1)
  expect(end(homework)).toBe('还没有标记完成')
  expect(end(done)).toBe('已经标记完成（完成时间没有记录）')
  expect(end({ ...done, directDone: true })).toBe('5月3日 09:05 登记标记完成')
})

const prepared = {
  knowledgeMap: '- 分数',
  previewBrief: '<p>清单</p>',
  practiceMapFlash: '<p>闪卡</p>',
  lectureReport: '<h2>第 1 题</h2>',
}
const tab = (detail: string) => op('nav.tab', { detail })

test.each<[string, Partial<Assignment>, OpEntry[], string]>([
  ['nothing', {}, [op('map.brief', { trigger: 'auto' })], '还没有查看思维导图、知识清单、边学边练。'],
  ['the outline', {}, [tab('知识大纲')], '查看了思维导图。'],
  ['a part of it', {}, [tab('知识大纲'), tab('边学边练')], '查看了思维导图、边学边练。'],
  ['the outline without a map', { board: { previewBrief: '清单' } }, [tab('知识大纲')], '查看了知识清单。'],
  ['the check', {}, [tab('作后检查')], '查看了作后检查。'],
  ['what was not there', { board: {} }, [tab('作后检查')], '还没有查看思维导图、知识清单、边学边练。'],
  ['a tab that the type lacks', { type: 'recite' }, [tab('知识大纲'), tab('作后检查')], '查看了思维导图。'],
  ['a type without an outline', { type: 'essay' }, [], ''],
  [
    'a map that came later',
    {},
    [tab('知识大纲'), op('map.brief', { at: time(11) }), op('preview.brief', { at: time(11) })],
    '查看了边学边练。',
  ],
  [
    'a list before there was a map, and both checks too early',
    {},
    [
      op('map.brief', { at: time(9), result: 'fail' }),
      op('map.brief', { at: time(12) }),
      op('preview.brief', { at: time(9) }),
      tab('知识大纲'),
      tab('作后检查'),
      op('lecture.report', { at: time(11) }),
    ],
    '查看了知识清单。',
  ],
  [
    'a map of a clock that ran ahead',
    {},
    [op('map.brief', { at: 4e12 }), tab('知识大纲')],
    '查看了思维导图。',
  ],
  ['a check on the paper itself', {}, [op('hw.mark', { at: time(10) }), tab('作后检查')], '查看了作后检查。'],
  ['what nobody knows any more', { createdAt: new Date(2025, 9, 30).getTime() }, [], ''],
  ['homework from before the log', {}, [op('assign.create', { trigger: 'unknown' })], ''],
])('the pupil looked at %s', (_, known, entries, text) =>
  expect(buildProcessReview({ ...homework, board: prepared, ...known }, entries, []).assist).toBe(
    `${text}还没有提过问题。`,
  ),
)

test('what helped is told with the questions and what was read aloud', () => {
  const { assist } = buildProcessReview(
    { ...homework, readAloud: { map: 30 } },
    [],
    [qa('怎么通分'), qa('为什么'), qa('答', { kind: 'quiz' })],
    '“主要问的是：**分数通分**。”',
  )
  expect(assist).toBe('查看了思维导图。一共问了 2 个问题，主要问的是分数通分。思维导图朗读 30 个字。')
})

test('the gist of a model loses what it wraps around it', () => {
  expect(cleanAskGist('## 「主要问的是：**分数通分**」。')).toBe('分数通分')
  for (const nothing of ['抱歉，我无法概括这些问题。', '无', '{"gist":"分数通分"}'])
    expect(cleanAskGist(nothing)).toBe('')
  for (const gist of ['无理数的定义', '抱歉和道歉的区别', '「的」和「地」', '4+____=9 怎么填'])
    expect(cleanAskGist(gist)).toBe(gist)
  expect(cleanQuizGist('完成测验：背得很熟。')).toBe('背得很熟')
  expect(cleanAskGist(String.raw`$\frac{22}{7}$ 是不是无理数，以及 $\sqrt{9}$ 的化简`)).toBe(
    '22/7 是不是无理数，以及 √9 的化简',
  )
  expect(cleanAskGist('数'.repeat(70))).toBe(`${'数'.repeat(60)}…`)
})

test.each([
  [
    ['测验·背诵', '测验·背诵（第2轮）', '测验·第1题', '测验·第2题', '语音小结'],
    '完成测验里背了 2 遍、答了 2 道题和说了语音小结。',
  ],
  [['语音小结', '语音小结'], '完成测验里语音小结 2 次。'],
  [['闲聊', '闲聊'], '完成测验里留下了 2 段对话。'],
  [[], ''],
])('the quiz %j', (blocks, text) => {
  expect(describeQuizTurns(blocks.map((block) => qa('答', { kind: 'quiz', block })))).toBe(text)
})

test.each<[string, string, Partial<OpEntry>]>([
  ['未判定', 'assign.quiz', { result: 'partial', detail: '{"kind":"recite","passed":false}' }],
  ['跳过', 'assign.quiz', { result: 'partial', detail: '未要求测验，学生选择跳过、直接标记完成' }],
  ['跳过', 'assign.summary', { result: 'partial', detail: '未要求小总结，学生选择跳过、直接标记完成' }],
  ['成功', 'assign.quiz', { detail: '{"kind":"copy","passed":true}' }],
  ['缺块', 'analyze.all', { result: 'partial' }],
  ['失败', 'lecture.report', { result: 'fail' }],
])('the log says %s of %s, %o', (label, action, more) => {
  expect(filterOpEvents([op(action, more)], [])[0]?.resultLabel).toBe(label)
})

test('operations keep their stored keys, and their words follow later names', () => {
  const rows = filterOpEvents(
    [
      op('lecture.fast', { assignmentId: 'gone' }),
      op('lecture.wrong', { assignmentId: 'gone', assignmentTitle: '旧卷子' }),
      op('nav.menu', { at: 0 }),
      op('hw.mark', { at: time(11), assignmentId: 'a1' }),
      op('hw.review', { at: time(12), assignmentId: 'untitled', assignmentTitle: '' }),
    ],
    [homework, { id: 'untitled', title: '', subject: '', type: 'recite_2' }],
  )
  expect(rows.map((row) => [row.actionLabel, row.assignmentTitle, row.gone, row.date])).toEqual([
    ['卷面批改 · 深度复核', '背诵', false, '2026-05-03'],
    ['卷面批改 · 快批', '分数练习', false, '2026-05-03'],
    ['作后检查 · 错点快讲', '（已删除的作业）', true, '2026-05-03'],
    ['作后检查 · 错点快讲', '旧卷子', false, '2026-05-03'],
    ['切换菜单', '—', false, ''],
  ])
  expect(filterOpEvents([op('lecture.fast')], [], { action: 'lecture.wrong' })).toEqual([])
  expect(filterOpEvents([op('x', { at: 0 }), op('y')], [], { to: '2026-05-03' })).toHaveLength(1)
  expect([opActionLabel('practice.mapFlash'), opActionLabel('new.one'), opActionLabel('')]).toEqual([
    '边学边练 · 大纲闪卡',
    'new.one',
    '未知动作',
  ])
  expect(opActionGroup('new.one')).toBe('其它')
})

test('questions name the place where they were asked', () => {
  const entries = [
    qa('为什么用 SAS？'),
    qa('这个呢', { block: 'practice', at: 0 }),
    qa('那里', { block: '' }),
    qa('你好', { kind: 'chat', assignmentId: undefined, at: time(12) }),
    qa('袋里的', { block: 'content', assignmentId: 'askbag:数学', at: time(13) }),
    qa('  '),
  ]
  const rows = filterQaEntries(entries, [homework])
  expect(rows.map(({ text, source, sourceKey }) => [text, source, sourceKey])).toEqual([
    ['袋里的', '疑问袋', 'askbag'],
    ['你好', '主对话', 'chat'],
    ['为什么用 SAS？', '作后检查', 'kb:lesson'],
    ['那里', '看板', 'kb:'],
    ['这个呢', '边学边练', 'kb:practice'],
  ])
  expect(qaAssignmentCounts(rows)).toEqual([{ id: 'a1', title: '分数练习', count: 3 }])
  expect(filterQaEntries(entries, [], { query: ' sas ' })).toHaveLength(1)
  expect(filterQaEntries(entries, [], { sourceKey: 'kb:lesson', from: '2026-05-04' })).toEqual([])
})

test('a gist is asked for once, also when the pupil leaves before it comes', async () => {
  let answer = (_: string) => {}
  const ask = vi.fn(() => new Promise<string>((resolve) => (answer = resolve)))
  renderHook(() => useGist('a1|斜边怎么求', ask)).unmount()
  const { result } = renderHook(() => useGist('a1|斜边怎么求', ask))
  answer('勾股定理')
  await waitFor(() => expect(result.current).toBe('勾股定理'))
  expect(ask).toHaveBeenCalledOnce()
})
