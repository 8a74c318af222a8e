/*
 * Exercises the controls in a rendered DOM, mostly where focus, typing and outside changes meet.
 * Controlled fields are tested in two ways: small components such as `Cost` and `List` hold the
 * value like a real parent, while elsewhere a bare mock receives the reports and `rerender` plays
 * the parent's answer. Lists such as `given` record reports in order, so a surplus one fails a
 * test as well as a missing one.
 */
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { readDay } from '../../../common/time/days'
import { Button } from './Button'
import { Calendar } from './Calendar'
import { Card, CardTitle } from './Card'
import { DateField } from './DateField'
import { NumberField } from './NumberField'
import { SearchField } from './SearchField'
import { TextArea } from './TextArea'
import { useNote } from './useTimed'

afterEach(() => {
  // Takes the rendered trees out of the document, so that queries in the next test don't find old
  // elements. Real timers come back here even if the test that faked them fails halfway.
  cleanup()
  vi.useRealTimers()
})

it('a busy button takes no press but keeps the focus', () => {
  const press = vi.fn()
  const { rerender } = render(<Button onClick={press}>保存</Button>)
  const button = screen.getByRole('button')
  button.focus()
  rerender(
    <Button busy onClick={press}>
      保存中…
    </Button>,
  )
  // `rerender` updates the same element, so `button` still is the one on the page.
  fireEvent.click(button)
  expect(press).not.toHaveBeenCalled()
  expect(document.activeElement).toBe(button)
})

it('a card leaves the presses of its buttons to them', () => {
  const pick = vi.fn()
  render(
    <Card onPick={pick}>
      <CardTitle>数学</CardTitle>
      <p>5 张图</p>
      <button>
        <b>删除</b>
      </button>
    </Card>,
  )
  // The press lands on the `b` inside the button, so a card that looked only at the event's direct
  // target would take it for its own.
  fireEvent.click(screen.getByText('删除'))
  expect(pick).not.toHaveBeenCalled()
  fireEvent.click(screen.getByText('5 张图'))
  fireEvent.click(screen.getByRole('button', { name: '数学' }))
  // One pick from the plain text and one from the title. If the title's click were also counted by
  // the card around it, this would be 3.
  expect(pick).toHaveBeenCalledTimes(2)

  fireEvent.pointerDown(screen.getByText('5 张图'))
  // Text selected between press and click stands for a drag across the card, which must not count
  // as a pick. `detail: 1` makes the click look like one from a pointer; a keyboard click has 0.
  getSelection()?.selectAllChildren(screen.getByText('5 张图'))
  fireEvent.click(screen.getByText('5 张图'), { detail: 1 })
  expect(pick).toHaveBeenCalledTimes(2)
  // The old selection hasn't been removed by the test, so one that was there before the press must
  // not block a pick.
  fireEvent.pointerDown(screen.getByText('5 张图'))
  fireEvent.click(screen.getByText('5 张图'), { detail: 1 })
  expect(pick).toHaveBeenCalledTimes(3)
  // The selection belongs to the document and isn't part of what `cleanup` unmounts.
  getSelection()?.removeAllRanges()
})

it('a field keeps the cursor while its error comes and goes', () => {
  const { rerender } = render(<TextArea error="" />)
  const field = screen.getByRole('textbox')
  field.focus()
  // The message appears and goes again around the same textarea. If the frame changed its
  // structure for it, React would mount a new element and the focus would be lost.
  for (const error of ['这里还是空的', '']) {
    rerender(<TextArea error={error} />)
    expect(document.activeElement).toBe(field)
  }
})

it('a number field only hands out numbers within its limits', () => {
  const given: number[] = []
  const Cost = () => {
    const [value, setValue] = useState(10)
    return (
      <NumberField
        aria-label="价"
        min={1}
        max={999}
        value={value}
        onValue={(next) => {
          given.push(next)
          setValue(next)
        }}
      />
    )
  }
  render(<Cost />)
  const field = screen.getByLabelText<HTMLInputElement>('价')
  const type = (value: string) => fireEvent.change(field, { target: { value } })
  type('')
  // The field may stand empty while it is being edited, without being refilled from the value of
  // 10.
  expect(field.value).toBe('')
  type('25')
  type('2500')
  fireEvent.blur(field)
  type('')
  fireEvent.blur(field)
  fireEvent.click(screen.getByLabelText('减少'))
  // Emptying reports nothing, 25 goes out as it is, and 2500 ends as the limit 999. Leaving the
  // emptied field adds no report and keeps 999, from which one step down gives 998.
  expect(given).toEqual([25, 999, 998])
  expect(field.value).toBe('998')
})

it('a number field that may be empty stays so', () => {
  const onValue = vi.fn()
  const { rerender } = render(<NumberField aria-label="价" empty={0} min={1} value={7} onValue={onValue} />)
  const field = screen.getByLabelText<HTMLInputElement>('价')
  fireEvent.change(field, { target: { value: '' } })
  expect(onValue).toHaveBeenCalledExactlyOnceWith(0)
  // Plays the parent that accepted the 0. Leaving the field must then neither show that 0 nor
  // raise it to the `min` of 1.
  rerender(<NumberField aria-label="价" empty={0} min={1} value={0} onValue={onValue} />)
  fireEvent.blur(field)
  expect(field.value).toBe('')
})

// Separators, missing leading zeros and spaces around the text are tolerated. 2026-02-30 and
// 2026-13-01 have the right shape but name no real day, so shape alone isn't enough to be
// accepted.
it.each([
  ['2026-12-24', '2026-12-24'],
  ['2026/3/5', '2026-03-05'],
  ['2026年3月5日', '2026-03-05'],
  [' 20260305 ', '2026-03-05'],
  ['2026-02-30', ''],
  ['2026-13-01', ''],
  ['昨天', ''],
])('the typed date "%s" reads as "%s"', (text, day) => expect(readDay(text)).toBe(day))

it('a date field takes whole dates at once, looser ones on leaving, and drops the rest', () => {
  const onDay = vi.fn()
  render(<DateField aria-label="起始日期" value="2026-12-01" onValue={onDay} />)
  const field = screen.getByLabelText<HTMLInputElement>('起始日期')
  const type = (value: string) => fireEvent.change(field, { target: { value } })
  // Could still become 2026-12-12, so reporting it now would hand out a day nobody meant.
  type('2026-12-1')
  expect(onDay).not.toHaveBeenCalled()
  type('2026-12-12')
  type('')
  type('2026/3/5')
  fireEvent.blur(field)
  type('2026-')
  fireEvent.blur(field)
  // The looser 2026/3/5 is reported only once, in its full form after the blur, and the unfinished
  // "2026-" never.
  expect(onDay.mock.calls).toEqual([['2026-12-12'], [''], ['2026-03-05']])
  // The mock doesn't change `value`, so dropping the unreadable text brings back the date that was
  // passed in.
  expect(field.value).toBe('2026-12-01')
})

it('a calendar marks its days, pages without picking, and follows the selected day', () => {
  const pick = vi.fn()
  const marks = [
    { date: '2026-12-09', allDone: true },
    { date: '2026-12-10', allDone: false },
  ]
  const { rerender } = render(<Calendar value="2026-12-24" onValue={pick} marks={marks} />)
  // Searches the document anew on each call, so it finds the cells of the month that is shown at
  // that moment.
  const day = (date: string) => document.querySelector<HTMLElement>(`[data-date="${date}"]`)!
  // Six weeks of seven days, which means that days of the neighbouring months are among them.
  expect(document.querySelectorAll('[data-act=dp-day]')).toHaveLength(42)
  expect(day('2026-12-09').title).toBe('2026-12-09（周三） · 作业全部完成')
  expect(day('2026-12-10').title).toBe('2026-12-10（周四） · 有未完成作业')
  expect(day('2026-12-11').title).toBe('2026-12-11（周五）')

  fireEvent.click(screen.getByTitle('下个月'))
  expect(screen.getByText('2027 年 1 月')).toBeTruthy()
  expect(pick).not.toHaveBeenCalled()
  // The last day of the month, so that the arrow key has to carry the focus over into February.
  day('2027-01-31').focus()
  fireEvent.keyDown(day('2027-01-31'), { key: 'ArrowRight' })
  expect(document.activeElement).toBe(day('2027-02-01'))
  fireEvent.click(day('2027-02-01'))
  expect(pick).toHaveBeenCalledExactlyOnceWith('2027-02-01')

  // A new value from outside must turn the page, even though the calendar was paged elsewhere by
  // hand.
  rerender(<Calendar value="2025-02-28" onValue={pick} />)
  expect(screen.getByText('2025 年 2 月')).toBeTruthy()
})

it('a note shown again stays its whole time', () => {
  vi.useFakeTimers()
  const { result } = renderHook(() => useNote())
  // Reads `result.current` at the time of the call, and `act` applies the state change before the
  // next check.
  const show = () => act(() => result.current[1]('已保存'))
  const wait = (time: number) =>
    act(() => {
      vi.advanceTimersByTime(time)
    })
  show()
  wait(5000)
  // Shown again after 5000 ms, the note has to start its 6000 ms afresh. A first timer left
  // running would remove it 1000 ms into the next wait; instead it lasts through 5999 and goes
  // with the last millisecond.
  show()
  wait(5999)
  expect(result.current[0]).toBe('已保存')
  wait(1)
  expect(result.current[0]).toBeNull()
})

it('a search waits for the end of a composition', () => {
  const given: string[] = []
  const enter = vi.fn()
  const List = () => {
    const [value, setValue] = useState('')
    return (
      <SearchField
        aria-label="搜索"
        value={value}
        onEnter={enter}
        onValue={(text) => {
          given.push(text)
          setValue(text)
        }}
      />
    )
  }
  render(<List />)
  const field = screen.getByLabelText<HTMLInputElement>('搜索')
  fireEvent.compositionStart(field)
  fireEvent.input(field, { target: { value: 'shu' }, isComposing: true })
  expect(field.value).toBe('shu')
  // This Enter belongs to the input method, so it must not start a search.
  fireEvent.keyDown(field, { key: 'Enter', isComposing: true })
  fireEvent.input(field, { target: { value: '数' }, isComposing: true })
  fireEvent.compositionEnd(field)
  // The field showed "shu" all along, yet only the text standing there when the composition ended
  // was reported, and just once.
  expect([given, enter.mock.calls.length, field.value]).toEqual([['数'], 0, '数'])
  fireEvent.keyDown(field, { key: 'Enter' })
  expect(enter).toHaveBeenCalledExactlyOnceWith('数')
  // Escape empties the field before it closes what lies around it.
  const passes = () => fireEvent.keyDown(field, { key: 'Escape' })
  // `fireEvent` returns false when a handler prevented the default. The first Escape is used up by
  // emptying the field; the second finds it empty and passes on. The array is evaluated from left
  // to right, so the value is read between the two.
  expect([passes(), field.value, passes()]).toEqual([false, '', true])
})
