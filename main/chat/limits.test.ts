/*
 * Checks on each chat channel that a model's silent thinking keeps a turn alive, and that real
 * silence ends it with the channel's own message. Reasoning pieces arrive in real time while the
 * clock behind the limits is moved by hand.
 */
import { expect, test, vi } from 'vitest'
import { ops } from '../operations/ops'
import { openTestBed, watchArrivals } from '../testing/testBed'
import { page } from '../testing/testPage'
import { registerChatChannels } from './channels'

vi.mock('electron', async (original) => (await import('../testing/testPage')).withPage(original))
registerChatChannels()

test.each<[string, unknown[], number, string]>([
  [
    'chat:send',
    ['想', [], [], 'r'],
    90_000,
    '等待回复超过 90 秒仍无新内容，已自动终止；可能是网络波动，请重试',
  ],
  [
    'chat:continue',
    ['写到一半', [], 'r'],
    90_000,
    '继续生成超过 90 秒没有新内容，已自动终止；可再点一次「继续生成」',
  ],
  ['chat:deepen', ['想', [], [], 'r'], 300_000, '深度推理等待超过 300 秒仍无新内容，已自动终止；可稍后重试'],
  [
    'chat:deepen',
    ['', [], 'a.jpg', 'r'],
    300_000,
    '深度推理等待超过 300 秒仍无新内容，已自动终止；可稍后重试',
  ],
])(
  '%s %j waits while the model thinks, and ends after %i ms of silence',
  async (channel, args, idle, said) => {
    const bed = await openTestBed()
    bed.photo('a.jpg')
    bed.chat.when(/./, { reasoning: '想'.repeat(60), piece: 1, everyMs: 5, ending: 'stall' })
    const nextPiece = watchArrivals()
    // setTimeout is left real.
    vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'] })
    const turn = page.ask(channel, ...args)
    // The turn may reject before the last line awaits it; this keeps that from counting as an
    // unhandled rejection.
    turn.catch(() => {})
    for (let i = 0; i < 4; i++) {
      await nextPiece()
      // Four steps of 0.6 add up to 2.4 idle limits, so the turn survives only if each piece
      // renews the wait.
      vi.advanceTimersByTime(idle * 0.6)
    }
    expect(ops.dialogSize).toBe(1)
    expect(page.events.flat()).not.toContain('想')
    // Advanced again on every try, because pieces still arriving renew the wait until the stream
    // stalls.
    await vi.waitFor(() => {
      vi.advanceTimersByTime(idle + 2000)
      expect(ops.dialogSize).toBe(0)
    })
    await expect(turn).rejects.toThrow(said)
  },
)
