import { expect, test } from 'vitest'
import { parseLectureNav } from './report'
import { applyLectureVerification, verifyLectureSection } from './verify'

const WARNING = '<p>⚠️ 这一题的结论与解题过程对不上，已标为「存疑」，暂不计入错题库，请复核。</p>'
const FILLER = '解题思路里出现无主语 / 无内容的填充句'
const miscount = (claim: number, marks: number) =>
  `正确答案写 ${claim} 个，解题思路的候选清单只有 ${marks} 条 ✔`

test.each([
  ['解题思路：显然 AB=CD。正确答案：3', [FILLER]],
  ['解题思路：逐一验证，三组数的结果一致，所以成立', [FILLER]],
  ['解题思路：代入后两边结果一致', [FILLER]],
  ['解题思路：125×8=1000。验算：1000÷8=125，结果一致', []],
  ['解题思路：「显然」是副词，句中形容结果很清楚', []],
  [`解题思路：${'先找出两个三角形的对应边，再看夹角。'.repeat(3)}显然全等`, []],
  ['解题思路：代入后结果一致。所以 x=3 是方程的解', []],
  ['判定：显然错了。解题思路：先通分', []],
  ['解题思路：甲 ✔ 乙 ✘ 丙 ✓。正确答案：共 3 组', [miscount(3, 2)]],
  ['解题思路：甲 ✔ 乙 ✔ 丙 ✔。正确答案：2 个苹果和 3个梨', []],
  ['解题思路：易知甲 ✔ 乙 ✘。正确答案：2 位', [FILLER, miscount(2, 1)]],
  ['解题思路：2 个苹果加 1 个梨。正确答案：3 个', []],
  ['解题思路：先列候选 判定定理 SAS ✔ 判定定理 HL ✔ 用 SSA 判定 ✘。正确答案：2 个', []],
  ['解题思路：甲 ✔。正确答案：x=5', []],
  [`解题思路：甲 ✔。正确答案：${'9'.repeat(400)} 个`, []],
  ['解题思路：甲 ✔ 乙 ✔ 丙 ✘。正确答案：2 处，第 1 处是「励」，第 3 处是「默」', []],
  ['解题思路：甲 ✔ 乙 ✔。正确答案：3 处，第 1 处是「励」，第 2 处是「默」', [miscount(3, 2)]],
  ['解题思路：甲，搭配不当 ✔ 检查后发现乙缺主语 ✔ 丙 ✘。正确答案：2 处', []],
  ['解题思路：A. 6 条 ✘ B. 8 条 ✘ C. 12 条 ✔。正确答案：C. 12 条', []],
  ['解题思路：33÷6=5（条）……3（人） ✔ 5 条船坐不下 ✘ 6 条船够了 ✔。正确答案：6 条', []],
  ['解题思路：8 条只能坐 48 人 ✘ 9 条能坐 54 人 ✔。正确答案：8 条', [miscount(8, 1)]],
  ['解题思路：走第 1 条路再有 3 种走法 ✔ 走第 2 条路再有 3 种走法 ✔。正确答案：6 种', []],
  ['解题思路：1×6，因数 1 和 6 ✔ 2×3，因数 2 和 3 ✔ 4 除不尽 ✘。正确答案：4 个', []],
  ['解题思路：1 个拼成的有 4 个 ✔ 2 个拼成的有 3 个 ✔。正确答案：6 个', [miscount(6, 2)]],
  ['解题思路：∠1 锐角 ✔ ∠2 直角 ✔ ∠3 锐角 ✔。正确答案：锐角 2 个，直角 1 个', []],
  ['解题思路：逐个看这 4 处。甲 ✔ 乙 ✘ 丙 ✔ 丁 ✔。正确答案：4 处', [miscount(4, 3)]],
  ['解题思路：9×4=36。验算：36÷4=9 ✔。正确答案：36 个', []],
  ['解题思路：有 4 盒 ✔ 每盒 6 个 ✔ 4×6=24（个）。正确答案：24 个', []],
  ['解题思路：24÷5 有余数 ✘ 24÷6=4，正好装完 ✔。正确答案：4 盒，每盒 6 个', []],
  ['解题思路：实验的第三组数据不同，还有一个苹果没有算进去。正确答案：3', []],
  ['解题思路：甲乙平行。第三组也成立。正确答案：3', [FILLER]],
  [' ', []],
  [null, []],
])('%s', (body, reasons) => {
  expect(verifyLectureSection(body)).toEqual({ ok: reasons.length === 0, reasons })
})

test('only a wrong verdict that its own working contradicts is taken back, and nothing else changes', () => {
  const doubtful = '<p><b>解题思路</b>：显然成立</p>\n'
  const report = (first: string, second: string, warning: string) =>
    [
      '<p>开头</p>',
      `<H2 data-no="1" ${first} class="q">第 1 题</H2>${doubtful}${warning}`,
      `<h2 data-no="2" ${second}>第 2 题</h2>${doubtful}${warning}`,
      `<h2 data-no="3" data-verdict="bad">第 3 题</h2><p>解题思路：先通分</p>`,
      `<h2 data-no="4" data-verdict="ok">第 4 题</h2>${doubtful}`,
      `<h2 data-no="5" data-v="bad">第 5 题</h2>${doubtful}`,
      `<h2 data-no="6">第 6 题</h2>❌${doubtful}`,
    ].join('')
  const { html, downgraded } = applyLectureVerification(
    report(`data-verdict = ' BAD '`, 'data-verdict=bad', ''),
  )
  const unknown = 'data-verdict="unknown"'
  expect(html).toBe(report(unknown, unknown, WARNING))
  expect(downgraded).toBe(2)
  expect(parseLectureNav(html).map(({ verdict }) => verdict)).toEqual([
    'unknown',
    'unknown',
    'bad',
    'ok',
    'bad',
    'bad',
  ])
})

test.each([
  ['×', '×', '只判断了对错，没有改正'],
  ['69', '69', '没有列竖式'],
])(
  'a mistake stays one where the answer %s is right and something else was asked for',
  (right, answer, why) => {
    const page = `<h2 data-verdict="bad">第 1 题</h2><p>正确答案：${right}</p><p>你的作答：${answer}</p><p>可能的原因：${why}</p>`
    expect(applyLectureVerification(page)).toEqual({ html: page, downgraded: 0 })
  },
)

test.each(['', null, '<p>没有题</p>'])('%s has nothing to take back', (html) => {
  expect(applyLectureVerification(html)).toEqual({ html: html ?? '', downgraded: 0 })
})
