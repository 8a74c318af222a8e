/**
 * What is read already waits as one private sign, \p{Co} in patterns, so that nothing in it is read again and whatever
 * stands beside it has a neighbour to go by.
 */
const FIRST = 0xe000
const MOST = 0x1900

export type Hold = (said: string) => string

export function holder(): { hold: Hold; release: Hold } {
  const held: string[] = []
  const release: Hold = (text) =>
    text.replace(/\p{Co}/gu, (sign) => release(held[sign.charCodeAt(0) - FIRST] ?? ''))
  const hold: Hold = (said) =>
    held.length < MOST ? String.fromCharCode(FIRST + held.push(said) - 1) : release(said)
  return { hold, release }
}
