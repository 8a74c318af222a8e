// Loaded by `writeYear` of `test/year/index.ts`.
import fs from 'node:fs'
import type { Assignment, AssignmentBoard, DateIndexEntry } from '../../common/records/assignment'
import type { OpEntry } from '../../common/records/ledger'
import type { WrongItem } from '../../common/records/study'
import { todayStr } from '../../common/time/date'
import { inDataRoot } from '../../main/base/dataRoot'
import { appendEntries, monthOf } from '../../main/base/entryFiles'
import { saveConversation } from '../../main/conversations/days'
import { getAssignment } from '../../main/store/assignments'
import { queue } from '../../main/store/queue'
import { assignments, dateBar, wrongItems } from '../../main/store/tables'
import { loadWrongItems } from '../../main/store/wrongItems'
import { HOMEWORK, type HomeworkKey } from '../week/homework'
import { write as writeWeek } from '../week/write'

/**
 * Puts 200 days of school in front of the sample week, to give the application tables of a
 * realistic size. `write` lets the week be written first, because that sets the data root and
 * supplies the models: the `math` homework, its photos and the stored wrong items are copied under
 * new ids. Homework and wrong items are built in memory and linked to each other, then put into
 * the tables in one queued step. The operations follow, taken from the same list of homework.
 */
const DAYS = 200
const HOMEWORK_A_DAY = 5
const PHOTOS_EACH = 2
const WRONG = 500
/** Of the whole table of homework. */
const BYTES = 114_000_000
const DAY_MS = 24 * 3600_000
/** The days of the sample week stay as they are. */
const FIRST_DAY_AGO = Math.max(...HOMEWORK.map(({ day }) => day)) + 1

export async function write(dir: string): Promise<Record<HomeworkKey, string>> {
  const ids = await writeWeek(dir)
  // The `math` homework must have a board and at least one "before" photo, since every homework of
  // the year copies both.
  const like = getAssignment(ids.math)!
  const count = DAYS * HOMEWORK_A_DAY
  // 114,000,000 bytes over 1,000 homework leave 114,000 for each; what the model already takes is
  // subtracted, and the board is lengthened by the rest.
  const board = longer(like.board!, BYTES / count - sizeOf(like))
  const year = Array.from({ length: count }, (_, n) => homework(n, like, board))
  const wrong = Array.from({ length: WRONG }, (_, n) => wrongItem(n, year))
  for (const { id, assignmentId } of wrong) {
    // Each homework has a fresh `wrongItemIds` list from `homework`, so this push does not reach
    // the model or its neighbours.
    year.find((one) => one.id === assignmentId)!.wrongItemIds.push(id)
  }
  const days = await Promise.all(Array.from({ length: DAYS }, (_, n) => talk(FIRST_DAY_AGO + n)))
  // `replace` gets the whole table, so the rows of the week are read and passed along; without
  // them the sample week would be gone.
  await queue(() => {
    assignments.replace([...year, ...assignments.rows()])
    wrongItems.replace([...wrong, ...wrongItems.rows()])
    dateBar.replace([...dateBar.rows(), ...days])
  })
  await writeOperations(year)
  return ids
}

/**
 * Counts bytes, not characters: a Chinese character takes three in UTF-8.
 */
const sizeOf = (value: unknown) => Buffer.byteLength(JSON.stringify(value, null, 4))

/** The board with so many more bytes of material. */
function longer(board: AssignmentBoard, bytes: number): AssignmentBoard {
  // Half of the bytes go to each text, in whole copies. With 100,000 bytes to add and a text of
  // 10,000, that is 5 more copies, 6 in all. An empty text stays empty, and the size is met only
  // roughly.
  const more = (text = '') => text.repeat(1 + Math.round(bytes / 2 / sizeOf(text)))
  return {
    ...board,
    lectureReport: more(board.lectureReport),
    practiceMapQuiz: more(board.practiceMapQuiz),
  }
}

function homework(n: number, like: Assignment, board: AssignmentBoard): Assignment {
  // Counts back from the model's own day. Number 7 is the third homework of the second day: 7 / 5
  // rounds down to 1, and the remainder 2 gives `-03`.
  const at = like.createdAt - (FIRST_DAY_AGO + Math.floor(n / HOMEWORK_A_DAY)) * DAY_MS
  const id = `a${todayStr(at).replaceAll('-', '')}-${String((n % HOMEWORK_A_DAY) + 1).padStart(2, '0')}`
  const before = Array.from({ length: PHOTOS_EACH }, (_, page) => photo(`year${n}-${page}.jpg`, like, page))
  return {
    ...like,
    id,
    date: todayStr(at),
    title: `${like.title}（${n + 1}）`,
    images: { before, after: [] },
    studyStatus: 'submitted',
    createdAt: at,
    updatedAt: at,
    wrongItemIds: [],
    board,
  }
}

/** One more name for a photo of the week, which costs no room. */
function photo(name: string, { images }: Assignment, page: number): string {
  // A hard link fails if the name exists, so the folder must not hold a year already. The
  // remainder lets a model with one photo serve both pages.
  fs.linkSync(inDataRoot('images', images.before[page % images.before.length]!), inDataRoot('images', name))
  return name
}

function wrongItem(n: number, year: Assignment[]): WrongItem {
  const stored = loadWrongItems()
  // Spreads 500 items over 1,000 homework, so about every second one gets an item: item 1 goes to
  // index 2, item 250 to index 500.
  const { id, createdAt } = year[Math.floor((n / WRONG) * year.length)]!
  return { ...stored[n % stored.length]!, id: `wyear${n}`, assignmentId: id, createdAt }
}

/** What the pupil and the jobs did with each homework. */
const ACTIONS = ['assign.create', 'analyze.all', 'nav.tab', 'nav.tab', 'nav.tab', 'lecture.report', 'nav.tab']

async function writeOperations(year: Assignment[]): Promise<void> {
  // Collected by month first, so that each month's file is appended to once instead of once per
  // homework.
  const months = new Map<string, OpEntry[]>()
  for (const { id, title, subject, createdAt } of year) {
    const month = monthOf(createdAt)!
    const entries = months.get(month) ?? []
    months.set(month, entries)
    for (const [i, action] of ACTIONS.entries()) {
      entries.push({
        id: `op-${id}-${i}`,
        at: createdAt + i * 5 * 60_000,
        assignmentId: id,
        assignmentTitle: title,
        subject,
        action,
        result: 'ok',
        trigger: 'auto',
      })
    }
  }
  for (const [month, entries] of months) await appendEntries(inDataRoot('oplog', `${month}.json`), entries)
}

async function talk(daysAgo: number): Promise<DateIndexEntry> {
  const at = Date.now() - daysAgo * DAY_MS
  const date = todayStr(at)
  const title = '这道题为什么要先找直角？'
  // Questions and answers alternate one second apart, beginning with the pupil and, with 30
  // messages, ending with the answer.
  const messages = Array.from({ length: 30 }, (_, i) => ({
    id: `year${daysAgo}-${i}`,
    role: i % 2 ? ('ai' as const) : ('user' as const),
    text: i % 2 ? '先看题目给了哪两条边，再想想哪一条是**斜边**。$a^2+b^2=c^2$ 里的 $c$ 就是它。' : title,
    at: at + i * 1000,
  }))
  await saveConversation({ id: `cyear${daysAgo}`, date, title, createdAt: at, updatedAt: at, messages })
  return { date, title, messageCount: messages.length, updatedAt: at }
}
