/*
 * Checks how the wrong questions of a report page become entries of their own. Headings carry
 * number, verdict and sometimes a subject as data attributes; the remaining members are found by
 * the labels in the text below them. The cases go from a whole sample report to which questions
 * count, whose subject they get and how loosely written labels are read.
 */
import { expect, test } from 'vitest'
import { extractFenced } from './reply'
import { SAMPLE_REPLIES } from '../prompts/samples'
import { buildWrongFromReport } from './wrongFromReport'

const assignment = { id: 'a', subject: '数学', date: '2026-03-10' }
const question = (no: number, verdict: string, body: string) =>
  `<h2 data-no="${no}" data-verdict="${verdict}">第 ${no} 题：求面积</h2>\n${body}\n`
/**
 * Safe to index, as a question with the verdict bad always yields an entry.
 */
const wrong = (body: string) => buildWrongFromReport(question(1, 'bad', body), assignment)[0]!

test('the sample report gives its two wrong questions whole', () => {
  const html = extractFenced(SAMPLE_REPLIES['assignment.lecturePage']!, 'html')!
  expect(buildWrongFromReport(html, assignment)).toEqual([
    {
      id: 'a-w01',
      assignmentId: 'a',
      subject: '数学',
      question: '第2题',
      questionText: '第 2 题',
      asked: expect.stringMatching(/^圆柱形水杯.+精确到 0.1 cm。$/) as string,
      right: '约 9.2 cm',
      studentAnswer: String.raw`$\sqrt{7^2-3^2}=\sqrt{40}\approx 6.3$，答 6.3 cm`,
      reason: expect.stringMatching(/^概念混淆。.+当成了斜边。$/) as string,
      knowledgePoint: '勾股定理',
      diagnosis: {
        kp: ['勾股定理', '平方根估算'],
        combo: '勾股定理＋平方根估算',
        step: '没先判断哪条边是斜边',
        cause: '直径与半径的关系没分清',
        ver: 1,
      },
      date: '2026-03-10',
      state: 'open',
      createdAt: expect.any(Number) as number,
    },
    expect.objectContaining({ id: 'a-w02', question: '第3题', studentAnswer: '〔未作答〕' }),
  ])
})

test('right and doubtful questions stay out, and positions count the wrong ones only', () => {
  // An unknown verdict counts as wrong only where nothing was answered, so question 4 is in and
  // question 5 is out. With 2, 3 and 4 the 97 bad ones make 100 entries, and the last id grows to
  // three digits: a-w100.
  const report = [
    question(1, 'ok', ''),
    question(2, 'bad', ''),
    question(3, 'blank', ''),
    question(4, 'unknown', '你的作答：〔未作答〕'),
    question(5, 'unknown', '你的作答：12'),
    ...Array.from({ length: 97 }, (_, i) => question(i + 6, 'bad', '')),
  ].join('')
  const items = buildWrongFromReport(report, assignment)
  expect(items.slice(0, 3).map(({ question }) => question)).toEqual(['第2题', '第3题', '第4题'])
  expect(items.at(-1)?.id).toBe('a-w100')
})

// A subject of its own is set only if the name is a known subject and differs from the homework's.
// Math is understood as 数学, 奥数 already counts as 数学, and 综合 names no subject.
test.each([
  ['语文', '', undefined],
  ['语文', 'Math', '数学'],
  ['小学语文', '数学/口算', '数学'],
  ['奥数', '数学', undefined],
  ['', '英语', '英语'],
  ['语文', '综合', undefined],
])('in homework of the subject "%s" a mistake called "%s" has the subject %s', (subject, named, own) => {
  const report = question(1, 'bad', '').replace('<h2', `<h2 data-subject="${named}"`)
  const [item] = buildWrongFromReport(report, { ...assignment, subject })
  // Without its own subject the entry takes the homework's.
  expect([item!.subject, item!.ownSubject]).toEqual([own ?? subject, own])
})

// The place of the error outranks a possible cause, and the text after ❌ or the advice on where to
// start serves when neither is there. Label words inside a running sentence start no new member.
// Underlining stays in the question, where it marks the word meant, but is dropped from the
// answer.
test.each([
  ['你的答案：12。可能的原因：看错数。错在哪儿：移项', { studentAnswer: '12', reason: '移项' }],
  ['判定： ❌ 少乘了\n 一半。知识点诊断：知识点=三角形面积', { reason: '少乘了 一半' }],
  [
    '<p>你的作答：x<3 或 x>5</p>\n<p>可能的原因：没变号</p>',
    { studentAnswer: 'x<3 或 x>5', reason: '没变号' },
  ],
  [
    '你的作答：1。可能的原因：解题思路正确，最后一步计算失误。判定方法也记混了。',
    { reason: '解题思路正确，最后一步计算失误。判定方法也记混了。' },
  ],
  [
    '<p>这道题在问什么：写出加点词的近义词：妈妈<u>立刻</u>赶到学校。</p><p>你的作答：<u>马上</u></p>',
    { asked: '写出加点词的近义词：妈妈<u>立刻</u>赶到学校。', studentAnswer: '马上' },
  ],
  ['这题该从哪里入手：画图', { reason: '画图', knowledgePoint: '' }],
])('%s', (body, members) => {
  expect(wrong(body)).toMatchObject(members)
})
