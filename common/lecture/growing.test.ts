/*
 * Tries reports that stop in the middle of their text: what may be shown, how many sections are
 * finished, and what must be cut before another page is joined on.
 */
import { expect, test } from 'vitest'
import { countCompleteSections, dropBrokenEnd, lecturePublishable } from './growing'
import { parseLectureNav } from './report'

test.each([
  ['<p>一</p><h', '<p>一</p>'],
  ['<p>还在写', '<p>还在写'],
  ['<p>3 < 5', '<p>3 '],
  ['<p>3 < 5</p>', '<p>3 < 5</p>'],
  ['没有标签', ''],
  [null, ''],
])('of the growing text %s, %s can be shown', (html, shown) => {
  expect(lecturePublishable(html)).toBe(shown)
})

// The last heading never counts, since its section may still grow; h20 is no heading at all.
test.each([
  ['', 0],
  ['<h2>一', 0],
  ['<h2>一</h2><H2 data-no="2">二</H2><h2\nclass="q">三', 2],
  ['<h2>一</h2><h20>二</h20>', 0],
])('%s has %i finished sections', (html, count) => {
  expect(countCompleteSections(html)).toBe(count)
})

test('a page that broke off anywhere costs the page after it nothing', () => {
  const page =
    '<h2 data-no="1" data-verdict="ok">第 1 题</h2><p>1 < 2</p>\n<h2 data-no="2" data-verdict="bad">第 2 题</h2><p>错</p>'
  const next = '<h2 data-no="3" data-verdict="blank">第 3 题</h2>'
  expect(dropBrokenEnd(page)).toBe(page)
  // A blank after the sign makes it a less-than and no half tag, so it stays here, while
  // lecturePublishable would cut it.
  expect(dropBrokenEnd('<p>1 < 2')).toBe('<p>1 < 2')
  // Breaks the page off at each position, inside tags, headings and paragraphs alike.
  for (let end = 0; end < page.length; end++) {
    const nav = parseLectureNav(`${dropBrokenEnd(page.slice(0, end))}\n${next}`)
    expect(nav.at(-1), page.slice(0, end)).toMatchObject({ heading: '第 3 题', verdict: 'blank' })
    // How many headings survive depends on the cut; those that do must be whole and in order.
    expect(nav.slice(0, -1).map(({ heading }) => heading)).toEqual(
      ['第 1 题', '第 2 题'].slice(0, nav.length - 1),
    )
  }
})
