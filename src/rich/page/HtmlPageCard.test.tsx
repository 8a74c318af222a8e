/*
 * Drives the page card through the messages that its sandboxed frame would post, and checks what
 * the card shows, hands to its callbacks and posts back. A helper renders the card, spies on the
 * frame's window and plays the page's part, since the tests send every reply by hand. The last two
 * tests leave the card aside and check the limit on running pages and the scrolling of a pane
 * around a spot.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { fakeBridge } from '../../bridge'
import { HtmlPageCard, type HtmlPageCardProps } from './HtmlPageCard'
import { leavePlace, takePlace } from './places'
import { scrollIntoHost } from './scroll'

afterEach(() => {
  cleanup()
  // The bridge is set outside the component, so a fake one would otherwise carry over into the
  // next test.
  fakeBridge(null)
})

function show(props: Partial<HtmlPageCardProps> = {}) {
  const card = (more: Partial<HtmlPageCardProps> = {}) => (
    <HtmlPageCard code="<h1>讲评</h1>" {...props} {...more} />
  )
  const { rerender, container } = render(card())
  // Looked up at each call, because new code or a reopened page mounts a new iframe. The spy below
  // stays with the window of the first one.
  const frame = () => container.querySelector('iframe')!
  const sent = vi.spyOn(frame().contentWindow!, 'postMessage')
  return {
    frame,
    sent: () => sent.mock.calls.map(([message]) => message as unknown),
    // The default source applies only to undefined, so a test can pass null to send a message
    // without a sender.
    say: (data: unknown, source: Window | null = frame().contentWindow) =>
      act(() => void window.dispatchEvent(new MessageEvent('message', { data, source }))),
    again: (more: Partial<HtmlPageCardProps>) => rerender(card(more)),
    root: container.querySelector('section')!,
  }
}

// Heights are rounded and kept between 160 and 900 pixels, or up to 200,000 when the card may
// grow. Zero and NaN end at the minimum.
it.each([
  [5000, false, 900],
  [5000, true, 5000],
  [99_999, true, 99_999],
  [999_999, true, 200_000],
  [412.4, false, 412],
  [0, false, 160],
  [NaN, false, 160],
])('a page that says %s (growing: %s) gets %s pixels', (height, grow, pixels) => {
  const { frame, say } = show({ grow })
  expect([frame().style.height, frame().getAttribute('sandbox')]).toEqual(['240px', 'allow-scripts'])
  say({ __veskoPreviewHeight: height })
  expect(frame().style.height).toBe(`${pixels}px`)
})

it('listens to its own frame only', () => {
  const onSelText = vi.fn()
  const { frame, say } = show({ onSelText })
  // Neither the app's own window nor a missing source may pass for the frame, so all three kinds
  // of message must leave no trace.
  for (const source of [window, null]) {
    say({ __veskoPreviewHeight: 500 }, source)
    say({ __veskoPreviewError: '假的' }, source)
    say({ __veskoPreviewSel: { text: '假的', x: 1, y: 1 } }, source)
  }
  expect(frame().style.height).toBe('240px')
  expect(document.querySelector('[data-act=html-frame-error]')).toBeNull()
  expect(onSelText).not.toHaveBeenCalled()
})

it('hands on selections, hits and what was located, and answers voice requests', async () => {
  const [onSelText, onFindResult, onLocateResult] = [vi.fn(), vi.fn(), vi.fn()]
  const onVoice = vi.fn(({ id }: { id: string }) =>
    id === 'a' ? Promise.resolve('答案') : Promise.reject(new Error('忙')),
  )
  const { frame, say, sent, root } = show({ onSelText, onFindResult, onLocateResult, onVoice })
  // The page gives positions relative to its frame; the card adds the frame's corner, so 10 and 20
  // become 110 and 70.
  frame().getBoundingClientRect = () => new DOMRect(100, 50, 600, 400)
  say({ __veskoPreviewSel: { text: '斜边', x: 10, y: 20 } })
  say({ __veskoPreviewSel: null })
  expect(onSelText.mock.calls).toEqual([[{ text: '斜边', x: 110, y: 70 }], [null]])
  say({ __veskoPreviewFindRes: 3 })
  expect(onFindResult).toHaveBeenCalledWith(3)
  say({ __veskoPreviewLocateRes: { n: 1, top: 340, level: 2 } })
  expect(onLocateResult).toHaveBeenCalledWith(1)
  expect({ ...root.dataset }).toMatchObject({ locate: '1', locateLevel: '2', locateTop: '340' })
  say({ __veskoPreviewVoiceReq: { id: 'a', stop: false } })
  // Stopping brings no reply of its own: the list below holds one answer for a, and for b an empty
  // text with the error.
  say({ __veskoPreviewVoiceReq: { id: 'a', stop: true } })
  say({ __veskoPreviewVoiceReq: { id: 'b', stop: false } })
  await vi.waitFor(() =>
    expect(sent().filter((message) => '__veskoPreviewVoiceRes' in (message as object))).toEqual([
      { __veskoPreviewVoiceRes: { id: 'a', text: '答案' } },
      { __veskoPreviewVoiceRes: { id: 'b', text: '', error: '忙' } },
    ]),
  )
})

it('asks the page again when the term, the place or the counter changes', () => {
  const { say, sent, again } = show({ find: '斜边' })
  expect(sent()).toEqual([])
  // Nothing is posted until the page first speaks; then the waiting term and place go out
  // together.
  say({ __veskoPreviewHeight: 300 })
  again({ find: '直角' })
  again({ find: '直角', locate: { heading: '第 2 题', sentence: '' } })
  // A new object with equal values posts nothing. Only the raised counter in the next step repeats
  // the same place.
  again({ find: '直角', locate: { heading: '第 2 题', sentence: '' } })
  again({ find: '直角', locate: { heading: '第 2 题', sentence: '' }, locateSeq: 1 })
  const locate = (term: string, seq: number) => ({ __veskoPreviewLocate: { term, sentence: '', seq } })
  expect(sent()).toEqual([
    { __veskoPreviewFind: { term: '斜边' } },
    locate('', 0),
    { __veskoPreviewFind: { term: '直角' } },
    locate('第 2 题', 0),
    locate('第 2 题', 1),
  ])
})

it('saves a typeset page as PDF, one export at a time, and forgets the error of an earlier page', async () => {
  let finish = (_reply: { ok: true; path: string }) => {}
  // Each export hangs until the test calls finish, which always belongs to the latest call. That
  // holds the card in its busy state long enough to look at it.
  const exportPdf = vi.fn(
    (_req: { name?: string; html: string }) => new Promise<never>((done) => (finish = done as never)),
  )
  fakeBridge({ exportPdf })
  const { say, sent, again } = show({ code: '<h1>题</h1><p>$x^2$</p>' })
  const act = (name: string) => document.querySelector(`[data-act=${name}]`)!
  const exportIt = () => {
    fireEvent.click(act('html-download'))
    fireEvent.click(act('html-pdf'))
  }
  exportIt()
  await vi.waitFor(() => expect(exportPdf).toHaveBeenCalled())
  // It hasn't begun, so it is printed from its source.
  expect(exportPdf.mock.calls[0]![0].html).toContain('class="katex"')
  finish({ ok: true, path: 'D:\\旧.pdf' })
  await screen.findByText('已保存到 D:\\旧.pdf')
  // This is the frame's first message, so the next export asks the page for its present content
  // instead of printing the source.
  say({ __veskoPreviewError: 'x is not defined 第 3 行' })
  screen.getByText('x is not defined 第 3 行')
  exportIt()
  await screen.findByText('生成 PDF…')
  expect(sent()).toContainEqual({ __veskoPreviewPrint: true })
  say({ __veskoPreviewPrinted: '<p>脚本写的题</p>' })
  await vi.waitFor(() => expect(exportPdf).toHaveBeenCalledTimes(2))
  // While an export is running, the button must not open the menu, so no second one can start.
  fireEvent.click(act('html-download'))
  expect(document.querySelector('[data-act=html-file]')).toBeNull()
  finish({ ok: true, path: 'D:\\题.pdf' })
  await screen.findByText('已保存到 D:\\题.pdf')
  const [{ name, html }] = exportPdf.mock.calls[1]!
  expect(name).toMatch(/^作后检查-\d{12}\.pdf$/)
  expect(html).toBe('<p>脚本写的题</p>')
  again({ code: '<h1>另一题</h1>' })
  expect(document.querySelector('[data-act=html-frame-error]')).toBeNull()
})

it('stops a page that floods the window with messages, and says that it can’t be printed', async () => {
  const exportPdf = vi.fn()
  fakeBridge({ exportPdf })
  const { say, frame } = show()
  // The card removes the iframe once it gives the page up, so the frame may be gone before the
  // 2,100 messages are through.
  for (let height = 300; height < 2400; height++) {
    const source = frame()?.contentWindow
    if (source)
      window.dispatchEvent(new MessageEvent('message', { data: { __veskoPreviewHeight: height }, source }))
  }
  await screen.findByText('这个网页没有反应了')
  fireEvent.click(document.querySelector('[data-act=html-download]')!)
  fireEvent.click(document.querySelector('[data-act=html-pdf]')!)
  await screen.findByText('导出失败：这个网页没有反应，印不出来')
  expect(exportPdf).not.toHaveBeenCalled()
  fireEvent.click(screen.getByText('重新打开'))
  // The helper finds the new iframe here, and its message is heard again as from a fresh page.
  say({ __veskoPreviewHeight: 500 })
  expect(frame().style.height).toBe('500px')
})

it('lets so many pages of replies run, and ends none that the pupil used by scrolling', () => {
  const ended: number[] = []
  const places = Array.from({ length: 20 }, (_, at) => ({
    near: false,
    used: false,
    end: () => void ended.push(at),
  }))
  const take = (at: number, asked?: boolean) => takePlace(places[at]!, asked)
  places.slice(0, 12).forEach((_, at) => expect(take(at)).toBe(true))
  places[0]!.used = true
  places[1]!.near = true
  // Twelve pages may run. The thirteenth ends the earliest that is neither used nor near, which is
  // 2, since 0 is used and 1 is near.
  expect([take(12), ended]).toEqual([true, [2]])
  for (const place of places) place.used = true
  // The calls run from left to right: with every page used, 13 is refused on its own account, but
  // when the pupil asks for it, page 0 gives way.
  expect([take(13), take(13, true), ended]).toEqual([false, true, [2, 0]])
  // The running pages are counted outside the test, so the places must be given back.
  places.forEach(leavePlace)
})

it('scrolls a pane only when the spot is out of view, unless it is told to', () => {
  const host = document.createElement('div')
  const inside = document.createElement('div')
  host.append(inside)
  document.body.append(host)
  host.style.overflowY = 'auto'
  // The test DOM does no layout, so sizes and positions are set by hand: a view of 600 pixels on
  // 3,000 of content.
  Object.defineProperties(host, { scrollHeight: { value: 3000 }, clientHeight: { value: 600 } })
  host.getBoundingClientRect = () => new DOMRect(0, 100, 800, 600)
  inside.getBoundingClientRect = () => new DOMRect(0, 100, 800, 3000)
  // The mock moves nothing, so every call below starts from scroll position 0.
  host.scrollTo = vi.fn() as never
  expect(scrollIntoHost(inside, 500)).toMatchObject({ scrolled: false, top: 0 })
  // Aligning to the top leaves 12 pixels above the spot: 500 becomes 488.
  expect(scrollIntoHost(inside, 500, { align: 'top', force: true })).toMatchObject({
    scrolled: true,
    top: 488,
  })
  // By default the spot goes to the middle, 1500 - 300 = 1200. In the next case the target is cut
  // to the furthest scroll, 3000 - 600 = 2400.
  expect(scrollIntoHost(inside, 1500)).toMatchObject({ scrolled: true, top: 1200 })
  expect(scrollIntoHost(inside, 2990, { align: 'top' })).toMatchObject({ scrolled: true, top: 2400 })
  expect(scrollIntoHost(host, 0)).toEqual({ scrolled: false, top: 0, host: null })
  host.remove()
})
