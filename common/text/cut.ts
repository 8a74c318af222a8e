/** The first characters of a text; never half of one that takes two places, such as an emoji. */
export const cut = (text: string, length: number): string =>
  text.length <= length ? text : Array.from(text).slice(0, length).join('')
