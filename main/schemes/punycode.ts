const [BASE, T_MIN, T_MAX, SKEW, DAMP] = [36, 1, 26, 38, 700] as const

/**
 * One label of a host name in Unicode. The platform's own conversion refuses labels with percent signs, and
 * those are what a blank in a file name becomes.
 */
export function decodeLabel(label: string): string {
  if (!/^xn--/i.test(label)) return label
  return decode(label.slice(4)) ?? label
}

/** RFC 3492; null for text that is no Punycode. */
function decode(input: string): string | null {
  const border = input.lastIndexOf('-')
  const output = [...input.slice(0, Math.max(0, border))].map((char) => char.charCodeAt(0))
  let code = 128
  let index = 0
  let bias = 72
  for (let at = border + 1; at < input.length;) {
    const before = index
    for (let weight = 1, k = BASE; ; k += BASE) {
      const digit = digitOf(input.charCodeAt(at++))
      if (digit < 0) return null
      index += digit * weight
      const threshold = Math.min(Math.max(k - bias, T_MIN), T_MAX)
      if (digit < threshold) break
      weight *= BASE - threshold
    }
    const count = output.length + 1
    bias = adapt(index - before, count, before === 0)
    code += Math.floor(index / count)
    if (code > 0x10ffff) return null
    index %= count
    output.splice(index++, 0, code)
  }
  return String.fromCodePoint(...output)
}

/** Letters stand for 0 to 25, digits for 26 to 35; anything else, the end of the text included, for nothing. */
function digitOf(char: number): number {
  if (char >= 0x61 && char <= 0x7a) return char - 0x61
  if (char >= 0x41 && char <= 0x5a) return char - 0x41
  return char >= 0x30 && char <= 0x39 ? char - 0x30 + 26 : -1
}

function adapt(delta: number, count: number, first: boolean): number {
  delta = first ? Math.floor(delta / DAMP) : delta >> 1
  delta += Math.floor(delta / count)
  let k = 0
  for (; delta > ((BASE - T_MIN) * T_MAX) >> 1; k += BASE) delta = Math.floor(delta / (BASE - T_MIN))
  return k + Math.floor(((BASE - T_MIN + 1) * delta) / (delta + SKEW))
}
