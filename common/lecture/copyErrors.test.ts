/*
 * Checks how the errors in a report on copied text are collected, and when such a report counts as
 * flawless. Both rest on the same marked items: entries that only say there is nothing wrong are
 * filtered out first. Flawless asks for more, namely enough pages, a list on each, and a text that
 * denies omissions.
 */
import { expect, test } from 'vitest'
import { buildCopyErrorsFromReport, isCopyFlawless } from './copyErrors'

test('copy errors are the marked items of all pages, the first fifty', () => {
  const marked = (text: string) => `<LI class="e" DATA-ERR>${text}</LI>`
  const report = [
    '<ul><li>没有标记</li></ul>',
    marked('<b>「鹅」</b>\n  写成「我鸟」'),
    marked('<b></b>'),
    '<li data-err>「清」写',
    `<h2>第 1 页 · 抄写检查</h2><ul><li>细节</li></ul>`,
    ...Array.from({ length: 60 }, (_, i) => marked(`第 ${i} 行`)),
  ].join('\n')
  const errors = buildCopyErrorsFromReport(report)
  expect(errors.slice(0, 3)).toEqual(['「鹅」 写成「我鸟」', '第 0 行', '第 1 行'])
  expect(errors).toHaveLength(50)
  expect(buildCopyErrorsFromReport('<ul data-copy-errors></ul>')).toEqual([])
})

// An item is dropped if it consists only of a denial, or names the same sign twice with a general
// label. A detail such as a missing stroke keeps it, and so do words behind the denial that aren't
// about errors.
test.each([
  ['无', false],
  ['没有发现错误。', false],
  ['无错别字', false],
  ['✅ 抄写无误', false],
  ['「舞」写成「舞」（错别字）', false],
  ['「舞」写成「舞」（少了一横）', true],
  ['「无」写成「天」（错别字）', true],
  ['「歌舞」漏抄（漏项）', true],
  ['没有写拼音（漏项）', true],
])('%s is an error: %s', (item, isError) =>
  expect(buildCopyErrorsFromReport(`<ul data-copy-errors><li data-err>${item}</li></ul>`)).toEqual(
    isError ? [item] : [],
  ),
)

const none = '<ul data-copy-errors></ul>'
const clean = `<h2>第 1 页 · 抄写检查</h2><h3>错别字</h3><p>没有</p><h3>漏项</h3><p>没有发现漏抄</p><h2>检查总结</h2><p>抄得完整。</p>${none}`

// The number is that of the photos; fewer pages than that are not flawless. An arrow or an
// unreadable spot spoils the page even when its list is empty.
test.each([
  ['nothing found', clean, 1, true],
  ['a list that says so', clean.replace('></ul>', '><li data-err>无</li></ul>'), 1, true],
  ['a style and a title above it', `<style>h2{}</style><h1>抄写检查报告</h1>${clean}`, 1, true],
  ['a sign in its heading', clean + clean.replace('第 1 页', '📖 第 2 页'), 2, true],
  ['nothing left out, in other words', clean.replace('没有发现漏抄', '未发现漏抄'), 1, true],
  ['nothing left out, in a word', clean.replace('没有发现漏抄', '无'), 1, true],
  ['a sign that says no left out', clean.replace('没有发现漏抄', '「未」字漏抄'), 1, false],
  ['two pages', clean + clean.replace('第 1 页', '第 2 页'), 2, true],
  ['a second page that has no list', `${clean}<h2>第 2 页</h2><p>这一页没能检查出来。</p>`, 2, false],
  ['a photo that the report leaves out', clean, 2, false],
  ['no list', clean.replace(none, ''), 1, false],
  ['an error in the list', clean.replace('></ul>', '><li data-err>「己」写成「已」</li></ul>'), 1, false],
  ['an omission above the empty list', clean.replace('没有发现漏抄', '漏了「清」字'), 1, false],
  ['a word above it', clean.replace('<p>没有</p>', '<ul><li>已 → 己</li></ul>'), 1, false],
  ['what nobody could read', clean.replace('抄得完整', '第三行〔看不清〕'), 1, false],
])('copied text is flawless or not: %s', (_, report, photos, flawless) =>
  expect(isCopyFlawless(report, photos)).toBe(flawless),
)
