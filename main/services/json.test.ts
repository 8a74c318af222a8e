/*
 * Checks the lenient JSON reader on a table of replies, each with a name, the raw text and the
 * value expected, null where nothing can be read.
 */
import { expect, test } from 'vitest'
import { parseJsonLoose } from './json'

const F = '```'

// The cut runs from the first opening brace to the last closing one. So [{"a":1}] behind words
// loses its brackets, and two objects give {"a":1} 和 {"b":2}, which doesn't parse.
test.each<[string, string | null | undefined, unknown]>([
  ['a fenced object', `${F}json\n{"a":1}\n${F}`, { a: 1 }],
  ['a tag in capitals', `  ${F}JSON {"a":1} ${F}\n`, { a: 1 }],
  ['a fence without a tag', `${F}\n{"a":1}\n${F}`, { a: 1 }],
  ['a fence with another tag', `${F}text\n{"a":1}\n${F}`, { a: 1 }],
  ['a fence behind a sentence', `好的：\n${F}json\n{"a":1}\n${F}\n请查收`, { a: 1 }],
  ['words around an object', '结果如下 {"a":[1,2]} 完毕。', { a: [1, 2] }],
  ['trailing commas', '{"a":[1,2, ],"b":{"c":3,\n},}', { a: [1, 2], b: { c: 3 } }],
  ['a list alone', '[1,2]', [1, 2]],
  ['a list in a fence', `${F}json\n[1,2]\n${F}`, [1, 2]],
  ['a list of one object behind words', '好的 [{"a":1}]', { a: 1 }],
  ['a list of numbers behind words', '好的 [1,2]', null],
  ['two objects', '{"a":1} 和 {"b":2}', null],
  ['a number', '42', 42],
  ['the text null', 'null', null],
  ['braces the wrong way round', '} {', null],
  ['an opening fence alone', F, null],
  ['blanks', ' \n ', null],
  ['nothing', undefined, null],
])('%s', (_name, raw, value) => {
  expect(parseJsonLoose(raw)).toEqual(value)
})
