// The calendar of the home column, on which a day of the sample week may stand on the page before.
import type { Locator, Page } from 'playwright-core'

/** Of a date as of the calendar's heading. */
function monthOf(text: string): number {
  const [year, month] = text.match(/\d+/g)!.map(Number)
  return year! * 12 + month!
}

/** Turns the calendar to the month of a day and answers its cell. */
export async function calendarDay(page: Page, day: string): Promise<Locator> {
  const calendar = page.locator('[data-act="datepicker"]').first()
  for (;;) {
    const heading = await calendar.getByRole('grid').getAttribute('aria-label')
    const ahead = monthOf(day) - monthOf(heading!)
    if (!ahead) return calendar.locator(`[data-date="${day}"]`)
    await calendar.locator(`[data-act="dp-${ahead > 0 ? 'next' : 'prev'}-month"]`).click()
  }
}
