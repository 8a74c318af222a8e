/*
 * Exercises the bar over selected text together with the hook that finds the selection and the
 * helper that copies it. Some tests hand the bar a fixed target and watch its buttons; others
 * render a small page, make a real document selection and fire the events that end it. Timers are
 * faked so that delayed closing can be stepped through, and the bridge is replaced in the tests
 * whose buttons need it, then removed after each test.
 */
import { act, cleanup, fireEvent, render } from '@testing-library/react'
import { useRef } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { getChatSessions } from '../conversation/sessions'
import { copyText } from './copyText'
import { capSelectionText, SelectionBar, useTextSelection } from './SelectionBar'

const find = (name: string) => document.querySelector<HTMLElement>(`[data-act="${name}"]`)
/**
 * The async act lets promises started by the click settle, so the next line sees their outcome.
 */
const press = (name: string) => act(async () => void fireEvent.click(find(name)!))
const target = { text: '密度是单位体积的质量', x: 400, y: 300 }
const onClose = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  onClose.mockReset()
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  fakeBridge(null)
})

// The cap is 1500 characters. A text of exactly that length is returned whole. A stop at index
// 1199 lies past the half, 750, so the text is cut after it, at 1200. A stop at index 599 would
// lose too much, so the full 1500 are kept and a stop is added, which makes 1501.
it.each([
  ['short', '。'.repeat(1500), 1500],
  ['a late stop', `${'a'.repeat(1199)}。${'b'.repeat(800)}`, 1200],
  ['an early stop', `${'a'.repeat(599)}。${'b'.repeat(1400)}`, 1501],
])('reads a text with %s', (_, text, length) => {
  const capped = capSelectionText(text)
  expect([capped.length, capped.at(-1)]).toEqual([length, '。'])
})

it('copies by the older way where the clipboard refuses', async () => {
  const writeText = vi.fn(() => Promise.reject(new Error('denied')))
  vi.stubGlobal('navigator', { clipboard: { writeText } })
  const execCommand = vi.fn(() => true)
  Object.assign(document, { execCommand })
  // Blank text is turned down before the clipboard is tried.
  expect(await copyText('  ')).toBe(false)
  expect(writeText).not.toHaveBeenCalled()
  expect(await copyText('密度')).toBe(true)
  execCommand.mockImplementation(() => {
    throw new Error('gone')
  })
  // With both ways failing the answer is false, and the helper's textarea must be gone from the
  // page even though the command threw.
  expect(await copyText('密度')).toBe(false)
  expect(document.querySelector('textarea')).toBeNull()
})

it('puts a text into the ask bag once and says what became of it', async () => {
  // The bag answers that it already holds the text, which counts as an outcome and not as a
  // failure.
  const addAskBagItem = vi.fn().mockResolvedValue({ dup: true })
  fakeBridge({ addAskBagItem })
  render(<SelectionBar target={target} bag={{ subject: '物理', source: '知识大纲' }} onClose={onClose} />)
  await press('sel-bag')
  // The second press finds the button no longer idle, so one call is all that reaches the bridge.
  await press('sel-bag')
  expect(addAskBagItem.mock.calls).toMatchObject([
    [{ text: target.text, subject: '物理', source: '知识大纲', state: 'open' }],
  ])
  expect(find('sel-bag')!.textContent).toBe('已在袋里')
  // This is the delay after which the bar closes itself once the outcome has been shown.
  vi.advanceTimersByTime(1100)
  expect(onClose).toHaveBeenCalledOnce()
})

it('deletes only what was asked about twice', async () => {
  const remove = { title: '删掉这条', onClick: vi.fn() }
  const { rerender } = render(<SelectionBar target={target} remove={remove} onClose={onClose} />)
  await press('sel-del')
  // Another text changes the bar's key, so the bar is mounted anew and the first press is
  // forgotten. The next press arms the button again, and the one after it deletes.
  rerender(<SelectionBar target={{ ...target, text: '另一条' }} remove={remove} onClose={onClose} />)
  await press('sel-del')
  expect(remove.onClick).not.toHaveBeenCalled()
  await press('sel-del')
  expect(remove.onClick).toHaveBeenCalledOnce()
})

it('closes by Escape and by a press elsewhere, and comes back for another text only', () => {
  // Supplies the rectangle that the hook places its target by.
  Range.prototype.getBoundingClientRect = () => ({ left: 10, top: 20, width: 100, height: 18 }) as DOMRect
  const Page = () => {
    const page = useRef<HTMLDivElement>(null)
    const { target, clear } = useTextSelection(page)
    return (
      <div ref={page}>
        <p id="text">密度</p>
        <SelectionBar target={target} onClose={clear} />
      </div>
    )
  }
  render(<Page />)
  // Selects the paragraph and releases the mouse, then tells whether the bar is there.
  const select = () => {
    getSelection()!.selectAllChildren(document.getElementById('text')!)
    fireEvent.mouseUp(document.body)
    return !!find('sel-bar')
  }
  expect(select()).toBe(true)
  fireEvent.keyDown(document.body, { key: 'Escape' })
  // Letting go of the key must not bring the bar back, although key releases can follow a
  // selection made by keyboard.
  fireEvent.keyUp(document.body, { key: 'Escape' })
  expect(find('sel-bar')).toBeNull()
  expect(select()).toBe(true)
  // A press on the bar itself is not a press elsewhere, so the bar has to outlast this one.
  fireEvent.pointerDown(find('sel-copy')!)
  // The menu of the right button copies what is selected, and Shift extends it.
  fireEvent.pointerDown(document.body, { button: 2 })
  fireEvent.pointerDown(document.body, { shiftKey: true })
  expect([find('sel-bar') !== null, String(getSelection())]).toEqual([true, '密度'])
  fireEvent.pointerDown(document.body)
  // The release that ends the closing press must not open the bar again.
  fireEvent.mouseUp(document.body)
  expect(find('sel-bar')).toBeNull()
})

it('asks before it takes the voice from another conversation', async () => {
  // A synthesis that does not finish keeps the reading going, so the voice is still held when the
  // test looks.
  fakeBridge({ synthesizeSpeech: () => new Promise(() => {}) })
  const { acquireVoice, releaseVoice, voiceHolder } = getChatSessions()
  // A call by another holder is what makes the bar ask before it reads.
  acquireVoice('chat', 'call')
  render(<SelectionBar target={target} onClose={onClose} />)
  await press('sel-speak')
  expect(find('sel-takeover')!.textContent).toContain('「当前对话」正在实时通话中')
  await press('sel-take-no')
  // Refusing leaves the call as the holder and takes the question away.
  expect([voiceHolder()?.key, find('sel-takeover')]).toEqual(['chat', null])
  await press('sel-speak')
  await press('sel-take-yes')
  expect(voiceHolder()).toEqual({ key: 'sel', mode: 'speak' })
  // Unmounting the bar in the middle of a reading has to free the voice.
  cleanup()
  expect(voiceHolder()).toBeNull()
  releaseVoice('chat')
})

it('sees what is selected inside its page, and nothing in a box or elsewhere', () => {
  // Gains an entry with each render, so the last one is the current target.
  const seen: (string | null)[] = []
  const Page = () => {
    const page = useRef<HTMLDivElement>(null)
    const { target } = useTextSelection(page)
    seen.push(target && `${target.text} ${target.x} ${target.y}`)
    // As the question column before it is first opened.
    expect(useTextSelection(useRef(null)).target).toBeNull()
    return (
      <>
        <div ref={page}>
          <p id="inside"> 密度 </p>
          <div contentEditable suppressContentEditableWarning id="box">
            草稿
          </div>
        </div>
        <p id="outside">别处</p>
      </>
    )
  }
  render(<Page />)
  // The middle of this rectangle would be 10 + 500 = 510, yet 250 is expected: for a selection
  // this wide the target stays nearer to its left edge.
  Range.prototype.getBoundingClientRect = () => ({ left: 10, top: 20, width: 1000, height: 18 }) as DOMRect
  const select = (id: string) => {
    getSelection()!.selectAllChildren(document.getElementById(id)!)
    fireEvent.mouseUp(document.body)
    return seen.at(-1)
  }
  expect(select('inside')).toBe('密度 250 20')
  expect(select('box')).toBeNull()
  expect(select('inside')).toBe('密度 250 20')
  expect(select('outside')).toBeNull()
  // A triple click on the last line.
  const [inside, outside] = ['inside', 'outside'].map((id) => document.getElementById(id)!)
  // The selection ends at offset 0 of the outside paragraph and so holds none of its text, which
  // is why it still counts as inside. It also runs across the editable box, whose text is
  // included, while a selection within the box alone gives no target.
  getSelection()!.setBaseAndExtent(inside!.firstChild!, 0, outside!, 0)
  fireEvent.mouseUp(document.body)
  expect(seen.at(-1)).toBe('密度 草稿 250 20')
  // Scrolling moves the text away from the measured place, so the target is dropped.
  fireEvent.scroll(document.body)
  expect(seen.at(-1)).toBeNull()
})
