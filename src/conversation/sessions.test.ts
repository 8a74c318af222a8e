/*
 * Checks who holds the voice, how a conversation comes into being, and how stored days are cut and
 * joined into the recent conversation. The session tests work on one store that lives as long as
 * the module, so what a test leaves behind is there for the next. The tests of recent days get a
 * fixed time instead and share nothing but the builders.
 */
import { expect, test } from 'vitest'
import type { ConversationFile } from '../../common/records/conversation'
import type { ChatMessage } from './messages'
import {
  clipForDisplay,
  mergeRecentDays,
  pruneByAge,
  stampMessageTimes,
  windowStartMs,
} from '../chat/recentDays'
import { getChatSessions } from './sessions'

const now = new Date(2026, 2, 1, 9).getTime()
/**
 * Months count from 0, so this is a day in February 2026, while `now` is 1 March.
 */
const on = (day: number, hour = 12) => new Date(2026, 1, day, hour).getTime()
const message = (id: string, at?: number, role: 'user' | 'ai' = 'user'): ChatMessage => ({
  id,
  role,
  text: id,
  at,
})
const ids = (messages: ChatMessage[]) => messages.map(({ id }) => id).join('')

test('one host at a time has the voice', () => {
  const { acquireVoice, forceVoice, releaseVoice, voiceHolder } = getChatSessions()
  expect([
    acquireVoice('chat', 'speak'),
    acquireVoice('kb:1', 'speak'),
    acquireVoice('chat', 'call'),
  ]).toEqual([true, false, true])
  // Reading a reply within a call neither lowers the hold nor ends it.
  acquireVoice('chat', 'speak')
  // Neither call may change anything: the hold is a call and not a reading, and `kb:1` does not
  // have it.
  releaseVoice('chat', 'speak')
  releaseVoice('kb:1')
  expect(voiceHolder()).toEqual({ key: 'chat', mode: 'call' })
  // Forcing takes the voice from a running call without asking. The release after it also leaves
  // the store empty for later tests.
  forceVoice('kb:1', 'speak')
  releaseVoice('kb:1')
  expect(voiceHolder()).toBeNull()
})

test('a conversation begins with the welcome until it is loaded', () => {
  const { ensure, get, mutate } = getChatSessions()
  expect(get('chat')).toBeUndefined()
  // `mutate` creates the missing conversation first, so the change already finds the welcome in
  // its list.
  expect(mutate('chat', (messages) => [...messages, message('a')]).messages.map(({ id }) => id)).toEqual([
    'welcome',
    'a',
  ])
  expect(get('chat')?.loaded).toBe(false)
  // A list that is passed in replaces what is there, so both the welcome and `a` are gone.
  expect(ensure('chat', [message('b')], true)).toMatchObject({ loaded: true, messages: [{ id: 'b' }] })
  // An empty list leaves the conversation as it is.
  expect(ensure('chat', []).messages).toHaveLength(1)
})

test('the conversation reaches back to the day before yesterday', () => {
  expect(windowStartMs(now)).toBe(on(27, 0))
  const old = message('o', on(26))
  // Old messages go from the front until one that is not old; `a` has no time and ends the cut, so
  // the second `o` stays.
  expect(ids(pruneByAge([old, message('a'), old, message('b', now)], now))).toBe('aob')
  expect(pruneByAge([old, old], now)).toEqual([])
  const recent = [message('a', on(27, 0))]
  // With nothing to cut, the very same array comes back; midnight of the 27th still counts as
  // recent.
  expect(pruneByAge(recent, now)).toBe(recent)
  expect(stampMessageTimes([message('a'), old], now).map(({ at }) => at)).toEqual([now, old.at])
})

test('the conversations of single days become one', () => {
  const file = (date: string, messages: ChatMessage[], updatedAt = 0): ConversationFile => ({
    id: date,
    date,
    title: '',
    createdAt: 0,
    updatedAt,
    messages,
  })
  const files = [
    file('2026-03-01', [message('w', undefined, 'ai'), message('c'), message('d', now)]),
    null,
    file('2026-02-28', [message('b'), message('d', on(28))]),
    file('2026-02-26', [message('x')]),
  ]
  // The files come newest first, with a gap. The 26th is too old, and `d`, stored on two days,
  // appears once, after `c`.
  expect(ids(mergeRecentDays(files, now))).toBe('bcd')
  expect(mergeRecentDays([], now)).toEqual([])
})

test('the list draws the newest two hundred', () => {
  const many = Array.from({ length: 201 }, (_, i) => message(String(i)))
  const { messages, hidden } = clipForDisplay(many)
  expect([messages.length, messages[0]!.id, hidden]).toEqual([200, '1', 1])
  // Exactly 200 messages hide nothing.
  expect(clipForDisplay(many.slice(1)).hidden).toBe(0)
})
