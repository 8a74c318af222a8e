// The wrong-item book after a year: 500 questions out of 1,000 homeworks, in the real window.
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { todayStr } from '../../common/time/date'
import { addDays } from '../../common/time/days'
import { launch } from '../../test/app/harness'
import { inTime, type Measurement, type Row } from './frame'

/**
 * Writes a year of homework and wrong items, opens the application on them and walks through the
 * book again and again: open, scroll, search, clear, pick a subject, go back to all. Each step is
 * timed inside the page, from the press or the typed text until the first item in the list shows
 * the expected words. Every row has a baseline of frames in which nothing happens, because even an
 * instant answer has to wait for frames. The steps of a round build on each other, so their order
 * matters.
 */
const RUNS = 9
const SUBJECTS = ['数学', '物理', '英语', '语文', '化学', '历史', '地理']
const PAGE = '<p class="step">把全长平均分成三份，每一份占几分之几？先求边长 a = 12，再代入。</p>\n'.repeat(
  700,
)
const today = todayStr()

/**
 * Three homeworks share a day: numbers 0 to 2 are of today, number 999 is 333 days old.
 * `createdAt` falls as the number rises, so the newest come first in the table.
 */
const homework = (i: number) => ({
  id: `a${i}`,
  date: addDays(today, -Math.floor(i / 3)),
  subject: SUBJECTS[i % 7],
  type: 'paper',
  title: `第 ${i} 份练习`,
  content: Array.from(
    { length: 20 },
    (_, n) => `${n + 1}. 第 ${i} 份的题目：当 $x=${n}$ 时，求 $\\frac{x^2+1}{${n + 2}}$ 的值。`,
  ).join('\n'),
  images: { before: [], after: [] },
  analysisStatus: 'done',
  studyStatus: 'submitted',
  meta: {},
  board: { lectureReport: PAGE },
  wrongItemIds: [],
  createdAt: 1000 - i,
  updatedAt: 1,
})

/**
 * Wrong item `i` belongs to homework `2 * i` and repeats its subject and date by the same
 * formulas. Item 49, for example, comes from `a98`, with subject 98 % 7 = 0 and a date 32 days
 * back. Every fifth item is mastered, beginning with item 0.
 */
const wrong = (i: number) => ({
  id: `a${i * 2}-w01`,
  assignmentId: `a${i * 2}`,
  subject: SUBJECTS[(i * 2) % 7],
  question: `第${(i % 20) + 1}题`,
  questionText: `第 ${(i % 20) + 1} 题`,
  studentAnswer: `$\\sqrt{${i}^2-3^2}\\approx ${i}.3$`,
  reason: '概念混淆。算式里用的是 3 而不是 6，说明把半径当成了直径；用了减法，说明把杯高当成了斜边。',
  knowledgePoint: '勾股定理',
  date: addDays(today, -Math.floor((i * 2) / 3)),
  state: i % 5 ? 'open' : 'mastered',
  createdAt: 1000 - i,
})

async function measure(): Promise<Row[]> {
  const app = await launch({
    prepare: (dir) => {
      const write = (table: string, data: object[]) => {
        const folder = join(dir, 'users/u_default', table)
        mkdirSync(folder, { recursive: true })
        writeFileSync(join(folder, 'index.json'), JSON.stringify({ v: 1, data }))
      }
      write(
        'assignments',
        Array.from({ length: 1000 }, (_, i) => homework(i)),
      )
      write(
        'wrongbook',
        Array.from({ length: 500 }, (_, i) => wrong(i)),
      )
    },
  })
  const page = await app.page()
  /** From a press or a typed text to the frame that shows what it leads to. */
  const until = (act: string, text: string | null, done: string) =>
    inTime(
      `错题里的「${done}」`,
      page.evaluate(
        async ([act, text, done]) => {
          const at = document.querySelector<HTMLInputElement>(act!)!
          const start = performance.now()
          // Null means a press. An empty string is a text like any other and empties the field,
          // hence the comparison with null.
          if (text === null) at.click()
          else {
            // Goes past a setter that a framework such as React lays on the element itself.
            // Through that one the new value would count as known already, and the event below
            // would pass for no change.
            Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(at, text)
            at.dispatchEvent(new InputEvent('input', { bubbles: true }))
          }
          const frame = () => new Promise(requestAnimationFrame)
          // Looks only at the first item, and not before one frame has gone by.
          do await frame()
          while (!document.querySelector('[data-act="wb-item"]')?.textContent?.includes(done!))
          // The check runs before its frame is painted; the callback of the next frame comes after
          // that. The shortest possible result is therefore two frames, the same as `still` waits.
          await frame()
          return performance.now() - start
        },
        [act, text, done] as const,
      ),
    )
  /** The longest time between two frames on the way from the top of the list to its end, or of as many at rest. */
  const scroll = (rest = false) =>
    page.evaluate(async (rest) => {
      const list = document.querySelector('[data-act="wb-item"]')!.parentElement!
      let [last, longest] = [0, 0]
      // The height is read anew at each step, so a list that grows while it scrolls is followed to
      // its new end.
      for (let top = 0; top < list.scrollHeight; top += 120) {
        if (!rest) list.scrollTop = top
        const now = await new Promise<number>(requestAnimationFrame)
        // The first step has no frame before it and only sets `last`.
        if (last) longest = Math.max(longest, now - last)
        last = now
      }
      return longest
    }, rest)
  /** Two frames in which nothing happens. */
  const still = () =>
    page.evaluate(async () => {
      const start = performance.now()
      for (const _ of [1, 2]) await new Promise(requestAnimationFrame)
      return performance.now() - start
    })
  const rows = {
    open: [] as number[],
    search: [] as number[],
    clear: [] as number[],
    subject: [] as number[],
    all: [] as number[],
    scroll: [] as number[],
    rest: [] as number[],
    still: [] as number[],
  }
  const search = '[data-act="wb-search"]'
  const subject = (at: number) => `[data-act="wb-subject"]:nth-child(${at})`
  await page.waitForSelector('[data-act="nav-wrong"]')
  // Wrong item 0 is mastered, so the first open one is item 1 out of homework 2. That is why
  // opening, clearing and returning to all subjects wait for the words of homework 2.
  for (let run = 0; run < RUNS; run++) {
    await page.click('[data-act="nav-home"]')
    rows.open.push(await until('[data-act="nav-wrong"]', null, '第 2 份的题目'))
    await page.waitForFunction(() => document.querySelectorAll('[data-act="wb-item"]').length === 20)
    await still()
    rows.scroll.push(await scroll())
    // Runs after the real scroll and takes its number of steps from the height the list has by
    // then.
    rows.rest.push(await scroll(true))
    rows.still.push(await still())
    rows.search.push(await until(search, '第 98', '第 98 份的题目'))
    rows.clear.push(await until(search, '', '第 2 份的题目'))
    // The label is fetched before `until` starts its clock, so reading it doesn't count.
    rows.subject.push(await until(subject(4), null, await textOf(subject(4))))
    rows.all.push(await until(subject(1), null, '第 2 份的题目'))
  }
  return [
    { what: '打开错题库', ms: rows.open, blank: rows.still },
    { what: '从头滚到底，最慢的一帧', ms: rows.scroll, blank: rows.rest },
    { what: '搜一道题', ms: rows.search, blank: rows.still },
    { what: '清掉搜索', ms: rows.clear, blank: rows.still },
    { what: '选一门学科', ms: rows.subject, blank: rows.still },
    { what: '回到全部学科', ms: rows.all, blank: rows.still },
  ]

  // Stands below the return and can still be called above, as function declarations are hoisted.
  async function textOf(selector: string): Promise<string> {
    return (await page.textContent(selector)) ?? ''
  }
}

export default {
  title: '错题库（500 道错题，1000 份作业；对照：同样多的空白帧）',
  measure,
} satisfies Measurement
