// Fills an empty data folder with the sample week, through the main process's own stores, so that the records always
// have the form that the application reads. Loaded by `writeWeek` of `test/week/index.ts`.
import { app } from 'electron'
import type { Assignment, AssignmentBoard, HomeworkMark } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import { parseLectureNav } from '../../common/lecture/report'
import { todayStr } from '../../common/time/date'
import { extractFenced } from '../../main/analysis/reply'
import { numberTutorHeadings, parseTutorScript } from '../../main/analysis/tutorScript'
import { joinTranscripts } from '../../main/analysis/transcripts'
import { buildCopyErrorsFromReport } from '../../common/lecture/copyErrors'
import { buildWrongFromReport } from '../../main/analysis/wrongFromReport'
import { setDataRoot } from '../../main/base/dataRoot'
import { buildQuestions } from '../../main/marking/markReply'
import { readReview } from '../../main/marking/reviewReply'
import { saveImage } from '../../main/images/images'
import { saveUpload } from '../../main/images/uploads'
import type { ParentLinkState } from '../../main/parent/link'
import { MODEL_LITE } from '../../main/settings/defaults'
import { upsertAssignment } from '../../main/store/assignments'
import { enqueueJob } from '../../main/store/jobs'
import { upsertKb } from '../../main/store/knowledge'
import { replaceWrongItems } from '../../main/store/wrongItems'
import { ensureUserLayout } from '../../main/users/users'
import { drawPage, drawSheet } from '../samples/drawing'
import type { Exercise, Material, Paper } from '../samples/exercises'
import { markResults, secondLook } from '../samples/marks'
import { speak } from '../services/speechSamples'
import {
  checkReply,
  knowledgeListOf,
  lectureOf,
  outlineOf,
  practiceOf,
  reportOf,
  sheetText,
  summaryOf,
  transcriptOf,
  wrongLectureOf,
} from '../samples/texts'
import { HOMEWORK, type Homework, type HomeworkKey } from './homework'
import { writeFamily } from './family'
import { writeLife } from './life'

/**
 * Writes the sample week into a data folder and answers the id given to each homework. `write`
 * sets the data root first, saves the photos, stores the homework one by one, and only then adds
 * jobs and the rest of the week, which refer to the finished ids. For a homework, `store` takes
 * sample texts and sends them through the main process's own parsers, so that reports, scripts,
 * marks and wrong items get the form that real replies get. The times within a homework are
 * offsets from its `createdAt`, while the jobs count back from now.
 */
export interface WeekOptions {
  /** Leaves one analysis running and one waiting, which go on when the application starts. */
  running?: boolean
  /** Pairs the computer with the parents' phones. */
  link?: ParentLinkState
}

const MINUTE = 60_000

/**
 * A moment of the day that lies so many days back, at the given hour. Today an hour is left for what followed, as far
 * as the day is that old.
 */
function moment(daysAgo: number, hour: number, minute = 0): number {
  const day = new Date()
  day.setDate(day.getDate() - daysAgo)
  // `setHours` changes `day` itself and returns the milliseconds, so the seconds cleared here stay
  // cleared when the hour is set below.
  const midnight = day.setHours(0, 0, 0, 0)
  // At ten in the morning, 17:18 today becomes 9:00; at half past midnight it becomes midnight, so
  // that the record keeps its date. The latest step of a homework comes 50 minutes after its
  // creation, which the spare hour covers.
  return Math.max(midnight, Math.min(day.setHours(hour, minute), Date.now() - 60 * MINUTE))
}

/** Answers the ids of the week's homework. */
export async function write(dir: string, options: WeekOptions = {}): Promise<Record<HomeworkKey, string>> {
  // Both paths must be set before `photosOf` runs, since it already saves pictures.
  app.setPath('userData', dir)
  setDataRoot(ensureUserLayout('小满'))
  const counts = new Map<number, number>()
  const ids = {} as Record<HomeworkKey, string>
  // The pictures are made side by side, but `Promise.all` keeps the order of `HOMEWORK`, so
  // `photos[i]` belongs to homework `i`.
  const photos = await Promise.all(HOMEWORK.map(photosOf))
  for (const [i, homework] of HOMEWORK.entries()) {
    const place = (counts.get(homework.day) ?? 0) + 1
    counts.set(homework.day, place)
    // The first homework of a day is made at 17:18:01, the second at 17:26:02. When `moment` cuts
    // today's hours down to the same time, the added seconds still keep the homework apart and in
    // order.
    const createdAt = moment(homework.day, 17, 10 + 8 * place) + place * 1000
    const day = todayStr(moment(homework.day, 12))
    // The number starts again for each day, so the second homework of a day ends in `-02`,
    // whatever other days hold.
    const id = `a${day.replaceAll('-', '')}-${String(place).padStart(2, '0')}`
    ids[homework.key] = id
    await store(homework, id, day, createdAt, photos[i]!)
  }
  await storeJobs(ids, options)
  await writeLife(ids, moment)
  if (options.link) await writeFamily(dir, options.link, moment)
  return ids
}

interface Photos {
  before: string[]
  after: string[]
}

async function photosOf({ paper, sheet, study, made, told }: Homework): Promise<Photos> {
  // Homework that was merely told has no picture at all.
  if (told) return { before: [], after: [] }
  const keep = async (picture: Promise<Buffer>) =>
    saveImage(`data:image/jpeg;base64,${(await picture).toString('base64')}`)
  if (sheet) {
    const name = await keep(drawSheet(sheet))
    // A written sheet is the pupil's own work and counts only as an "after" photo. Any other sheet
    // is the task, and the same picture serves as the result too once `study` is given.
    return { before: sheet.written ? [] : [name], after: sheet.written || study ? [name] : [] }
  }
  const pages = paper?.pages.map((_, page) => page) ?? []
  const all = (answered: boolean) => Promise.all(pages.map((page) => keep(drawPage(paper!, page, answered))))
  // The answered pages are drawn a second time, and only for homework with a report; `markFor`
  // later takes its pages from these.
  return { before: await all(false), after: made === 'report' ? await all(true) : [] }
}

async function store(homework: Homework, id: string, date: string, createdAt: number, images: Photos) {
  const { paper, sheet, type, title, requirement = '', made, marked, study = 'todo', analysis } = homework
  const material = paper ?? sheet
  const subject = homework.subject ?? material?.subject ?? ''
  const pages =
    paper?.pages.map((_, page) => transcriptOf(paper, page, false)) ?? (sheet ? [sheetText(sheet)] : [])
  // Without a report this stays an empty string, which is falsy, so the parts that depend on it
  // are left out further down.
  const report = made === 'report' ? reportFor(homework) : ''
  // The spreads at the end add a field only when its condition holds; spreading `false` or
  // `undefined` adds nothing, so the field is absent rather than empty.
  const base: Assignment = {
    id,
    date,
    subject,
    type,
    title,
    description: material ? summaryOf(material) : '',
    requirement,
    images,
    analysisStatus: analysis ?? (made === 'board' || made === 'report' ? 'done' : 'pending'),
    studyStatus: study,
    meta: {},
    wrongItemIds: [],
    createdAt,
    updatedAt: createdAt,
    ...(made && { content: joinTranscripts(pages), contentRecognized: true }),
    ...((made === 'board' || made === 'report') && { board: boardFor(homework, report, createdAt) }),
    ...(marked && paper && { homeworkMark: markFor(homework, images.after, createdAt + 30 * MINUTE) }),
    ...(study !== 'todo' && (await doneWork(homework, createdAt))),
  }
  // The wrong items are built from `base`, before the assignment is stored, because the stored
  // record has to list their ids.
  const wrong =
    type === 'paper'
      ? buildWrongFromReport(report, base).map((item) => ({ ...item, createdAt: createdAt + 40 * MINUTE }))
      : []
  await upsertAssignment({
    ...base,
    wrongItemIds: wrong.map((item) => item.id),
    ...(type === 'copy' && report && { copyErrors: buildCopyErrorsFromReport(report) }),
  })
  if (wrong.length) await replaceWrongItems(id, wrong)
  // The knowledge entry repeats the board's map and names the homework as its source, so it exists
  // only where there is a board.
  if (base.board) {
    await upsertKb({
      id: `kb-${id}`,
      subject,
      scope: 'day',
      period: date,
      title,
      sourceIds: [id],
      knowledgeMap: base.board.knowledgeMap ?? '',
      lessonPlan: '',
      createdAt: createdAt + 2 * MINUTE,
    })
  }
}

/** What the pupil's work itself leaves on a finished assignment. */
async function doneWork({ type, sheet }: Homework, createdAt: number): Promise<Partial<Assignment>> {
  const at = createdAt + 50 * MINUTE
  // The session lasts 33 minutes against 30 planned, and ends before the work is handed in at
  // minute 50.
  const timed = { startedAt: createdAt + 5 * MINUTE, endedAt: createdAt + 38 * MINUTE }
  const done: Partial<Assignment> = {
    expression: { quizAt: at },
    companionLog: [{ mode: 'coach', ...timed, plannedMinutes: 30, shots: 0 }],
  }
  if (type !== 'recite' || !sheet) return done
  // Takes the second and third line of the sheet. The recording, the count of characters and
  // `mapText` all come from this one text and must stay in step.
  const text = sheet.lines.slice(1, 3).join('')
  const recording = await saveUpload('背诵.wav', speak(text))
  const mode = (key: 'word' | 'odd' | 'all', minutes: number, flips: number) => ({
    key,
    ms: minutes * MINUTE,
    flips,
  })
  // The three modes add up to 6 + 3 + 2 = 11 minutes, the `ms` of the log's stats below; change
  // them together.
  const modes = [mode('word', 6, 1), mode('odd', 3, 1), mode('all', 2, 2)]
  return {
    ...done,
    practice: {
      kind: 'recite',
      mode: 'recite',
      logs: [
        {
          kind: 'recite',
          at: createdAt + 38 * MINUTE,
          endedAt: at,
          readChars: 3 * text.length,
          stats: {
            paragraphs: 1,
            items: [{ i: 0, reads: 0, modes, peeks: 5, peekMs: 9400 }],
            ms: 11 * MINUTE,
            pauses: 1,
            rounds: 1,
          },
        },
      ],
    },
    readAloud: { map: text.length, mapMatched: true, mapText: text },
    submitFiles: [{ ...recording, label: '背诵录音.wav', kind: 'audio', at }],
  }
}

const html = (reply: string) => extractFenced(reply, 'html') ?? ''

/**
 * A paper gives one report per page, joined in page order. Without a paper there must be a sheet,
 * whose report is cut out of the fenced reply.
 */
const reportFor = ({ paper, sheet }: Homework): string =>
  paper ? paper.pages.map((_, page) => reportOf(paper, page)).join('\n') : html(checkReply(sheet!))

/**
 * Needs a paper or a sheet. An empty report leaves out all three lecture fields, so a homework can
 * have a board without a lecture.
 */
function boardFor({ paper, sheet }: Homework, report: string, createdAt: number): AssignmentBoard {
  const material = (paper ?? sheet)!
  return {
    summary: summaryOf(material),
    knowledgeMap: outlineOf(material),
    lessonPlan: '',
    previewBrief: knowledgeListOf(material),
    practiceMapFlash: html(practiceOf(material, 'Flash')),
    practiceMapCloze: html(practiceOf(material, 'Cloze')),
    practiceMapQuiz: html(practiceOf(material, 'Quiz')),
    weakPoints: [],
    generatedAt: createdAt + 2 * MINUTE,
    missingBlocks: [],
    tutorScripts: scriptsFor(material, paper, createdAt),
    ...(report && {
      lectureReport: report,
      lectureNav: parseLectureNav(report),
      lectureReportAt: createdAt + 40 * MINUTE,
    }),
  }
}

function scriptsFor(material: Material, paper: Paper | undefined, createdAt: number) {
  const generatedAt = createdAt + 45 * MINUTE
  const map = parseTutorScript(lectureOf(material), 'map', 'fast', 5)
  // Called for its effect on the segments of `map`, so it has to come before `map` is copied into
  // the result.
  numberTutorHeadings(map.segments)
  // Exercises are numbered across all pages before the correct ones are dropped, so they keep
  // their place in the paper: with the second and fourth wrong, the lesson speaks of 2 and 4, not
  // 1 and 2.
  const wrong = (paper?.pages.flat() ?? [])
    .map((exercise, i) => ({ ...exercise, no: i + 1 }))
    .filter(({ verdict }) => verdict !== 'ok')
  // `lesson` is `false` for a sheet or a faultless paper, and the key `lesson:fast` is then
  // missing.
  const lesson = wrong.length > 0 && parseTutorScript(wrongLectureOf(wrong), 'lesson', 'fast', 5)
  return {
    'map:fast': { ...map, generatedAt },
    ...(lesson && { 'lesson:fast': { ...lesson, generatedAt } }),
  }
}

function markFor({ paper }: Homework, photos: string[], at: number): HomeworkMark {
  // Flattened in page order, so that exercise `i` matches question `i` below; that holds as long
  // as the results follow the same order, one per exercise.
  const exercises = paper!.pages.flat()
  const questions = buildQuestions(photos.map((_, page) => ({ page, results: markResults(paper!, page) })))
  return {
    pages: photos.map((name) => ({ source: name, corrected: name })),
    // The pupil had the first wrong answer looked at again, and judged the last question himself.
    questions: questions.map((question, i) => ({
      ...question,
      ...(i === exercises.findIndex(({ verdict }) => verdict === 'bad') && {
        aiReview: { at, model: MODEL_LITE, ...secondLookAt(exercises[i]!) },
      }),
      ...(i === questions.length - 1 && {
        verdict: { v: exercises[i]!.verdict, at, note: '和老师讲的一样' },
      }),
    })),
    at,
    usage: { prompt: 1800, completion: 420, total: 2220 },
  }
}

/**
 * Sends the sample through `readReview` as JSON text, the way a reply arrives, then sets the
 * difference and the blocks from the sample itself.
 */
function secondLookAt(exercise: Exercise) {
  const look = secondLook(exercise)
  const read = readReview(JSON.stringify(look), look.blocks.length)!
  return { ...read, answerDiff: false, blocks: look.blocks.map(({ correct }) => correct) }
}

async function storeJobs(ids: Record<HomeworkKey, string>, { running }: WeekOptions): Promise<void> {
  const now = Date.now()
  // `more` comes last and replaces whole fields, so a `progress` given there must be complete. By
  // default a job ends one minute after it was created.
  const job = (key: HomeworkKey, minutesAgo: number, more: Partial<Job>): Job => ({
    id: `jweek${key}`,
    kind: 'analyze-assignment',
    targetId: ids[key],
    status: 'done',
    progress: { done: 11, total: 11, label: '已完成' },
    createdAt: now - minutesAgo * MINUTE,
    updatedAt: now - (minutesAgo - 1) * MINUTE,
    ...more,
  })
  const error = '连接模型服务超时，请检查网络后重试'
  await enqueueJob(job('math', 50, {}))
  // The second job for `math` needs its own id, since the default `jweekmath` is already taken by
  // the analysis above.
  await enqueueJob(job('math', 30, { id: 'jweekgrade', kind: 'grade-assignment' }))
  await enqueueJob(
    job('sprouts', 20, {
      kind: 'grade-assignment',
      status: 'failed',
      error,
      progress: { done: 0, total: 3, label: error },
    }),
  )
  await enqueueJob(
    job('preview', 12, { status: 'failed', error, progress: { done: 0, total: 11, label: error } }),
  )
  if (!running) return
  // The text is there already: only the board is still being written.
  await enqueueJob(
    job('physics', 3, {
      status: 'running',
      progress: { done: 0, total: 5, label: '分析·思维导图' },
      meta: { preserveContent: true },
    }),
  )
  await enqueueJob(
    job('recite', 2, {
      status: 'queued',
      progress: { done: 0, total: 5, label: '排队中' },
      meta: { regenPane: 'map' },
    }),
  )
}
