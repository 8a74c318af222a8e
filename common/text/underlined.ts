/** Papers dot or underline the words that a question is about, and a text has tags around them: 妈妈<u>立刻</u>赶到学校 */
export const UNDERLINED = /<u>([^<]+)<\/u>/

/** For names, comparisons and whatever else shows no lines. */
export const withoutUnderlines = (text: string): string => text.replace(/<\/?u>/g, '')
