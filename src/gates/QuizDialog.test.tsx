import { cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { makeAssignment } from '../assignment/records'
import { fakeBridge } from '../bridge'
import { QuizDialog } from './QuizDialog'

afterEach(() => {
  cleanup()
  fakeBridge(null)
})

const $ = (act: string) => document.querySelector<HTMLElement>(`[data-act="${act}"]`)

test('a teacher who can’t be reached holds up nobody, and a summary can’t be skipped', async () => {
  const logged: unknown[] = []
  fakeBridge({
    quizTurn: () => Promise.reject(new Error('余额不足')),
    opAppend: ({ result, detail }) => (logged.push([result, detail]), Promise.resolve(true as const)),
  })
  const onPass = vi.fn()
  const assignment = makeAssignment('2026-03-10', { title: '春', type: 'reading', content: '盼望着' })
  render(
    <QuizDialog
      assignment={assignment}
      kind="reading"
      optional={false}
      onPass={onPass}
      onCancel={() => {}}
    />,
  )
  fireEvent.click($('quiz-start')!)
  await vi.waitFor(() => expect($('quiz-type')).toBeTruthy())
  expect($('quiz-skip')).toBeNull()
  fireEvent.change($('quiz-type')!, {
    target: { value: '春天来了草长出来花开了大家都出门去风也变暖了小鸟在唱歌真好看呀' },
  })
  fireEvent.click($('quiz-type-send')!)
  await vi.waitFor(() => expect($('quiz-later')).toBeTruthy())
  fireEvent.click($('quiz-later')!)
  expect(onPass).toHaveBeenCalledExactlyOnceWith(undefined)
  expect(logged).toEqual([['partial', expect.stringContaining('"passed":false')]])
})

test.each([
  ['床前明月光，疑是地上霜。举头望明月，低头思故乡。', true, false],
  ['抄写下列词语\n高山 流水 白云', true, true],
  ['1.抄写词语：高山、流水，每个三遍\n2.背诵第5课\n3.家长签字', true, true],
  [' ', false, true],
  ['练字帖两页', false, true],
  ['写生字两行', true, true],
  ['1.抄写第5课生字三遍\n2.手抄报：我爱祖国', false, true],
])('a copied text of %j can be asked about: %s, and needn’t be: %s', (content, canAsk, canSkip) => {
  const logged: string[] = []
  fakeBridge({ opAppend: (entry) => (logged.push(entry.detail ?? ''), Promise.resolve(true as const)) })
  const onPass = vi.fn()
  const assignment = makeAssignment('2026-03-10', { title: '静夜思', type: 'copy', content })
  render(
    <QuizDialog assignment={assignment} kind="copy" optional={false} onPass={onPass} onCancel={() => {}} />,
  )
  expect([!!$('quiz-start'), !!$('quiz-opt-skip')]).toEqual([canAsk, canSkip])
  if (canAsk) return
  expect(document.body.textContent).toContain('还没有抄写内容')
  fireEvent.click($('quiz-opt-skip')!)
  // The star of a passed quiz stays unlit.
  expect(onPass).toHaveBeenCalledExactlyOnceWith()
  expect(logged).toEqual(['没有抄写内容，出不了题，学生选择跳过、直接标记完成'])
})
