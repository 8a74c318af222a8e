/** Pinyin marks its tones. */
export const TONE = /[āáǎàēéěèīíǐìōóǒòūúǔùǖǘǚǜ]/i

const SYLLABLES =
  /^(?:(?:[zcs]h|[b-df-hj-np-tw-z])?[aeiouüāáǎàēéěèīíǐìōóǒòūúǔùǖǘǚǜ]{1,3}(?:ng?|r)?['’]?){1,4}$/i
const LATIN = /[a-zü\u00c0-\u01dc]{1,30}/gi

/** The text without the pinyin that is printed above or behind its characters. */
export function withoutPinyin(text: string): string {
  if (!TONE.test(text) || !/\p{Script=Han}/u.test(text)) return text
  return text
    .split('\n')
    .map((line) => {
      const words = line.match(LATIN) ?? []
      const isPinyin = (word: string) => SYLLABLES.test(word)
      const isLine = TONE.test(line) && !/\p{Script=Han}/u.test(line) && words.every(isPinyin)
      return isLine ? '' : line.replace(LATIN, (word) => (TONE.test(word) && isPinyin(word) ? '' : word))
    })
    .join('\n')
}
