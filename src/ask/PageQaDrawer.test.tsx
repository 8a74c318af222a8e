/*
 * Checks how the drawer brings together the box, the pictures, the focus and the voice, and how a
 * docked panel is dragged. The tests find elements by their `data-act` and look at what reaches
 * `onAsk` or is left on the screen. Unsent drafts are held outside the component under the
 * `voiceKey` and outlive an unmount, so several tests use a key of their own.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import type { ChatMessage } from '../conversation/messages'
import * as encode from '../images/encode'
import { getChatSessions } from '../conversation/sessions'
import { DockPanel } from '../ui/floating/DockPanel'
import { takeWithSaid } from './drafts'
import { fitMaterial } from './material'
import { PageQaDrawer, type PageQaDrawerProps } from './PageQaDrawer'

const material = fitMaterial({ key: 'map', label: '知识大纲', icon: '' }, '密度')
const onAsk = vi.fn()
const base: PageQaDrawerProps = {
  block: 'map',
  material,
  messages: [],
  running: false,
  error: undefined,
  canRetry: false,
  continuingId: undefined,
  onAsk,
  onStop: () => {},
}

beforeEach(() => {
  onAsk.mockReset()
  // Speech that never finishes being made keeps a reading in progress, so the voice stays held
  // until a test stops it or unmounts the drawer.
  fakeBridge({ synthesizeSpeech: () => new Promise(() => {}) })
})
afterEach(() => {
  cleanup()
  fakeBridge(null)
})

const find = (name: string) => document.querySelector<HTMLElement>(`[data-act="${name}"]`)
const press = (name: string) => fireEvent.click(find(name)!)
const box = () => find('kb-input') as HTMLTextAreaElement
const picture = (n: number) => ({ dataUrl: `data:image/png;base64,${n}`, nonce: n })

it('takes the focus when an answer has ended, but not out of a dialog above', () => {
  const view = (running: boolean) => (
    <>
      <PageQaDrawer {...base} running={running} />
      <div role="dialog">
        <button id="above" />
      </div>
    </>
  )
  const { rerender } = render(view(true))
  const above = document.getElementById('above')!
  above.focus()
  // The answer ends while the focus is in the dialog, and the box must not pull it over.
  rerender(view(false))
  expect(document.activeElement).toBe(above)
  // With nothing focused any more, the same change from running to ended brings the focus to the
  // box.
  above.blur()
  rerender(view(true))
  rerender(view(false))
  expect(document.activeElement).toBe(box())
})

it('sends what was pointed at and attached along with the question, once', () => {
  const prefill = { text: '讲讲这条', focus: '第 2 条', nonce: 1 }
  render(<PageQaDrawer {...base} prefill={prefill} injectedImage={picture(1)} />)
  // The handed text ends in a line break, so writing goes on below it; `send` trims the break off
  // before asking.
  expect(box().value).toBe('讲讲这条\n')
  press('kb-send')
  expect(onAsk).toHaveBeenLastCalledWith('讲讲这条', '第 2 条', [picture(1).dataUrl], { interrupt: false })
  fireEvent.change(box(), { target: { value: '还有呢' } })
  press('kb-send')
  // Focus and pictures went with the first question. The missing pictures arrive as undefined, not
  // as an empty list.
  expect(onAsk).toHaveBeenLastCalledWith('还有呢', undefined, undefined, { interrupt: false })
})

it('lets a marked sentence go along with a spoken question, also when nothing else waits in the box', () => {
  render(<PageQaDrawer {...base} voiceKey="kb:bag" prefill={{ text: '密度与体积无关', nonce: 1 }} />)
  expect(takeWithSaid('kb:bag', '为什么').text).toBe('密度与体积无关\n为什么')
})

it('keeps photos that come while earlier ones are still being made smaller', async () => {
  render(<PageQaDrawer {...base} />)
  const ready = new Map<string, () => void>()
  // Holds each photo back until the test lets it go. The key is the file's content, decoded from
  // its data URL, so the photos can be finished by name.
  vi.spyOn(encode, 'compressImage').mockImplementation(
    (url) => new Promise((done) => ready.set(atob(String(url).split(',')[1]!), () => done(String(url)))),
  )
  const files = document.querySelector('input[type=file]')!
  for (const name of ['first', 'second']) {
    fireEvent.change(files, { target: { files: [new File([name], `${name}.png`, { type: 'image/png' })] } })
  }
  await vi.waitFor(() => expect(ready.size).toBe(2))
  // Finishing in reverse order shows that `attach` adds to the draft as it is at that moment;
  // adding to the list of an earlier render would leave 1 photo instead of 2.
  await act(async () => ready.get('second')!())
  await act(async () => ready.get('first')!())
  expect(find('attach-preview')?.dataset.n).toBe('2')
})

it('keeps what is not sent yet when it is closed, and leaves it out on another block', () => {
  const props = { ...base, voiceKey: 'kb:a1::map', injectedImage: picture(2) }
  const first = render(<PageQaDrawer {...props} prefill={{ text: '甲', focus: '第 2 条', nonce: 1 }} />)
  fireEvent.change(box(), { target: { value: '写了一半' } })
  first.unmount()
  // The same `injectedImage` object comes with the second mount and must not be taken again, hence
  // '1' below and not '2'.
  const again = render(<PageQaDrawer {...props} />)
  expect([box().value, find('attach-preview')?.dataset.n]).toEqual(['写了一半', '1'])
  expect(find('kb-focus-clear')).not.toBeNull()
  // The other voice key and block give the inner drawer a new `key`, so it starts afresh on a
  // different draft.
  again.rerender(<PageQaDrawer {...base} block="weak" voiceKey="kb:a1::weak" />)
  expect([box().value, find('attach-preview'), find('kb-focus-clear')]).toEqual(['', null, null])
})

it('lets go of what was sent in another room', () => {
  const props = { ...base, voiceKey: 'kb:a2::map' }
  // Two drawers with one voice key share one draft: what is typed in the first can be sent from
  // the second, and afterwards both boxes are empty.
  const both = render(
    <>
      <PageQaDrawer {...props} injectedImage={picture(4)} />
      <PageQaDrawer {...props} />
    </>,
  )
  const boxes = [...document.querySelectorAll<HTMLTextAreaElement>('[data-act=kb-input]')]
  fireEvent.change(boxes[0]!, { target: { value: '为什么？' } })
  fireEvent.click(document.querySelectorAll('[data-act=kb-send]')[1]!)
  expect(onAsk.mock.lastCall?.slice(0, 3)).toEqual(['为什么？', undefined, [picture(4).dataUrl]])
  expect([boxes.map(({ value }) => value), find('attach-preview')]).toEqual([['', ''], null])
  both.unmount()
})

it('says a failure once, with the button that tries again', () => {
  const onRetry = vi.fn()
  const messages: ChatMessage[] = [
    { id: 'u', role: 'user', text: '为什么？' },
    { id: 'a', role: 'ai', text: '请求失败', interrupted: true },
  ]
  // The failed reply holds the same text as `error`, so it would show twice if the message list
  // drew it as well as the footer.
  render(<PageQaDrawer {...base} messages={messages} error="请求失败" canRetry onRetry={onRetry} />)
  expect(screen.getAllByText('请求失败')).toHaveLength(1)
  press('kb-retry')
  expect(onRetry).toHaveBeenCalled()
})

it('reads a reply aloud and gives the voice back', async () => {
  const messages: ChatMessage[] = [{ id: 'a', role: 'ai', text: '先看条件。' }]
  const { unmount } = render(<PageQaDrawer {...base} messages={messages} />)
  const speak = () => act(async () => void press('kb-speak'))
  await speak()
  // Without a `voiceKey` the name is made from the block, so 'map' gives 'kb:map'.
  expect(getChatSessions().voiceHolder()).toEqual({ key: 'kb:map', mode: 'speak' })
  await speak()
  expect(getChatSessions().voiceHolder()).toBeNull()
  // Taken a third time so that the unmount has a voice to give back.
  await speak()
  unmount()
  expect(getChatSessions().voiceHolder()).toBeNull()
})

it('can ask nothing of an empty page and says what to do', () => {
  const companionCall = {
    active: true,
    onToggle: () => {},
    userSpeaking: false,
    recognizing: false,
    sleeping: false,
    speakingId: null,
    onSpeak: () => {},
    onSilence: () => {},
  }
  const call = { companionCall, injectedImage: picture(3) }
  render(<PageQaDrawer {...base} {...call} material={undefined} emptyHint="先选「助我背诵」。" />)
  expect(box().disabled).toBe(true)
  expect(find('kb-material')!.textContent).toBe('先选「助我背诵」。')
  // The box is disabled, but the picture button can still be pressed in a call, so the press has
  // to explain why nothing is sent.
  fireEvent.click(screen.getByText('发送图片'))
  expect(find('kb-input-note')!.textContent).toBe('现在还不能问。先选「助我背诵」。')
})

it('a docked panel is dragged loose, stays inside, and is docked again', () => {
  // A DOM without layout reports no useful sizes, so all elements get these: a room of 1000 by
  // 600, with the panel in its right 300.
  const sizes = {
    clientWidth: 1000,
    clientHeight: 600,
    offsetLeft: 700,
    offsetTop: 0,
    offsetWidth: 300,
    offsetHeight: 600,
  }
  const spies = Object.entries(sizes).map(([name, value]) =>
    vi.spyOn(HTMLElement.prototype, name as 'offsetWidth', 'get').mockReturnValue(value),
  )
  vi.spyOn(HTMLElement.prototype, 'offsetParent', 'get').mockReturnValue(document.body)
  render(
    <DockPanel onClose={() => {}}>
      <p>内容</p>
    </DockPanel>,
  )
  const panel = find('askf-dock')!
  const place = () => [panel.style.left, panel.style.top, panel.style.width]
  fireEvent.pointerDown(find('askf-title')!, { pointerId: 1, clientX: 0, clientY: 0 })
  // A move of only 2 and 1 pixels doesn't count as a drag, so the panel stays docked.
  fireEvent.pointerMove(window, { pointerId: 1, clientX: 2, clientY: 1 })
  fireEvent.pointerUp(window, { pointerId: 1 })
  expect(panel.dataset.docked).toBe('1')
  fireEvent.pointerDown(find('askf-title')!, { pointerId: 1, clientX: 0, clientY: 0 })
  fireEvent.pointerMove(window, { pointerId: 1, clientX: -900, clientY: 900 })
  // 700 - 900 is held at 0 on the left. 900 downwards is held at 540, which leaves 60 of the
  // room's 600 below the panel's top edge.
  expect(place()).toEqual(['0px', '540px', '300px'])
  fireEvent.pointerMove(window, { pointerId: 1, clientX: 900, clientY: 0 })
  fireEvent.pointerUp(window, { pointerId: 1 })
  // 700 + 900 is held at 1000 - 300 = 700, so the full width stays inside.
  expect(place()).toEqual(['700px', '0px', '300px'])
  // One press takes 40 off the width: 300 becomes 260, the left moves from 700 to 740, and 260 of
  // 1000 reads as 26%.
  press('askf-smaller')
  // The right edge stays where it is.
  expect([...place(), find('askf-w')!.textContent]).toEqual(['740px', '0px', '260px', '26%'])
  press('askf-reset')
  // A docked panel has its width as a share of the room, no longer in pixels.
  expect([panel.style.width, panel.dataset.docked]).toEqual(['34%', '1'])
  spies.forEach((spy) => spy.mockRestore())
  vi.restoreAllMocks()
})
