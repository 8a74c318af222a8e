/*
 * Checks the map card from outside: outlines go in as props, and the DOM, the callbacks and the
 * calls to a faked bridge are compared. `show` mounts the card and hands back helpers that read or
 * press the topics as they are drawn at that moment. Storage is emptied before each test, because
 * the card keeps its layout there. The last test leaves the card out and asks `MindMapDrawing`
 * itself for a picture.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { SAMPLE_REPLIES } from '../../../main/prompts/samples'
import { fakeBridge } from '../../bridge'
import { MindMapDrawing } from './drawing'
import { MindMapView, type MindMapViewProps } from './MindMapView'

/**
 * Drawn with numbers unless `noSeq` is set: the branches become 一、改变内能 and 二、热机, and the children
 * of each count from 1、 again, so the last topic reads 2、HEAT.
 */
const CODE = '- 内能\n  - 改变内能\n    - 做功 $W=Fs$\n    - 热传递\n  - 热机\n    - 热机效率\n    - HEAT'

beforeEach(() => {
  localStorage.clear()
  vi.stubGlobal('matchMedia', () => ({ matches: false }))
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  )
  // Nothing is laid out here.
  Range.prototype.getBoundingClientRect = () => new DOMRect()
  // Set on the prototype itself, like the one above, so `unstubAllGlobals` doesn't take it back.
  Element.prototype.setPointerCapture = () => {}
})
afterEach(() => {
  cleanup()
  fakeBridge(null)
  vi.unstubAllGlobals()
})

const show = (props: Partial<MindMapViewProps> = {}) => {
  const { container, rerender } = render(<MindMapView code={CODE} {...props} />)
  const topics = (selector = 'me-tpc') =>
    [...container.querySelectorAll(selector)].map((one) => one.textContent)
  return {
    container,
    topics,
    // Lays `next` over the props of the first `show`, not over those of the last `again`: in the
    // lecture test, `noSeq` is gone with the next call, and 二、热机 has its number again.
    again: (next: Partial<MindMapViewProps>) => rerender(<MindMapView code={CODE} {...props} {...next} />),
    // Presses the first node whose text includes `topic`, so 热机 means 二、热机 and not 1、热机效率. The
    // pointer goes down at x = 10 and the click comes at 10 + `moved`, as the view compares the
    // two.
    press: (topic: string, moved = 0) => {
      const element = [...container.querySelectorAll('me-tpc')].find((one) =>
        one.textContent!.includes(topic),
      )!
      fireEvent.pointerDown(element, { clientX: 10, clientY: 10 })
      fireEvent.click(element, { clientX: 10 + moved, clientY: 10 })
    },
  }
}

it('draws what the prompt asks for, and the next outline after one that can’t be drawn', () => {
  const sample = /```\w+\n([^]*)\n```/.exec(SAMPLE_REPLIES['assignment.map']!)![1]!
  const { topics, again, container } = show({ code: '只有一段话' })
  expect(screen.getByRole('alert').textContent).toContain('没有可画的层级')
  again({ code: sample, noSeq: true })
  expect(screen.queryByRole('alert')).toBeNull()
  expect(topics()).toContain('立体图形中的最长线段')
  expect(container.querySelector('section')!.dataset.nodes).toBe('11')
  fireEvent.click(screen.getByRole('radio', { name: '向右展开' }))
  expect(topics('.lhs me-tpc')).toEqual([])
  expect(localStorage.getItem('vesko.mindmap.layout.v2')).toBe('1')
})

it('keeps words and dates of its centre whole when they wrap', () => {
  const { container } = show({ code: '# 英语 · 2026-12-21 ~ 2026-12-27 练习\n## 用法\n## 变化' })
  const held = [...container.querySelectorAll<HTMLElement>('me-root .text > *')]
  expect(held.map(({ textContent, style }) => `${textContent} ${style.whiteSpace}`)).toEqual([
    '英语 nowrap',
    '2026-12-21 nowrap',
    '2026-12-27 nowrap',
    '练习 nowrap',
  ])
})

it('marks what is searched, in either case, and keeps the marks when a node is pressed', () => {
  const onFindResult = vi.fn()
  const { topics, again, press } = show({ find: 'heat', onFindResult })
  expect(topics('.mm-hit')).toEqual(['2、HEAT'])
  press('HEAT')
  expect(topics('.mm-hit')).toEqual(['2、HEAT'])
  again({ find: '热机' })
  // Both 二、热机 and 1、热机效率 contain it.
  expect(onFindResult).toHaveBeenLastCalledWith(2)
  again({ find: ' ' })
  // Blanks alone count as no search: no hits, and the marks go.
  expect(onFindResult).toHaveBeenLastCalledWith(0)
  expect(topics('.mm-hit')).toEqual([])
})

it('opens the assignment that a node stands for, unless the pupil was moving the map', () => {
  const onOpenAssignment = vi.fn()
  const { press } = show({
    onOpenAssignment,
    assignmentResolver: (topic) => (topic === '二、热机' ? 'a1' : undefined),
  })
  // 7 pixels are more than the slack of 6, so this is a drag; the 6 further down still make a
  // click. 改变内能 is pressed without moving but has no assignment.
  press('热机', 7)
  press('改变内能')
  expect(onOpenAssignment).not.toHaveBeenCalled()
  press('二、热机', 6)
  expect(onOpenAssignment).toHaveBeenCalledWith('a1')
})

it('offers what can be done with a pressed node, until something else is pressed', () => {
  const addAskBagItem = vi.fn().mockResolvedValue({ dup: false })
  fakeBridge({ addAskBagItem })
  const onAskNode = vi.fn()
  const { press, container } = show({ onAskNode, bag: { subject: '物理', source: '知识大纲' } })
  press('热传递')
  fireEvent.click(screen.getByText('💬 答疑'))
  expect(onAskNode).toHaveBeenCalledWith('2、热传递')
  expect(screen.queryByRole('toolbar')).toBeNull()
  press('热机')
  fireEvent.click(screen.getByText('👜 放疑问袋'))
  expect(addAskBagItem.mock.calls[0]![0]).toMatchObject({
    text: '二、热机',
    focus: '二、热机',
    subject: '物理',
  })
  // Clicks where the pointer last went down; elsewhere it would count as a drag and leave the bar
  // open.
  fireEvent.click(container.querySelector('me-nodes')!, { clientX: 10, clientY: 10 })
  expect(screen.queryByRole('toolbar')).toBeNull()
})

it('puts a branch of a weekly map into the bag with its homework, told from others with its words', () => {
  const addAskBagItem = vi.fn().mockResolvedValue({ dup: false })
  fakeBridge({ addAskBagItem })
  const { press } = show({
    code: '# 本周\n## 12/24 近代史\n### 影响\n## 12/25 五四运动\n### 影响',
    noSeq: true,
    bag: { subject: '历史', source: '盘一盘' },
    assignmentResolver: (topic) => (topic === '12/24 近代史' ? 'a1' : undefined),
  })
  // Both days have a node of this name, and the first is pressed. The resolver knows only its
  // parent, so `a1` has to come from the path above the node.
  press('影响')
  fireEvent.click(screen.getByText('👜 放疑问袋'))
  expect(addAskBagItem.mock.calls[0]![0]).toMatchObject({ text: '近代史：影响', assignmentId: 'a1' })
})

it('says that a map is kept only when it was', async () => {
  // Fails once and then works, so the second press also shows that a failure leaves the button
  // usable.
  const onCollect = vi.fn().mockRejectedValueOnce(new Error('磁盘已满')).mockResolvedValue({})
  show({ onCollect })
  fireEvent.click(screen.getByText('★ 收藏'))
  expect(await screen.findByText('没收藏成：磁盘已满')).toBeTruthy()
  fireEvent.click(screen.getByText('★ 收藏'))
  expect(await screen.findByText('已收藏到「盘一盘 · 其他收藏」')).toBeTruthy()
})

it('follows a lecture and stays where it was while nothing clear is named', () => {
  const at = (sentence: string, heading = '改变内能') => ({ focus: { heading, sentence, node: '' } })
  const { again, topics, container } = show(at(''))
  const card = container.querySelector('section')!.dataset
  expect(topics('.mm-focus')).toEqual(['一、改变内能'])
  again(at('再来看热传递'))
  expect(topics('.mm-focus')).toEqual(['2、热传递'])
  expect(card.focusDepth).toBe('2')
  // Names no node under an unchanged heading, so the focus stays on 热传递 and doesn't fall back to
  // 改变内能.
  again(at('大家想一想'))
  expect(topics('.mm-focus')).toEqual(['2、热传递'])
  // The topics lose their numbers here, yet the focus must be found on the same node.
  again({ ...at('大家想一想'), noSeq: true })
  expect(topics('.mm-focus')).toEqual(['热传递'])
  again(at('大家想一想', '热机'))
  expect(topics('.mm-focus')).toEqual(['二、热机'])
  again({ focus: null })
  expect(card.focus).toBe('')
})

it('writes the map to a file, formulas as their source and no text as markup', async () => {
  const saveFile = vi.fn().mockResolvedValue({ ok: true, path: 'D:\\图.svg' })
  fakeBridge({ saveFile })
  // The outline reads these entities as the signs themselves, and the file has to hold them as
  // text. As the third child of 热机 the node gets 3、.
  const evil = '&lt;img src=x onerror="document.title=1"&gt;'
  const { container } = show({ code: `${CODE}\n    - ${evil} a&lt;b`, fileBase: '物理' })
  fireEvent.click(container.querySelector('[data-act=mindmap-download]')!)
  fireEvent.click(container.querySelector('[data-act=mindmap-svg]')!)
  expect(await screen.findByText('已保存到 D:\\图.svg')).toBeTruthy()
  const { name, data } = saveFile.mock.calls[0]![0] as { name: string; data: Uint8Array }
  expect(name).toMatch(/^物理-\d{12}\.svg$/)
  const drawing = new DOMParser().parseFromString(new TextDecoder().decode(data), 'image/svg+xml')
  const texts = [...drawing.querySelectorAll('text')].map((text) => text.textContent)
  expect(texts).toContain('1、做功 $W=Fs$')
  expect(texts.at(-1)).toBe('3、<img src=x onerror="document.title=1"> a<b')
  expect(container.querySelectorAll('.katex')).toHaveLength(1)
})

it('makes a picture of the map with typeset formulas, and no text of it markup', async () => {
  const topic = '做功 $W=Fs$ <img src=x onerror="document.title=1">'
  const drawing = new MindMapDrawing(document.createElement('div'), { id: 'n1', topic }, 2, false)
  const source = await drawing.toPictureSource()
  drawing.destroy()
  const picture = new DOMParser().parseFromString(source, 'image/svg+xml')
  // Source that isn't well-formed XML would parse into a `parsererror`; an `img` would mean that
  // the topic had become markup.
  expect(picture.querySelector('parsererror, img')).toBeNull()
  expect(picture.querySelector('foreignObject .katex')).not.toBeNull()
  expect(picture.querySelector('foreignObject')!.textContent).toContain('<img src=x')
})
