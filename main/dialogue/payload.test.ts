import { expect, test } from 'vitest'
import type { ModelMessage } from '../../common/records/settings'
import { SOCRATIC_GUARD_PROMPT, socraticGuardFor } from './answerGuard'
import { detectDirectAnswerRequest } from './directRequest'
import { classifyQuestion, collapseDuplicateUserTurns, pickModelFor, toImageList } from './payload'

const user = (content: ModelMessage['content']): ModelMessage => ({ role: 'user', content })
const said = (content: string): ModelMessage => ({ role: 'assistant', content })

test.each<[string, ModelMessage[], { kept: number; maxRun: number; dropped: number; sample?: string }]>([
  ['three equal', [user('为什么'), user('为 什么'), user('为　什\n么')], { kept: 1, maxRun: 3, dropped: 2 }],
  ['four equal', [1, 2, 3, 4].map(() => user('x')), { kept: 1, maxRun: 4, dropped: 3 }],
  ['a reply between', [user('x'), said('y'), user('x'), user('x')], { kept: 4, maxRun: 2, dropped: 0 }],
  ['empty texts', [user(''), user(' '), user('')], { kept: 3, maxRun: 1, dropped: 0 }],
  [
    'two runs',
    [...'aaa'].map(user).concat(said('-'), [...'bbb'].map(user)),
    { kept: 3, maxRun: 3, dropped: 4, sample: 'a' },
  ],
  [
    'equal parts, but a text of the same words',
    [...[1, 2, 3].map(() => user([{ type: 'text', text: 'x' }])), user('x')],
    { kept: 2, maxRun: 3, dropped: 2 },
  ],
])('equal turns in a row: %s', (_, messages, { kept, ...numbers }) => {
  const result = collapseDuplicateUserTurns(messages)
  expect(result).toMatchObject(numbers)
  expect(result.messages).toHaveLength(kept)
  expect(result.messages[0]).toBe(messages[0])
  if (!numbers.dropped) expect(result.messages).toBe(messages)
})

test.each([
  ['直接告诉我答案', 'answer'],
  ['太难了，給我第3題的答案吧', 'answer'],
  ['这题选什么？', 'answer'],
  ['把题目译成中文', 'translate'],
  // A false hint withholds help.
  ['先别告诉我答案', null],
  ['做完再给我看答案', null],
  ['答案是多少度，怎么想到的', null],
  ['我翻译成他在看书，对吗', null],
  ['这题怎么做', null],
  ['答案', null],
  ['翻译', null],
])('"%s" counts as a request for %s', (text, verdict) =>
  expect(detectDirectAnswerRequest(text)).toBe(verdict),
)

test('the answer rule always comes, with a first guess where there is one', () => {
  expect(SOCRATIC_GUARD_PROMPT.split('\n')).toHaveLength(11)
  expect(socraticGuardFor('')).toBe(SOCRATIC_GUARD_PROMPT)
  expect(socraticGuardFor(' ', true)).toBe(
    `${SOCRATIC_GUARD_PROMPT}\n\n【系统初判】本轮很可能是 A 类（发题目直接要答案），请务必按上面的规矩处理，不得直接给答案或整段译文。`,
  )
})

test.each([
  ['这题对不对', 'judge'],
  ['判断一下对错', 'judge'],
  ['判断\n对错', 'default'],
  ['这题我做的到底对', 'default'],
  ['3+5等于多少', 'calc'],
  ['这次作业有什么要求', 'calc'],
  ['讲讲光合作用', 'default'],
])('"%s" is a question of kind %s', (text, kind) => expect(classifyQuestion(text)).toBe(kind))

test('judging and calculating take the judging model only where one is set', () => {
  const pick = (why: 'calc' | 'default', llmJudge: string) => pickModelFor(why, { llm: 'l', llmJudge })
  expect(pick('calc', ' j ')).toEqual({ model: 'j', switched: true })
  expect(pick('calc', ' ')).toEqual({ model: 'l', switched: false })
  expect(pick('default', 'j')).toEqual({ model: 'l', switched: false })
})

test('a single image is one image', () => {
  expect([
    toImageList('a.jpg'),
    toImageList(['a', '', 'b']),
    toImageList(undefined),
    toImageList(''),
  ]).toEqual([['a.jpg'], ['a', 'b'], [], []])
})
