/** The first characters of a text; never half of one that takes two places, such as an emoji. */
export const cut = (text: string, length: number): string =>
  text.length <= length ? text : Array.from(text).slice(0, length).join('')

/** The first characters by the room that they take: a Latin letter counts half of a Chinese character. */
export function cutToWidth(text: string, width: number): string {
  let used = 0
  let end = 0
  for (const character of text) {
    used += character <= 'ÿ' ? 0.5 : 1
    if (used > width) return text.slice(0, end)
    end += character.length
  }
  return text
}

/** The same as `cut`, with a mark where something was cut off. */
export function clipped(text: string, length: number): string {
  const start = cut(text, length)
  return start === text ? text : `${start}…`
}

/** The end of a sentence with the marks that close behind it, or of a line that ends in none, as items of a list do. */
const SENTENCE_END =
  /[。！？!?][”"』」）)]{0,3}|[^\s，,、：:](?=[^\S\n]*\n)|(?<=\p{L}\s?)[～~…\p{Extended_Pictographic}\uFE0F]{1,9}(?=\s*$)/gu

/** ### 第二步, or **第二步**: what it announces hasn't come. */
const HEADING = /^\s*(?:#|\*\*[^*]*[^*。！？!?]\*\*\s*$)/

/** What an answer that broke off says to the end of a sentence; empty without one. */
export function wholeSentences(text: string): string {
  const last = [...text.matchAll(SENTENCE_END)].at(-1)
  const lines = last ? text.slice(0, last.index + last[0].length).split('\n') : []
  const end = lines.findLastIndex((line) => line.trim() && !HEADING.test(line))
  return lines.slice(0, end + 1).join('\n')
}
