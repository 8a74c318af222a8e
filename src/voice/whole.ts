/** Tells what of a text may only be spoken in one piece, and which marks end a sentence there. */

/** One sign for a whole formula, link, tag or piece of code; its length stays. */
const WHOLE = [
  /\$\$[\s\S]{0,2000}?\$\$/g,
  /\$(?![\s$])[^$\n]{0,500}[^\s$]\$(?!\d)|\$[^$\n。；]{1,240}\$(?!\d)/g,
  /\\\((?:[^\\\n]|\\[^()\n]){0,240}\\\)|\\\[(?:[^\\]|\\[^[\]]){0,1000}\\\]/g,
  /\[[^[\]\n]{0,200}\]\([^()\n]{0,500}\)/g,
  /<[/!a-z][^<>\n\u0080-\uffff]{0,200}>/gi,
  /`[^`\n]{1,200}`/g,
]
const SIGN = '\u0001'

export const maskWhole = (text: string): string =>
  WHOLE.reduce((masked, pattern) => masked.replace(pattern, (whole) => SIGN.repeat(whole.length)), text)

const COUNTS = /[=+\-−×÷*/<>≤≥≠≈(（] ?$/
const GOES_ON = /^ ?[=+\-−×÷*/<>≤≥≠≈)）]/

/**
 * Whether the mark at that place ends a sentence: in 3+?=10 it is a blank, in 5!=120 a factorial, in &gt; part of a sign.
 * Unknown while what follows it decides and hasn't arrived.
 */
export function endsSentence(masked: string, at: number): boolean | undefined {
  const mark = masked[at]!
  const before = masked.slice(Math.max(0, at - 12), at)
  const after = masked.slice(at + 1, at + 3)
  if (mark === ';') return !/&#?\w{1,10}$/.test(before)
  const counts = /[?？]/.test(mark) ? COUNTS.test(before) : mark === '!' && /(?:\d|\bn|\))$/.test(before)
  if (counts) {
    if (/\n| {2}/.test(after)) return true
    return after.trim() ? !GOES_ON.test(after) : undefined
  }
  if (/[?？]/.test(mark) && GOES_ON.test(after) && !/[\p{L}\p{N}\u0001”"）)]\s?$/u.test(before)) return false
  return mark !== '?' || !/\w$/.test(before) || !/^\w/.test(after)
}
