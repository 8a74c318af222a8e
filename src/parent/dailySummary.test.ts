/*
 * Feeds handmade records of one day to the builder of the parents' summary and compares what comes
 * out, down to the Chinese sentences. `homework` and `wrong` make single records, and `summary`
 * lays them over an otherwise empty day, so that a test names only what it is about. Some tests
 * look at the words for a whole day and at one complete result; the others take single rules, such
 * as when homework counts as begun and how the hint at mistakes is worded and shortened. The clock
 * stands at 20:00 of that day.
 */
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { makeAssignment, type KnownFields } from '../assignment/records'
import { effectiveAssignTypes } from '../assignment/dictionary'
import { buildParentDailySummary, type DayRecords } from './dailySummary'

const DAY = '2026-03-05'
/**
 * Without a zone the string is read as local time, which expected texts such as `3月5日 16:30` rely
 * on.
 */
const at = (time: string) => new Date(`${DAY}T${time}`).getTime()

// The builder hands `Date.now()` to the rules for the stars, so a fixed time keeps that input the
// same in every run.
beforeEach(() => vi.useFakeTimers({ now: at('20:00') }))
afterEach(() => vi.useRealTimers())

/**
 * `known` goes through `makeAssignment`, while `more` is laid over the finished record and wins;
 * `companionLog` and `copyErrors` come in that way.
 */
const homework = (id: string, known: KnownFields = {}, more: Partial<Assignment> = {}): Assignment => ({
  ...makeAssignment(DAY, { id, createdAt: at('17:00'), ...known }),
  ...more,
})
/**
 * The default id is that of the paper in the large test; tests with homework `a` pass that id
 * instead.
 */
const wrong = (id: string, question: string, assignmentId = 'paper') =>
  ({ id, question, assignmentId, state: 'open' }) as WrongItem

/**
 * The spaces around the name are there to be trimmed. `records` comes last, so a test can replace
 * any of the fields above it.
 */
const summary = (records: Partial<DayRecords>) =>
  buildParentDailySummary({
    studentName: ' 小满 ',
    assignments: [],
    wrongItems: [],
    operations: [],
    questions: [],
    activeId: '',
    types: effectiveAssignTypes([{ id: 'recite_2', label: '古诗背诵' }]),
    dayUsage: undefined,
    allUsage: undefined,
    ...records,
  })

it('tells a day without homework', () => {
  expect(summary({})).toEqual({
    studentName: '小满',
    study: { assignmentsTotal: 0, completed: 0, subjects: [], gist: '今天还没有登记作业。' },
    assignments: [],
    usage: { calls: 0, totalTokens: 0, costFen: 0, costFenTotal: 0 },
  })
})

it('calls no other day today', () => {
  const gist = (assignments: Assignment[]) => summary({ isPast: true, assignments }).study.gist
  expect([gist([]), gist([homework('a')])]).toEqual(['当天没有作业。', '当天有 1 份作业，完成 0 份。'])
})

it('says that mistakes are those of a part of the answers only', () => {
  // Two photos of answers, but a report for `1.jpg` only, so the hint has to carry the note that
  // checking isn't finished.
  const half = homework('a', {
    wrongItemIds: ['w'],
    images: { before: [], after: ['1.jpg', '2.jpg'] },
    board: { lectureReport: '<h2>第 1 题</h2>', lecturePhotos: ['1.jpg'] },
  })
  const told = summary({ assignments: [half], wrongItems: [wrong('w', '第1题', 'a')] })
  expect(told.assignments?.[0]?.wrong).toBe('可能错1题（还没有检查完）：第1题')
})

it('tells a finished paper and a recitation, the older one first', () => {
  // Registered at 17:00 by default and passed first below, yet expected second, since the paper is
  // from 16:30.
  const recite = homework('recite', { subject: '语文', type: 'recite_2', title: '背诵《春》' })
  // `practiceMapQuiz` holds a mere space, which must not count as practice material: `practice` is
  // expected to be false.
  const paper = homework(
    'paper',
    {
      subject: '数学',
      title: '勾股定理练习',
      images: { before: [], after: ['1.jpg'] },
      board: { knowledgeMap: '- 勾股定理', practiceMapQuiz: ' ' },
      wrongItemIds: ['w1', 'w2', 'w3'],
      studyStatus: 'submitted',
      createdAt: at('16:30'),
    },
    {
      readAloud: { map: 120 },
      companionLog: [
        { mode: 'coach', startedAt: at('17:00'), endedAt: at('17:25'), plannedMinutes: 30, shots: 0 },
      ],
    },
  )
  const done = { id: 'o', at: at('18:10'), result: 'ok', trigger: 'manual' } as const
  // Of the two entries in `questions`, the one of the kind `quiz` is an answer, so the result
  // tells of 1 question asked and 1 answered. Costs are rounded to fen: 0.236 becomes 24 and 12.5
  // becomes 1250.
  const told = summary({
    assignments: [recite, paper],
    wrongItems: [wrong('w1', '第1题'), wrong('w2', '第3题'), wrong('w3', ' 第5题 ')],
    operations: [{ ...done, action: 'assign.done', assignmentId: 'paper' }],
    questions: [
      { id: 'q1', text: '为什么是直角？', at: at('17:10'), kind: 'kb', assignmentId: 'paper', block: 'map' },
      { id: 'q2', text: '因为……', at: at('18:00'), kind: 'quiz', assignmentId: 'paper', block: '测验·第1题' },
    ],
    dayUsage: { totalCalls: 7, totalTokens: 12_345, totalCost: 0.236 } as never,
    allUsage: { totalCalls: 70, totalTokens: 1, totalCost: 12.5 } as never,
  })
  // The recitation has neither `wrong` nor `readAloudText`, because empty texts are left out,
  // while an empty block keeps its label.
  expect(told).toEqual({
    studentName: '小满',
    study: {
      assignmentsTotal: 2,
      completed: 1,
      subjects: ['数学', '语文'],
      gist: '今天登记 2 份作业，完成 1 份。',
    },
    assignments: [
      {
        id: 'paper',
        subject: '数学',
        typeLabel: '试卷/练习',
        title: '勾股定理练习',
        status: 'done',
        isRecite: false,
        processBlocks: [
          {
            label: '作业周期',
            text: '3月5日 16:30 登记，3月5日 17:00 首次点击开始做作业，作答过程累计 25 分钟，3月5日 18:10 标记完成',
          },
          { label: '作业辅助', text: '查看了思维导图。一共问了 1 个问题。思维导图朗读 120 个字。' },
          { label: '完成测验', text: '完成测验里答了 1 道题。' },
        ],
        knowledgeTabs: { mindmap: true, checklist: false, practice: false },
        readAloudChars: { mindmap: 120, checklist: 0 },
        stars: [1, 0, 1, 0, 0, 0],
        readAloudText: '思维导图朗读 120 个字。',
        wrong: '可能错3题：第1题、第3题、第5题',
      },
      {
        id: 'recite',
        subject: '语文',
        typeLabel: '古诗背诵',
        title: '背诵《春》',
        status: 'todo',
        isRecite: true,
        processBlocks: [
          { label: '作业周期', text: '3月5日 17:00 登记，还没有标记完成' },
          {
            label: '作业辅助',
            text: '还没有查看思维导图、知识清单、边学边练。还没有提过问题。',
          },
          { label: '完成测验', text: '' },
          { label: '背诵工作台', text: '这次背诵还没有留下记录。' },
        ],
        knowledgeTabs: { mindmap: false, checklist: false, practice: false },
        readAloudChars: { mindmap: 0, checklist: 0 },
        stars: [0, 0, 0, 0, 0, 0],
      },
    ],
    usage: { calls: 7, totalTokens: 12_345, costFen: 24, costFenTotal: 1250 },
  })
})

/**
 * By itself this entry proves no work; the rows below change its action or trigger to see which
 * entries do.
 */
const menu = {
  id: 'o',
  at: 1,
  action: 'nav.menu',
  result: 'ok',
  trigger: 'manual',
  assignmentId: 'a',
} as const
const answered = { images: { before: [], after: ['1.jpg'] } }

// The first three rows have an entry that doesn't count as the pupil's work. The next three have
// one sign each that it has begun. The last has no trace of work, but its finished state is
// enough.
test.each<[string, KnownFields, Partial<DayRecords>, string]>([
  ['only seen in the menu', {}, { operations: [menu] }, 'todo'],
  ['just registered', {}, { operations: [{ ...menu, action: 'assign.create' }] }, 'todo'],
  ['prepared by itself', {}, { operations: [{ ...menu, action: 'map.brief', trigger: 'auto' }] }, 'todo'],
  ['opened', {}, { operations: [{ ...menu, action: 'nav.tab' }] }, 'doing'],
  ['photographed', answered, {}, 'doing'],
  ['being worked on', {}, { activeId: 'a' }, 'doing'],
  ['summed up', { studyStatus: 'summarized' }, {}, 'done'],
])('a homework %s', (_, known, records, status) => {
  const told = summary({ assignments: [homework('a', known)], ...records })
  expect(told.assignments?.[0]?.status).toBe(status)
})

it('says of homework that nobody has touched that nothing was looked at, and gives it the name of its card', () => {
  const ready = homework('a', { subject: '数学', board: { knowledgeMap: '- 勾股定理' } })
  const made = { ...menu, action: 'map.brief', trigger: 'auto' } as const
  const [told] = summary({ assignments: [ready], operations: [made] }).assignments!
  expect(told).toMatchObject({ title: '数学', status: 'todo', knowledgeTabs: { mindmap: true } })
  expect(told!.processBlocks[1]!.text).toMatch(/^还没有查看/)
})

it('counts work that left no trace in the log', () => {
  // With no photo, question or log entry, this practice log is all that shows a start.
  const logs = [{ kind: 'recite', at: at('17:10'), stats: { ms: 1 } }]
  const worked = homework('a', { type: 'recite' }, { practice: { logs } as never })
  expect(summary({ assignments: [worked] }).assignments![0]!.status).toBe('doing')
})

it('names no question by half of its label', () => {
  // Labels of 6 or 7 characters each, together more than the 160 that a hint may have.
  const labels = Array.from({ length: 25 }, (_, n) => `第${n + 1}题（1）`)
  const wrongItems = labels.map((label, n) => wrong(`w${n}`, label, 'a'))
  const paper = homework('a', { wrongItemIds: wrongItems.map(({ id }) => id), ...answered })
  const hint = summary({ assignments: [paper], wrongItems }).assignments![0]!.wrong!
  expect(hint).toMatch(/^可能错25题.*：第1题（1）、/)
  expect(hint.length).toBeLessThanOrEqual(160)
  // The labels stand behind the only full-width colon. Comparing them with the start of the list
  // shows that they are whole and in order.
  const named = hint.split('：')[1]!.split('、')
  expect(named).toEqual(labels.slice(0, named.length))
})

// Both types get the same mistakes, two miscopied characters and one wrong item. Copying is told
// by the characters alone, and an essay gets no hint.
test.each([
  ['copy', '抄写错误 2 处'],
  ['essay', undefined],
])('what may be wrong in a homework of the type %s', (type, hint) => {
  const copied = homework('a', { type, wrongItemIds: ['w'] }, { copyErrors: ['的', '地'] })
  const told = summary({ assignments: [copied], wrongItems: [wrong('w', '第1题', 'a')] })
  expect(told.assignments?.[0]?.wrong).toBe(hint)
})
