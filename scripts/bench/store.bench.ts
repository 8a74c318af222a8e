// The assignment table after years of use: 1,000 assignments of 100 to 300 KB, all in one file.
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import type * as Store from './store.entry'
import { loadMain, timed, type Measurement, type Row } from './frame'

/**
 * Measures the assignment store of the main process against a real file in a temporary folder. The
 * table is built and written once; then the first load is timed alone, and each round times a
 * plain write, a patch, a single read, one day and the whole list, in that order. The plain write
 * of the same bytes is the baseline for the patch.
 */
const COUNT = 1000
const RUNS = 15

/** Chinese text with some markup, as a model writes it; a Chinese character takes three bytes. */
function page(bytes: number): string {
  // Rounds up to whole lines, so the result is at least `bytes` long and ends with a complete tag.
  const line = '<p class="step">把全长平均分成三份，每一份占几分之几？先求边长 a = 12，再代入。</p>\n'
  return line.repeat(Math.ceil(bytes / Buffer.byteLength(line)))
}

function assignment(i: number) {
  // Sizes grow evenly from 100,000 bytes for the first to 299,800 for the last. The two long pages
  // below take 0.4 of it each and the twelve segments 1/60 each, which together makes the whole.
  const size = 100_000 + (i / COUNT) * 200_000
  const segments = Array.from({ length: 12 }, (_, n) => ({
    heading: `第${n}步`,
    text: page(size / 60),
    node: '',
  }))
  return {
    id: `a${i}`,
    date: `2026-0${(i % 9) + 1}-10`,
    subject: '数学',
    type: 'paper',
    title: `练习${i}`,
    description: '',
    requirement: '',
    images: { before: [`${i}.jpg`], after: [] },
    analysisStatus: 'done',
    studyStatus: 'todo',
    meta: {},
    board: {
      lectureReport: page(size * 0.4),
      lessonPlan: page(size * 0.4),
      lectureNav: Array.from({ length: 20 }, (_, no) => ({
        no,
        label: `第${no}题`,
        verdict: 'ok',
        heading: '',
      })),
      tutorScripts: { 'map:fast': { pane: 'map', mode: 'fast', minutes: 5, segments, generatedAt: 1 } },
    },
    wrongItemIds: [],
    createdAt: i,
    updatedAt: i,
  }
}

async function measure(): Promise<Row[]> {
  const store = await loadMain<typeof Store>('scripts/bench/store.entry.ts')
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'pelomi-store-'))
  try {
    // Comes before any call that loads or patches, since those work on the files below this root.
    store.setDataRoot(dir)
    const file = path.join(dir, 'assignments', 'index.json')
    const data = Array.from({ length: COUNT }, (_, i) => assignment(i))
    const bytes = Buffer.from(JSON.stringify({ v: 1, data }, null, 2))
    fs.mkdirSync(path.dirname(file))
    fs.writeFileSync(file, bytes)
    // Dates the file one second after the epoch, so any later write is sure to give it another
    // time.
    fs.utimesSync(file, 1, 1)

    const plainWrite = () => {
      fs.writeFileSync(path.join(dir, 'plain.tmp'), bytes)
      fs.renameSync(path.join(dir, 'plain.tmp'), path.join(dir, 'plain'))
    }
    // The first load is timed while this object is being built, before the loop has touched the
    // store.
    const rows: Record<'first' | 'list' | 'day' | 'get' | 'patch' | 'plain', number[]> = {
      first: [await timed(() => store.loadAssignments())],
      list: [],
      day: [],
      get: [],
      patch: [],
      plain: [],
    }
    for (let run = 0; run < RUNS; run++) {
      // Spreads the patched ids over the table: run 0 takes `a0`, run 7 `a466`, run 14 `a933`.
      const id = `a${Math.floor((run / RUNS) * COUNT)}`
      rows.plain.push(await timed(plainWrite))
      rows.patch.push(await timed(() => store.patchAssignment(id, { meta: { run } })))
      rows.get.push(await timed(() => store.getAssignment(id)))
      // Months run from 01 to 09 by `i % 9`, so this day holds the 111 assignments whose remainder
      // is 2.
      rows.day.push(await timed(() => store.loadAssignments('2026-03-10')))
      rows.list.push(await timed(() => store.loadAssignments()))
    }
    return [
      { what: `第一次读入（${Math.round(bytes.length / 1e6)} MB）`, ms: rows.first },
      { what: '列出全部作业', ms: rows.list },
      { what: '列出一天的作业', ms: rows.day },
      { what: '取一份作业', ms: rows.get },
      { what: '改一份作业（对照：直接写同样的字节再改名）', ms: rows.patch, blank: rows.plain },
    ]
  } finally {
    fs.rmSync(dir, { recursive: true, force: true })
  }
}

export default { title: `作业表（${COUNT} 份）`, measure } satisfies Measurement
