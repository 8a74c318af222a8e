/*
 * Drives the picture view by buttons, double clicks, a mouse drag and a pinch, and reads the
 * outcome from the `transform` of the image. A second test follows a saved copy to the note that
 * names its path.
 */
import { act, cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { ImageStage } from './ImageStage'

const bar = (name: string) => document.querySelector<HTMLButtonElement>(`[data-act="fs-${name}"]`)!
const picture = () => document.querySelector('img')!
const moved = () => picture().style.transform

afterEach(() => {
  cleanup()
  fakeBridge(null)
})

it('zooms within its ends, and turns back to the fitted picture', () => {
  render(<ImageStage src="data:image/png;base64,AAAA" onClose={() => {}} />)
  expect(bar('fit').disabled).toBe(true)
  // Twenty presses are enough to reach the upper end, where the scale must stay at 12.
  for (let press = 0; press < 20; press++) fireEvent.click(bar('zoom-in'))
  expect(moved()).toBe('translate(0px, 0px) scale(12)')
  fireEvent.doubleClick(picture())
  expect(bar('fit').disabled).toBe(true)
  fireEvent.doubleClick(picture())
  expect(moved()).toBe('translate(0px, 0px) scale(2)')

  const stage = picture().parentElement!
  // Gives the stage a size with its centre at (400, 300), from which the points below are
  // measured.
  stage.getBoundingClientRect = () => ({ left: 0, top: 0, width: 800, height: 600 }) as DOMRect
  fireEvent.pointerDown(picture(), { pointerId: 1, clientX: 400, clientY: 300 })
  fireEvent.pointerMove(window, { pointerId: 1, clientX: 430, clientY: 280 })
  fireEvent.pointerUp(window, { pointerId: 1 })
  // Comes after the release, so it must no longer move the picture.
  fireEvent.pointerMove(window, { pointerId: 1, clientX: 0, clientY: 0 })
  expect(moved()).toBe('translate(30px, -20px) scale(2)')

  const finger = (id: number, x: number) => ({
    pointerId: id,
    pointerType: 'touch',
    clientX: x,
    clientY: 300,
  })
  fireEvent.click(bar('fit'))
  fireEvent.pointerDown(picture(), finger(1, 300))
  fireEvent.pointerDown(picture(), finger(2, 500))
  // The fingers go from 200 to 400 apart, which doubles the scale, and their middle moves 100 to
  // the right of the centre. Zooming about that middle gives x = 100 - 2 * 100 = -100.
  fireEvent.pointerMove(window, finger(2, 700))
  expect(moved()).toBe('translate(-100px, 0px) scale(2)')
  fireEvent.pointerUp(window, finger(2, 700))
  // The finger that is left drags on from where the pinch ended: 300 to 310 turns -100 into -90.
  fireEvent.pointerMove(window, finger(1, 310))
  expect(moved()).toBe('translate(-90px, 0px) scale(2)')
})

it('says where the copy went', async () => {
  const saveFile = vi.fn().mockResolvedValue({ ok: true, path: 'D:\\作业\\第3题.png' })
  fakeBridge({ saveFile })
  render(<ImageStage src="data:image/png;base64,AAAA" alt="第3题" onClose={() => {}} />)
  // The async `act` lets the promise of `saveFile` settle, so that the note is there to be read.
  await act(async () => fireEvent.click(bar('download')))
  expect(bar('dl-note').textContent).toBe('已保存到 D:\\作业\\第3题.png')
})
