const two = (n: number) => String(n).padStart(2, '0')

/** The local calendar date of a moment as YYYY-MM-DD. */
export function todayStr(moment: Date | number = Date.now()): string {
  const d = new Date(moment)
  return `${String(d.getFullYear()).padStart(4, '0')}-${two(d.getMonth() + 1)}-${two(d.getDate())}`
}

/**
 * Guards every date that becomes part of a file name: exactly YYYY-MM-DD with a month and a day that exist.
 * The day is not compared with the length of its month.
 */
export function isValidDate(value: unknown): value is string {
  if (typeof value !== 'string') return false
  const parts = /^\d{4}-(\d{2})-(\d{2})$/.exec(value)
  if (!parts) return false
  const month = Number(parts[1])
  const day = Number(parts[2])
  return month >= 1 && month <= 12 && day >= 1 && day <= 31
}
