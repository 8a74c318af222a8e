/*
 * Reads the colours straight from the style sheet and computes the contrast of each listed pair,
 * so a changed token that makes text hard to read fails here by name.
 */
import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'

const tokens = readFileSync(new URL('../../src/ui/theme/tokens.css', import.meta.url), 'utf8')

function colour(name: string): [number, number, number] {
  // Takes six lower-case hex digits and nothing else; the colon keeps accent from finding
  // accent-hover.
  const hex = new RegExp(`--${name}:\\s*#([0-9a-f]{6});`).exec(tokens)?.[1]
  if (!hex) throw new Error(`no colour --${name}`)
  return [0, 2, 4].map((at) => parseInt(hex.slice(at, at + 2), 16)) as [number, number, number]
}

function brightness(name: string): number {
  const [r, g, b] = colour(name).map((value) => {
    const part = value / 255
    // Undoes the sRGB curve, because brightness may be summed only from linear light.
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  }) as [number, number, number]
  return 0.2126 * r + 0.7152 * g + 0.0722 * b
}

function contrast(one: string, other: string): number {
  // Sorted, so the order of the names doesn't matter. Black and white give 1.05 / 0.05 = 21, two
  // equal colours 1.
  const [low, high] = [brightness(one), brightness(other)].sort((a, b) => a - b) as [number, number]
  return (high + 0.05) / (low + 0.05)
}

const grounds = ['ground', 'surface', 'sunken', 'hover']

// Text needs 4.5, while lines and marks of focus need 3.
it.each([
  ...[
    'ink',
    'ink-soft',
    'ink-faint',
    'accent-ink',
    'wrong-ink',
    'right-ink',
    'star-ink',
    'blank-ink',
  ].flatMap((ink) => grounds.map((ground) => [ink, ground, 4.5] as const)),
  ...['accent', 'accent-hover', 'accent-pressed', 'wrong', 'wrong-hover', 'right', 'blank'].map(
    (ground) => ['ink-inverse', ground, 4.5] as const,
  ),
  ...['accent', 'star', 'right', 'wrong', 'blank'].map(
    (tone) => [`${tone}-ink`, `${tone}-soft`, 4.5] as const,
  ),
  ['ink', 'accent-line', 4.5],
  ['ink-soft', 'pressed', 4.5],
  ['ink-soft', 'ground-deep', 4.5],
  // What shows that something can be operated, and where the focus is.
  ...grounds.map((ground) => ['line-control', ground, 3] as const),
  ...grounds.map((ground) => ['accent', ground, 3] as const),
] as const)('%s reads well on %s', (ink, ground, least) => {
  expect(contrast(ink, ground)).toBeGreaterThanOrEqual(least)
})
