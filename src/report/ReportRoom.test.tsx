/*
 * Drives the whole report room through its visible texts, with a fake bridge in place of the real
 * one. `open` sets up records with a single question and renders the room; the tests then type or
 * click and look at what reached `askReport` and what the page shows. The room talks to the shared
 * `reportTalk`, so each test has to leave that empty for the next one.
 */
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { OverlayLayer } from '../shell/OverlayLayer'
import { ReportRoom } from './ReportRoom'
import { reportTalk } from './ReportTalk'

/**
 * The assertions read its arguments by position: 1 is the question, 2 the text of the facts.
 */
const askReport = vi.fn((_id: string, _question: string, _facts: string) => Promise.resolve('数学'))

// The order matters: unmounting makes the room leave the talk, and clearing loads and saves
// through the bridge, so the fake one may go only after both.
afterEach(async () => {
  cleanup()
  await reportTalk.clear()
  fakeBridge(null)
})

/**
 * `askedAt` is the time of the only record, which decides which periods have anything to count. A
 * `problem` makes reading the question log fail instead.
 */
const open = async (askedAt: number, problem = '') => {
  fakeBridge({
    qaLog: async () => {
      if (problem) throw new Error(problem)
      return [{ id: 'q', text: '为什么', at: askedAt, kind: 'chat' }]
    },
    listAssignmentWork: async () => [],
    countedOperations: async () => ({ operations: [], views: [] }),
    listWrongItems: async () => [],
    // No earlier talk, so the room opens without messages.
    loadReportSession: async () => null,
    saveReportSession: async () => true,
    askReport,
  })
  render(
    <>
      <ReportRoom />
      <OverlayLayer />
    </>,
  )
  await screen.findByText('想知道学得怎么样？')
}
const box = () => screen.getByLabelText<HTMLTextAreaElement>('想说的话')
const write = (field: HTMLElement, value: string) => fireEvent.change(field, { target: { value } })

it('says in the list of questions that they could not be read, and never that there are none', async () => {
  await open(0, '文件被占用')
  fireEvent.click(screen.getByText('对话日志'))
  const list = within(await screen.findByRole('dialog', { name: '对话日志' }))
  await list.findByText(/文件被占用/)
  expect(list.queryByText(/还没有问过问题/)).toBeNull()
})

it('names the day of an earlier answer, which speaks of its own 今天', async () => {
  await open(Date.now())
  const yesterday = new Date()
  yesterday.setDate(yesterday.getDate() - 1)
  const answer = { id: 'a1', role: 'ai', text: '今天错了 3 道', at: yesterday.getTime() } as const
  act(() => reportTalk.state.setState({ messages: [answer] }))
  // Reads the marks afresh on each call, since the messages change in between.
  const days = () => [...document.querySelectorAll('[data-act=report-day]')].map((one) => one.textContent)
  expect(days()).toEqual(['昨天'])
  act(() => reportTalk.state.setState({ messages: [answer, { ...answer, id: 'a2', at: Date.now() }] }))
  expect(days()).toEqual(['昨天', '今天'])
})

it('offers all records when nothing has happened yet on the day that a question looks at', async () => {
  // The only record is three days old: outside the one day that the question names, but inside all
  // records.
  await open(Date.now() - 3 * 86_400_000)
  write(box(), '今天哪一科最弱？')
  fireEvent.click(screen.getByText('发送'))
  await screen.findByText(/^最近 1 天里还没有可分析的数据/)
  // A question that was not sent comes back into the box, ready to be asked again.
  await waitFor(() => expect(box().value).toBe('今天哪一科最弱？'))
  expect(askReport).not.toHaveBeenCalled()

  fireEvent.click(await screen.findByText('翻全部记录再问'))
  await screen.findByText('数学')
  expect(askReport.mock.lastCall![1]).toBe('今天哪一科最弱？')
  expect(askReport.mock.lastCall![2]).toContain('**全部**（不限时间）')
  expect(box().value).toBe('')
})

it('answers from the period that was named, also what goes on with it, and else from that of the chosen question', async () => {
  await open(Date.now())
  // Without a chosen question the usual period applies, which is the 30 days expected first below.
  expect(document.querySelector('[data-act=report-preset][aria-pressed=true]')).toBeNull()
  const scope = () => document.querySelector('[data-act=report-scope]')!.textContent
  const ask = (text: string) => {
    write(box(), text)
    fireEvent.click(screen.getByText('发送'))
    // Waits for the call itself, since the facts are counted before anything is sent.
    return waitFor(() => expect(askReport.mock.lastCall![1]).toBe(text))
  }
  const expectDays = async (question: string, days: number) => {
    await ask(question)
    expect(askReport.mock.lastCall![2]).toContain(`统计范围：最近 ${days} 天`)
    expect(scope()).toMatch(new RegExp(`^最近 ${days} 天`))
    // The talk refuses a question while an answer is running, so the next step waits until sending
    // is offered again.
    await screen.findByText('发送')
  }
  await expectDays('孩子数学为什么老错', 30)
  await expectDays('这周错了几道题？', 7)
  // Names no time but goes on with the question before, so it keeps the 7 days; the one after it
  // stands alone and falls back to 30.
  await expectDays('那数学呢？', 7)
  await expectDays('哪一科最弱？', 30)
  fireEvent.click(screen.getByText('这半年学得怎么样'))
  await waitFor(() => expect(askReport.mock.lastCall![2]).toContain('最近 180 天'))
  await screen.findByText('发送')
  await expectDays('昨天呢？', 2)
  // The 2 days of the typed question are not kept. The chosen question still counts, and the
  // larger of 180 and 30 is 180.
  await expectDays('哪一科最弱？', 180)
  // What is asked about today says nothing about the question after it.
  fireEvent.click(screen.getByText('今天学得怎么样'))
  await waitFor(() => expect(scope()).toMatch(/^最近 1 天/))
  await screen.findByText('发送')
  // Going on keeps even a single day, while the question after it gets the larger of 1 and 30.
  await expectDays('那数学呢？', 1)
  await expectDays('哪一科最弱？', 30)

  // Days from one to another are counted by themselves.
  for (const [question, isNamed] of [
    ['上周一到周三错了几道？', true],
    ['那数学呢？', true],
    ['哪一科最弱？', false],
  ] as const) {
    // The second question names no days itself, so its facts can hold them only if the room has
    // kept the end of the named stretch.
    await ask(question)
    expect(askReport.mock.lastCall![2].includes('问到的这几天（')).toBe(isNamed)
    await screen.findByText('发送')
  }
})

it('gives up a half written question of the family only when told so', async () => {
  await open(Date.now())
  fireEvent.click(screen.getByText('＋ 新增常用问题'))
  write(screen.getByLabelText('问题标题'), '单词背了吗')
  fireEvent.keyDown(screen.getByLabelText('问题标题'), { key: 'Escape' })
  fireEvent.click(await screen.findByText('继续填写'))
  expect(screen.getByLabelText<HTMLInputElement>('问题标题').value).toBe('单词背了吗')
})
