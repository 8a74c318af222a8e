/** Where a pupil edits a text, its underlined words stand between signs, which he can set and delete: 妈妈〖立刻〗赶到学校 */

/** A text that has such signs of its own shows its tags. */
export const hasMarkedWords = (text: string): boolean => text.includes('<u>') && !/[〖〗]/.test(text)

export const inField = (text: string): string =>
  hasMarkedWords(text) ? text.replaceAll('<u>', '〖').replaceAll('</u>', '〗') : text

/** What he made of the text `from`. A sign that has lost the other one marks nothing. */
export const fromField = (written: string, from: string): string =>
  hasMarkedWords(from) ? written.replace(/〖([^〖〗]+)〗/g, '<u>$1</u>').replace(/[〖〗]/g, '') : written
