// What a pupil waits for after a school year, against the sample week, and for how long the main process has no time.
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { processesOf } from '../../test/app/harness'
import type { HomeworkKey } from '../../test/week/homework'
import { writeWeek } from '../../test/week'
import { writeYear } from '../../test/year'
import { blocked, startOn } from './application'
import { inTime, type Measurement, type Row } from './frame'

/**
 * Each run starts the application once on either folder, so a row ends up with 5 values for the
 * year and 5 for the week.
 */
const RUNS = 5
/**
 * At most five homeworks are opened per day, so reaching 200 takes at least 40 days of older
 * homework.
 */
const BOARDS = 200

/**
 * The keys set the order of the rows and, through `Key`, what `live` has to return: a label
 * without a measured value doesn't compile. A label that starts with a wide space belongs to the
 * row above it.
 */
const WHAT = {
  start: '从启动到看见作业卡片',
  startBlocked: '　主进程最长一次没有空',
  save: '登记一份新作业',
  saveBlocked: '　主进程没有空',
  analysisBlocked: '一次分析：主进程一共没有空',
  summary: '打开「归纳总结」',
  summaryBlocked: '　主进程没有空',
  settings: '第一次打开设置',
  register: '第一次打开登记',
} as const
type Key = keyof typeof WHAT

/** In the page: `press` clicks and waits until something is painted. No debugger takes part, which would slow it. */
const HELPERS = `
  globalThis.press = (what, shown, turn = 0) => new Promise((resolve) => {
    const start = performance.now()
    if (what) document.querySelector(what).click()
    const look = () => document.querySelector(shown)
      ? requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)))
      : requestAnimationFrame(look)
    look()
  })
  0`
/**
 * The double quotes matter: the selector is pasted into page code between single quotes.
 */
const act = (name: string) => `[data-act="${name}"]`

/** The application's page in one number: what its process holds of the machine's memory. */
function pageMemory(dataDir: string): number {
  // Linux only, since it reads /proc. Other processes count as 0, which leaves the choice to the
  // renderers; VmRSS is in kB, so 204800 becomes 200 MB.
  const sizes = processesOf(dataDir).map((pid) => {
    if (!readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes('--type=renderer')) return 0
    return Number(/^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]) / 1024
  })
  // With several renderers the largest stands for the page; they aren't added up.
  return Math.max(...sizes)
}

/** One life of the application on a data folder. */
async function live(dataDir: string, ids: Record<HomeworkKey, string>): Promise<Record<Key, number>> {
  // The clock starts before the process does, so launching it counts as part of the start.
  const started = performance.now()
  const { app, end } = await startOn(dataDir)
  try {
    const { id } = await app.window()
    // Whatever the page answers is turned into a number, which is why `HELPERS` ends in a plain 0.
    const run = async (code: string) => Number(await inTime(code, app.control.evaluate(id, code)))
    await run(HELPERS)
    // With an empty first argument nothing is clicked; this only waits until the first card is
    // painted.
    await run(`press('', '[data-act="s-card"]')`)
    const start = performance.now() - started
    const startBlocked = (await blocked(app)).longest
    // Whatever goes on after the start has its own time.
    await wait(4000)

    // The first reading of `blocked` is dropped, so that the second tells only of the time since
    // then. The code times itself in the page, which keeps the way there and back out of `ms`.
    const measured = async (code: string) => {
      await blocked(app)
      const ms = await run(code)
      return { ms, blocked: (await blocked(app)).all }
    }
    // This and the registration below are measured as first openings, so no earlier step may open
    // either of them.
    const settings = await run(`press('${act('open-settings')}', '${act('settings-dialog')}')`)
    // `body` is there at once, so this waits just for the next painted frame after closing.
    await run(`press('${act('settings-dialog')} ${act('modal-close')}', 'body')`)
    // Opening the choice of types isn't timed; `register` covers just the click that follows.
    await run(`press('${act('home-add')}', '${act('empty-type-paper')}')`)
    const register = await run(`press('${act('empty-type-paper')}', '${act('capture-before')}')`)
    await run(`press('[role=dialog] ${act('modal-close')}', 'body')`)
    // The board has to be open before its tab can be pressed, and opening it stays out of
    // `summary`.
    await run(`press('[data-assign="${ids.math}"] h3 button', '${act('board-tab-weak')}')`)
    const summary = await measured(`press('${act('board-tab-weak')}', '${act('weak-review-cycle')}')`)
    // An existing homework serves as the pattern, and the new id makes the save add one instead of
    // replacing it. Fetching the pattern is left out of `ms` but falls within `blocked`.
    const save = await measured(`(async () => {
      const like = await veskoAPI.getAssignment('${ids.physics}')
      const start = performance.now()
      await veskoAPI.upsertAssignment({ ...like, id: 'bench' + Date.now(), wrongItemIds: [] })
      return performance.now() - start
    })()`)
    // The listener is in place before the analysis is asked for, so a quick end isn't missed. The
    // first `job-end` of any job resolves it; of the result only `blocked` is used.
    const analysis = await measured(`new Promise(async (resolve) => {
      const start = performance.now()
      veskoAPI.onJobEvent(({ type }) => type === 'job-end' && resolve(performance.now() - start))
      await veskoAPI.analyzeAssignment('${ids.physics}', 2, true)
    })`)
    return {
      start,
      startBlocked,
      save: save.ms,
      saveBlocked: save.blocked,
      analysisBlocked: analysis.blocked,
      summary: summary.ms,
      summaryBlocked: summary.blocked,
      settings,
      register,
    }
  } finally {
    // Runs after a failed step too, so that no application is left holding the folder when the
    // next one starts.
    await end()
  }
}

/** Looks at many boards and their photos, of homework from before this one. */
const lookAround = (first: string) => `(async () => {
  const frames = (n) => new Promise((done) => {
    const next = () => (n-- > 0 ? requestAnimationFrame(next) : done())
    next()
  })
  const until = async (find) => {
    for (let tries = 0; tries < 600; tries++) {
      const found = find()
      if (found) return found
      await frames(1)
    }
    throw new Error('Waited in vain: ' + find)
  }
  const one = (what) => document.querySelector(what)
  const date = one('[data-date]').dataset.date
  let seen = 0
  const older = (await veskoAPI.listAssignmentHeads()).filter(({ id }) => id < '${first}')
  for (const day of [...new Set(older.map(({ date }) => date))].sort().reverse()) {
    while (!one('[data-date="' + day + '"]')) {
      one('[data-act="dp-prev-month"]').click()
      await frames(2)
    }
    one('[data-date="' + day + '"]').click()
    const id = 'a' + day.replaceAll('-', '')
    for (let n = 1; n <= 5 && seen < ${BOARDS}; n++, seen++) {
      const card = await until(() => one('[data-assign="' + id + '-0' + n + '"] h3 button'))
      card.click()
      for (const tab of ['content', 'map', 'lesson', 'weak']) {
        const button = await until(() => one('[data-act="board-tab-' + tab + '"]'))
        button.click()
        await frames(6)
      }
      one('[data-act="board-tab-content"]').click()
      const photo = await until(() => one('[data-act="content-photo"]'))
      photo.click()
      const close = await until(() => one('[data-act="modal-close"], [data-act$="-close"]'))
      await frames(6)
      close.click()
      await frames(2)
    }
    if (seen >= ${BOARDS}) break
  }
  return seen
})()`

/**
 * Unlike the other rows this one has a single value, and `blank` holds the same process before the
 * tour, not the sample week.
 */
async function memory(dataDir: string, ids: Record<HomeworkKey, string>): Promise<Row> {
  const { app, end } = await startOn(dataDir)
  try {
    const { id } = await app.window()
    await app.control.evaluate(id, HELPERS)
    await app.control.evaluate(id, `press('', '[data-act="s-card"]')`)
    // What goes on after the start would otherwise count as memory taken by the tour; the wait
    // after the tour lets that settle likewise.
    await wait(4000)
    const before = pageMemory(dataDir)
    // The ids are compared as text: the smallest of the known ones is the limit, and the tour
    // takes only homework whose id sorts before it.
    await app.control.evaluate(id, lookAround(Object.values(ids).sort()[0]!))
    await wait(4000)
    return {
      what: `页面占用的内存，看过 ${BOARDS} 份作业和照片以后（对照：之前）`,
      unit: 'MB',
      ms: [pageMemory(dataDir)],
      blank: [before],
    }
  } finally {
    await end()
  }
}

async function measure(): Promise<Row[]> {
  const dir = mkdtempSync(join(tmpdir(), 'bench-year-'))
  const [week, year] = [join(dir, 'week'), join(dir, 'year')]
  try {
    mkdirSync(week)
    mkdirSync(year)
    // Both folders are written once and used by all runs, so each `live` leaves one more saved
    // homework for the next.
    const [ofWeek, ofYear] = [await writeWeek(week), await writeYear(year)]
    const keys = Object.keys(WHAT) as Key[]
    const rows = keys.map((key) => ({ what: WHAT[key], ms: [] as number[], blank: [] as number[] }))
    for (let run = 0; run < RUNS; run++) {
      // Year and week take turns, so that a machine growing slower or faster weighs on both sides
      // alike.
      const [after, before] = [await live(year, ofYear), await live(week, ofWeek)]
      for (const [i, key] of keys.entries()) {
        rows[i]!.ms.push(after[key])
        rows[i]!.blank.push(before[key])
      }
    }
    return [...rows, await memory(year, ofYear)]
  } finally {
    // Files may stay in use for a moment after the application ends, hence the repeated tries.
    rmSync(dir, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 })
  }
}

export default { title: '用了一学年以后（对照：用了一周）', measure } satisfies Measurement
