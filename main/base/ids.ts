import { randomBytes } from 'node:crypto'

const DIGITS = '0123456789abcdefghijklmnopqrstuvwxyz'

/** Random base-36 characters, always as many as asked for. */
export function randomChars(count: number): string {
  let text = ''
  while (text.length < count) {
    // 252 is the largest multiple of 36 in a byte; larger bytes would favour the first digits.
    for (const byte of randomBytes(count)) if (byte < 252 && text.length < count) text += DIGITS[byte % 36]
  }
  return text
}

/** The usual record id: a prefix, the time in base 36 and a few random characters. */
export function makeId(prefix: string, randomCount: number, now = Date.now()): string {
  return prefix + now.toString(36) + randomChars(randomCount)
}
