/*
 * Drives the read-aloud panel from its automatic start to its reports, with a fake microphone and
 * a fake recognition line. Everything between the two is the real code: the voice surface, the
 * listener and the run that counts. The helper open mounts the panel and waits until it listens,
 * and read feeds it sound and then words. The tests then compare what onCommit got, how many
 * microphones are live, who holds the voice and how often the ding was played.
 */
import { act, cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeBridge } from '../bridge'
import { getChatSessions } from '../conversation/sessions'
import { fakeLine, FakeMicrophone, settled } from '../voice/fakeDevices'
import type { VoiceSurface as VoiceSurfaceClass } from '../voice/VoiceSurface'
import * as cues from '../ui/cues'
import { ReadAloudFloat, type ReadAloudFloatProps } from './ReadAloudFloat'

vi.mock('../voice/VoiceSurface', async (original) => {
  const { VoiceSurface } = await original<{ VoiceSurface: typeof VoiceSurfaceClass }>()
  return {
    VoiceSurface: class extends VoiceSurface {
      constructor(key: string) {
        // The device is looked up when a surface is constructed, not when the mock is set up, so
        // each test gets the microphone that beforeEach has just made.
        super(key, { open: device.open })
      }
    },
  }
})

let device: FakeMicrophone
const line = fakeLine()
const ding = vi.spyOn(cues, 'playDing').mockImplementation(() => {})
const onCommit = vi.fn()

beforeEach(() => {
  vi.clearAllMocks()
  device = new FakeMicrophone()
  fakeBridge(line.members)
})
afterEach(() => {
  // The panel goes first, so that its unmounting still finds the bridge.
  cleanup()
  fakeBridge(null)
})

const find = (name: string) => document.querySelector<HTMLElement>(`[data-act="ra-${name}"]`)
const press = (name: string) => fireEvent.click(find(name)!)
/**
 * Ten characters, repeated ten times as the source: each character read is one percent of the
 * text.
 */
const ten = '春天的脚步近了山朗润'

async function open(props: Partial<ReadAloudFloatProps> = {}) {
  const all = {
    act: 'ra',
    assignmentId: 'a1',
    pane: 'map',
    initialText: '上次读的',
    initialChars: 50,
  } as const
  const panel = (more: Partial<ReadAloudFloatProps> = {}) => (
    <ReadAloudFloat
      {...all}
      sourceText={ten.repeat(10)}
      onCommit={onCommit}
      onClose={() => {}}
      {...props}
      {...more}
    />
  )
  const view = render(panel())
  // Listening starts from a timer after mounting, and the microphone needs a further turn to open,
  // hence two waits.
  await act(settled)
  await act(settled)
  return { ...view, change: (more: Partial<ReadAloudFloatProps>) => view.rerender(panel(more)) }
}

/** Reads a sentence, of which the last words may still be uncertain. */
async function read(definite: string, uncertain = '') {
  device.hear(0.1)
  await act(settled)
  // The first piece is settled and the second may still change; either can be empty.
  const pieces = [definite, uncertain].map((text, i) => ({
    text,
    startMs: i,
    endMs: i + 1,
    definite: i === 0,
  }))
  act(() => line.tell({ text: definite + uncertain, utterances: pieces, final: false }))
}

it('counts what is read, and celebrates the first time that it is enough', async () => {
  await open()
  expect([device.live, getChatSessions().voiceHolder()?.mode]).toEqual([1, 'call'])
  // The full stop isn't counted: 50 characters from before and 10 now make 60 of 100, which just
  // reaches the pass mark.
  await read(`${ten}。`)
  expect((find('tape') as HTMLTextAreaElement).value).toBe(`上次读的\n${ten}。`)
  expect(find('stat')!.textContent).toBe('已朗读60字')
  press('toggle')
  expect(onCommit.mock.lastCall).toEqual(['map', 10, true, `${ten}。`])
  expect(find('match-hint')!.textContent).toBe('已朗读60%以上，获得一颗星')
  expect([device.live, getChatSessions().voiceHolder(), ding.mock.calls.length]).toEqual([0, null, 1])

  press('toggle')
  await act(settled)
  await read('再读')
  press('toggle')
  // The second report carries only the 2 new characters. It still passes at 62 of 100, but the
  // star was already earned, so there is no second ding.
  expect([onCommit.mock.lastCall, ding.mock.calls.length]).toEqual([['map', 2, true, '再读'], 1])
})

it('loses no word when another text is shown or the panel goes', async () => {
  const { change, unmount } = await open()
  await read(ten.slice(0, 6), ten.slice(6))
  // Another pane remounts the reading, so the old one reports on its way out: 6 settled and 4
  // uncertain characters, 60 of 100 in all, passed but without a ding.
  change({ pane: 'preview', initialText: '', initialChars: 0 })
  expect(onCommit.mock.lastCall).toEqual(['map', 10, true, `${ten.slice(0, 6)}\n${ten.slice(6)}`])
  await act(settled)
  await act(settled)
  await read('', '清单')
  unmount()
  expect(onCommit.mock.lastCall).toEqual(['preview', 2, false, '清单'])
  expect([ding.mock.calls.length, device.live, getChatSessions().voiceHolder()]).toEqual([0, 0, null])
})

it('stops and reports when another conversation takes the voice', async () => {
  await open({ initialChars: 0 })
  await read('读了', '一半')
  const { requestVoice } = await import('../voice/hold')
  await act(() => requestVoice('chat', 'call', () => Promise.resolve(true)))
  // Losing the voice ends the reading like a stop, and the uncertain words count too: 2 + 2 = 4.
  expect(onCommit.mock.calls).toEqual([['map', 4, false, '读了\n一半']])
  expect([find('toggle')!.textContent, device.live]).toEqual(['开口朗读', 0])
  // The voice holder outlives the panel, so it is given back for the tests that follow.
  getChatSessions().releaseVoice('chat')
})

it('offers a new start when the microphone cannot be had, and reports nothing', async () => {
  device.failure = new Error('Permission denied')
  await open()
  expect(find('notice')!.textContent).toContain('系统拒绝了麦克风权限')
  expect(find('toggle')!.textContent).toBe('开口朗读')
  device.failure = undefined
  press('toggle')
  await act(settled)
  // A fresh start clears the notice. With no characters heard there is nothing to commit.
  expect([find('notice'), device.live, onCommit.mock.calls]).toEqual([null, 1, []])
})

it('is what Escape closes, with the words that were read', async () => {
  const onClose = vi.fn()
  await open({ onClose })
  await read(ten)
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect([onCommit.mock.lastCall?.[1], onClose.mock.calls.length, device.live]).toEqual([10, 1, 0])
})
