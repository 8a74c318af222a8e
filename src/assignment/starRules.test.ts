/*
 * Checks the star rules on assignments made up in memory, and the read-aloud scoring that two of
 * them rest on. Each row of the star table goes through `assignmentStars` and names the stars of
 * the six rules in the order of `STAR_RULES`: map, preview, time, told, flawless, mastered. Two
 * pieces of module state matter. The session noted by `seeSession` while the file loads lets an
 * open session count up to `now`, and the job store decides whether an assignment is being
 * checked, so the test that fills it empties it again.
 */
import { expect, it, test } from 'vitest'
import type { Assignment, LectureVerdict } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import type { WrongItem, WrongState } from '../../common/records/study'
import { useJobs } from '../window/jobs'
import { makeAssignment } from './records'
import {
  appendReadAloudText,
  normalizeForReading,
  readAloudCoverage,
  readAloudFeedback,
  scoreReadAloud,
} from './readAloud'
import { isBeingChecked } from './products'
import { seeSession } from './sessionSeen'
import { assignmentStars, dayStarsOf, starTitle } from './starRules'

/**
 * Month 2 is March, so this is 18:00 local time on the day that the assignment below carries.
 */
const now = new Date(2025, 2, 5, 18).getTime()
const assignment = (known: Partial<Assignment> = {}): Assignment => ({
  ...makeAssignment('2025-03-05', { id: 'a1', createdAt: now }),
  ...known,
})
/**
 * Belongs to assignment a1 unless told otherwise; the cast leaves out what the rules don't read.
 */
const wrong = (id: string, state: WrongState, assignmentId = 'a1') =>
  ({ id, state, assignmentId }) as WrongItem

/**
 * Submitted, with a report that holds one entry for each verdict, so that the flawless rule
 * depends on the verdicts alone.
 */
const judged = (...verdicts: LectureVerdict[]): Partial<Assignment> => ({
  studyStatus: 'submitted',
  board: {
    lectureReport: '<p>好</p>',
    lectureNav: verdicts.map((verdict, i) => ({ no: i + 1, label: '', verdict, heading: '' })),
  },
})

/**
 * The cast lets it stand both in the log and as the open session. `shots` is no list here, so an
 * open one that is to be counted must be the one noted below: `sessionEnd` then never asks for a
 * last photo.
 */
const session = (startedAt: number, endedAt?: number) =>
  ({ mode: 'silent', startedAt, endedAt, plannedMinutes: null, shots: 0 }) as never
// Without this note the session of the last 90 s would have no known end. With it, 40 s from the
// log and 90 s running make 130 s, past the 120 s that the time star needs.
seeSession(now - 90_000, now)
/**
 * A hundred characters, so that 60 of them are 60 % as well.
 */
const text = '春'.repeat(100)
const MOON =
  '我们这地方有一个古老的传说，每年八月十五的晚上，奶奶总要搬出小桌子，摆上月饼和水果，给我们讲故事。\n' +
  '月亮升起来了，又大又圆，把院子照得像白天一样亮，树影落在墙上，轻轻地摇，谁也不愿意先去睡觉。'

// An ignored item still costs the flawless bonus, since any item of the assignment does.
// `wrongItemIds` goes before `assignmentId`: item 2 counts though it belongs to a2, item 1
// doesn't. A session that is in the log already adds nothing for its open record, so its time
// stays at 100 s.
test.each<[string, Partial<Assignment>, WrongItem[], number[]]>([
  ['nothing yet', {}, [], [0, 0, 0, 0, 0, 0]],
  ['submitted without wrong items', { studyStatus: 'submitted' }, [], [0, 0, 0, 0, 2, 0]],
  [
    'copied with an error',
    { studyStatus: 'submitted', type: 'copy', copyErrors: ['燕'] },
    [],
    [0, 0, 0, 0, 0, 0],
  ],
  [
    'submitted, of a type whose mistakes nobody collects',
    { studyStatus: 'submitted', type: 'paper_2' },
    [],
    [0, 0, 0, 0, 0, 0],
  ],
  ['a report that could judge nothing', judged('unknown', 'unknown'), [], [0, 0, 0, 0, 0, 0]],
  ['a report that could judge a part', judged('ok', 'unknown'), [], [0, 0, 0, 0, 2, 0]],
  [
    'submitted with an ignored one',
    { studyStatus: 'submitted' },
    [wrong('w', 'ignored')],
    [0, 0, 0, 0, 0, 0],
  ],
  [
    'three mastered, one open',
    {},
    [wrong('1', 'mastered'), wrong('2', 'mastered'), wrong('3', 'mastered'), wrong('4', 'open')],
    [0, 0, 0, 0, 0, 3],
  ],
  [
    'only the named wrong items',
    { wrongItemIds: ['2'] },
    [wrong('1', 'mastered'), wrong('2', 'mastered', 'a2')],
    [0, 0, 0, 0, 0, 1],
  ],
  [
    '40 s finished and 90 s running',
    { companionLog: [session(1, 40_001)], companion: session(now - 90_000) },
    [],
    [0, 0, 1, 0, 0, 0],
  ],
  [
    'a session that is in the log already',
    { companionLog: [session(now - 200_000, now - 100_000)], companion: session(now - 200_000) },
    [],
    [0, 0, 0, 0, 0, 0],
  ],
  ['a spoken summary', { expression: { summaryAt: now } }, [], [0, 0, 0, 1, 0, 0]],
  [
    '60 % read, though marked as unmatched',
    { board: { knowledgeMap: text }, readAloud: { map: 60, mapMatched: false, mapText: '春' } },
    [],
    [1, 0, 0, 0, 0, 0],
  ],
  [
    '59 % read, and an older record that was not matched',
    {
      board: { knowledgeMap: text },
      readAloud: { map: 59, mapText: '春', preview: 45, previewMatched: false },
    },
    [],
    [0, 0, 0, 0, 0, 0],
  ],
  ['an older record without a flag', { readAloud: { preview: 45 } }, [], [0, 1, 0, 0, 0, 0]],
])('stars for %s', (_, known, items, stars) =>
  expect(assignmentStars(assignment(known), items, now, false)).toEqual(stars),
)

it('waits with the stars for flawless work until its first check has ended, however it ends', () => {
  const images = { before: [], after: ['1.jpg'] }
  const flawless = (known: Partial<Assignment>, kind: Job['kind'], status: Job['status']) => {
    // Only the kind of the job differs between the first and the third call below, so it is this
    // store that tells whether a check runs.
    useJobs.setState({ jobs: [{ id: 'j', kind, targetId: 'a1', status } as Job] })
    const done = assignment({
      studyStatus: 'submitted',
      images,
      analysisStatus: status as 'running',
      ...known,
    })
    // Index 4 is the flawless rule.
    return assignmentStars(done, [], now, isBeingChecked(done))[4]
  }
  expect(flawless({}, 'grade-assignment', 'running')).toBe(0)
  expect(flawless({}, 'grade-assignment', 'failed')).toBe(2)
  expect(flawless({}, 'analyze-assignment', 'running')).toBe(2)
  // With a whole report there, a running check is no longer the first and holds nothing back.
  const board = { lectureReport: '<p>好</p>' }
  expect(flawless({ board }, 'grade-assignment', 'running')).toBe(2)
  // What it came to is shown, but no mistake is in the book yet.
  const half = { board: { ...board, lecturePhotos: [] } }
  // Here the failed check does cost the bonus, as a part of its report exists.
  expect(flawless(half, 'grade-assignment', 'failed')).toBe(0)
  expect(flawless({ ...half, type: 'essay' }, 'grade-assignment', 'failed')).toBe(2)
  useJobs.setState({ jobs: [] })
})

it('counts the stars of a day by creation, not by the day of the assignment', () => {
  const beforeSchool = new Date(2025, 2, 5, 7).getTime()
  // Created on the 5th, dated the 9th: its two flawless stars must count for the 5th.
  const moved = { ...assignment({ studyStatus: 'submitted', createdAt: beforeSchool }), date: '2025-03-09' }
  const starsOn = (day: string) => dayStarsOf([moved], [], day, now, () => false)
  expect([starsOn('2025-03-05'), starsOn('2025-03-09')]).toEqual([2, 0])
  // The titles change at 3 and at 5 stars.
  expect([2, 3, 5].map(starTitle)).toEqual(['继续加油！', '很好！很棒！', '超级无敌棒！'])
})

// Fillers, punctuation, tags, formulas, images and code blocks go; of a link its text stays.
// Full-width letters become plain small ones.
test.each([
  ['嗯，这个 Ａ[Ｂ](u)！', 'ab'],
  ['<b>勾股</b>&nbsp;定理 $a^2$ ![图](x.png)\r\n```js\n1\n```', '勾股定理'],
])('of "%s" is read "%s"', (source, read) => expect(normalizeForReading(source)).toBe(read))

// Characters count in their order: 床前明月 is four of five and passes, three of five are 60 % and
// still low. One whole paragraph is a part, even with a false start: 20 of 60 characters make 33
// %.
test.each([
  ['床前明月光', '', 'no-speech', '没听到你读的声音，再试一次吧。'],
  ['……', '床前', 'no-source', ''],
  ['一二三四五', '一二三六七', 'low', '这次和原文对上了 60%，再读一遍就好啦。'],
  ['床前明月光', '床前看明月', 'pass', ''],
  ['床前明月光疑是地上霜', '床前明', 'low', '这次和原文对上了 30%，再读一遍就好啦。'],
  [
    MOON,
    MOON.split('\n')[1]!,
    'part',
    '你读的这一段和原文对得上，占全文的 48%。要是全文都要读，就从头再读一遍。',
  ],
  [
    '床前明月光，疑是地上霜。举头望明月，低头思故乡。\n春眠不觉晓，处处闻啼鸟。夜来风雨声，花落知多少。\n' +
      '白日依山尽，黄河入海流。欲穷千里目，更上一层楼。',
    '春眠 春眠不觉晓处处闻啼鸟夜来风雨声花落知多少',
    'part',
    '你读的这一段和原文对得上，占全文的 33%。要是全文都要读，就从头再读一遍。',
  ],
  // A bit of everything is no paragraph.
  [MOON, MOON.replace(/(..)../g, '$1'), 'low', '这次和原文对上了 52%，再读一遍就好啦。'],
])('"%s" read as "%s": %s', (source, spoken, reason, feedback) => {
  const score = scoreReadAloud(source, spoken)
  expect([score.reason, readAloudFeedback(score)]).toEqual([reason, feedback])
})

it('needs 60 % of the text and keeps the end of what was read', () => {
  expect([readAloudCoverage(text, 60).pass, readAloudCoverage(text, 59).pass]).toEqual([true, false])
  expect(readAloudCoverage('', 9).pass).toBe(false)
  // 3990 characters, a line break and 20 more are 4011, so 11 go from the front. 𠮷 takes two
  // UTF-16 units, hence `Array.from` to count whole characters.
  const stored = appendReadAloudText({ mapText: '甲'.repeat(3990) }, 'map', '𠮷'.repeat(20)).mapText ?? ''
  expect([Array.from(stored).length, stored.endsWith('甲\n' + '𠮷'.repeat(20))]).toEqual([4000, true])
})
