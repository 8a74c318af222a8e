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

test.each([
  ['<ul data-copy-errors><li data-err>无</li></ul>', []],
  ['<ul data-copy-errors><li data-err>没有发现错误。</li><li data-err>本页无抄写错误</li></ul>', []],
  ['<ul data-copy-errors><li data-err>未发现错别字、漏项，继续保持</li></ul>', []],
  ['<ul data-copy-errors><li data-err>没有空两格（不规范）</li></ul>', ['没有空两格（不规范）']],
  ['<ul data-copy-errors><li data-err>「无」写成「天」（错别字）</li></ul>', ['「无」写成「天」（错别字）']],
  [
    '<li data-err>「歌舞」写成「」（漏项）</li><li data-err>「花」写成「无」（漏项）</li><li data-err>「吴」写成「无」（错别字）</li>',
    ['「歌舞」少抄了（漏项）', '「花」少抄了（漏项）', '「吴」写成「无」（错别字）'],
  ],
  [
    '<h3>错别字</h3><ul><li>细节</li></ul><ul data-copy-errors><li>「己」写成「已」</li></ul>',
    ['「己」写成「已」'],
  ],
  ['<h3>错别字</h3><ul><li>已 → 己</li></ul><h3>书写规范</h3><ul><li>工整</li></ul>', ['已 → 己']],
  [
    '<h3>错别字</h3><ul><li>已 → 己</li></ul><h2>评价</h2><p>很认真。</p><ul><li>「己」写成「已」</li><li>「歌舞」漏抄（漏项）</li></ul>',
    ['「己」写成「已」', '「歌舞」漏抄（漏项）'],
  ],
  ...[
    '无误',
    '全部正确',
    '0 处错误',
    '没有需要订正的地方',
    '错别字：无',
    '抄写错误：无',
    '仔细核对后没有发现错误',
    '每个字都写对了',
    '没有需要改正的字',
    '——',
    '「舞」写成「舞」',
    '第 2 行「清晨」写成『清晨』（错别字）',
  ].map((none): [string, string[]] => [`<ul data-copy-errors><li data-err>${none}</li></ul>`, []]),
  ...[
    '没有错别字，但漏抄了最后一行',
    '没有全部抄对',
    '没有抄题目，其他正确',
    '没有写拼音（漏项）',
    '10 处错误',
    '「无误」漏抄（漏项）',
    '无标点',
    '「舞」写成「舞」（少了一横）',
    '「自已」写成「自已」，应为「自己」',
  ].map((error): [string, string[]] => [`<ul data-copy-errors><li data-err>${error}</li></ul>`, [error]]),
])('the errors of %s', (report, errors) => expect(buildCopyErrorsFromReport(report)).toEqual(errors))

const checked = (
  page: number,
  errors: string,
  omissions: string,
  list: string,
  said = '字迹工整，没有涂改。',
) =>
  `<h2>第 ${page} 页 · 抄写检查</h2><h3>错别字</h3>${errors}<h3>漏项</h3><p>${omissions}</p><h3>书写规范</h3>` +
  `<p>${said}</p><h2>检查总结</h2><p>整页抄得完整。</p><h2>评价</h2><p>继续保持，下次也不要漏写。</p>${list}`
const none = '<ul data-copy-errors></ul>'
const clean = checked(1, '<ul><li>没有发现错别字</li></ul>', '没有发现漏抄', none)

test.each([
  ['nothing found', clean, 1, true],
  ['a list that says so', clean.replace('></ul>', '><li data-err>无</li></ul>'), 1, true],
  ['two pages', clean + clean.replace('第 1 页', '第 2 页'), 2, true],
  ['a second page that has no list', `${clean}<h2>第 2 页</h2><p>这一页没能检查出来。</p>`, 2, false],
  ['a photo that the report leaves out', clean, 2, false],
  ['no list', clean.replace(none, ''), 1, false],
  ['an error in the list', clean.replace('></ul>', '><li>「己」写成「已」</li></ul>'), 1, false],
  ['an error above the empty list', checked(1, '<ul><li>已 → 己</li></ul>', '没有发现漏抄', none), 1, false],
  ['a word under its heading', checked(1, '<p>第二行的「己」</p>', '没有发现漏抄', none), 1, false],
  ['an omission above it', checked(1, '<p>无</p>', '第四行漏抄了「清」字', none), 1, false],
  ['a fault in the writing', checked(1, '<p>无</p>', '没有发现漏抄', none, '第一行忘了空两格。'), 1, false],
  ['a mistake that only the summary names', clean.replace('抄得完整', '有 1 处错误'), 1, false],
  ['a mistake behind a denial', clean.replace('抄得完整', '没有错别字，但少抄了一行'), 1, false],
  ['praise in many words', clean.replace('抄得完整', '没有多抄、少抄，一处错误也没有，不用改正'), 1, true],
  ['a remark on the photo', clean.replace('整页', '照片拍得有点斜，但都看得清。整页'), 1, true],
  ['a line that the photo hides', clean.replace('整页', '照片太暗，第三行看不清。整页'), 1, false],
  ['what nobody could read', checked(1, '<p>〔看不清〕</p>', '〔看不清〕', none), 1, false],
  ['a paper', '<h2 data-no="1" data-verdict="bad">第 1 题</h2>', 1, false],
])('copied text is flawless or not: %s', (_, report, photos, flawless) =>
  expect(isCopyFlawless(report, photos)).toBe(flawless),
)
