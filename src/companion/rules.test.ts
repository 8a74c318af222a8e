import { expect, it, test } from 'vitest'
import type { CompanionShot, CompanionState } from '../../common/records/assignment'
import type { TypeFeatures } from '../assignment/features'
import { companionModeLabel, companionModesFor } from './modes'
import { agreedMinutes, firstPlannedMinutes, parsePlannedMinutes } from './plannedMinutes'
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
  ['半个钟头', 30],
  ['三刻钟', 45],
  ['２５ min', 25],
  ['30到40分钟吧', 40],
  ['四十', 40],
  ['大概四十吧', 40],
  ['最多45就能写完了。', 45],
  ['三点', undefined],
  ['我想写到八点二十', undefined],
  ['从7:50写到8：20', undefined],
  ['十三小时', undefined],
  ['3', undefined],
  ['不知道', undefined],
  ['第12题怎么做', undefined],
  ['还有12页没写', undefined],
])('"%s" plans %s minutes', (text, minutes) => expect(parsePlannedMinutes(text)).toBe(minutes))

test.each([
  ['四十', 40],
  ['嗯，十分钟吧，你教我背好不好？', 10],
  ['我想用半个小时。第一题怎么做', 30],
  ['汽车2小时行驶120千米，5小时行驶多少千米？', undefined],
  ['我写了十分钟，第三题怎么做', undefined],
  ['等于12，对吗？', undefined],
])('the first answer "%s" plans %s minutes', (text, minutes) =>
  expect(firstPlannedMinutes(text)).toBe(minutes),
)

test.each<[said: string, reply: string, elapsed: number, minutes: number | undefined]>([
  ['半小时不够，改成四十分钟', '好，按 40 分钟来。', 25, 40],
  ['数学三刻钟，英语一刻钟', '好，按 60 分钟来', 0, 60],
  ['再给我十分钟', '好，按 10 分钟来', 25, 35],
  ['再给我十分钟', '好，按 10 分钟来', 5, 30],
  ['还要二十分钟', '好的，按二十分钟来。', 10, 30],
  ['延长十分钟行吗', '好，按 10 分钟来', 20, 40],
  ['延长十分钟', '好，按 10 分钟来', 40, 50],
  // The coach may have added them up himself.
  ['再给我十分钟', '好，按 40 分钟来', 25, 40],
  ['十五', '对，三乘五等于十五。', 10, undefined],
  ['二十分钟', '好，按 20 分钟来算，路程是多少？', 10, undefined],
])('"%s", answered by "%s" after %i of 30 minutes, makes a plan of %s', (said, reply, elapsed, minutes) =>
  expect(agreedMinutes(said, reply, elapsed, 30)).toBe(minutes),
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
