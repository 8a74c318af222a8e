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
  ['解题思路：代入后结果一致。所以 x=3 是方程的解', []],
  ['判定：显然错了。解题思路：先通分', []],
  ['解题思路：甲 ✔ 乙 ✘ 丙 ✓。正确答案：共 3 组', [miscount(3, 2)]],
  ['解题思路：甲 ✔ 乙 ✔ 丙 ✔。正确答案：2 个苹果和 3个梨', []],
  ['解题思路：易知甲 ✔。正确答案：2 位', [FILLER, miscount(2, 1)]],
  ['解题思路：2 个苹果加 1 个梨。正确答案：3 个', []],
  ['解题思路：先列候选 判定定理 SAS ✔ 判定定理 HL ✔ 用 SSA 判定 ✘。正确答案：2 个', []],
  ['解题思路：甲 ✔。正确答案：x=5', []],
  [`解题思路：甲 ✔。正确答案：${'9'.repeat(400)} 个`, []],
  ['解题思路：甲 ✔ 乙 ✔ 丙 ✘。正确答案：2 处，第 1 处是「励」，第 3 处是「默」', []],
  ['解题思路：甲 ✔ 乙 ✔。正确答案：3 处，第 1 处是「励」，第 2 处是「默」', [miscount(3, 2)]],
  ['解题思路：甲 ✔ 乙 ✔ 丙 ✘。正确答案：两种，共 3 种里的一部分', []],
  ['解题思路：9×4=36。验算：36÷4=9 ✔。正确答案：36 个', []],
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
  ['15', '15', '', true],
  ['$15$ 。', '15', '', true],
  ['B', 'B. 鲸', '', true],
  ['√', '√', '', true],
  ['60', '60 千米', '', false],
  ['静夜思', '静夜思', '', false],
  ['15', '15', ' 没写过程', false],
  ['15', '15', '。可能的原因：答案正确，但没有写过程', false],
  ['15', '15', '。可能的原因：只写了结果，漏写了过程', false],
  ['C', 'C', '。可能的原因：选对了，没有写出依据', false],
  ['15', '15', '。可能的原因：结果正确，步骤有误', false],
  ['15', '15', '。可能的原因：答案对，竖式没有对齐', false],
  ['15', '15', '。可能的原因：抄错了一个数，得数碰巧正确', false],
  ['15', '15', '。可能的原因：列式正确，得数不对', true],
  ['15', '15', '。可能的原因：学生的答案与正确答案一致', true],
  ['15', '15', '。可能的原因：计算时忘了进位', true],
  ['½', '1/2', '', true],
  ['静夜思', '静夜思', '。可能的原因：学生的作答是正确的，没有错误。', true],
  ['60', '60 千米', '，漏了单位。可能的原因：答案正确', false],
  ['14', '15', '。可能的原因：列式正确，得数错了。', false],
  ['14', '15', '。可能的原因：无', false],
  ['x=3', 'x=5', '', false],
])('the answer %s beside %s, wrong for%s, is doubtful: %s', (answer, right, why, isDoubtful) => {
  const page = `<h2 data-verdict="bad">第 1 题</h2><p>正确答案：${right}</p><p>你的作答：${answer}</p><p>判定：❌ 错误${why}</p>`
  expect(applyLectureVerification(page).downgraded).toBe(Number(isDoubtful))
})

test.each(['', null, '<p>没有题</p>'])('%s has nothing to take back', (html) => {
  expect(applyLectureVerification(html)).toEqual({ html: html ?? '', downgraded: 0 })
})
