/*
 * Takes a component that is loaded on first showing through success and failure. Each test renders
 * twice from one `late` wrapper, because the loaded code is remembered there and not in a rendered
 * copy.
 */
import { render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { ErrorBoundary } from './errors/ErrorBoundary'
import { late } from './late'

it('shows what stands in for a view until its code has come, and the view at once from then on', async () => {
  const load = vi.fn(() => Promise.resolve(({ text }: { text: string }) => <p>{text}</p>))
  const View = late(load)
  render(<View text="第一次" meanwhile="加载中" />)
  expect(screen.getByText('加载中')).toBeTruthy()
  await screen.findByText('第一次')
  render(<View text="第二次" meanwhile="加载中" />)
  // Nothing is awaited here: the new copy starts with the component already loaded.
  expect(screen.getByText('第二次')).toBeTruthy()
  expect(load).toHaveBeenCalledOnce()
})

it('raises a failure where the view belongs, and tries again for the next one', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Only the first load is rejected, and a failed load leaves nothing remembered, so the second
  // copy loads anew.
  const load = vi.fn(() => Promise.resolve(() => <p>来了</p>)).mockRejectedValueOnce(new Error('文件不见了'))
  const View = late(load)
  const screens = (
    <ErrorBoundary where="弹窗">
      <View />
    </ErrorBoundary>
  )
  render(screens)
  await screen.findByText('文件不见了')
  render(screens)
  await screen.findByText('来了')
})
