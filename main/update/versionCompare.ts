const parse = (version: string) => {
  const [, numbers = '', preview = ''] = /^v?([^-+]*)(-[^+]*)?/i.exec(version.trim()) ?? []
  return { numbers: numbers.split('.').map((part) => parseInt(part, 10) || 0), preview }
}

/**
 * Above 0 when `a` is newer than `b`. Segments count as whole numbers and missing ones as 0; a preview like
 * 2.7.0-beta comes before its release.
 */
export function compareVersions(a: string, b: string): number {
  const [one, other] = [parse(a), parse(b)]
  for (let i = 0; i < Math.max(one.numbers.length, other.numbers.length); i++) {
    const difference = (one.numbers[i] ?? 0) - (other.numbers[i] ?? 0)
    if (difference) return difference
  }
  return Number(!one.preview) - Number(!other.preview)
}
