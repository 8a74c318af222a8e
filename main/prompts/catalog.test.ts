import { expect, test } from 'vitest'
import { PROMPT_DEFS, type PromptId } from './catalog'
import { fillPrompt } from './fill'
import { resolvePromptFrom } from './override'
import { COMPANION_TUTOR_PROMPT, COMPANION_TUTOR_SHIPPED } from './texts/companion'
import {
  GEOGEBRA_HINT,
  KP_SELF_CONTAINED_RULE,
  MATH_FORMAT_HINT,
  STRUCTURED_OUTPUT_RULES,
  TRANSCRIBE_PLAIN_HINT,
  TUTOR_MATH_HINT,
} from './texts/fragments'
import { buildLecturePagePrompt } from './texts/lecture'

const text = (id: PromptId) => resolvePromptFrom({}, id)
const count = (whole: string, part: string) => whole.split(part).length - 1

test('the catalogue keeps its order, with the lecture prompts of the subjects inside', () => {
  const ids = PROMPT_DEFS.map(({ id }) => id)
  expect(new Set(ids).size).toBe(50)
  expect(PROMPT_DEFS.filter(({ formatContract }) => formatContract)).toHaveLength(37)
  expect([14, 15, 24, 25, 50].map((place) => ids[place - 1])).toEqual([
    'assignment.lecturePage',
    'assignment.lecturePage.math',
    'assignment.lecturePage.science',
    'assignment.checkCopy',
    'recite.aiEdit',
  ])
})

test.each(PROMPT_DEFS.map((prompt) => [prompt.id, prompt.default]))(
  '%s lost no backslash and closes its fences',
  (_id, prompt) => {
    // A LaTeX command in an ordinary template leaves a tab or form feed, or only its letters.
    expect(prompt).not.toMatch(/[^\P{Cc}\n]|undefined|\$(?:frac|sqrt|ce|vec|overrightarrow)\b/u)
    expect(count(prompt, '```') % 2, 'fences').toBe(prompt.includes('再补上收尾的 ```') ? 1 : 0)
    expect(prompt).toBe(prompt.trim())
  },
)

test('shared fragments stand where the composed prompts need them', () => {
  const rich = `\n${STRUCTURED_OUTPUT_RULES}\n${MATH_FORMAT_HINT}${GEOGEBRA_HINT}`
  for (const id of ['chat.tutor', 'chat.deepTutor'] as const) expect(text(id).endsWith(rich), id).toBe(true)
  for (const id of ['kb.merge', 'companion.tutor'] as const)
    expect(text(id).endsWith(MATH_FORMAT_HINT + GEOGEBRA_HINT), id).toBe(true)
  expect(text('report.analyst').endsWith(MATH_FORMAT_HINT)).toBe(true)
  for (const id of ['assignment.tutor', 'assignment.tutorWrong'] as const)
    expect(text(id).endsWith(TUTOR_MATH_HINT), id).toBe(true)
  for (const id of ['chat.deepTranscribe', 'assignment.transcribe'] as const)
    expect(text(id).split(TRANSCRIBE_PLAIN_HINT)[1], id).toBe('\n\n请直接开始转写。')
  for (const { id, default: prompt } of PROMPT_DEFS) {
    const revised = /\.(map|preview|practice)/.test(id)
    expect(count(prompt, `\n\n${KP_SELF_CONTAINED_RULE}\n\n`), id).toBe(revised ? 1 : 0)
  }
  expect(KP_SELF_CONTAINED_RULE.split('\n')).toHaveLength(8)
})

test('the lecture prompts differ only in the rules of the subject at the end', () => {
  const general = buildLecturePagePrompt('')
  const [skeleton] = general.split('\n\n【本科目判定与讲解口径 · 通用】\n')
  expect(['Math', '数学', 'art'].map(buildLecturePagePrompt)).toEqual([general, general, general])
  for (const { id, default: prompt } of PROMPT_DEFS)
    if (id.startsWith('assignment.lecturePage'))
      expect(prompt.startsWith(`${skeleton}\n\n【本科目判定与讲解口径 · `), id).toBe(true)
})

test('the shipped companion persona changes one rule of the default', () => {
  const lines = (prompt: string) => prompt.split('\n')
  const shipped = lines(COMPANION_TUTOR_SHIPPED)
  const changed = lines(COMPANION_TUTOR_PROMPT).filter((line, i) => line !== shipped[i])
  expect(changed).toHaveLength(1)
  expect(changed[0]).toContain('「帮助我快速背诵」')
})

test.each<[string, Record<string, unknown> | null | undefined, string, string]>([
  ['a blank override', { 'kb.merge': ' \t\n' }, 'kb.merge', text('kb.merge')],
  ['an override with blanks around it', { 'kb.merge': ' 合并 ' }, 'kb.merge', ' 合并 '],
  ['an override that is no text', { 'kb.merge': 5 }, 'kb.merge', text('kb.merge')],
  ['no overrides', null, 'kb.merge', text('kb.merge')],
  ['an override outside the catalogue', { 'kb.style': '简短' }, 'kb.style', '简短'],
  ['an unknown id', undefined, 'constructor', ''],
])('%s resolves', (_name, overrides, id, resolved) => {
  expect(resolvePromptFrom(overrides, id as PromptId)).toBe(resolved)
})

test('material reaches the model as it is, between the two lines of the script prompts', () => {
  const content = "$$x$$ $& $' {minutes} {content}"
  for (const id of ['assignment.tutor', 'assignment.tutorWrong'] as const) {
    const filled = fillPrompt(text(id), { content, minutes: '5' })
    expect(filled).toContain(`\n---\n${content}\n---\n\n目标时长：5 分钟。`)
    expect([count(text(id), '{content}'), count(text(id), '{minutes}')]).toEqual([1, 1])
  }
  expect(fillPrompt('{minutes} {content} {content}', { content: '甲', minutes: '5' })).toBe('5 甲 {content}')
  expect(fillPrompt('讲 {minutes} 分钟', { content: '甲', minutes: '5' })).toBe('讲 5 分钟')
})
