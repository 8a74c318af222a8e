/** Readings of single images, kept for the life of the process: reading a full page takes a minute and more. */
export const transcriptCache = new Map<string, string>()
const TRANSCRIPT_CACHE_MAX = 8

/**
 * `mark` tells the contents of a stored image apart: one that was turned keeps its name, and it was turned
 * because it had been misread.
 */
export function transcriptKey(model: string, image: string, mark = ''): string {
  if (!image.startsWith('data:')) return `${model}|${image}${mark && `|${mark}`}`
  return `${model}|inline:${image.length}:${image.slice(30, 90)}:${image.slice(-40)}`
}

export function keepTranscript(key: string, text: string): void {
  if (!text.trim()) return
  transcriptCache.set(key, text)
  for (const oldest of transcriptCache.keys()) {
    if (transcriptCache.size <= TRANSCRIPT_CACHE_MAX) break
    transcriptCache.delete(oldest)
  }
}
