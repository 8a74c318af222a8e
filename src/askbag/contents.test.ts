/*
 * Checks how questions are chosen, sorted, cut and counted for the bag and its list, and what
 * record is made of them. The cases work on plain items without any store, and mostly compare
 * strings of joined ids, so that order and selection are tested at once.
 */
import { expect, it } from 'vitest'
import type { AskBagItem } from '../../common/records/study'
import {
  bagSubjectCounts,
  bagSwell,
  filterBagItems,
  NO_FILTER,
  NO_SUBJECT,
  splitBagItems,
  withKnownSubject,
} from './contents'
import { bagRecord } from './record'

/**
 * One-letter ids keep the joined strings readable. All items share a createdAt of 1 unless told
 * otherwise, so ties are common.
 */
const item = (id: string, more: Partial<AskBagItem> = {}): AskBagItem => ({
  id,
  text: `问题${id}`,
  subject: '数学',
  source: '手动登记',
  state: 'open',
  createdAt: 1,
  ...more,
})
const ids = (items: readonly AskBagItem[]) => items.map(({ id }) => id).join('')

it('splits a subject into what floats and what has sunk, newest first', () => {
  const items = [
    item('a', { createdAt: 1 }),
    item('b', { createdAt: 5 }),
    item('c', { createdAt: 2, subject: '物理' }),
    item('d', { createdAt: 9, state: 'mastered' }),
    item('e', { createdAt: 1, state: 'mastered', masteredAt: 20 }),
    item('f', { subject: '' }),
  ]
  const drawn = (subject: string) => {
    const { open, done } = splitBagItems(items, subject)
    return `${ids(open)} ${ids(done)}`
  }
  // In the first result a and f tie at 1 and keep their given order. Then e comes before d,
  // because its masteredAt of 20 beats the createdAt of 9 that d falls back on.
  expect([drawn(''), drawn('数学'), drawn(NO_SUBJECT)]).toEqual(['bcaf ed', 'ba ed', 'f '])
  expect(bagSubjectCounts(items).map(({ subject, count }) => `${subject}${count}`)).toEqual([
    ' 1',
    '数学4',
    '物理1',
  ])
})

it('says how much it leaves out', () => {
  const many = Array.from({ length: 61 }, (_, at) => item(`${at}`))
  const { open, openHidden, doneHidden } = splitBagItems(
    [...many, ...many.map((one) => ({ ...one, state: 'mastered' as const }))],
    '',
  )
  // Of 61 in each half, 60 bubbles and 50 bricks are drawn, which leaves 1 and 11.
  expect([open.length, openHidden, doneHidden]).toEqual([60, 1, 11])
  // The record knows only the 60 questions it was given, not the hidden one.
  expect(bagRecord('', open)?.content).toMatch(/^学生攒着还没解决的疑问（共 60 条）：\n1\. 问题0\n/)
})

it('gives each subject a record of its own to be asked about', () => {
  const told = (subject: string) => {
    const { id, subject: of, title } = bagRecord(subject, [item('a')])!
    return [id, of, title].join('|')
  }
  // The whole bag and the questions without a subject are both told as 综合, so only their ids keep
  // them apart.
  expect([told('数学'), told('物理'), told(''), told(NO_SUBJECT)]).toEqual([
    'askbag:数学|数学|数学 疑问袋',
    'askbag:物理|物理|物理 疑问袋',
    'askbag:all|综合|全部 疑问袋',
    'askbag:未分类|综合|未分类 疑问袋',
  ])
  expect(bagRecord('数学', [])).toBeUndefined()
})

it('takes a subject without questions for none chosen', () => {
  const filter = { ...NO_FILTER, subject: '物理', query: '密度' }
  // The very same object comes back when nothing has to change; toBe would fail on a copy.
  expect(withKnownSubject(filter, [{ subject: '物理' }])).toBe(filter)
  expect(withKnownSubject(filter, [{ subject: '数学' }])).toEqual({ ...filter, subject: '' })
})

it('bulges up to a full bag', () => {
  // Mastered ones weigh 0.35, and the sum is full at 24: 60 + 50 × 0.35 = 77.5 bulges no more than
  // 24.
  expect([bagSwell(0, 0), bagSwell(24, 0), bagSwell(60, 50)]).toEqual([
    { sx: 1, sy: 1 },
    { sx: 1.03, sy: 1.02 },
    { sx: 1.03, sy: 1.02 },
  ])
})

// The blank question d is never found, not even without a filter. Both days of a range belong to
// it, and a reversed range finds nothing.
it.each([
  [{}, 'cba'],
  [{ query: ' ABC ' }, 'b'],
  [{ query: 'ａｂｃ' }, 'b'],
  [{ subject: '物理' }, 'c'],
  [{ from: '2025-03-05', to: '2025-03-05' }, 'b'],
  [{ from: '2025-03-05' }, 'cb'],
  [{ from: '2025-03-07', to: '2025-03-05' }, ''],
])('filters by %o', (filter, found) => {
  // Without a zone this is local time; a minute before midnight shows that the last day counts to
  // its end.
  const at = (day: string) => new Date(`${day}T23:59:00`).getTime()
  const items = [
    item('a', { createdAt: 0 }),
    item('b', { createdAt: at('2025-03-05'), text: ' abc怎么读 ' }),
    item('c', { createdAt: at('2025-03-06'), subject: '物理' }),
    item('d', { text: '  ' }),
  ]
  expect(ids(filterBagItems(items, { ...NO_FILTER, ...filter }))).toBe(found)
})
