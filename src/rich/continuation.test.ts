/*
 * Checks how `withContinuation` joins a cut reply with the text that goes on from it. Named
 * examples come first, in which the rest repeats, reopens or simply follows what is there. Then
 * the texts are cut at one place after another: `FIGURES` serves both for rests that start a row
 * or formula again and, with other texts, for rests that are the exact remainder. The last test
 * feeds a rest character by character and joins two very long rules.
 */
import { expect, it } from 'vitest'
import { withContinuation } from './continuation'

// Each entry holds what it shows, the text before the cut, the rest and the expected whole.
// Compare the two tables: `| --- ` with `| --- |` makes two cells, as many as the head has, so the
// rest is appended. A row that came out with more cells than its table would be taken as begun
// anew and replace its half.
it.each([
  ['the block anew', '```markmap\n- 力\n', '```markmap\n  - 浮力\n```', '```markmap\n- 力\n  - 浮力\n```'],
  [
    'its title too',
    '```markmap\n# 力\n- 重',
    '```markmap\n# 力\n- 重力\n- 浮力',
    '```markmap\n# 力\n- 重力\n- 浮力',
  ],
  ['a new line', '```markmap\n# 力\n- 重力', '\n```markmap\n- 浮力', '```markmap\n# 力\n- 重力\n- 浮力'],
  ['the rest of a word', '```markmap\n- 重', '```markmap\n力\n- 浮力', '```markmap\n- 重力\n- 浮力'],
  [
    'a word before it, and what it is under',
    '```markmap\n# 力\n## 重力\n- 方向\n- 大',
    '好的，接着写：\n\n```markmap\n# 力\n## 重力\n- 大小\n```',
    '```markmap\n# 力\n## 重力\n- 方向\n- 大小\n```',
  ],
  [
    'everything again',
    '```markmap\n# 力\n- 重力\n  - 方向\n  ',
    '```markmap\n# 力\n- 重力\n  - 方向\n  - 大小',
    '```markmap\n# 力\n- 重力\n  - 方向\n  - 大小',
  ],
  ['code in its line', '```markmap\n- 打', '`x`', '```markmap\n- 打`x`'],
  ['a mark that is still being written', '```markmap\n- 力\n', '```mark', '```markmap\n- 力\n'],
  ['the end of the block', '```markmap\n- 力\n', '```\n看完了', '```markmap\n- 力\n```\n看完了'],
  ['its first block', '先看', '```markmap\n- 力', '先看\n```markmap\n- 力'],
  [
    'its line from the beginning',
    '1. 浸没法\n2. 压力差法：上下表面的',
    '2. 压力差法：上下表面的压力之差。',
    '1. 浸没法\n2. 压力差法：上下表面的压力之差。',
  ],
  [
    'its last words, behind some of its own',
    '也就是说，物体',
    '好的，接着上面：\n也就是说，物体浸在水里',
    '也就是说，物体浸在水里',
  ],
  ['nothing but the rest', '再把两边', '接着除以 2：', '再把两边接着除以 2：'],
  [
    'an item that begins like its title',
    '```markmap\n- 因数\n',
    '  - 因数有几个',
    '```markmap\n- 因数\n  - 因数有几个',
  ],
  ['the rest of a rule', '| 甲 | 乙 |\n| --- ', '| --- |\n', '| 甲 | 乙 |\n| --- | --- |\n'],
  ['the end of the last item', '```markmap\n- 量筒测', '体积\n```', '```markmap\n- 量筒测体积\n```'],
  [
    'its line in other signs',
    '1. 浸没法\n2. 压力差法：上下',
    '2. 压力差法:上下表面',
    '1. 浸没法\n2. 压力差法：上下表面',
  ],
  ['the next item alone', '- 对边相等', '- 对角相等\n', '- 对边相等\n- 对角相等\n'],
  [
    'the head of its table again',
    '| 词 | 义 |\n|---|---|\n| bus | 车 |\n| ca',
    '| 词 | 义 |\n|---|---|\n| cat | 猫 |',
    '| 词 | 义 |\n|---|---|\n| bus | 车 |\n| cat | 猫 |',
  ],
  ['the title again', '## 浮力\n\n物体浸在', '## 浮力\n\n物体浸在水里', '## 浮力\n\n物体浸在水里'],
  ['a word of its own in English', 'The bus is la', 'Sure, continuing:\nThe bus is late', 'The bus is late'],
])('a continuation brings %s', (_, before, rest, whole) => expect(withContinuation(before, rest)).toBe(whole))

/**
 * Rows such as `| 1 | 1 | 1 |` and `| cut | cut | cut |` repeat themselves, so half of one looks
 * like the beginning of its own remainder. Both tests below use these texts, with opposite demands
 * on the join.
 */
const FIGURES = [
  '| 数 | 平方 | 立方 |\n| --- | --- | --- |\n| 2 | 4 | 8 |\n| 1 | 1 | 1 |\n| 12 | 144 | 1728 |\n\n背熟它。',
  '|词|音|义|\n|-|-|-|\n| 大 | dà | 不小 |\n| cut | cut | cut |',
  '因为 $a^2+b^2=c^2$，即 $3^2+4^2=5^2$。\n\n$$c=\\sqrt{9+16}=5$$\n\n所以 \\(c=5\\)。',
]

it('puts a row or a formula that begins once more in the place of its half, wherever it was cut', () => {
  for (const text of FIGURES) {
    // Picks out table rows with their line ends, and formulas in each of the three notations;
    // `index` is where the piece begins.
    for (const { 0: part, index } of text.matchAll(/^\|.*\n?|\$\$[^$]+\$\$|\$[^$]+\$|\\\(.+?\\\)/gm)) {
      // A model may also start one row earlier. The search begins at `index - 2` to step over the
      // line end just before this row. For the first row, and for a formula, `above` equals
      // `index`.
      const above = part.startsWith('|') ? text.lastIndexOf('\n', index - 2) + 1 : index
      // The half has at least two characters and lacks at least one. For `$$…$$` this leaves out
      // the cut between the two opening signs.
      for (let at = index + 2; at < index + part.length; at++)
        for (const from of [index, above])
          expect(withContinuation(text.slice(0, at), text.slice(from))).toBe(text)
    }
  }
})

// These texts repeat words, numbers or titles of their own accord, and nothing of that may be
// dropped. `12 + ` followed by `12 + 12 + 12 = 48` overlaps too, but what comes after the overlap
// begins with `12` again, so it counts as a series and is appended whole.
it.each([
  ...FIGURES,
  '12 + 12 + 12 + 12 = 48',
  '1/5 + 1/5 + 1/5 = 3/5',
  '**字词**：说\n- **《绝句》**\n    - 作者杜甫',
  '1. 求：(1)总电阻；(2)电流；(3)电压。公式：①U=IR；②I=U/R（2）',
  '1 ÷ 7 = 0.142857142857……',
  'I am very, very kind and always happy.',
  '| 原形 | 过去式 | 过去分词 |\n| --- | --- | --- |\n| put | put | put |\n| 2 | 2.5 | 2 |\n\n记住了吗？',
  '```markmap\n# 四边形\n## 平行四边形\n- 对边平行且相等\n- 对角相等\n- 对角线互相平分\n```',
  '看：\n\n```html\n<html>\n<head>\n<h3>x</h3>\n</head>\n</html>\n```',
  '## 练习\n\n1. 读一读。\n\n## 练习\n\n写一写。',
  '3. It was built in 1998 at 5:15. It shut.\n4. x - y = 3',
])('leaves %j whole, wherever it was cut', (text) => {
  const cuts = Array.from(text, (_, at) => withContinuation(text.slice(0, at), text.slice(at)))
  // The set keeps each distinct result once, so a failure lists just the wrong joins beside the
  // right one.
  expect([...new Set(cuts)]).toEqual([text])
  // With nothing before it the rest is returned as it is, even its introductory words.
  expect(withContinuation('', `好的，继续：\n${text}`)).toBe(`好的，继续：\n${text}`)
})

it('shows nothing twice while a continuation arrives, and joins thousands of equal signs at once', () => {
  const before = '1. 浸没法\n2. 压力差法：上下表面的'
  const rest = '好的，接着上面：\n2. 压力差法：上下表面的压力之差。'
  // Joins every beginning of the rest, from one character to all of it, and keeps the distinct
  // results in the order in which they appear.
  const shown = new Set(Array.from(rest, (_, at) => withContinuation(before, rest.slice(0, at + 1), true)))
  // The text stands still through the introduction and the repeated line; the first change adds 压,
  // the first character that is new.
  expect([...shown].slice(0, 2)).toEqual([before, `${before}压`])
  // Equal signs overlap completely but hold no letters, so none are dropped: 50,000 and 50,000
  // make 100,000. Comparing every possible overlap from its start could take over a billion steps.
  const rule = '='.repeat(50_000)
  expect(withContinuation(rule, rule)).toHaveLength(100_000)
})
