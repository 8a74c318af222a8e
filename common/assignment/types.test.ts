import { describe, expect, it } from 'vitest'
import {
  codeOfTypeId,
  DEFAULT_AUTO_EXEC,
  isFixedTypeId,
  migrateTypeFeatureKeys,
  nextTypeId,
  normalizeTypeDict,
  normalizeTypeValue,
  resolveAutoExec,
} from './types'

describe('type ids', () => {
  it.each([
    ['paper', 'paper', 'paper'],
    ['other_2', 'other', 'other_2'],
    [' reading_11 ', 'reading', 'reading_11'],
    ['paper_1', 'other', 'other'],
    ['paper_01', 'other', 'other'],
    ['Paper', 'other', 'other'],
    ['朗读', 'other', 'reading'],
    ['试卷', 'other', 'paper'],
    ['要背的课文', 'other', 'other'],
    ['constructor', 'other', 'other'],
    [null, 'other', 'other'],
  ])('reads %j as code %s and id %s', (value, code, id) => {
    expect([codeOfTypeId(value), normalizeTypeValue(value)]).toEqual([code, id])
    expect(isFixedTypeId(value)).toBe(String(value).trim() === id)
  })

  it('numbers further types of a code', () => {
    expect(nextTypeId([{ id: 'copy' }, { id: 'copy_2' }], 'copy')).toBe('copy_3')
    expect(nextTypeId([{ id: 'copy_2' }], 'copy')).toBe('copy')
    expect(nextTypeId([{ id: 'copy' }], 'copy', ['copy_2', 'paper'])).toBe('copy_3')
  })
})

describe('the type dictionary', () => {
  it('gives older entries ids, keeps their names and moves what is keyed by them', () => {
    const { list, mapping, changed } = normalizeTypeDict([
      { id: '预习', label: '预习' },
      { id: '朗读', label: '阅读' },
      { id: '晨读', label: '朗读' },
      { id: ' ' },
      null,
      { id: '课外' },
    ])
    expect(list).toEqual([
      { id: 'preview', label: '预习', code: 'preview' },
      { id: 'reading', label: '阅读', code: 'reading' },
      { id: 'reading_2', label: '朗读', code: 'reading' },
      { id: 'other', label: '课外', code: 'other' },
    ])
    expect(changed).toBe(true)
    expect(migrateTypeFeatureKeys({ 朗读: 1, reading: 2, 晨读: 3, paper: 4 }, mapping)).toEqual({
      features: { reading: 2, reading_2: 3, paper: 4 },
      changed: true,
    })
  })

  it('leaves a clean dictionary alone and separates a repeated id', () => {
    const clean = [{ id: 'paper_2', label: '周测', code: 'paper' }]
    expect(normalizeTypeDict(clean)).toEqual({ list: clean, mapping: new Map(), changed: false })
    const twice = normalizeTypeDict([...clean, { id: 'paper_2', label: '练习', code: 'paper' }])
    expect(twice.list.map((entry) => entry.id)).toEqual(['paper_2', 'paper'])
    expect(twice.changed).toBe(true)
  })
})

it('lays the switches of the assignment over those of the settings, and keeps retired ones off', () => {
  expect(
    resolveAutoExec({ autoExec: { lectureWrong: true } }, { autoExec: { mapBrief: false, mapFast: true } }),
  ).toEqual({ ...DEFAULT_AUTO_EXEC, lectureWrong: true, mapBrief: false })
  expect(resolveAutoExec(undefined, { autoExec: {} })).toEqual(DEFAULT_AUTO_EXEC)
})
