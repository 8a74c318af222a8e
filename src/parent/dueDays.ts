import { addDays, isDayStr } from '../../common/time/days'

/** Older news is told by the weekly review alone. */
const KEPT_DAYS = 7

/** The days with news that the parents don't have yet, remembered for each user over a restart. */
export class DueDays {
  readonly #days = new Set<string>()
  #key = ''
  /** Counts the news: what was read before the last one doesn't settle its day. */
  news = 0

  /** Until it is known whose days they are, nothing is stored. */
  open(user: string): void {
    if (this.#key) return
    this.#key = `parent-summary-due:${user}`
    for (const day of (localStorage.getItem(this.#key) ?? '').split(','))
      if (isDayStr(day)) this.#days.add(day)
    this.#save()
  }

  note(day: string): void {
    this.news++
    this.#days.add(day)
    this.#save()
  }

  settle(day: string): void {
    this.#days.delete(day)
    this.#save()
  }

  /** Those before this one, the oldest first. */
  before(today: string): string[] {
    const first = addDays(today, -KEPT_DAYS)
    for (const day of this.#days) if (day < first) this.settle(day)
    return [...this.#days].filter((day) => day < today).sort()
  }

  #save(): void {
    if (!this.#key) return
    try {
      if (this.#days.size) localStorage.setItem(this.#key, [...this.#days].join())
      else localStorage.removeItem(this.#key)
    } catch {
      // Then only this window remembers them.
    }
  }
}
