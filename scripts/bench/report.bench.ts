// The learning report after years of use: from the press that opens it until its facts are counted.
import fs from 'node:fs'
import path from 'node:path'
import { launch } from '../../test/app/harness'
import { inTime, type Measurement, type Row } from './frame'

/**
 * Fills a data folder with homework, wrong items, operations and dialogues, starts the application
 * on it and times the report from within the page. The records hang together through the homework
 * ids `a0` to `a999`, and their dates spread over 180 days. In the page, `OPEN` presses the
 * button, watches frame by frame until the head of the report shows its count, and returns both
 * the whole wait and the longest gap between frames. Its round -1 is a warm-up and isn't kept.
 */
const HOMEWORK = 1000
const OPERATIONS = 15_000
const DIALOGUES = 1500
const RUNS = 9
const DAY = 24 * 3600_000

const TEXT = '把全长平均分成三份，每一份占几分之几？先求边长，再代入。'

function write(dataDir: string): void {
  const root = path.join(dataDir, 'users/u_default')
  // Makes the folders on the way to the file, so callers may name a path below a folder that isn't
  // there yet.
  const put = (name: string, value: unknown) => {
    const file = path.join(root, name)
    fs.mkdirSync(path.dirname(file), { recursive: true })
    fs.writeFileSync(file, JSON.stringify(value, null, 2))
  }
  fs.mkdirSync(root, { recursive: true })
  const users = [{ id: 'u_default', nickname: '', createdAt: 1 }]
  fs.writeFileSync(path.join(dataDir, 'users.json'), JSON.stringify({ users, currentUser: 'u_default' }))

  const now = Date.now()
  // Index 0 is the newest and falls on now; higher ones lie further back in whole days. With 1000
  // records, number 500 is floor(0.5 * 180) = 90 days old and number 999 is 179.
  const day = (i: number, of: number) => now - Math.floor((i / of) * 180) * DAY
  // The date is that of UTC, not of the local zone.
  const dayOf = (at: number) => new Date(at).toISOString().slice(0, 10)
  const assignments = Array.from({ length: HOMEWORK }, (_, i) => {
    const startedAt = day(i, HOMEWORK)
    const session = { mode: 'coach', startedAt, endedAt: startedAt + 1800_000, plannedMinutes: 30, shots: 0 }
    return {
      id: `a${i}`,
      date: dayOf(startedAt),
      subject: ['数学', '语文', '英语'][i % 3],
      type: 'paper',
      title: `练习${i}`,
      images: { before: [], after: [] },
      studyStatus: 'submitted',
      meta: {},
      board: { lectureReport: TEXT.repeat(800), lessonPlan: TEXT.repeat(800) },
      wrongItemIds: [],
      companionLog: [session],
      createdAt: startedAt,
      updatedAt: startedAt,
    }
  })
  put('assignments/index.json', { v: 1, data: assignments })
  // Each homework gets two wrong items: numbers 5 and 1005 both belong to `a5`, and the suffix
  // keeps their ids `a5-w5` and `a5-w1005` apart. Every third item is mastered.
  const wrong = Array.from({ length: 2000 }, (_, i) => ({
    id: `a${i % HOMEWORK}-w${i}`,
    assignmentId: `a${i % HOMEWORK}`,
    subject: '数学',
    question: '第 1 题',
    questionText: TEXT,
    reason: TEXT,
    knowledgePoint: '分数',
    date: dayOf(day(i, 2000)),
    state: i % 3 ? 'open' : 'mastered',
    createdAt: day(i, 2000),
  }))
  put('wrongbook/index.json', { v: 1, data: wrong })
  // About 83 operations share a day; adding `i` milliseconds gives those of one day different
  // times.
  const operations = Array.from({ length: OPERATIONS }, (_, i) => ({
    id: `op${i}`,
    at: day(i, OPERATIONS) + i,
    action: i % 2 ? 'nav.tab' : 'map.brief',
    result: 'ok',
    trigger: 'auto',
    assignmentId: `a${i % HOMEWORK}`,
    assignmentTitle: `练习${i % HOMEWORK}`,
    subject: '数学',
  }))
  // Writes one file per month. The set and the filter both go through `dayOf`, so an operation
  // lands in exactly one file even close to the turn of a month.
  for (const month of new Set(operations.map(({ at }) => dayOf(at).slice(0, 7)))) {
    put(
      `oplog/${month}.json`,
      operations.filter(({ at }) => dayOf(at).startsWith(month)),
    )
  }
  // Has to follow the loop above, whose `put` creates the oplog folder.
  fs.writeFileSync(path.join(root, 'oplog/.backfilled'), '1')
  for (let i = 0; i < DIALOGUES; i++) {
    const at = day(i, DIALOGUES)
    const messages = Array.from({ length: 6 }, (_, n) => ({
      id: `m${i}-${n}`,
      role: n % 2 ? 'ai' : 'user',
      text: TEXT.repeat(n % 2 ? 10 : 1),
      at,
    }))
    // The block keeps the file names distinct once the homework ids repeat: dialogue 200 goes to
    // `a200__map.json`, dialogue 1200 to `a200__lesson.json`.
    const session = { id: `k${i}`, assignmentId: `a${i % HOMEWORK}`, block: i < HOMEWORK ? 'map' : 'lesson' }
    put(`kb/${session.assignmentId}__${session.block}.json`, {
      v: 2,
      ...session,
      title: '',
      createdAt: at,
      updatedAt: at,
      messages,
    })
  }
}

/** Runs in the page: opens the room, waits for the number of records in its head, and leaves again. */
const OPEN = `(async () => {
  const act = (name) => document.querySelector('[data-act=' + name + ']')
  const frame = () => new Promise(requestAnimationFrame)
  while (!act('nav-report')) await frame()
  const wait = (ms) => new Promise((done) => setTimeout(done, ms))
  await wait(4000)
  const runs = []
  for (let run = -1; run < ${RUNS}; run++) {
    const start = performance.now()
    let held = 0
    let before = start
    act('nav-report').click()
    while (!act('report-scope')?.textContent.includes('条')) {
      await frame()
      held = Math.max(held, performance.now() - before)
      before = performance.now()
    }
    if (run >= 0) runs.push({ ready: performance.now() - start, held })
    act('nav-chat').click()
    await wait(500)
  }
  return runs
})()`

async function measure(): Promise<Row[]> {
  const app = await launch({ prepare: (dataDir) => Promise.resolve(write(dataDir)) })
  // No debugger takes part: it would get a copy of every record as text.
  const { id } = await app.window()
  const runs = (await inTime('学情分析的事实', app.control.evaluate(id, OPEN), 10)) as {
    ready: number
    held: number
  }[]
  return [
    { what: '事实就绪', ms: runs.map(({ ready }) => ready) },
    { what: '其中页面最长停顿', ms: runs.map(({ held }) => held) },
  ]
}

export default { title: `学情分析（${HOMEWORK} 份作业）`, measure } satisfies Measurement
