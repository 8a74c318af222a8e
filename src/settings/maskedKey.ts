/** Stored service keys reach the page as bullets and their last characters. */
const BULLET = '\u2022'

/**
 * What a key field holds after an edit. The mask is never part of a key: only what replaces it or is put behind it
 * counts, and any edit inside it empties the field, which leaves the stored key as it is.
 */
export function editMaskedKey(old: string, typed: string): string {
  if (!old.includes(BULLET)) return typed
  if (typed.length > old.length && typed.startsWith(old)) return typed.slice(old.length)
  return typed.includes(BULLET) ? '' : typed
}
