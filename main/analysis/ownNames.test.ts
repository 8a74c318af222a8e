/*
 * Builds one renamer from a family's settings, then feeds it recognised groups and compares the
 * names that come back.
 */
import { expect, test } from 'vitest'
import type { ClassifiedGroup } from '../../common/records/assignment'
import { namedAsIn } from './ownNames'

const type = (id: string, label: string) => ({ id, label, code: id.split('_')[0]! })

test('what was recognised has the names under which the family keeps it', () => {
  const named = namedAsIn({
    subjects: ['小学数学', '语文'],
    assignTypes: [type('paper', '卷子'), type('copy_2', '听写'), type('other_2', '练琴')],
  })
  const as = (subject: string, code: string) => {
    // The cast suffices because the renamer reads only these two fields and spreads the rest.
    const group = named({ subject, type: code } as ClassifiedGroup)
    return [group.subject, group.type]
  }
  expect(as('数学', 'paper')).toEqual(['小学数学', 'paper'])
  expect(as('语文', 'copy')).toEqual(['语文', 'copy_2'])
  // `other` stays although the list holds `other_2`.
  expect(as('未识别', 'other')).toEqual(['未识别', 'other'])
})
