import { describe, expect, it } from 'vitest'
import { closeOpenFence, fenceRoute, hasRichBlocks, splitBlocks, withContinuation } from './replyBlocks'

/** A reply's blocks in short: text as it is, code as "route:code" with a "…" when it is open. */
const brief = (text: string) =>
  splitBlocks(text).map((block) =>
    block.type === 'md' ? block.text : `${block.route}:${block.code}${block.closed ? '' : '…'}`,
  )

describe('splitBlocks', () => {
  it.each<[string, string, string[]]>([
    [
      'text around cards',
      '甲\n```markmap\n- a\n```\n \n```html\n<p>\n```\n乙',
      ['甲', 'markmap:- a', 'html:<p>', '乙'],
    ],
    ['an open card', '甲\n```mindmap\n- a\n- b', ['甲', 'markmap:- a\n- b…']],
    ['four backticks', '````md\n```\nx\n```\n````\n甲', ['other:```\nx\n```', '甲']],
    ['tildes', '~~~\n```\n~~~\n甲', ['other:```', '甲']],
    ['a marker with words', '```\n```js\nx\n```', ['other:```js\nx']],
    ['code on one line', '写 \n```x = 1```\n即可', ['写 \n```x = 1```\n即可']],
    ['windows line ends', '```ggb\r\nA=(0,0)\r\n```\r\n甲', ['geogebra:A=(0,0)\r', '甲']],
    ['nothing', ' \n', []],
  ])('reads %s', (_, text, blocks) => expect(brief(text)).toEqual(blocks))
})

it('fenceRoute reads the first word', () => {
  expect(fenceRoute('HTML5 {title}')).toEqual({ route: 'html', lang: 'html' })
  expect(fenceRoute('思维导图')).toEqual({ route: 'markmap', lang: 'markmap' })
  expect(fenceRoute('Mermaid')).toEqual({ route: 'other', lang: 'mermaid' })
  expect(fenceRoute('')).toEqual({ route: 'other', lang: '' })
})

it('only a finished card makes a reply wide', () => {
  expect(hasRichBlocks(splitBlocks('```html\n<p>\n```'))).toBe(true)
  expect(hasRichBlocks(splitBlocks('```html\n<p>'))).toBe(false)
  expect(hasRichBlocks(splitBlocks('```js\nx\n```'))).toBe(false)
})

it.each(['```html\n<p>', '````md\n```\nx\n```', '~~~\nx\n'])(
  'closeOpenFence closes %j so that it stays closed',
  (text) => {
    const closed = closeOpenFence(text)
    expect(brief(`${closed}\n甲`).at(-1)).toBe('甲')
    expect(closeOpenFence(closed)).toBe(closed)
  },
)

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
])('a continuation brings %s', (_, before, rest, whole) => expect(withContinuation(before, rest)).toBe(whole))

it('shows nothing twice while a continuation arrives, and joins thousands of equal signs at once', () => {
  const before = '1. 浸没法\n2. 压力差法：上下表面的'
  const rest = '好的，接着上面：\n2. 压力差法：上下表面的压力之差。'
  const shown = new Set(Array.from(rest, (_, at) => withContinuation(before, rest.slice(0, at + 1), true)))
  expect([...shown].slice(0, 2)).toEqual([before, `${before}压`])
  const rule = '='.repeat(50_000)
  expect(withContinuation(rule, rule)).toHaveLength(100_000)
})
