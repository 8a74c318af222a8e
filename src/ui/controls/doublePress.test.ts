/*
 * Sends mouse, key and pointer events to elements made on the spot and checks which of them get
 * past the window listeners of `installDoublePress`, and what `pressesOf` counts. The state of
 * both outlives a test, so the tests that click start with a press of detail 1, which replaces the
 * remembered control. Until the last test no pointerdown is sent, so the own count stays at 1 and
 * `detail` alone decides.
 */
import { fireEvent } from '@testing-library/react'
import { beforeAll, expect, test, vi } from 'vitest'
import { installDoublePress } from './doublePress'
import { pressesOf } from './single'

// Once for the file: another call would add a second set of window listeners.
beforeAll(installDoublePress)

test('the second press of a double click presses no other button than the first', () => {
  const pressed = vi.fn()
  const button = (act: string) => {
    const made = document.body.appendChild(document.createElement('button'))
    made.dataset.act = act
    made.onclick = () => pressed(act)
    return made
  }
  // The mousedown has to come first, since it decides whether the press strayed; the click only
  // reads that.
  const press = (at: Element, detail: number) => {
    fireEvent.mouseDown(at, { detail })
    fireEvent.click(at, { detail })
  }
  press(button('start'), 1)
  const opened = button('stop')
  opened.ondblclick = () => pressed('twice')
  press(opened, 2)
  // Still stopped by the verdict of the last mousedown, so 'twice' is missing from the list below.
  fireEvent.dblClick(opened, { detail: 2 })
  press(button('next'), 1)
  // A new element, but with the same name and likewise outside a dialog, so it passes as the same
  // control drawn anew.
  press(button('next'), 2)
  press(button('stop'), 1)
  const changing = button('send')
  press(changing, 1)
  // The handler keeps the act it was made with, so a press let through here would show as a second
  // 'send'.
  changing.dataset.act = 'cancel'
  press(changing, 2)
  const fold = button('fold')
  fold.ariaExpanded = 'false'
  press(fold, 1)
  fold.ariaExpanded = 'true'
  press(fold, 2)
  const talk = button('talk')
  talk.textContent = '说一句'
  press(talk, 1)
  talk.textContent = '停止'
  press(talk, 2)
  const dialog = document.body.appendChild(document.createElement('div'))
  dialog.role = 'dialog'
  const close = button('close')
  dialog.append(close)
  press(close, 1)
  dialog.remove()
  // Both are named alike, but the first was pressed inside a dialog and this one lies in none.
  press(button('close'), 2)
  // A press marks no word below what it closed; a double click on a text does.
  press(button('last'), 1)
  expect(fireEvent.mouseDown(document.body, { detail: 2 })).toBe(false)
  press(document.body, 1)
  expect(fireEvent.mouseDown(document.body, { detail: 2 })).toBe(true)
  expect(pressed.mock.calls.flat()).toEqual([
    'start',
    'next',
    'next',
    'stop',
    'send',
    'fold',
    'talk',
    'close',
    'last',
  ])
})

test('a double click on a box or its label ticks it, the next press unticks it', () => {
  const label = document.body.appendChild(document.createElement('label'))
  const box = label.appendChild(document.createElement('input'))
  box.type = 'checkbox'
  for (const at of [label, box]) {
    box.checked = false
    // The first press finds the name 'false' and ticks; the second finds 'true', counts as strayed
    // and leaves the tick.
    for (const [detail, checked] of [
      [1, true],
      [2, true],
      [1, false],
    ] as const) {
      fireEvent.mouseDown(at, { detail })
      fireEvent.click(at, { detail })
      expect(box.checked).toBe(checked)
    }
  }
})

test('boxes below each other are ticked as quickly as a finger taps them', () => {
  document.body.innerHTML = ['map', 'preview', 'practice']
    .map((act) => `<input type="checkbox" data-act="${act}">`)
    .join('')
  const boxes = [...document.querySelectorAll('input')]
  boxes.forEach((box, i) => {
    // The count rises across the boxes, yet each is still unticked when pressed, so its name
    // 'false' matches the first.
    fireEvent.mouseDown(box, { detail: i + 1 })
    fireEvent.click(box, { detail: i + 1 })
  })
  expect(boxes.map(({ checked }) => checked)).toEqual([true, true, true])
})

test('a held Enter presses no button, the next one does', () => {
  const button = document.body.appendChild(document.createElement('button'))
  expect(fireEvent.keyDown(button, { key: 'Enter', repeat: true })).toBe(false)
  expect(fireEvent.keyDown(button, { key: 'Enter' })).toBe(true)
  expect(fireEvent.keyDown(document.body, { key: 'Enter', repeat: true })).toBe(true)
})

test('a child’s hand moves between the halves of a double click', () => {
  const button = document.body.appendChild(document.createElement('button'))
  let now = 10_000
  let x = 100
  /** Counted by the browser as a first press each time, for the mouse has moved. */
  const press = (after: number, by: number, how?: PointerEventInit) => {
    const down = new PointerEvent('pointerdown', { clientX: (x += by), bubbles: true, ...how })
    // An event's `timeStamp` can't be set through its constructor.
    Object.defineProperty(down, 'timeStamp', { value: (now += after) })
    button.dispatchEvent(down)
    return pressesOf({ detail: 1 })
  }
  expect(press(0, 0)).toBe(1)
  // Distances count from the press before: 4 and 12 pixels both lie above 2 and within 12.
  expect([press(200, 4), press(200, -12)]).toEqual([2, 3])
  expect(pressesOf({ detail: 0 }), 'a key').toBe(0)
  expect(press(600, 4), 'later').toBe(1)
  expect(press(200, 30), 'elsewhere').toBe(1)
  expect(press(200, 4, { button: 2 }), 'by the other button').toBe(1)
  const finger = { pointerType: 'touch' }
  // A touch may move up to 40 pixels: 38 counts on, 80 starts again at 1.
  expect([press(600, 0, finger), press(200, 38, finger), press(200, 80, finger)], 'a finger').toEqual([
    1, 2, 1,
  ])
})
