/** Stored service keys reach the page as bullets and their last characters. */
export const BULLET = '\u2022'

/**
 * What a key field holds after an edit. The mask is never part of a key: only what replaces it or is put behind it
 * counts, and any edit inside it empties the field, which leaves the stored key as it is.
 */
export function editMaskedKey(old: string, typed: string): string {
  // Keys are copied along with the blanks around them; and a blank alone would take the place of the stored key.
  const key = typed.trim()
  if (!old.includes(BULLET)) return key
  if (key.length > old.length && key.startsWith(old)) return key.slice(old.length).trim()
  return key.includes(BULLET) ? '' : key
}
