import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WrongItem } from '../../../common/records/study'
import { fakeBridge } from '../../bridge'
import { settled } from '../../voice/fakeDevices'
import { OralCheck, oralPassed } from './OralCheck'
import { writtenJudgePrompt } from './prompts'
import {
  checkPassed,
  judgementIn,
  missedText,
  parseOralQuestions,
  parseWrittenQuestions,
  type CheckVerdict,
} from './questions'
import { writtenPassed, WRITTEN_CHECK_TEXTS, WrittenCheck } from './WrittenCheck'

const ITEM = {
  id: 'a-w01',
  question: '第1题',
  subject: '数学',
  reason: '看错',
  knowledgePoint: '勾股定理',
} as WrongItem
const set = (...questions: object[]) => JSON.stringify({ questions })

/** Answers each prompt; a text that begins with ! is a failure. */
let reply: (prompt: string) => string | Promise<string>
const prompts: string[] = []
beforeEach(() => {
  prompts.length = 0
  fakeBridge({
    askWrongMaster: async (_id, prompt) => {
      prompts.push(prompt)
      const text = await reply(prompt)
      if (text.startsWith('!')) throw new Error(text.slice(1))
      return text
    },
    stopChat: () => Promise.resolve(true as const),
  })
})
afterEach(() => {
  fakeBridge(null)
  vi.useRealTimers()
})

test('questions are kept in their order, as many as a check may have', () => {
  const reply = set(
    { part: 'Similar', q: '相似' },
    ...['甲', '乙', '', '丙', '丁'].map((q) => ({ part: 'basic', q, no: '3' })),
    { part: '相似题', q: '再来', no: -1, hint: ' ' },
  )
  expect(parseWrittenQuestions(reply)).toEqual([
    { no: 1, q: '甲', point: '基本功', part: 'basic' },
    { no: 2, q: '乙', point: '基本功', part: 'basic' },
    { no: 3, q: '丙', point: '基本功', part: 'basic' },
    { no: 4, q: '相似', point: '相似题', part: 'similar' },
    { no: 5, q: '再来', point: '相似题', part: 'similar' },
  ])
  expect(parseOralQuestions(reply).map(({ point }) => point)).toEqual([
    '第 1 问',
    '第 2 问',
    '第 3 问',
    '第 4 问',
    '第 5 问',
  ])
})

test('questions are told apart by their numbers, also where each part counts anew', () => {
  const numbers = (...given: number[]) =>
    parseWrittenQuestions(set(...given.map((no, at) => ({ no, q: `题${at}` })))).map(({ no }) => no)
  expect([numbers(1, 2, 1), numbers(2, 3, 5)]).toEqual([
    [1, 2, 3],
    [2, 3, 5],
  ])
})

test.each([
  ['合格\n说得对。', 'right', '说得对。'],
  ['\n\n不合格。\n\n再想想', 'wrong', '再想想'],
  ['**合格**\n好', 'right', '好'],
  ['合格，说到点子上了', 'right', '说到点子上了'],
  ['好的，我来批改这一小题。\n\n**判定：不合格**\n单位漏了', 'wrong', '单位漏了'],
  ['【合格】', 'right', ''],
  ['正确', 'right', ''],
  ['✅ 合格\n好', 'right', '好'],
  ['合格\n别急 :)', 'right', '别急 :)'],
])('the judgement %j', (reply, verdict, explain) => expect(judgementIn(reply)).toEqual({ verdict, explain }))

test.each([' ', '你的思路是清楚的。', '合格的标准是写对单位。', '正确答案是 5。'])(
  '%j is no judgement',
  (reply) => expect(judgementIn(reply)).toBeUndefined(),
)

test.each<[CheckVerdict[], boolean]>([
  [['right', 'right', 'skip', 'right'], true],
  [['right', 'wrong', 'skip', 'right'], false],
  [['wrong'], false],
])('%j passes: %s', (verdicts, passed) => expect(checkPassed(verdicts)).toBe(passed))

test('a check names what was missed, and what nobody judged is not called wrong', () => {
  const questions = [1, 2, 3].map((no) => ({ no, q: '', point: '' }))
  const text = (...verdicts: CheckVerdict[]) => missedText(questions, verdicts)
  expect(WRITTEN_CHECK_TEXTS.pass(text('right', 'right', 'right'))).toContain('这几道都答到点子上了')
  expect(WRITTEN_CHECK_TEXTS.pass(text('right', 'wrong', 'right'))).toBe(
    '总结一下，第 2 题没答对，其余答对了，这一道就先过了。',
  )
  expect(WRITTEN_CHECK_TEXTS.fail(text('wrong', 'unjudged', 'wrong'))).toContain(
    '第 1 题、第 3 题没答对，第 2 题没批成',
  )
})

test('questions under other names and in other groups', () => {
  const reply = (value: unknown) => `好的，题目如下：\n\`\`\`json\n${JSON.stringify(value)}\n\`\`\`\n请作答。`
  const questions = (value: unknown) => parseWrittenQuestions(reply(value)).map(({ q, part }) => [q, part])
  const [basic, similar] = [{ question: '一' }, { stem: '二' }]
  for (const value of [
    { basic: [basic], similar: [similar] },
    [basic, { ...similar, part: 'similar' }],
    {
      questions: [
        { part: 'basic', items: [basic] },
        { part: '相似题', items: [similar] },
      ],
    },
  ])
    expect(questions(value)).toEqual([
      ['一', 'basic'],
      ['二', 'similar'],
    ])
  expect(parseOralQuestions(reply({ questions: ['一', '二'] })).map(({ q }) => q)).toEqual(['一', '二'])
})

test('a question comes with its choices, and the judge sees them too', () => {
  const options = ['A. 4', 'B. 5', 'C. 9']
  const whole = '下面哪个数是质数？\nA. 4\nB. 5\nC. 9'
  for (const more of [{ options }, { 选项: '4\n5\n9' }, { choices: options.join('　') }]) {
    const reply = set({ q: '下面哪个数是质数？', ...more })
    expect(parseOralQuestions(reply).map(({ q }) => q)).toEqual([whole])
    expect(writtenJudgePrompt(ITEM, '', parseWrittenQuestions(reply)[0]!, '选 B')).toContain(whole)
  }
})

test('the judge is told what there is of an answer', () => {
  const question = { no: 1, q: '题', point: '', part: 'basic' } as const
  const told = (answer: string, photos: number) => writtenJudgePrompt(ITEM, '题干', question, answer, photos)
  expect(told('', 2)).toContain('（学生没敲字，只发来了 2 张手写作答的照片，请先读图再批。）')
  expect(told('过程在纸上', 1)).toContain('附上的 1 张照片也是他这一题的作答')
  expect(told(' 5 cm ', 2)).toContain('【学生的作答】\n5 cm\n【你要回什么】')
  expect(told(' ', 0)).toContain('（学生一个字也没写。）')
})

test('questions with the same number are answered and judged one by one', async () => {
  const check = new WrittenCheck(ITEM, '')
  reply = () => set({ no: 1, part: 'basic', q: '基本' }, { no: 1, part: 'similar', q: '相似' })
  await check.prepare()
  reply = () => '合格'
  await check.submit(0)
  expect(prompts).toHaveLength(1)
  check.change(0, { text: '答' })
  await check.submit(0)
  expect(writtenPassed(check.state.getState())).toBeUndefined()
  reply = () => '!fetch failed'
  check.change(1, { text: '写了很久的答案' })
  await check.submit(1)
  expect(writtenPassed(check.state.getState())).toBe(true)
  reply = () => ' '
  check.again(1)
  await check.submit(1)
  expect(check.state.getState().answers[1]?.result).toMatchObject({
    verdict: 'unjudged',
    explain: expect.stringContaining('没有收到回答') as string,
  })
  check.again(0)
  check.again(1)
  expect(check.state.getState().answers).toMatchObject([{ text: '' }, { text: '写了很久的答案' }])
  expect(writtenPassed(check.state.getState())).toBeUndefined()
})

test('a set of questions that nobody waits for any more changes nothing', async () => {
  const check = new WrittenCheck(ITEM, '')
  const answers: ((text: string) => void)[] = []
  reply = () => new Promise((answer) => answers.push(answer))
  void check.prepare()
  void check.prepare()
  answers[1]!(set({ q: '新' }))
  await settled()
  answers[0]!('!已终止')
  await settled()
  expect(check.state.getState()).toMatchObject({ error: '', questions: [{ q: '新' }] })
  reply = () => '好的'
  await check.prepare()
  expect(check.state.getState().error).toContain('再出一次')
})

/** A pupil who says the next of his answers each time he is asked. */
function pupil(...answers: string[]) {
  const said: string[] = []
  return {
    said,
    connect: () => Promise.resolve(),
    say: (line: string) => Promise.resolve(void said.push(line)),
    waitAnswer: () => Promise.resolve(answers.shift() ?? ''),
    breakWait: vi.fn(),
    hangUp: vi.fn(),
  }
}
const ORAL = set(...['一', '二', '三', '四'].map((q, at) => ({ no: at + 1, q, point: q, hint: `提示${q}` })))

test('a spoken check asks, judges and sums up; one slip is forgiven, two are named', async () => {
  vi.useFakeTimers()
  const run = async (...answers: string[]) => {
    const voice = pupil(...answers)
    const check = new OralCheck(ITEM, '', voice)
    reply = (prompt) =>
      prompt.includes('【出题要求】')
        ? ORAL
        : prompt.includes('【学生的回答】')
          ? prompt.includes('错的')
            ? '不合格\n再想想'
            : '合格\n对'
          : '!总结没写成'
    const done = check.start()
    await vi.advanceTimersByTimeAsync(600)
    await done
    return { voice, check, state: check.state.getState() }
  }
  const passed = await run('对的', '', '对的', '对的')
  expect(passed.state).toMatchObject({
    phase: 'done',
    told: true,
    verdicts: ['right', 'skip', 'right', 'right'],
  })
  expect(passed.state.result).toContain('第 2 题没答上来，其余答对了，这一道就先过了')
  expect(passed.voice.said).toContain('这一题先跳过，我们看下一题。给你个提示：提示二')
  expect(passed.voice.said.at(-1)).toBe(passed.state.result)
  passed.check.stop()
  expect(oralPassed(passed.check.state.getState())).toBe(true)

  const failed = await run('对的', '错的', '', '对的')
  expect(failed.state).toMatchObject({ phase: 'done', told: false })
  expect(failed.state.result).toContain('其中第 2 题没答对，第 3 题没答上来')
})

test('a teacher who puts a question aside for what the child says leaves it open', async () => {
  const care = '说出来是对的，去找一个信得过的大人。'
  const written = new WrittenCheck(ITEM, '')
  reply = () => set({ q: '一' })
  await written.prepare()
  reply = () => care
  written.change(0, { text: '他们打我' })
  await written.submit(0)
  expect(written.state.getState().answers[0]!.result).toMatchObject({ explain: care, isOpen: true })
  expect([writtenPassed(written.state.getState()), prompts.length]).toEqual([undefined, 2])

  vi.useFakeTimers()
  const voice = pupil('他们打我', '对', '对', '对', '对')
  const check = new OralCheck(ITEM, '', voice)
  reply = (prompt) =>
    prompt.includes('【出题要求】') ? ORAL : prompt.includes('【学生的回答】\n他们打我') ? care : '合格\n对'
  const done = check.start()
  await vi.advanceTimersByTimeAsync(600)
  await done
  expect(voice.said.slice(1, 4)).toEqual(['一', care, '对'])
  expect(check.state.getState()).toMatchObject({ verdicts: ['right', 'right', 'right', 'right'] })
})

test('whoever wants a question again gets it, and a teacher who takes nothing for an answer fails nobody', async () => {
  vi.useFakeTimers()
  const voice = pupil('再念一遍题', '对', '答', '答', '答', '对', '对')
  const check = new OralCheck(ITEM, '', voice)
  reply = (prompt) =>
    prompt.includes('【出题要求】') ? ORAL : prompt.includes('【学生的回答】\n对') ? '合格\n对' : '再问'
  const done = check.start()
  await vi.advanceTimersByTimeAsync(600)
  await done
  expect(check.state.getState()).toMatchObject({
    phase: 'done',
    verdicts: ['right', 'unjudged', 'right', 'right'],
  })
  expect(voice.said.slice(1, 7)).toEqual(['一', '第 1 问：一', '对', '二', '第 2 问：二', '第 2 问：二'])
})

test('a run that was left says and changes nothing more', async () => {
  const voice = pupil()
  const check = new OralCheck(ITEM, '', voice)
  let answer: (text: string) => void = () => {}
  reply = () => new Promise((resolve) => (answer = resolve))
  const run = check.start()
  check.stop()
  answer(ORAL)
  await run
  expect([check.state.getState().phase, voice.said]).toEqual(['idle', []])
  expect(voice.hangUp).toHaveBeenCalled()
})
