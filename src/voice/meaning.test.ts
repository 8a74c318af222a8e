/*
 * Checks how utterances are judged, with tables of things that a child may say. `meaningOf` is
 * asked first, with the moment at which something was said, then `replyOf`, with the question that
 * a teacher put. Both get the kind of an utterance from `utteranceOf`, so a change to its words
 * can move rows here. The functions are given all that they need, so the rows don't depend on each
 * other or on their order.
 */
import { expect, test } from 'vitest'
import { meaningOf, replyOf } from './meaning'

/** What is said while something is read, while an answer is on its way, in silence, and as a reply to the tutor. */
test.each([
  ['嗯', 'noise', 'noise', 'noise', 'noise'],
  ['好', 'noise', 'noise', 'question', 'question'],
  ['对对对。', 'noise', 'noise', 'question', 'question'],
  ['嗯嗯嗯', 'noise', 'noise', 'question', 'question'],
  ['哦，原来是这样啊', 'noise', 'noise', 'question', 'question'],
  ['哈哈哈哈', 'noise', 'noise', 'noise', 'noise'],
  ['嗯……那个', 'noise', 'noise', 'noise', 'noise'],
  ['', 'noise', 'noise', 'nothing', 'nothing'],
  ['老师老师', 'question', 'question', 'question', 'question'],
  ['为什么', 'question', 'question', 'question', 'question'],
  ['我想想', 'question', 'question', 'question', 'question'],
  ['不用了', 'stop_output', 'stop_output', 'stop_output', 'question'],
  ['听不见', 'question', 'question', 'question', 'question'],
  ['好的，那第二题呢', 'question', 'question', 'question', 'question'],
  ['停，别说了', 'stop_output', 'stop_output', 'stop_output', 'stop_output'],
  ['别读了', 'stop_speech', 'stop_speech', 'stop_speech', 'stop_speech'],
  ['不要出声音', 'stop_speech', 'stop_speech', 'stop_speech', 'stop_speech'],
  ['可以了', 'stop_output', 'stop_output', 'stop_output', 'question'],
  ['你莫讲了', 'stop_output', 'stop_output', 'stop_output', 'stop_output'],
  ['等一哈', 'stop_output', 'stop_output', 'stop_output', 'stop_output'],
  ['好烦啊，不要讲话了', 'stop_speech', 'stop_speech', 'stop_speech', 'stop_speech'],
  ['莫言是谁', 'question', 'question', 'question', 'question'],
  // He looks for the beginning of his sentence, unless it answers something.
  ['那个', 'noise', 'noise', 'noise', 'question'],
  ['下一题', 'question', 'question', 'question', 'question'],
  // Each word of it is one that also stands beside a command.
  ['老师，帮我讲一下这个题', 'question', 'question', 'question', 'question'],
  ['这个', 'question', 'question', 'question', 'question'],
  ['这个呢？', 'question', 'question', 'question', 'question'],
  ['嗯，这个…', 'noise', 'noise', 'noise', 'question'],
  ['然后呢', 'noise', 'question', 'question', 'question'],
])('%j', (text, ...meanings) => {
  // One moment for each column, in this order. 好 is lost in the first two, counts in silence, and
  // answers the last because 吗 makes that a yes-or-no question. 嗯 stays noise even there, since
  // `justAsked` is missing. 可以了 stops the output unless something was asked.
  const moments = [{ reading: true }, { busy: true }, {}, { question: '写好了吗？' }]
  expect(moments.map((moment) => meaningOf(text, moment))).toEqual(meanings)
})

test('what may be a misheard scrap of the reading is none of a pupil who was told from it, and no number is', () => {
  const over = (text: string, scrap: number) => meaningOf(text, { reading: true, scrap })
  // 现提 has two characters and a scrap may have two, so it is dropped. 七 is as short, but a number
  // may be the result of what is being explained. 跳过 is longer than a scrap of none or one.
  expect([over('现提', 2), over('七', 2), over('跳过', 0), over('跳过', 1)]).toEqual([
    'noise',
    'question',
    'question',
    'question',
  ])
})

test('a nod over the last words of a question answers it only if yes does', () => {
  const over = (question: string) => meaningOf('好的', { reading: true, question })
  // 要不要 fits the pattern of a character repeated around 不, so a nod answers it. 这是什么 doesn't, and
  // while something is read it is not enough that a question was put.
  expect(['要不要再讲一遍？', '这是什么？'].map(over)).toEqual(['question', 'noise'])
})

test('whoever is examined may answer over a reading with the shortest word, but nods as well', () => {
  const moment = { reading: true, examined: true }
  // No `scrap` is given, so 十五 and B are too long to be one. Being examined lets a plain yes
  // through, but not a nod such as 好的.
  expect(['十五', 'B', '好的'].map((text) => meaningOf(text, moment))).toEqual([
    'question',
    'question',
    'noise',
  ])
})

test('a hum says yes to what has just been asked, and nothing to any other question or later', () => {
  const hum = (question: string, justAsked: boolean) => meaningOf('嗯。', { question, justAsked })
  // Three conditions meet in the first case: a yes-or-no question, asked just now, and nothing
  // being read. The second lacks the first of them, the third lacks `justAsked`.
  expect([hum('写好了吗？', true), hum('先算什么？', true), hum('写好了吗？', false)]).toEqual([
    'question',
    'noise',
    'noise',
  ])
})

// Without a moment nothing is read, awaited or asked. A command counts only when nothing of
// substance stands beside it: 停下来 alone would stop, with 我想问一个问题 behind it it is a question. Where
// both kinds of command occur, as in 停停停，别读了, the whole output stops and not just the voice. Empty
// text is `nothing`, but a lone full stop is already noise.
test.each([
  ['停停停！', 'stop_output'],
  ['我知道了，别讲了', 'stop_output'],
  ['别再念了', 'stop_speech'],
  ['不用讲第二题', 'question'],
  ['别读了。', 'stop_speech'],
  ['STOP', 'stop_output'],
  ['不要说了', 'stop_output'],
  ['你别说了', 'stop_output'],
  ['老师停一下', 'stop_output'],
  ['等一下。', 'stop_output'],
  ['老师请你先别读了好吗', 'stop_speech'],
  ['停，别说了', 'stop_output'],
  ['停停停，别读了，我都会了', 'stop_output'],
  ['停下来我想问一个问题', 'question'],
  ['我会了，下一题', 'question'],
  ['不要停', 'question'],
  ['我算了一下', 'question'],
  ['都不要了', 'question'],
  ['把这个取消', 'question'],
  ['我要停一下吗？', 'question'],
  ['等一下这题为什么选B', 'question'],
  ['', 'nothing'],
  ['。', 'noise'],
])('%j is %s in silence', (text, meaning) => expect(meaningOf(text)).toBe(meaning))

/** To a question, to one that yes answers, and where a tale is awaited; nothing is an answer. */
test.each([
  ['停', 'thinking', 'thinking', 'thinking'],
  ['停，别说了', 'thinking', 'thinking', 'thinking'],
  ['小声一点', 'thinking', 'thinking', 'thinking'],
  ['等一下', 'thinking', 'thinking', 'thinking'],
  ['咳咳', 'filler', 'filler', 'filler'],
  ['好的，谢谢老师', 'filler', undefined, 'filler'],
  ['对', 'perhaps', undefined, undefined],
  ['都会了。', 'perhaps', undefined, undefined],
  ['还行', undefined, undefined, undefined],
  ['老师，我先去上个厕所。', 'thinking', 'thinking', 'thinking'],
  ['算了', undefined, undefined, 'filler'],
  ['不对', undefined, undefined, undefined],
  ['停顿号', undefined, undefined, undefined],
  ['好像是十五', undefined, undefined, undefined],
])('%j is as a reply %s, %s or %s', (text, ...remarks) =>
  expect(
    ['一共有几个？', '这样写对吗？', undefined].map((question) => replyOf(text, question).remark),
  ).toEqual(remarks),
)

// 嗯 is a sound, which is filler by itself. The check for a hummed yes has to come before that, or
// 这样写对吗 could not be answered by it.
test('a hum may say yes to a question, and nothing to any other', () =>
  expect(['这样写对吗？', '一共有几个？'].map((question) => replyOf('嗯。', question).remark)).toEqual([
    'perhaps',
    'filler',
  ]))

// The remark stays `thinking`, but the words come back without their punctuation, so that 停 can
// still be taken as the translation of "stop".
test.each([
  ['stop', '停。', '停'],
  ['ready', '我准备好了！', '我准备好了'],
])('what %s means may be said to the teacher as well', (word, said, answer) =>
  expect(replyOf(said, `${word} 是什么意思？`)).toEqual({ remark: 'thinking', word: answer }),
)

// The question wants neither yes nor no nor the meaning of a word, so the remark follows from the
// kind alone. Neighbours differ by little: 那个 may be an answer, with a hum before it it is filler;
// 休息一下 asks for time, 休息了十五分钟 is an answer. A lone 吧 gets no remark, as it may be what a sentence
// lacks.
test.each([
  ['嗯嗯', 'filler'],
  ['呃那个', 'filler'],
  ['那个', 'perhaps'],
  ['等一下我想想', 'thinking'],
  ['给我一点时间', 'thinking'],
  ['我刚刚没听清', 'again'],
  ['老师我没听清', 'again'],
  ['你能再说一遍吗？', 'again'],
  ['能重复一下吗', 'again'],
  ['没听清，再念一次', 'again'],
  ['老师，听不见', 'again'],
  ['你说得太快了', 'again'],
  ['慢一点', 'again'],
  ['停一下', 'thinking'],
  ['我想休息一下', 'thinking'],
  ['老师，我能去上厕所吗？', 'thinking'],
  ['这题在问什么', 'again'],
  ['休息了十五分钟', undefined],
  ['我想应该选B', undefined],
  ['没有听懂这篇课文讲什么', undefined],
  ['等于三', undefined],
  ['吧', undefined],
])('to a question %j is %s', (text, remark) => expect(replyOf(text, '一共有几个？').remark).toBe(remark))
