import { cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { WrongItem } from '../../../common/records/study'
import buttons from '../../ui/controls/Button.module.css'
import { WrittenCheck, type WrittenAnswer } from './WrittenCheck'
import { WrittenPane } from './WrittenPane'

afterEach(cleanup)

const $ = (name: string) => document.querySelector<HTMLElement>(`[data-act="${name}"]`)!
const isMain = (name: string) => $(name).classList.contains(buttons.main!)

test('a double click leaves no question out, and the last one leads back to what is still open', () => {
  const check = new WrittenCheck({ question: '第1题' } as WrongItem, '')
  const questions = [1, 2, 3].map((no) => ({ no, q: `题${no}`, point: '', part: 'basic' as const }))
  const open: WrittenAnswer = { text: '', photos: [], judging: false }
  const judged: WrittenAnswer = { ...open, text: '答', result: { verdict: 'right', explain: '' } }
  check.state.setState({ questions, answers: [judged, open, judged] })
  render(<WrittenPane check={check} onPass={() => {}} onClose={() => {}} />)
  expect(isMain('mc-wnext')).toBe(true)
  fireEvent.click($('mc-wnext'), { detail: 1 })
  fireEvent.click($('mc-wnext'), { detail: 2 })
  expect($('mc-wq').textContent).toContain('题2')
  fireEvent.click($('mc-wnext'), { detail: 1 })
  expect(isMain('mc-wprev')).toBe(true)
})
