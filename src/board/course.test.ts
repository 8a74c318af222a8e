/*
 * Walks nextStep through a table of tabs and homework states, and checks where it leads and
 * whether the current tab counts as answered. A row lays a few fields over a fresh assignment, so
 * whatever it leaves out keeps what makeAssignment gives. The tabs come from boardTabsFor for the
 * row's type, without features, so an expected key depends on that list and its order as well as
 * on nextStep.
 */
import { expect, it } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import { boardTabsFor } from '../assignment/features'
import { makeAssignment } from '../assignment/records'
import type { TabKey } from '../pane/boardHost'
import { nextStep } from './course'

const SESSION = {
  mode: 'silent' as const,
  startedAt: Date.now(),
  endedAt: Date.now(),
  shots: 0,
  plannedMinutes: 0,
}

/**
 * One entry in practice.logs is enough for the companion tab, even without a companionLog: only
 * the length of the list is looked at, so the zeros in the stats don't matter.
 */
const RUN = {
  kind: 'recite' as const,
  at: 1,
  stats: { paragraphs: 1, items: [], ms: 0, pauses: 0, rounds: 0 },
}

const images = { before: [], after: ['1.jpg'] }

// The last column left out means that there is no step at all, since step?.ready is undefined then
// too; false means a step from a tab without its answer. From 'weak' before handing in, true is
// expected although that tab never counts as answered, because the way back to 'submit' is always
// ready.
it.each<[TabKey, Partial<Assignment>, string, string | undefined, boolean?]>([
  ['content', { type: 'paper' }, 'nothing registered yet', 'map', false],
  ['content', { type: 'paper', content: '1. 解方程' }, 'registered', 'map', true],
  ['content', { type: 'preview', content: '第 3 课' }, 'a type without an outline', 'companion', true],
  ['companion', { type: 'paper', companionLog: [SESSION] }, 'worked', 'submit', true],
  [
    'companion',
    {
      type: 'paper',
      companionLog: [SESSION],
      companion: { ...SESSION, endedAt: undefined, asks: [], shots: [] },
    },
    'at work again',
    'submit',
    false,
  ],
  ['companion', { type: 'recite', practice: { kind: 'recite', logs: [RUN] } }, 'recited', 'submit', true],
  ['submit', { type: 'paper' }, 'still to be handed in', undefined],
  ['lesson', { type: 'paper' }, 'where the pane itself sends him', undefined],
  ['lesson', { type: 'paper', images }, 'not yet done', 'submit', true],
  ['submit', { type: 'paper', studyStatus: 'submitted', images }, 'handed in', 'lesson', true],
  ['submit', { type: 'other', studyStatus: 'submitted' }, 'handed in without photos', 'weak', true],
  ['content', { type: 'paper', content: '1.', studyStatus: 'submitted', images }, 'done', 'lesson', true],
  [
    'content',
    { type: 'recite', content: '春', studyStatus: 'summarized' },
    'done without report',
    'weak',
    true,
  ],
  ['weak', { type: 'paper' }, 'not yet done', 'submit', true],
  ['weak', { type: 'paper', studyStatus: 'submitted' }, 'the end', undefined],
])('from %s %j (%s) it goes on to %s', (tab, known, _, next, ready) => {
  const assignment = { ...makeAssignment('2026-03-05', {}), ...known }
  const step = nextStep(tab, boardTabsFor(assignment.type, undefined), assignment)
  expect([step?.tab.key, step?.ready]).toEqual([next, ready])
})
