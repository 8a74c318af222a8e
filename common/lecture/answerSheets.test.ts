/*
 * Builds small reports for a paper and its answer sheet, joins them and settles what is left
 * unanswered. The labels and verdicts are then read back with parseLectureNav. The order matters:
 * a question may only be called blank once the pages of all photos are joined, since its answer
 * may stand on another one.
 */
import { expect, test } from 'vitest'
import { ELSEWHERE, settleUnanswered } from './answerSheets'
import { joinPages } from './joinPages'
import { parseLectureNav } from './report'

/**
 * Without a fifth part, the answer counts as not on this photo.
 */
type Question = [no: string, verdict: string, asked: string, right: string, answer?: string]

const page = (...questions: Question[]) =>
  questions
    .map(([no, verdict, asked, right, answer = ELSEWHERE]) => {
      // A correct question has no item for the pupil's answer, so the default for a missing one
      // doesn't show up in its text.
      const items =
        verdict === 'ok'
          ? `<p><strong>正确答案</strong>：${right}</p><p><strong>解题思路</strong>：${asked}，算得 ${right}。</p>`
          : `<p><strong>这道题在问什么</strong>：${asked}</p><p><strong>解题思路</strong>：先看条件。</p><p><strong>正确答案</strong>：${right}</p><p><strong>你的作答</strong>：${answer}</p><p><strong>判定</strong>：${answer === ELSEWHERE ? '存疑' : '❌ 错误'}</p>`
      // The attribute takes the leading digits only: 3(1) gets data-no 3, while the heading keeps
      // 3(1).
      return `<h2 data-no="${parseInt(no)}" data-verdict="${verdict}">第 ${no} 题</h2>${items}`
    })
    .join('\n')

const PAPER = page(
  ['1', 'unknown', '长方形长 8 宽 5，求周长', '26'],
  ['2', 'unknown', '小明三天看了 45 页，求每天看几页', '15 页'],
  ['3', 'unknown', '作者为什么说春天像刚落地的娃娃', '因为春天一切都是新的，充满生机'],
)
const SHEET = page(
  ['1', 'ok', '周长等于长与宽的和乘 2', '26'],
  ['2', 'bad', '三天看了 45 页，每天看几页', '15 页', '14 页'],
  ['3(1)', 'ok', '把春天比作娃娃，写出春天的新和生机', '春天刚开始，万物都是新的'],
)
/** The first question is answered on the paper itself. */
const HALF_PAPER = page(
  ['1', 'ok', '长方形长 8 宽 5，求周长', '26'],
  ['2', 'blank', '小明三天看了 45 页，求每天看几页', '15 页', '〔未作答〕'],
  ['3', 'blank', '作者为什么说春天像刚落地的娃娃', '因为春天一切都是新的，充满生机', '〔未作答〕'],
)
/**
 * Same numbers as the paper but other questions, so its answers must not be taken for answers to
 * the paper.
 */
const OTHER_PART = page(
  ['1', 'ok', '把 0.5 化成分数', '1/2'],
  ['2', 'bad', '解方程 3x+5=20', 'x=5', 'x=6'],
  ['3', 'ok', '圆的直径是 6，求半径', '3'],
)

// Searching from 1 skips the heading at 0, so the cut sheet begins with its second question.
test.each<[string, string[], string[]]>([
  ['sheet behind the paper', [PAPER, SHEET], ['第1题 ok', '第2题 bad', '第 3(1) 题 ok']],
  ['sheet before the paper', [SHEET, PAPER], ['第1题 ok', '第2题 bad', '第 3(1) 题 ok']],
  [
    'sheet for some of them',
    [HALF_PAPER, SHEET.slice(SHEET.indexOf('<h2', 1))],
    ['第1题 ok', '第2题 bad', '第 3(1) 题 ok'],
  ],
  [
    'part with the same numbers',
    [PAPER, OTHER_PART],
    [
      '第1题 blank',
      '第2题 blank',
      '第3题 blank',
      '第1题（第 2 个） ok',
      '第2题（第 2 个） bad',
      '第3题（第 2 个） ok',
    ],
  ],
  ['paper that nobody answered', [PAPER], ['第1题 blank', '第2题 blank', '第3题 blank']],
])('the questions of a paper with a %s', (_, pages, expected) => {
  const report = settleUnanswered(joinPages(pages))
  expect(parseLectureNav(report).map(({ label, verdict }) => `${label} ${verdict}`)).toEqual(expected)
  // Settling replaces both the note that the answer is elsewhere and the doubtful judgement;
  // neither may stay beside a blank verdict.
  expect(report).not.toMatch(/不在这张|存疑/)
})

test('answers that nobody could judge, since their questions were not registered, are no missing ones', () => {
  // A doubtful right answer marks a question that nobody registered. Numbers 1 and 2 may belong to
  // the paper's, which therefore stay unknown; its third has no such counterpart and becomes
  // blank.
  const sheet = page(
    ['1', 'unknown', '照片上只有答案', '本题存疑', '26'],
    ['2', 'unknown', '照片上只有答案', '本题存疑', '14'],
  )
  const report = settleUnanswered(joinPages([PAPER, sheet]))
  expect(parseLectureNav(report).map(({ verdict }) => verdict)).toEqual([
    ...['unknown', 'unknown', 'blank'],
    ...['unknown', 'unknown'],
  ])
})
