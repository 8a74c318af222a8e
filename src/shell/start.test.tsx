import { act } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { mount } from '../mount'
import { screenFor } from './screenFor'

// The rooms fetch their code ahead, which would still be on its way when the test has ended.
vi.mock('./rooms', () => ({ ROOMS: {} }))

it.each([
  ['', '主界面', null],
  ['?readonly=true&history=2026-03-05', '主界面', null],
  ['?camwin=1&readonly=1', '摄像头小窗', null],
  ['?readonly=1&history=2026-03-05', '历史只读窗口', '2026-03-05'],
  ['?readonly=1&history=', '历史只读窗口', '2026-12-24'],
  ['?readonly=1', '历史只读窗口', '2026-12-24'],
])('the address "%s" opens %s', async (search, where, date) => {
  vi.useFakeTimers({ now: new Date(2026, 11, 24, 0, 30), toFake: ['Date'] })
  const screen = await screenFor(search)
  vi.useRealTimers()
  expect(screen.where).toBe(where)
  if (date) expect(screen.initialDate).toBe(date)
})

it('keeps the boot screen until a screen is there, and reports one that cannot be loaded', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  document.body.innerHTML = '<div id="boot"></div><div id="root"></div>'
  let fail!: (error: Error) => void
  const mounted = mount(new Promise((_, reject) => (fail = reject)))
  expect(document.getElementById('boot')).not.toBeNull()
  expect(window.__errSinkOn).toBe(true)
  await act(async () => {
    fail(new Error('文件不见了'))
    await mounted
  })
  expect(document.getElementById('boot')).toBeNull()
  expect(document.querySelector('[data-act=err-msg]')?.textContent).toBe('文件不见了')
  expect(document.querySelectorAll('#katex-global-css')).toHaveLength(1)
})
