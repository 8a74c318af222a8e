/*
 * Checks the small pure rules behind the settings: how far a dialog may be dragged, how a ledger
 * line names its model and price, which span of time a day filter asks for, and when a prompt
 * override is kept. Each case passes plain values in and compares the result, so nothing has to be
 * rendered and no state is shared between the cases.
 */
import { expect, it, test } from 'vitest'
import { dayStr } from '../../common/time/days'
import { isModified, promptGroups, withPrompt } from './promptList'
import { modelWithThinking, priceText, usageQuery } from './usageText'
import { keepReachable } from '../ui/chrome/dialogDrag'

// With a width of 800, x may go down to 12 - (800 - 120) = -668, which leaves 120 px of the dialog
// inside the left edge, less the margin of 12. The upper bounds are 1280 - 120 = 1160 and 820 - 56
// = 764.
test.each([
  ['to the left', { x: -2000, y: 100 }, { x: -668, y: 100 }],
  ['to the right', { x: 2000, y: -50 }, { x: 1160, y: 12 }],
  ['down', { x: 100, y: 2000 }, { x: 100, y: 764 }],
])('a dialog dragged far %s stays reachable', (_, to, stays) =>
  expect(keepReachable(to, 800, { w: 1280, h: 820 })).toEqual(stays),
)

test.each([
  ['m(medium)', { thinking: 'enabled', reasoningEffort: 'medium' }],
  ['m(思考)', { thinking: 'enabled' }],
  ['m(不思考)', { thinking: 'disabled' }],
  ['m', {}],
] as const)('a model in the ledger reads %s', (text, line) =>
  expect(modelWithThinking({ model: 'm', ...line })).toBe(text),
)

it('writes prices by token, by speech or not at all', () => {
  const none = { inPrice: null, outPrice: null, voicePriceText: null }
  expect(priceText({ ...none, inPrice: 0.8, outPrice: 8 })).toBe('入 ¥0.80 / 出 ¥8.00')
  expect(priceText({ ...none, voicePriceText: '¥3.00/小时' })).toBe('¥3.00/小时')
  expect(priceText(none)).toBe('—')
})

it('asks for one whole local day, or for everything', () => {
  const filter = { day: '2026-03-29', kind: '', capability: '', status: 'fail', page: 2 } as const
  const { fromTs, toTs, success, kind } = usageQuery(filter)
  // Both ends belong to the day: one millisecond before the start is already the 28th, one after
  // the end already the 30th.
  expect([dayStr(fromTs!), dayStr(fromTs! - 1), dayStr(toTs!), dayStr(toTs! + 1)]).toEqual([
    '2026-03-29',
    '2026-03-28',
    '2026-03-29',
    '2026-03-30',
  ])
  expect([success, kind]).toEqual([false, null])
  expect(usageQuery({ ...filter, day: '' })).toMatchObject({ fromTs: null, toTs: null })
})

it('keeps an override until the text is the default again', () => {
  const entry = { id: 'a', label: '', group: '甲', desc: '', default: '原文' }
  const edited = withPrompt({ b: '别的' }, entry, '')
  // An emptied text is still an override, which is why the key stays with '' instead of being
  // dropped.
  expect(edited).toEqual({ a: '', b: '别的' })
  expect(isModified(entry, edited)).toBe(true)
  expect(withPrompt(edited, entry, '原文')).toEqual({ b: '别的' })
  // Grouping goes by the group name alone: the second entry shares the id 'a' but counts under 乙,
  // while the third joins the first under 甲.
  const groups = promptGroups([entry, { ...entry, group: '乙' }, { ...entry, id: 'c' }])
  expect(groups.map(([group, entries]) => [group, entries.length])).toEqual([
    ['甲', 2],
    ['乙', 1],
  ])
})
