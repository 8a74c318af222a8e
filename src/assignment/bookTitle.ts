/** Homework named within a sentence. Titles such as 《春》 or 背诵《春》第 1 段 bring marks of their own. */
export function bookTitle(title: string): string {
  const text = title.trim()
  if (!text || /^《[^《》]*》$/.test(text)) return text
  return /[《》]/.test(text) ? `「${text}」` : `《${text}》`
}
