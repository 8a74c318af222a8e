/*
 * Proves that a layer taken off the page stops answering Escape in the same commit that removes
 * it. Two layers of equal level are drawn with a plain root, the upper one is removed, and the key
 * press comes from a mutation observer, before any later task can run. Only the lower layer may
 * then close.
 */
import { createRoot } from 'react-dom/client'
import { expect, it, vi } from 'vitest'
import { useEscape } from './useEscape'

function Layer({ name, onClose }: { name: string; onClose: () => void }) {
  useEscape(onClose, 'modal')
  return <p>{name}</p>
}

it('gives the key to what is still there, in the very moment in which the layer above is gone', async () => {
  // As in the window, where what is drawn is not awaited.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false)
  const closed: string[] = []
  const layers = (edited: boolean) => (
    <>
      <Layer name="list" onClose={() => closed.push('list')} />
      {edited && <Layer name="dialog" onClose={() => closed.push('dialog')} />}
    </>
  )
  const page = document.createElement('div')
  const root = createRoot(page)
  root.render(layers(true))
  await vi.waitFor(() => expect(page.textContent).toBe('listdialog'))
  // Saving ends some time after the press that began it.
  await new Promise((resolve) => setTimeout(resolve, 20))
  await new Promise<void>((resolve) => {
    // Observers are called in a microtask right after the change, so a clean-up left to a passive
    // effect could still have "dialog" on top here.
    new MutationObserver(() => {
      window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
      resolve()
    }).observe(page, { childList: true })
    root.render(layers(false))
  })
  expect(closed).toEqual(['list'])
  root.unmount()
  vi.unstubAllGlobals()
})
