/** The first characters of a text; never half of one that takes two places, such as an emoji. */
export const cut = (text: string, length: number): string =>
  text.length <= length ? text : Array.from(text).slice(0, length).join('')

/** The same with a mark where something was cut off. */
export function clipped(text: string, length: number): string {
  const start = cut(text, length)
  return start === text ? text : `${start}…`
}

/** What an answer that broke off says to the end of a sentence; empty without one. */
export const wholeSentences = (text: string): string => /^[^]*[。！？!?]/.exec(text)?.[0] ?? ''
