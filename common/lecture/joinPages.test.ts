import { expect, test } from 'vitest'
import { joinPages } from './joinPages'
import { parseLectureNav } from './report'

const page = (...headings: string[]) =>
  headings.map((text) => `<h2 data-no="1" data-verdict="bad">${text}</h2><p>你的作答：3</p>`).join('')
const labels = (...pages: string[]) => parseLectureNav(joinPages(pages)).map(({ label }) => label)

test.each<[string, string[], string[]]>([
  [
    'parts that number anew',
    [page('第 1 题', '第 2 题', '第 1 题', '第 2 题')],
    ['第1题', '第2题', '第1题（第 2 个）', '第2题（第 2 个）'],
  ],
  [
    'a page that begins as the last one ended',
    [page('第1题'), '', page('第1题')],
    ['第1题', '第1题（第 2 个）'],
  ],
  [
    'a heading written twice',
    [page('第1题', '第1题'), page('第1题', '第1题')],
    ['第1题', '第1题（第 2 个）'],
  ],
  [
    'numbers before a colon, also inside a tag',
    [page('第1题：填空', '第1题：计算', '<b title="a:b">第1题</b>：证明')],
    ['第1题', '第1题（第 2 个）', '第1题（第 3 个）'],
  ],
  [
    'labels that are cut off',
    [page('阅读下面的文言文，完成第1题', '阅读下面的文言文，完成第2题')],
    ['阅读下面的文言文，完成第…', '（第 2 个）阅读下面的文言文，完成第…'],
  ],
  [
    'labels that begin alike and come twice each',
    [
      page(
        ...['阅读下面的文言文，完成第1题', '阅读下面的文言文，完成第2题'],
        ...['阅读下面的现代文，完成第3题', '阅读下面的现代文，完成第4题'],
      ),
      page('第10题第2问', '第10题第3问'),
      page('第10题第2问', '第10题第3问'),
    ],
    [
      ...['阅读下面的文言文，完成第…', '（第 2 个）阅读下面的文言文，完成第…'],
      ...['阅读下面的现代文，完成第…', '（第 2 个）阅读下面的现代文，完成第…'],
      ...['第10题第2问', '第10题第3问', '第10题第2问（第 2 个）', '第10题第3问（第 2 个）'],
    ],
  ],
])('%s', (_, pages, expected) => expect(labels(...pages)).toEqual(expected))

test('a page is counted by its photo, also while another is still missing', () => {
  const check = '<h2>第 1 页 · 抄写检查</h2><p>第 1 页抄得好</p>'
  expect(joinPages([check, '', check])).toBe(`${check}\n${check.replace('第 1 页 ·', '第 3 页 ·')}`)
})

test('everything but the headings stays as it is', () => {
  const html = `<h1>数学</h1>${page('第1题')}<h2>这次做得怎么样</h2><p>好</p>`
  expect(joinPages([html, html])).toBe(`${html}\n${html.replace('第1题', '第1题（第 2 个）')}`)
})
