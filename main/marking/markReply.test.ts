/*
 * Feeds hand-written replies to the readers in markReply, with no service involved, and compares
 * what they make of them. The cases follow a reply's path: the envelope comes off, then status,
 * task and usage are read, then corners and questions. The last table covers cropRect, which takes
 * corners like those that normalizePoints returns.
 */
import { expect, test } from 'vitest'
import { cropRect } from './cropRect'
import {
  buildQuestions,
  normalizePoints,
  parseStatus,
  parseTask,
  parseUsage,
  unwrapMarkResponse,
} from './markReply'

// A wanted string is the error, a wanted object part of the payload. An empty Message still wins
// over Code, since ?? passes over null and undefined only.
test.each<[unknown, string | object]>([
  [[], '接口没有返回内容（响应不是 JSON 对象）'],
  [{ ResponseMetadata: { Error: { Code: 'Denied' } } }, 'Denied'],
  [{ ResponseMetadata: { Error: { Code: 'Denied', Message: '' } } }, ''],
  [{ ResponseMetadata: { Error: {} } }, '接口返回错误'],
  [{ ResponseMetadata: {}, Result: { BaseResp: { StatusCode: null }, a: 1 } }, { a: 1 }],
  [{ BaseResp: { StatusCode: '0' }, a: 1 }, { a: 1 }],
  [{ Result: { BaseResp: { StatusCode: 500 } } }, '接口返回错误码 500'],
  [{ BaseResp: { StatusCode: '7', StatusMessage: '额度用完' } }, '额度用完'],
  [{ error: ' 图片太大' }, ' 图片太大'],
  [{ error: '  ', a: 1 }, { a: 1 }],
])('the reply %j holds %j', (body, wanted) => {
  const { payload, ...failure } = unwrapMarkResponse(body)
  // A loose match, because the payload keeps its BaseResp beside the wanted fields.
  if (typeof wanted === 'object') expect(payload).toMatchObject(wanted)
  else expect({ payload, ...failure }).toEqual({ payload: null, error: wanted })
})

test('status, task and usage are read in the odd forms in which they come', () => {
  // The third gives '' because a status of 1 isn't nullish, so Status is never looked at.
  expect(
    [{ status: ' SUCCESS ' }, { Status: 'failed' }, { status: 1, Status: 'success' }, { status: 'done' }].map(
      parseStatus,
    ),
  ).toEqual(['success', 'failed', '', ''])
  expect(parseTask({ task_id: 0, preprocessed_image_url: 5 })).toEqual({ taskId: '0', imageUrl: '' })
  expect(parseTask({}).taskId).toBe('')
  expect(parseUsage({ prompt_tokens: 100, completion_tokens: '20' })).toEqual({
    prompt: 100,
    completion: 20,
    total: 120,
  })
  // Undefined instead of zeros lets marksOf keep the usage of an earlier query.
  expect([parseUsage({ prompt_tokens: 'x' }), parseUsage(null)]).toEqual([undefined, undefined])
})

test('a box has three or four usable corners', () => {
  const corner = (x: unknown) => ({ x, y: 1 })
  const xs = (...points: unknown[]) => normalizePoints(points).map(({ x }) => x)
  expect(xs(...[1, 2, 3, 4, 5].map(corner))).toEqual([1, 2, 3, 4])
  // Unusable corners go before the count: five come in, three are left, just enough.
  expect(xs(corner(1), corner(' '), corner('65'), corner(null), corner(3))).toEqual([1, 65, 3])
  expect(xs(corner(1), corner(2))).toEqual([])
})

test('questions are numbered over all pages', () => {
  const answer = { correct: 'true', answer_points: 'none' }
  // The 5 is skipped and uses up no number. A made-up id ends in the count of questions before it,
  // so number 8 on page 2 becomes 2-7.
  const questions = buildQuestions([
    { page: 0, results: [{ mark_id: 'a', solution: ' ', finish: 'false' }, 5, ...Array<object>(6).fill({})] },
    { page: 1, results: null },
    {
      page: 2,
      results: [{ answer_results: [answer, 3, { correct: true }], finish: false, solution: ' 解 ' }],
    },
  ])
  expect(questions.map(({ no, id }) => `${no}:${id}`)).toEqual([
    '1:a',
    ...[1, 2, 3, 4, 5, 6].map((n) => `${n + 1}:0-${n}`),
    '8:2-7',
  ])
  expect(questions[0]).toEqual({ id: 'a', page: 0, no: 1, points: [], answers: [], finish: true })
  expect(questions[7]).toMatchObject({
    answers: [
      { correct: false, points: [] },
      { correct: true, points: [] },
    ],
    solution: ' 解 ',
    finish: false,
  })
})

// The wanted margins are 6% of each side but at least 8: 400 by 200 gets 24 and 12, 100 by 50 gets
// 8.
test.each([
  ['a small box', [100, 200, 100, 150], [1000, 1000], [92, 92, 116, 66]],
  ['a wide box', [300, 700, 400, 600], [1000, 1000], [276, 388, 448, 224]],
  ['a box that begins outside', [-20, 500, 10, 90], [800, 600], [0, 2, 530, 96]],
  ['a box on the right edge', [803, 850, 0, 90], [800, 600], null],
  ['an image without size', [0, 9, 0, 9], [0, 600], null],
])('the cut around %s', (_, [left, right, top, bottom], [width, height], wanted) => {
  // Three corners already hold both extremes of x and y.
  const points = [
    { x: left!, y: top! },
    { x: right!, y: top! },
    { x: right!, y: bottom! },
  ]
  const rect = cropRect(points, width!, height!)
  expect(rect && [rect.x, rect.y, rect.width, rect.height]).toEqual(wanted)
})
