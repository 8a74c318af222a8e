import { expect, test } from 'vitest'
import { meaningOf } from './meaning'

/** What is said while something is read, while an answer is on its way, in silence, and as a reply to the tutor. */
test.each([
  ['嗯', 'noise', 'noise', 'noise', 'noise'],
  ['好', 'noise', 'noise', 'question', 'question'],
  ['对对对。', 'noise', 'noise', 'question', 'question'],
  ['嗯嗯嗯', 'noise', 'noise', 'question', 'question'],
  ['哦，原来是这样啊', 'noise', 'noise', 'question', 'question'],
  ['', 'noise', 'noise', 'nothing', 'nothing'],
  ['老师老师', 'question', 'question', 'question', 'question'],
  // A scrap of what is being read.
  ['现提', 'noise', 'question', 'question', 'question'],
  ['为什么', 'question', 'question', 'question', 'question'],
  ['听不见', 'question', 'question', 'question', 'question'],
  ['好的，那第二题呢', 'question', 'question', 'question', 'question'],
  ['停，别说了', 'stop_output', 'stop_output', 'stop_output', 'stop_output'],
  ['别读了', 'stop_speech', 'stop_speech', 'stop_speech', 'stop_speech'],
  ['可以了', 'stop_output', 'stop_output', 'stop_output', 'question'],
])('%j', (text, ...meanings) => {
  const moments = [{ reading: true }, { busy: true }, {}, { question: '写好了吗？' }]
  expect(moments.map((moment) => meaningOf(text, moment))).toEqual(meanings)
})

test('a nod over the last words of a question answers it only if yes does', () => {
  const over = (question: string) => meaningOf('好的', { reading: true, question })
  expect(['要不要再讲一遍？', '这是什么？'].map(over)).toEqual(['question', 'noise'])
})

test('whoever is examined may answer over a reading with the shortest word, but nods as well', () => {
  const moment = { reading: true, examined: true }
  expect(['十五', 'B', '好的'].map((text) => meaningOf(text, moment))).toEqual([
    'question',
    'question',
    'noise',
  ])
})
