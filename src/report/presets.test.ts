/*
 * Checks how a family's own questions are tidied and joined to the built-in list, through the
 * exported functions alone.
 */
import { expect, test } from 'vitest'
import { mergePresets, normalizeCustomPreset, PARENT_QUESTIONS, presetGroups } from './presets'

const own = (id: string, more = {}) => ({
  id,
  label: '背单词',
  question: '单词背了吗',
  days: 7,
  group: '旧组',
  ...more,
})

test('own questions come behind the built-in ones, each once', () => {
  // Only the first 'a' gets in: 'today' is a built-in id, the second 'a' is a repeat, and a blank
  // label or null yields no preset.
  const merged = mergePresets([
    own('today'),
    own('a'),
    own('a', { label: '又一条' }),
    own('b', { label: ' ' }),
    null,
  ])
  expect(merged.slice(PARENT_QUESTIONS.length)).toEqual([own('a', { group: '我的问题' })])
  expect(presetGroups(merged)).toEqual(['总览', '时间', '学科', '错题', '作业', '问答', '建议', '我的问题'])
  expect(mergePresets('坏')).toHaveLength(28)
})

test('an own question is cut to what the list can hold', () => {
  const preset = normalizeCustomPreset(
    own(' ', { label: '长'.repeat(20), question: '问'.repeat(400), days: 14 }),
  )
  // 14 is not one of the offered windows, so the days fall back to 30.
  expect(preset).toMatchObject({ label: '长'.repeat(12), question: '问'.repeat(300), days: 30 })
  expect(preset!.id).toMatch(/^cu_[a-z0-9]+_\d+$/)
})
