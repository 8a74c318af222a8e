/*
 * Feeds a ReplyReader one state of a conversation after another and compares what a fake speaker
 * was given to say.
 */
import { expect, it } from 'vitest'
import type { ChatMessage } from '../conversation/messages'
import { ReplyReader } from './ReplyReader'

function call() {
  const heard: string[] = []
  let stream: string | null = null
  const speaker = {
    tryBegin: (id: string) => {
      stream = id
      return true
    },
    streamFeed: (text: string) => void (text && heard.push(text)),
    streamEnd: () => void heard.push('|'),
    getStreamingId: () => stream,
  }
  const reader = new ReplyReader(speaker)
  const messages: ChatMessage[] = []
  // Adds a reply, or puts its new state in the old one's place, and tells the reader, with the
  // call going on throughout.
  const turn = (id: string, text: string, running: boolean, more: Partial<ChatMessage> = {}) => {
    const at = messages.findIndex((message) => message.id === id)
    messages.splice(at < 0 ? messages.length : at, 1, { id, role: 'ai', text, ...more })
    reader.update({ calling: true, running, messages })
  }
  return { reader, heard, turn, messages, interrupt: () => (stream = null) }
}

it('reads each reply once, as it is written, and none from before the call', () => {
  const { heard, turn } = call()
  turn('old', '旧的回答。', false)
  turn('a', '', true, { pending: true })
  turn('a', '先看', true)
  turn('a', '先看条件。', true)
  turn('a', '先看条件。再列式。', false)
  turn('a', '先看条件。再列式。', false)
  expect(heard).toEqual(['先看', '条件。', '再列式。', '|'])
})

// The reading ends once the speaker's stream is no longer 'a'. 'b' holds only the notice of a stop
// and is passed over; 'c' is still running, so no '|' follows it.
it('stays silent after an interruption until the next reply', () => {
  const { heard, turn, interrupt } = call()
  turn('old', '旧的回答。', false)
  turn('a', '很长', true)
  interrupt()
  turn('a', '很长的回答', true)
  turn('b', '（已停止）', false, { interrupted: true })
  turn('c', '短的。', true)
  expect(heard).toEqual(['很长', '短的。'])
})

// Neither this update nor the one before it is running, so the reply answers nothing.
it('recites nothing that the disk brings during a call', () => {
  const { heard, turn, reader } = call()
  reader.update({ calling: true, running: false, messages: [] })
  turn('stored', '昨天的回答。', false)
  expect(heard).toEqual([])
})
