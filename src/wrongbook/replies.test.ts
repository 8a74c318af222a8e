/*
 * Gives the readers of model replies well-formed, slightly broken and hopeless texts. The table
 * expects one and the same question from a reply with and without a json fence. Replies without
 * questions must give an empty list and not an exception. The last test looks at no result: it
 * only has four readers get through very long runs of awkward characters in time.
 */
import { expect, test } from 'vitest'
import { judgementIn, parseOralQuestions } from './check/questions'
import { parseDrillGroups } from './master/drill'
import { splitParagraphs } from './master/paragraphs'

const fenced = (json: string) => `\`\`\`json\n${json}\n\`\`\``
const stems = (reply: string) => parseOralQuestions(reply).map(({ q }) => q)

test.each([
  [
    'parallel lines and addresses',
    String.raw`{"questions":[{"q":"AB//CD，见 https://a.cn/x"}]}`,
    'AB//CD，见 https://a.cn/x',
  ],
  [
    'parallel lines among small mistakes',
    '{"questions":[ // 共一题\n{"q":"AB//CD, /* 不是注释 */ }",}, /* 完 */ ]}',
    'AB//CD, /* 不是注释 */ }',
  ],
  [
    'a lone backslash',
    String.raw`{"questions":[{"q":"$\sqrt{2}$ 和 \"根号\""}]}`,
    String.raw`$\sqrt{2}$ 和 "根号"`,
  ],
  [
    'a backslash that JSON swallows',
    String.raw`{"questions":[{"q":"\frac{1}{2}\times 3\neq 0"}]}`,
    String.raw`\frac{1}{2}\times 3\neq 0`,
  ],
  ['a line break inside a text', '{"questions":[{"q":"一\n二"}]}', '一\n二'],
  [
    'words with formulas around it',
    `先看 $\\frac{1}{2}$：\n${fenced('{"questions":[{"q":"好"}]}')}\n记得 $\\sqrt{2}$。`,
    '好',
  ],
])('%s', (_name, json, text) => {
  expect(stems(json)).toEqual([text])
  // A row that brings its own fence is read a second time as it is, since a fence within a fence
  // would be another case.
  expect(stems(json.includes('```') ? json : fenced(json))).toEqual([text])
})

test.each(['', '好的', '```json\n{"questions": [{"q": "还没写完', '{"questions": 3}', '[]', 'null', '}{'])(
  '%j holds no questions',
  (reply) => expect(stems(reply)).toEqual([]),
)

// A reader that starts anew at each character would run out of the test's time.
test('40,000 hostile characters are read at once', () => {
  const length = 40_000
  const hostile = [
    '"',
    '\\"',
    '"\\',
    '/*',
    '//',
    ', ',
    '{"',
    '```',
    '``` {',
    '[',
    '{',
    '\\',
    '$$\n',
    '\n ',
    '不',
    '* ',
    '合格,',
  ]
  for (const piece of hostile) {
    // `repeat` drops the fraction: a piece of three characters comes 13,333 times and gives
    // 39,999.
    const text = piece.repeat(length / piece.length)
    for (const reply of [text, `{${text}}`, fenced(`{"questions":[{"q":"${text}"}]}`)]) {
      parseDrillGroups(reply)
      parseOralQuestions(reply)
      splitParagraphs(reply)
      judgementIn(reply)
    }
  }
})
