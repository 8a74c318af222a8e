/*
 * Checks that both ways to open a viewer share one list of overlays.
 */
import { expect, it } from 'vitest'
import { useOverlays } from '../window/overlays'
import { openFullscreenViewer, openViewer } from './open'

it('opens a thing once, however often its button is pressed', () => {
  openFullscreenViewer('html', '<h1>讲评</h1>')
  openViewer({ kind: 'image', src: 'appimg://a.png' })
  openFullscreenViewer('html', '<h1>讲评</h1>')
  // The repeated page adds no third key and stays first.
  expect(useOverlays.getState().list.map(({ key }) => key)).toEqual([
    'viewer:<h1>讲评</h1>',
    'viewer:appimg://a.png',
  ])
})
