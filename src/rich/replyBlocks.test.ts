import { describe, expect, it } from 'vitest'
import { closeOpenFence, fenceRoute, hasRichBlocks, splitBlocks } from './replyBlocks'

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
