// An ask bag that was filled for a year: until it is there, and until its list is.
import type { Page } from 'playwright-core'
import { startPupil } from '../../test/app/pupil'
import { inTime, type Measurement, type Row } from './frame'

const RUNS = 9
const QUESTIONS = 500

const fill = (page: Page) =>
  page.evaluate(async (count) => {
    const { addAskBagItem, setAskBagItemState } = window.veskoAPI!
    for (let at = 0; at < count; at++) {
      // Items are dated one hour apart going back from now, so 500 of them reach back almost 21
      // days.
      await addAskBagItem!({
        id: `many${at}`,
        text: `第 ${at + 1} 个没弄懂的地方：为什么要先移项再合并？`,
        subject: ['数学', '语文', '物理', '英语'][at % 4]!,
        source: '手动登记',
        state: 'open',
        createdAt: Date.now() - at * 3600_000,
      })
      // Items 0, 3, 6 up to 498 are mastered: 167 of the 500, which leaves 333 open.
      if (at % 3 === 0) await setAskBagItemState!(`many${at}`, 'mastered')
    }
  }, QUESTIONS)

/** From a press until `shown` is painted. */
const open = (page: Page, press: string, shown: string) =>
  inTime(
    shown,
    page.evaluate(
      ([press, shown]) =>
        new Promise<number>((resolve) => {
          // The clock starts and stops inside the page, so the way between the test process and
          // the browser isn't part of the result.
          const start = performance.now()
          document.querySelector<HTMLElement>(`[data-act="${press}"]`)!.click()
          const look = () => {
            const there = document.querySelector(`[data-act="${shown}"]`)
            // Looks again once per frame. When a frame finds the element, the time is taken in the
            // next one, after the frame that holds it had its turn to be painted.
            requestAnimationFrame(there ? () => resolve(performance.now() - start) : look)
          }
          look()
        }),
      [press, shown],
    ),
  )

async function measure(): Promise<Row[]> {
  const { page } = await startPupil({ week: false })
  await fill(page)
  const [bag, list] = [
    { what: '疑问袋', ms: [] as number[] },
    { what: '疑问台账', ms: [] as number[] },
  ]
  // The order matters: the list is opened from within the bag, and closing it and going home gives
  // the next run the same starting point. There is no warm-up round, so the first opening counts
  // too.
  for (let run = 0; run < RUNS; run++) {
    bag.ms.push(await open(page, 'nav-askbag', 'agb-bubble'))
    list.ms.push(await open(page, 'agb-ledger-open', 'agbl-item'))
    await page.locator('[data-act="modal-close"]').click()
    await page.locator('[data-act="nav-home"]').click()
  }
  return [bag, list]
}

export default { title: `打开有 ${QUESTIONS} 条疑问的袋子`, measure } satisfies Measurement
