/** English exercises are read in English: abbreviations in full and small numbers as words. */
const SMALL =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(
    ' ',
  )
const TENS = '- - twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')

export function spellEnglishNumber(n: number): string {
  if (!Number.isInteger(n) || n < 0 || n > 999) return String(n)
  if (n < 20) return SMALL[n]!
  if (n < 100) return TENS[Math.floor(n / 10)]! + (n % 10 ? `-${SMALL[n % 10]}` : '')
  return `${SMALL[Math.floor(n / 100)]} hundred${n % 100 ? ` ${spellEnglishNumber(n % 100)}` : ''}`
}

export function isEnglishHeavy(text: string): boolean {
  const letters = text.match(/[A-Za-z]/g)?.length ?? 0
  const chinese = text.match(/[\u4e00-\u9fff\u3400-\u4dbf]/g)?.length ?? 0
  return letters > 0 && letters / (letters + chinese) >= 0.6
}

const inFull = (text: string, short: string, full: string) =>
  text
    .replace(new RegExp(`\\b${short}(?:\\.\\s*|\\s+)`, 'g'), `${full} `)
    .replace(new RegExp(`\\b${short}\\b`, 'g'), full)

export const englishToSpeech = (text: string): string =>
  inFull(inFull(text, 'sb', 'somebody'), 'sth', 'something')
    .replace(/(\d)\s*%/g, '$1 percent')
    .replace(/[()（）]/g, ' ')
    .replace(/(?<![\d.])\d+(?!\d|\.\d)/g, (digits) =>
      Number(digits) <= 999 ? spellEnglishNumber(Number(digits)) : digits,
    )
