/*
 * Sends two homework records through successive patches and rereads the state of both after each
 * one, so every expectation builds on the board that the previous patch left.
 */
import { expect, test } from 'vitest'
import type { AssignmentBoard } from '../../common/records/assignment'
import { patchAssignment, upsertAssignment } from './assignments'
import { loadAssignmentWork } from './assignmentWork'
import { assignment, freshDataRoot } from './fixtures'

freshDataRoot()

test('a homework counts as checked by the report that it has now', async () => {
  const images = { before: [], after: ['1.jpg', '2.jpg'] }
  for (const id of ['a1', 'a2']) await upsertAssignment(assignment(id, { images }))
  const checked = async (board?: AssignmentBoard) => {
    if (board) await patchAssignment('a1', { board })
    return (await loadAssignmentWork()).map((work) => work.checked)
  }
  expect(await checked()).toEqual([undefined, undefined])
  // One of two photos is covered, hence partly; a2 has no report at all.
  expect(await checked({ lectureReport: '<h2>第 1 题</h2>', lecturePhotos: ['1.jpg'] })).toEqual([
    'partly',
    undefined,
  ])
  expect(await checked({ lecturePhotos: ['1.jpg', '2.jpg'] })).toEqual(['whole', undefined])
  const lectureNav = [{ no: 1, label: '第1题', heading: '第 1 题', verdict: 'unknown' as const }]
  // An unknown verdict takes whole back to partly, although both photos stay covered.
  expect(await checked({ lectureNav })).toEqual(['partly', undefined])
  const question = { id: 'q1', page: 1, no: 1, points: [], answers: [], finish: true }
  // This one gets only the quick marking, which never counts as whole.
  await patchAssignment('a2', { homeworkMark: { at: 5, pages: [], questions: [question] } })
  expect(await checked({ lectureNav: [] })).toEqual(['whole', 'partly'])
})
