/*
 * Checks how the built-in profile of a type and the stored settings combine into board tabs,
 * completion gates, the flow and the automatic check. A lookup takes the entry of the type itself,
 * else that of its code, and fills what the entry lacks from the profile.
 */
import { expect, it, test } from 'vitest'
import type { AppSettings } from '../../common/records/settings'
import {
  isCheckedByItself,
  boardTabsFor,
  flowOf,
  resolveTypeFeature,
  setTypeFeatures,
  toggleListItem,
  type TypeFeatures,
} from './features'
import { doneGateFor, optionalDoneGateFor } from './gates'

const tabs = (type: string, features?: TypeFeatures) =>
  boardTabsFor(type, features)
    .map(({ label }) => label)
    .join(' ')

// Tabs come out in board order, not in the stored one, and the submit tab survives an empty list.
// In the last row the panes are switched off as well, so no feature id is left and the tabs of the
// profile return.
test.each<[string, TypeFeatures, string]>([
  ['手工', {}, '作业登记 知识大纲 开始做作业 作业上交 作后检查 归纳总结'],
  ['paper_2', {}, '试卷练习登记 知识大纲 开始答题 试卷练习上交 作后检查 归纳总结'],
  ['recite', {}, '背诵登记 知识大纲 开始背诵 背诵上交 归纳总结'],
  ['copy', { copy: { tabs: ['submit', 'content'] } }, '抄写登记 抄写上交'],
  ['copy_2', { copy: { tabs: ['submit'] } }, '抄写上交'],
  // Homework is finished there, whatever its type.
  ['copy', { copy: { tabs: [] } }, '抄写上交'],
  ['手工', { 手工: { tabs: ['content'] } }, '作业登记 作业上交'],
  ['paper', { paper: { tabs: ['content'], knowledge: ['map'] } }, '试卷练习登记 试卷练习上交'],
  ['reading', { reading: { tabs: [], knowledge: [], lesson: [] } }, '阅读登记 开始阅读 阅读上交 归纳总结'],
])('a board of the type %s with %j has the tabs %s', (type, features, labels) =>
  expect(tabs(type, features)).toBe(labels),
)

// An entry for 'paper_2' replaces that of 'paper' instead of merging with it: with { tabs: [] }
// stored, the doneSummary: false of 'paper' no longer reaches it, and the summary is asked for
// again.
test.each<[string, TypeFeatures, string, string | undefined]>([
  ['手工', {}, 'none', undefined],
  ['other', {}, 'none', undefined],
  ['paper_2', {}, 'summary', undefined],
  ['paper_2', { paper: { doneSummary: false } }, 'photo', 'summary'],
  ['paper_2', { paper: { doneSummary: false }, paper_2: { tabs: [] } }, 'summary', undefined],
  ['essay', { essay: { doneSummary: false } }, 'none', 'summary'],
  ['recite', { recite: { doneQuiz: false } }, 'none', 'quiz'],
  ['recite', { recite: { doneQuiz: true } }, 'quiz', undefined],
])('the type %s with %j asks for %s, offers %s', (type, features, gate, offered) =>
  expect([doneGateFor(type, features), optionalDoneGateFor(type, features)]).toEqual([gate, offered]),
)

it('stores the whole set with the first change of a type, beside that of its code', () => {
  const before = { paper: { ...resolveTypeFeature({}, 'paper'), sendParent: false } }
  const after = setTypeFeatures(before, 'paper_2', { doneSummary: false })
  // sendParent: false is copied from 'paper' into the new entry; otherwise the first change to
  // 'paper_2' would silently reset it to true.
  expect(after).toEqual({ paper: before.paper, paper_2: { ...before.paper, doneSummary: false } })
})

it('adds a key once and removes it everywhere', () => {
  expect(toggleListItem(['b', 'a', 'b'], 'a', true)).toEqual(['b', 'a'])
  expect(toggleListItem(['b', 'a', 'b'], 'b', false)).toEqual(['a'])
})

it('decides the flow by the id, never by a name', () => {
  // '背诵' is the label of a recite type, yet as an id it means nothing here and falls to the paper
  // flow.
  expect([flowOf('recite_2'), flowOf('背诵'), flowOf('reading')]).toEqual(['recite', 'paper', 'paper'])
})

it('checks nothing by itself where the family wants no report', () => {
  const checks = (lesson: string[]) =>
    isCheckedByItself({ type: 'paper' }, {
      typeFeatures: setTypeFeatures(undefined, 'paper', { lesson }),
    } as AppSettings)
  // With 'homeworkMark' alone the lesson tab is still there, but the report pane is off, and the
  // check needs both.
  expect([checks(['lectureReport']), checks(['homeworkMark'])]).toEqual([true, false])
})
