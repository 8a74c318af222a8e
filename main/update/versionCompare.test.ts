/*
 * Compares pairs of versions in both directions, since a sort order must turn round with its
 * arguments.
 */
import { expect, test } from 'vitest'
import { compareVersions } from './versionCompare'

test.each([
  ['2.0.1', '2.0.0', 1],
  ['2.10.0', '2.9.0', 1],
  ['2.7', '2.7.0', 0],
  ['2.7.0.1', '2.7.0', 1],
  ['v3.0.0', '2.9.9', 1],
  ['2.7.0', '2.7.0-beta.3', 1],
  ['2.7.0-beta.1', '2.6.9', 1],
])('%s against %s', (a, b, sign) => {
  expect(Math.sign(compareVersions(a, b))).toBe(sign)
  // Subtracted from 0, because -sign would give -0 for equal versions, which toBe tells apart from
  // 0.
  expect(Math.sign(compareVersions(b, a))).toBe(0 - sign)
})
