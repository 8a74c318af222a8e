/*
 * Checks that a `<` which opens no tag becomes `&lt;`, while real tags, comments, scripts and
 * drawings stay as written.
 */
import { expect, test } from 'vitest'
import { escapeLooseSigns } from './looseSigns'

test.each([
  ['<p>解集是 6<x<10，所以</p>', '<p>解集是 6&lt;x&lt;10，所以</p>'],
  ['<p>a<b 且 c>d</p>', '<p>a&lt;b 且 c>d</p>'],
  ['<li>AB<CD，s<u and v>w</li>', '<li>AB&lt;CD，s&lt;u and v>w</li>'],
  ['<p>x <= 3，n<!m，2<!-- 没完</p>', '<p>x &lt;= 3，n&lt;!m，2&lt;!-- 没完</p>'],
  // Nothing of these is a sign of the text.
  ['<b>粗</b><br/><ul data-copy-errors><li data-err>错</li></ul>', undefined],
  ['<p hidden>答案</p><i data-answer>b</i><button disabled>交</button><p hidden="">c</p>', undefined],
  [`<!doctype html><!-- a<b --><p class='x' title="a<b" data-v=bad>a&lt;b</p>`, undefined],
  [
    '<script>if (a<b) go()</script><svg viewBox="0 0 1 1"><g fill="none"><path d="M0 0"/></g></svg>',
    undefined,
  ],
  // Quotes inside of a quoted value end it too early.
  ['<h3 title="求"AB 的长"，再求"面积"">第2题</h3>', undefined],
  ['<p>写到一半<h2 data-no="3', undefined],
])('%s', (html, escaped = html) => {
  // Rows with undefined fall back to `html` itself, so they expect no change.
  expect(escapeLooseSigns(html)).toBe(escaped)
  // A second pass must change nothing, or `&lt;` could grow into `&amp;lt;`.
  expect(escapeLooseSigns(escaped)).toBe(escaped)
})
