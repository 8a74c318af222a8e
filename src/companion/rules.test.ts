import { expect, it, test } from 'vitest'
import type { CompanionShot, CompanionState } from '../../common/records/assignment'
import type { TypeFeatures } from '../assignment/features'
import { companionModeLabel, companionModesFor } from './modes'
import { parsePlannedMinutes, plannedAfter } from './plannedMinutes'
import {
  companionElapsedMs,
  companionElapsedText,
  companionStats,
  companionVoiceState,
  expectedShotCount,
  insertCompanionShot,
  toCompanionLogEntry,
  upsertCompanionLog,
} from './rules'

const MIN = 60_000
const DAY = 24 * 60 * MIN
const now = 30 * DAY

const session = (known: Partial<CompanionState> = {}): CompanionState => ({
  mode: 'coach',
  startedAt: now,
  plannedMinutes: null,
  shots: [],
  asks: [],
  ...known,
})
const shot = (name: string, at: number): CompanionShot => ({ name, at })

test.each<[string, TypeFeatures, string]>([
  ['paper_2', {}, '独立完成 助我答题'],
  ['other', {}, '独立完成 边做边问'],
  ['手工', {}, '独立完成 边做边问'],
  ['recite', {}, '独立完成 助我背诵 背诵工作台'],
  ['recite', { recite: { companion: ['recite'] } }, '背诵工作台'],
  ['paper_2', { paper: { companion: ['silent'] } }, '独立完成'],
  ['paper', { paper: { companion: [] } }, '独立完成 助我答题'],
  ['paper', { paper: { companion: ['recite'] } }, '独立完成 助我答题'],
])('the type %s with %j offers %s', (type, features, labels) =>
  expect(
    companionModesFor(type, features)
      .map(({ label }) => label)
      .join(' '),
  ).toBe(labels),
)

test.each([
  ['半小时', 30],
  ['一个半小时', 90],
  ['一小时半吧', 90],
  ['1小时20分', 80],
  ['大概 两个小时', 120],
  ['四十', 40],
  ['２５ min', 25],
  ['三点', undefined],
  ['十三小时', undefined],
  ['3', undefined],
  ['不知道', undefined],
  ['大概四十吧', 40],
  ['十分钟', 10],
  ['二十分就够', 20],
  ['十分', 10],
  ['第12题怎么做', undefined],
  ['还有12页没写', undefined],
  ['12道题', undefined],
  ['这题十分难', undefined],
  ['上次得了90分', undefined],
  ['12分之5怎么约分', undefined],
  ['x+15=30 怎么解', undefined],
  ['我算出来是12，对不对？', undefined],
  ['答案是30吗', undefined],
  ['好的老师，我打算用30', 30],
  ['最多45就能写完了。', 45],
  ['', undefined],
  ['时速60公里，行驶2小时，能走多远？', undefined],
  ['昨天写了30分钟', undefined],
  ['我写了30分钟了', undefined],
  ['我得了90分', undefined],
  ['考试90分钟，还剩多少', undefined],
  ['5-10分钟', 10],
  ['30到40分钟吧', 40],
  ['数学半小时，语文二十分钟', 50],
  ['我觉得还要1.5个小时才能写完', 90],
  ['一共一小时二十', 80],
  ['三十分钟，我们开始吧', 30],
  ['我计划30分钟写完这页练习', 30],
  ['嗯一刻钟', 15],
  ['半个钟', 30],
  ['俩小时', 120],
  ['我要写一个小时零十分钟', 70],
  ['五十分钟不对六十分钟', 60],
  ['先写三十分钟数学再写二十分钟语文', 50],
  ['三十分钟写不完', undefined],
  ['先休息十分钟', undefined],
  ['写到八点三十分', undefined],
  ['小明走了三十分钟走了多远', undefined],
  ['一节课四十分钟', undefined],
  ['三十五，可以吗', 35],
  ['十分钟前就写完了', undefined],
  ['不是二十分钟，是三十分钟', 30],
  ['口算10分钟，作文40分钟', 50],
  ['我考了95分', undefined],
  ['我晚了十分钟', undefined],
  // How much there is counts nothing.
  ['抄三遍，二十分钟', 20],
  ['一共三张卷子，这张半小时', 30],
  ['口算二十道，五分钟', 5],
  ['三页口算十五分钟，一篇作文四十分钟', 55],
  ['两页生字半小时，一篇日记二十分钟', 50],
  ['数学四十英语二十', 60],
  ['十二加八', undefined],
  ['还剩两道大题，二十分钟', 20],
  ['还剩二十分钟', undefined],
  ['三张卷子', undefined],
  ['P56到58，半小时', 30],
  ['三个人五小时种了三十棵树', undefined],
  // What is over is no part of it.
  ['吃完啦，还要写20分钟', 20],
  ['上完厕所了，半小时', 30],
  ['去上厕所，十分钟', undefined],
  ['我还在吃饭，还要二十分钟', undefined],
  ['还没吃饭呢，先写二十分钟', 20],
  // Other time is told of in a clause of its own.
  ['昨天写了五十分钟，今天三十分钟就够', 30],
  ['每题两分钟，一共二十分钟', 20],
  ['两张卷子，一张四十分钟', undefined],
  ['作业太多了，得一个半小时', 90],
  ['三十分钟不够', undefined],
])('"%s" plans %s minutes', (text, minutes) => expect(parsePlannedMinutes(text)).toBe(minutes))

const PLAN = '你计划几分钟完成吗？'
test.each<[coach: string, said: string, first: boolean, minutes: number | undefined]>([
  [PLAN, '四十', true, 40],
  ['好的，开始吧。', '四十', true, 40],
  ['你卡在哪一步？', '二十分钟', true, 20],
  ['三乘五等于几？', '十五', false, undefined],
  ['小明走了多少分钟？', '十五分钟', false, undefined],
  ['想想看，三乘五是多少。', '十五', false, undefined],
  ['想想看，三乘五是多少。', '我打算用十五', false, 15],
  ['第 3 题会了吗？', '会了，我计划四十分钟写完', false, 40],
  ['好的。', '还要二十分钟', false, 30],
  ['写完了吗？', '再给我二十分钟', false, 30],
  ['写完了吗？', '二十', false, undefined],
  ['好的。', '延长十分钟', false, 35],
  ['要走几分钟？加油！', '十五分钟', false, undefined],
  ['路程除以速度就是时间，你来写一写。', '时间是两小时', false, undefined],
  ['好的。', '半小时不够，改成四十分钟', false, 40],
  ['你打算写多久？可以告诉我吗？慢慢想，不着急。', '四十', false, 40],
  ['说说你打算写多久。准备好了吗？', '四十', false, 40],
  ['你觉得要写多长时间？我等你。', '四十', false, 40],
  ['你打算写多久？嗯？', '四十', false, 40],
  ['妈妈 18:05 开始做饭，18:50 做好，用了多长时间？', '四十五分钟', false, undefined],
])('after "%s" the words "%s" plan', (coach, said, first, minutes) =>
  expect(plannedAfter(coach, said, { first, elapsed: 10, planned: first ? null : 25 })).toBe(minutes),
)

test.each([
  [0, 1],
  [2 * MIN, 2],
  [9 * MIN, 5],
  [98 * MIN, 50],
  [120 * MIN, 50],
])('%i ms after its start a session holds %i photos', (elapsed, count) =>
  expect(expectedShotCount(session(), now + elapsed)).toBe(count),
)

it('keeps the newest photos, each once and in order, whatever day the clock says', () => {
  const shots = [
    shot('b', now - 1),
    shot('old', now - 700 * DAY),
    shot('', now),
    shot('x', NaN),
    shot('a', now - 2),
  ]
  expect(insertCompanionShot(shots, shot('a', now - 2)).map(({ name }) => name)).toEqual(['old', 'a', 'b'])
  const full = Array.from({ length: 50 }, (_, i) => shot(`p${i}`, now + i))
  const more = insertCompanionShot(full, shot('new', now + 99))
  expect([more.length, more[0]?.name, more.at(-1)?.name]).toEqual([50, 'p1', 'new'])
})

it('logs a session once, ordered by start', () => {
  const running = toCompanionLogEntry(session(), now + 5)
  const ended = toCompanionLogEntry(session({ endedAt: now + 9, shots: [shot('a', now)] }))
  const earlier = toCompanionLogEntry(session({ startedAt: 1, endedAt: 2 }))
  const log = [running, ended, earlier].reduce(upsertCompanionLog, [])
  expect(log.map(({ startedAt, endedAt, shots }) => [startedAt, endedAt, shots])).toEqual([
    [1, 2, 0],
    [now, now + 9, 1],
  ])
  expect(toCompanionLogEntry(session({ mode: 'off' }))).toBeUndefined()
})

test.each([
  [null, 0, '已写 不到 1 分钟（你没说要写多久，我只帮你记着时间）'],
  [30, 30, '已写 30 分钟 · 计划 30 分钟，还剩 0 分钟'],
  [30, 35, '已写 35 分钟 · 已超出计划 5 分钟'],
])('planned %s, after %i minutes: %s', (plannedMinutes, minutes, text) => {
  const stats = companionStats(session({ plannedMinutes }), now + minutes * MIN)
  expect(companionElapsedText(stats)).toBe(text)
})

it('stops the clock at the end of a session', () => {
  expect(companionElapsedMs(session({ endedAt: now + 5 }), now + 99)).toBe(5)
  expect(companionElapsedMs(session({ mode: 'off' }), now + 99)).toBe(0)
  expect(companionModeLabel('coach', 'copy')).toBe('助我抄写')
  expect(companionVoiceState({ speaking: true, asking: true, hasText: true })).toBe('speaking')
})
