/*
 * Follows an error from where it is thrown to the log. Page events reach it through the installed
 * listeners and render errors through the boundary; both end in `logPageError`, which calls the
 * mocked bridge. The bridge and a silenced `console.error` are set up before each test and taken
 * away after it, while the window listeners stay, since nothing removes them.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ErrorBoundary } from './ErrorBoundary'
import { installErrorSink, logPageError } from './sink'

const log = vi.fn<(level: string, text: string) => void>()

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  window.veskoAPI = { logRenderer: log }
})
afterEach(() => {
  cleanup()
  // `log` is shared by the whole file, so calls left in it would count in the next test.
  log.mockReset()
  vi.restoreAllMocks()
  delete window.veskoAPI
})

const act = (name: string) => document.querySelector<HTMLElement>(`[data-act="${name}"]`)!

it('logs each uncaught error and rejection once, however often the sink is installed', () => {
  installErrorSink()
  installErrorSink()

  // A plain event with a `reason` will do, as the listener reads nothing else from it.
  const rejection = (reason: unknown) => Object.assign(new Event('unhandledrejection'), { reason })
  const circular: { self?: unknown } = {}
  circular.self = circular
  const cases: [Event, string][] = [
    [new ErrorEvent('error', { error: new Error('坏了') }), '[window.onerror] 坏了'],
    [new ErrorEvent('error', { message: '只有文字' }), '[window.onerror] 只有文字'],
    [new ErrorEvent('error'), '[window.onerror] 未知错误'],
    [rejection(new Error('没连上')), '[unhandledrejection] 没连上'],
    [rejection('一句话'), '[unhandledrejection] 一句话'],
    [rejection({ code: 7 }), '[unhandledrejection] {"code":7}'],
    [rejection(circular), '[unhandledrejection] [object Object]'],
  ]
  for (const [event, line] of cases) {
    log.mockClear()
    window.dispatchEvent(event)
    // Comparing the whole list of calls is what shows a second set of listeners: it would log the
    // line twice. Only the first line is compared, since stacks follow it.
    expect(log.mock.calls.map(([level, text]) => [level, text.split('\n')[0]])).toEqual([['error', line]])
  }
})

it('never fails over a bridge that is missing or broken', () => {
  window.veskoAPI = {
    logRenderer: () => {
      throw new Error('closed')
    },
  }
  logPageError('ui', new Error('x'), '')
  delete window.veskoAPI
  logPageError('ui', null, '')
  // The console is written to after the `try`, so both the throwing bridge and the absent one
  // still get there.
  expect(console.error).toHaveBeenCalledTimes(2)
})

it('shows the error, cuts its stack, and starts the screen afresh on retry', () => {
  const error = new Error('读不出来')
  error.stack = 'x'.repeat(5000)
  let broken = true
  const Screen = () => {
    if (broken) throw error
    return <p>好了</p>
  }
  render(
    <ErrorBoundary where="主界面">
      <Screen />
    </ErrorBoundary>,
  )
  expect(act('err-msg').textContent).toBe('读不出来')
  expect(act('err-stack').textContent).toHaveLength(4000)
  expect(log).toHaveBeenCalledTimes(1)
  expect(log.mock.calls[0]![1]).toMatch(/^\[主界面\] 读不出来\nx{5000}\n\s+at Screen/)

  fireEvent.click(act('err-retry'))
  // The screen is still broken, so the retry clears the boundary, the child throws again and a
  // second entry is logged.
  expect(log).toHaveBeenCalledTimes(2)
  broken = false
  fireEvent.click(act('err-retry'))
  expect(screen.getByText('好了')).toBeTruthy()
})

it('lets a block show its own note, also for a thrown null', () => {
  let broken = true
  const Block = () => {
    if (broken) throw null
    return <p>好了</p>
  }
  render(
    <ErrorBoundary
      fallback={(error, reset) => <button onClick={reset}>这一题没显示出来 {String(error)}</button>}
    >
      <Block />
    </ErrorBoundary>,
  )
  broken = false
  fireEvent.click(screen.getByText('这一题没显示出来 null'))
  expect(screen.getByText('好了')).toBeTruthy()
})
