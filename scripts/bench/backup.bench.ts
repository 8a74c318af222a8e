// A school year goes to a slow USB stick, and from there to this and to a new computer, while the pupil goes on.
import { mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { writeYear } from '../../test/year'
import { ROOT } from '../setup/root.mjs'
import { blocked, startOn } from './application'
import { inTime, timed, type Measurement, type Row } from './frame'

/** No page may wait longer for an answer. */
const LIMIT_MS = 200

async function measure(): Promise<Row[]> {
  const dir = mkdtempSync(join(tmpdir(), 'bench-backup-'))
  const [year, fresh, usb] = ['year', 'fresh', 'usb'].map((name) => join(dir, name)) as [
    string,
    string,
    string,
  ]
  const rows: Row[] = []
  /** `code` runs in the page, which changes homework meanwhile. */
  const during = async (dataDir: string, what: string, code: string) => {
    const { app, end } = await startOn(dataDir, {
      options: `--import=${join(ROOT, 'scripts/bench/slowDisk.mjs')}`,
      SLOW_DISK: usb,
    })
    try {
      const { id } = await app.window()
      // Whatever goes on after the start, and the first change after it, have their own time.
      await wait(5000)
      await app.control.evaluate(
        id,
        `(async () => {
          const [like] = await veskoAPI.listAssignmentHeads()
          globalThis.change = async () => like && veskoAPI.patchAssignment(like.id, { title: 'bench' + Date.now() })
          await change()
        })()`,
      )
      await app.control.answerDialog([usb])
      await blocked(app)
      const work = app.control.evaluate(
        id,
        `(async () => {
          // A page of before an import may change nothing.
          const timer = setInterval(() => change().catch(() => clearInterval(timer)), 1000)
          const answer = await ${code}
          clearInterval(timer)
          if (!answer.ok) throw new Error(answer.message)
        })()`,
      )
      const whole = await timed(() => inTime(what, work, 10))
      const { longest } = await blocked(app)
      rows.push(
        { what, ms: [whole / 1000], unit: 's' },
        { what: '　主进程最长一次没有空（对照：上限）', ms: [longest], blank: [LIMIT_MS] },
      )
    } finally {
      await end()
    }
  }
  try {
    for (const folder of [year, fresh, usb]) mkdirSync(folder)
    await writeYear(year)
    await during(year, '备份到慢的 U 盘', 'veskoAPI.backupData()')
    const load = `veskoAPI.importData(${JSON.stringify(join(usb, readdirSync(usb)[0]!))})`
    await during(year, '导入回这台电脑', load)
    await during(fresh, '导入到新电脑', load)
    return rows
  } finally {
    rmSync(dir, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 })
  }
}

export default { title: '备份和导入一学年的数据', measure } satisfies Measurement
