/** Text that a running recognition has read so far, in memory only: a change redraws nothing but who shows it. */
import { useSyncExternalStore } from 'react'

const CONTENT_STREAM_MAX_CHARS = 20_000
type ContentStreamSide = 'before' | 'after'

const texts = new Map<string, string>()
const listeners = new Set<() => void>()
const tell = () => listeners.forEach((listener) => listener())
const keyOf = (id: string, side: ContentStreamSide) => `${id}|${side}`

export function appendContentStream(id: string, chunk: string, side: ContentStreamSide = 'before'): void {
  if (!id || !chunk) return
  const before = texts.get(keyOf(id, side)) ?? ''
  // A full text ends here without telling the listeners, so further chunks redraw nothing. One
  // that crosses the limit is cut: of 30 characters added to 19,990, ten stay.
  if (before.length >= CONTENT_STREAM_MAX_CHARS) return
  texts.set(keyOf(id, side), (before + chunk).slice(0, CONTENT_STREAM_MAX_CHARS))
  tell()
}

export function clearContentStream(id: string): void {
  // Both sides are deleted before the results are looked at; joined by ‹or›, the second would be
  // skipped whenever the first existed.
  const removed = [texts.delete(keyOf(id, 'before')), texts.delete(keyOf(id, 'after'))]
  if (removed.includes(true)) tell()
}

export function clearAllContentStreams(): void {
  if (texts.size === 0) return
  texts.clear()
  tell()
}

export const contentStreamKeys = (): string[] => [...texts.keys()]

/**
 * Gives a string, which React compares by value, so a change under another key causes no redraw.
 */
const readContentStream = (id: string, side: ContentStreamSide = 'before'): string =>
  texts.get(keyOf(id, side)) ?? ''

/**
 * Stands outside the hook to stay the same function; a new one at each render would make React
 * subscribe again.
 */
function subscribeContentStream(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export const useContentStream = (id: string, side: ContentStreamSide = 'before'): string =>
  useSyncExternalStore(subscribeContentStream, () => readContentStream(id, side))
