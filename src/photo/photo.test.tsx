/*
 * Checks the undo history, the conversion of boxes into photo pixels, and how the photo stage
 * keeps or drops its place. The first tests call plain functions; the later ones render the stage
 * and find its parts by their `data-act` marks, so renaming a mark breaks them. Rendering again
 * with other photos stands for a host whose list changes.
 */
import { cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { cutOut, pixelBox } from './cutOut'
import { addEdit, canUndo, NO_EDITS, redo, undo } from './edits'
import { PhotoStage } from './PhotoStage'

// The marks are searched in the whole document, so a stage left over from the test before would be
// found first.
afterEach(cleanup)

it('holds eight steps back and forth, and forgets what was undone when something new is painted', () => {
  const area = (x: number) => ({ kind: 'area', x, y: 0, w: 9, h: 9 }) as const
  // Nine edits are one more than the depth of eight: `fixed` becomes 9 - 8 = 1, and the first
  // can't be undone any more.
  let edits = [...'123456789'].reduce((now, x) => addEdit(now, area(Number(x))), NO_EDITS)
  // The ninth call finds nothing it may undo and returns the edits unchanged.
  for (let i = 0; i < 9; i++) edits = undo(edits)
  expect([edits.done, canUndo(edits), edits.undone.length]).toEqual([[area(1)], false, 8])
  edits = redo(edits)
  expect(edits.done).toEqual([area(1), area(2)])
  // The new edit empties the undone ones, so the `redo` after it has nothing to add.
  expect(redo(addEdit(edits, area(5))).done).toEqual([area(1), area(2), area(5)])
})

// A portrait photo in the middle of a wide window, at a tenth of its size.
const place = { x: 100, y: 50, w: 400, h: 400 }
/**
 * Fitted into 400 by 400 it is shown 300 by 400, from x 150 to 450 and y 50 to 450.
 */
const photo = { w: 3000, h: 4000 }
// One screen pixel is ten of the photo. The first box starts 50 right of the photo's edge and 100
// below its top, hence 500 and 1000. The next two hang over a corner and lose what lies outside.
// The last ends at x 141, left of the photo, and cuts out nothing.
it.each([
  [
    { x: 200, y: 150, w: 100, h: 50 },
    { x: 500, y: 1000, w: 1000, h: 500 },
  ],
  [
    { x: 0, y: 0, w: 250, h: 100 },
    { x: 0, y: 0, w: 1000, h: 500 },
  ],
  [
    { x: 440, y: 440, w: 100, h: 100 },
    { x: 2900, y: 3900, w: 100, h: 100 },
  ],
  [{ x: 101, y: 60, w: 40, h: 200 }, undefined],
])('the box %o cuts out %o', (box, part) => expect(cutOut(box, place, photo)).toEqual(part))

// Half of 1001 rounds up to 501 for the left edge and for the width; together they would reach
// 1002, so the width is held to 500.
it('a box up to the edge stays inside a photo of odd size', () =>
  expect(pixelBox({ x: 0.5, y: 0, w: 0.5, h: 1 }, { w: 1001, h: 7 })).toEqual({ x: 501, y: 0, w: 500, h: 7 }))

// Zooming in before paging is what gives the 100% its meaning: it shows that paging resets the
// view.
it('pages through its photos and begins anew with others', () => {
  const list = (...names: string[]) => names.map((name) => ({ src: `${name}.jpg` }))
  const { rerender } = render(<PhotoStage photos={list('a', 'b')} />)
  const act = (name: string) => document.querySelector<HTMLButtonElement>(`[data-act=wm-stage-${name}]`)!
  fireEvent.click(act('in'))
  fireEvent.click(act('next'))
  expect([act('idx').textContent, act('zoom').textContent, act('next').disabled]).toEqual([
    '2 / 2',
    '100%',
    true,
  ])
  expect(act('img').getAttribute('src')).toBe('appimg://b.jpg')
  // After a turn its host names the same photo by a new address.
  rerender(<PhotoStage photos={[{ src: 'appimg://a.jpg' }, { src: 'appimg://b.jpg?r=7' }]} />)
  expect(act('idx').textContent).toBe('2 / 2')
  // Other names, so the place goes back to the first photo although the list is as long as before.
  rerender(<PhotoStage photos={list('c', 'd')} />)
  expect([act('idx').textContent, act('img').getAttribute('src')]).toEqual(['1 / 2', 'appimg://c.jpg'])
  rerender(<PhotoStage photos={[]} />)
  expect([act('bar'), act('empty').textContent]).toEqual([null, '这份作业没有留下作答照片。'])
})

it('begins with the photo that matters, while it is there', () => {
  const photos = ['a', 'b', 'c'].map((name) => ({ src: `appimg://${name}.jpg` }))
  const { rerender } = render(<PhotoStage photos={photos} first="c.jpg" />)
  const shown = () => document.querySelector('[data-act=wm-stage-idx]')?.textContent
  expect(shown()).toBe('3 / 3')
  // With c.jpg gone the list is a new one and `first` isn't found in it, so the stage starts at
  // the first photo.
  rerender(<PhotoStage photos={photos.slice(0, 2)} first="c.jpg" />)
  expect(shown()).toBe('1 / 2')
})
