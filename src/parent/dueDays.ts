import { isDayStr } from '../../common/time/days'

/** By number, since the clock may be years off for once, and a family a month away. */
const KEPT_DAYS = 30

/** Whose summary of a day the parents have. */
const TELLER = 'parent-summary-by:'

/** The days with news that the parents don't have yet, remembered for each user over a restart. */
export class DueDays {
  readonly #days = new Set<string>()
  #key = ''
  #user = ''
  /** Counts the news: what was read before the last one doesn't settle its day. */
  news = 0

  /** Until it is known whose days they are, nothing is stored. */
  open(user: string): void {
    if (this.#key) return
    this.#user = user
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

  /** The parents get this user's summary of the day, whoever's they had before. */
  told(day: string): void {
    try {
      localStorage.setItem(TELLER + day, this.#user)
    } catch {
      // Then an emptied day stays with them as it was.
    }
    const told = Object.keys(localStorage).filter((key) => key.startsWith(TELLER))
    for (const key of told.sort().slice(0, -KEPT_DAYS)) localStorage.removeItem(key)
  }

  hasTold(day: string): boolean {
    return localStorage.getItem(TELLER + day) === this.#user
  }

  /** Those before this one, the oldest first. */
  before(today: string): string[] {
    const days = [...this.#days].filter((day) => day < today).sort()
    for (const day of days.splice(0, days.length - KEPT_DAYS)) this.settle(day)
    return days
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
