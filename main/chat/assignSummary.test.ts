/*
 * Checks what the tutor is told about homework. A table first tests the line of a single
 * assignment; the later tests store records in the data folder and read the whole text for a given
 * day. The clock stands at 5 November 2026, so that the expected dates need no year.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import { assignment, freshDataRoot, wrongItem } from '../store/fixtures'
import { assignmentContext } from './assignmentContext'
import { assignmentSummaryLine, buildAssignmentSummary } from './assignSummary'

const folder = freshDataRoot()

// Days of another year are told with it.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 10, 5, 19) }))
afterEach(() => void vi.useRealTimers())

// Each row changes some members of the same sample assignment. A tick counts as completion for
// 'recite' but not for the sample's own type. Photos of answers count as graded when there is a
// report, unless `lecturePhotos` leaves some out: with 'a' of 'a' and 'b', only a part is graded.
// Of the verdicts ok, bad, blank, bad, the second and fourth are told as wrong and the third as
// unanswered. A title of blanks reads as unnamed.
test.each<[Partial<Assignment>, string]>([
  [{ analysisStatus: 'done' }, '- 数学｜分数练习｜已分析，待做题'],
  [{ analysisStatus: 'failed', board: { knowledgeMap: '- 分数' } }, '- 数学｜分数练习｜图谱已生成，待做题'],
  [{ type: 'recite', meta: { checked: true } }, '- 数学｜分数练习｜待分析，已打勾完成'],
  [{ meta: { checked: true } }, '- 数学｜分数练习｜待分析，待做题'],
  [{ studyStatus: 'submitted' }, '- 数学｜分数练习｜待分析，已提交'],
  [
    { studyStatus: 'submitted', images: { before: [], after: ['a'] } },
    '- 数学｜分数练习｜待分析，已交答案，待批改',
  ],
  [
    { studyStatus: 'submitted', images: { before: [], after: ['a'] }, board: { lectureReport: '<p>好</p>' } },
    '- 数学｜分数练习｜待分析，已交答案，已批改',
  ],
  [
    {
      studyStatus: 'submitted',
      images: { before: [], after: ['a', 'b'] },
      board: { lectureReport: '<p>好</p>', lecturePhotos: ['a'] },
    },
    '- 数学｜分数练习｜待分析，已交答案，只批改了一部分',
  ],
  [
    {
      board: {
        lectureReport: '<p>好</p>',
        lectureNav: (['ok', 'bad', 'blank', 'bad'] as const).map((verdict, i) => ({
          no: i + 1,
          label: `第${i + 1}题`,
          verdict,
          heading: '',
        })),
      },
    },
    '- 数学｜分数练习｜待分析，已批改（查了 4 题；做错：第2题、第4题；没作答：第3题），还没点确认完成',
  ],
  [{ board: { lectureReport: '<p>好</p>' } }, '- 数学｜分数练习｜待分析，已批改，还没点确认完成'],
  [
    { type: 'recite_2', studyStatus: 'submitted', images: { before: [], after: ['a'] } },
    '- 数学｜分数练习｜待分析，已提交',
  ],
  [
    { type: 'recite', studyStatus: 'summarized', meta: { checked: true } },
    '- 数学｜分数练习｜待分析，已总结',
  ],
  [
    { subject: '', title: ' ', type: 'x', analysisStatus: 'failed' },
    '- 未知科目｜（未命名作业）｜分析失败，待完成',
  ],
])('%j reads "%s"', (more, line) => expect(assignmentSummaryLine(assignment('a', more))).toBe(line))

test('one day is listed by subject and time', async () => {
  const list = [
    assignment('1', { subject: '语文', title: '古诗' }),
    assignment('2', { title: '九点', createdAt: 9 }),
    assignment('3', { title: '八点', createdAt: 8 }),
    assignment('4', { title: '昨天', date: '2026-11-04' }),
    assignment('5', { title: '做完的', date: '2026-11-04', studyStatus: 'submitted' }),
    assignment('6', { title: '上个月的', date: '2026-10-04' }),
  ]
  folder.put('assignments/index.json', { v: 1, data: list })
  const lines = (await assignmentContext('2026-11-05')).split('\n')
  expect(lines[0]).toBe('【今天的作业任务】')
  // Mathematics comes before Chinese although the list begins with the latter, and within a
  // subject the lower `createdAt` goes first.
  expect(lines.slice(1, 4).map((line) => line.split('｜')[1])).toEqual(['八点', '九点', '古诗'])
  // Of the earlier ones only '4' is left: '5' is submitted, and '6' lies a month back.
  expect(lines.slice(4, 6)).toEqual(['【前 7 天里还没点确认完成的作业】', '- 11月4日（周三）｜数学｜昨天'])
  expect(lines).toHaveLength(8)
  // On a free day, what is left is all that he can mean.
  expect(await assignmentContext('2026-11-06')).toMatch(/今天还没有登记作业[^]*11月5日（周四）｜数学｜八点/)
  // The day passed in counts as today, not the clock's. Nothing falls on this one or the seven
  // before it, so there is no text at all.
  expect(await assignmentContext('2026-12-06')).toBe('')
  expect(buildAssignmentSummary(list)).toContain('昨天')
})

test('the tutor knows what of the mistakes is mastered, and what is left in the whole book', async () => {
  const board = { lectureReport: '<p>好</p>' }
  folder.put('assignments/index.json', { v: 1, data: [assignment('a1', { board })] })
  // The sample item belongs to 'a1' and isn't mastered. So '2' is the one left for this
  // assignment, while '4', whose assignment isn't stored, counts only in the whole book and makes
  // it two.
  const items = [
    wrongItem('1', { state: 'mastered' }),
    wrongItem('2'),
    wrongItem('3', { state: 'ignored' }),
    wrongItem('4', { assignmentId: 'gone' }),
  ]
  folder.put('wrongbook/index.json', { v: 1, data: items })
  const told = await assignmentContext('2026-11-05')
  expect(told).toContain('错题还有 1 道没掌握（已掌握：第1题；已忽略：第3题）')
  expect(told).toContain('那里一共还有 2 道没掌握')
})

test('whether the homework of the days before is done can be told when all of it is', async () => {
  const done = { studyStatus: 'submitted' } as const
  folder.put('assignments/index.json', { v: 1, data: [assignment('a1', { ...done, date: '2026-11-04' })] })
  // Said outright, because silence would not tell the tutor whether the earlier work is done or
  // was never there.
  const nothingLeft = '【前 7 天里还没点确认完成的作业】\n（没有）\n'
  expect(await assignmentContext('2026-11-05')).toContain(`（今天还没有登记作业）\n${nothingLeft}`)
  // On its own day the assignment is no earlier one, so the section is left out.
  expect(await assignmentContext('2026-11-04')).not.toContain('【前 7 天')
  // The seven days before the 12th begin on the 5th, one day after this assignment.
  expect(await assignmentContext('2026-11-12')).toBe('')
})
