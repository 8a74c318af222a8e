/*
 * Opens an overlay whose code has not come yet and checks that a cover lies over the page and
 * swallows Enter until the view arrives.
 */
import { render } from '@testing-library/react'
import { expect, it } from 'vitest'
import { late } from '../ui/late'
import { openOverlay } from '../window/overlays'
import { OverlayLayer } from './OverlayLayer'

it('covers the page while the code of a window is on its way, so that a double click opens one', async () => {
  let arrive = (_view: () => React.ReactNode) => {}
  // The test holds the resolve function, so the code arrives exactly when arrive is called.
  const Camera = late(() => new Promise<() => React.ReactNode>((resolve) => (arrive = resolve)))
  openOverlay(Camera, {})
  const { container, findByText } = render(<OverlayLayer />)
  expect(container.querySelectorAll('div')).toHaveLength(1)
  // Without cancelable, preventDefault would have no effect and defaultPrevented would stay false.
  const press = new KeyboardEvent('keydown', { key: 'Enter', cancelable: true })
  window.dispatchEvent(press)
  expect(press.defaultPrevented).toBe(true)
  arrive(() => <p>取景</p>)
  await findByText('取景')
  expect(container.querySelectorAll('div')).toHaveLength(0)
})
