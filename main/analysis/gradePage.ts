import { photoBroken } from '../../common/assignment/pageNotes'
import { hasErrorList } from '../../common/lecture/copyErrors'
import { dropBrokenEnd } from '../../common/lecture/growing'
import { stripBlocks } from '../../common/lecture/html'
import { CUT, EMPTY, MISSING, pageNote } from '../../common/lecture/pageNotes'
import { pickLectureItem } from '../../common/lecture/report'
import type { Assignment } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import type { AppSettings } from '../../common/records/settings'
import { isCutOff } from '../../common/replies/finish'
import { isRefusal, withoutWrapping } from '../../common/replies/wrapping'
import { cut } from '../../common/text/cut'
import { keyOf, unsavedWork } from '../base/dataLife'
import { logLine } from '../base/log'
import { readPhotoForModel } from '../images/modelImage'
import { heartbeat, logRetry } from '../jobs/reporting'
import type { JobContext } from '../jobs/runner'
import type { SiliconFlowClient } from '../services/llmClient'
import { withRetry } from '../services/retry'
import { lectureModel, lectureThinkingParam } from '../services/slots'
import { askedFor, NOTHING } from './askedFor'
import { askAgain } from './askAgain'
import { MAX_IMAGES_PER_CALL, planBatches } from './batches'
import type { GradeMode } from './gradeMode'
import { peek } from './lanes'
import { progressLabel } from './names'
import { hasQuestions, questionsOf, readReportPage, type ReportPage } from './reportPage'

/** Enough for one page, since right answers get a short entry; with less, pages break off. */
const PAGE_MAX_TOKENS = 6144

const log = (message: string) => logLine('analysis', message)

export interface GradeWork {
  client: SiliconFlowClient
  settings: AppSettings
  assignment: Assignment
  /** Grows when photos come while others are being looked at. */
  photos: string[]
  /** Those that the pupil hasn't taken away since. */
  left: readonly string[]
  /** The pages that are there. */
  done: number
  /** The report tells of all photos already, or the pupil asks for another one. */
  isAnew: boolean
  /** Of the pages that were read, for `noteStored`. */
  keys: string[]
  mode: GradeMode
  ctx: JobContext
  job: Job
}

export interface GradedPage {
  html: string
  /** The photo was looked through to its end. */
  isWhole: boolean
  /** It says something about the pupil's work, and not only why there is nothing to say. */
  isUsable: boolean
  /** The photo's file is gone or damaged, or nobody can read what it shows. */
  problem?: 'broken' | 'unclear'
}

/**
 * What was read, by the picture that was sent and what was asked about it: another photo, or a check that failed, is no
 * reason to pay for the others again, or to judge them otherwise.
 */
const readPages = unsavedWork<GradedPage & { isStored?: true }>()

/** To be called once the report is stored: whoever asks for another one on the same photos wants it anew. */
export function noteStored({ keys }: GradeWork): void {
  for (const key of keys) {
    const page = readPages().get(key)
    if (page) page.isStored = true
  }
}

/** What is asked about together: a page, or an essay with all its pages. */
export const sheetsOf = (photos: readonly string[], { type }: GradeMode): string[][] =>
  planBatches(photos, type === 'essay' ? MAX_IMAGES_PER_CALL : 1)

/** The page of each photo of a sheet. What is said of all of them stands on the first one, and the others are empty. */
export async function writeSheet(
  work: GradeWork,
  rules: string,
  names: readonly string[],
  i: number,
): Promise<GradedPage[]> {
  const photos = await Promise.all(names.map((name) => readPhotoForModel(name)))
  const images = photos.filter((photo) => photo !== undefined)
  if (images.length < photos.length) {
    return photos.map((photo, at) => (photo ? UNSAID : brokenPage(i + at + 1)))
  }
  const left = work.photos.filter((name) => work.left.includes(name))
  const prompt = rules + askedFor(work.assignment, left, names, work.mode)
  const page = await writePage(work, prompt, images, i)
  return names.map((_, at) => (at === 0 ? page : { ...page, html: '' }))
}

const UNSAID: GradedPage = { html: '', isWhole: false, isUsable: false }

function brokenPage(place: number): GradedPage {
  log(`讲评·第 ${place} 张照片打不开，跳过`)
  return { ...UNSAID, html: pageNote(`${photoBroken(place)}。`), problem: 'broken' }
}

/** The HTML of one page, or of a note that says why there is none. */
async function writePage(work: GradeWork, prompt: string, images: string[], i: number): Promise<GradedPage> {
  const key = keyOf(prompt, ...images)
  work.keys.push(key)
  const pages = readPages()
  const known = pages.get(key)
  if (known && !(known.isStored && work.isAnew)) return known
  const page = await readPage(work, prompt, images, i)
  if (page.isWhole && page.isUsable) pages.set(key, page)
  return page
}

/** What the model didn't write is asked for once more; what is missing then is said on the page. */
async function readPage(work: GradeWork, prompt: string, images: string[], i: number): Promise<GradedPage> {
  const { isPaper } = work.mode
  const isUsable = ({ html }: ReportPage) =>
    isPaper ? hasQuestions(html) : !!html && (hasSections(html) || !isRefusal(saidIn(html)))
  let why: ReturnType<typeof whyNothing>
  const ask = async (request: string): Promise<ReportPage> => {
    const { reply, isCut } = await askForPage(work, request, images, i + 1)
    const read = readReportPage(reply, isPaper)
    const page = { html: read?.html ?? '', isCut: isCut && (read?.isCut || !reply.includes('```')) }
    why = isCut || isUsable(page) ? undefined : whyNothing(reply)
    if (!isUsable(page)) log(`讲评·第 ${i + 1} 页没抠到讲评，回复开头：${peek(reply)}`)
    return work.mode.type === 'copy' && !hasErrorList(page.html) ? { ...page, isCut: true } : page
  }

  let page = await ask(prompt)
  if (!isUsable(page) || page.isCut) {
    const begun = isPaper ? withoutLastQuestion(page.html) : null
    const request = begun ? `${prompt}\n\n${restOf(begun.last)}` : prompt
    const more = await askAgain(() => ask(request), isUsable(page) || !!why, work.ctx.signal)
    if (more && isUsable(more)) page = begun ? { ...more, html: withRest(begun.html, more.html) } : more
  }
  if (!isUsable(page)) {
    if (why === 'empty') return { html: pageNote(EMPTY), isWhole: true, isUsable: false }
    return { html: pageNote(MISSING), isWhole: false, isUsable: false, problem: why }
  }
  const html = dropBrokenEnd(page.html)
  return { html: page.isCut ? `${html}\n${pageNote(CUT)}` : html, isWhole: !page.isCut, isUsable: true }
}

type Question = ReturnType<typeof questionsOf>[number]

/** Several questions may have one number. */
function nameOf({ text, rawBody }: Question): string {
  const right = cut(pickLectureItem(stripBlocks(rawBody), '正确答案'), 40)
  return `「${text}」${right && `（正确答案：${right}）`}`
}

/** A page that broke off without its last question, which can't be whole, and the one before it; null with one only. */
function withoutLastQuestion(html: string): { html: string; last: string } | null {
  const [before, last] = questionsOf(html).slice(-2)
  return before && last ? { html: html.slice(0, last.start).trimEnd(), last: nameOf(before) } : null
}

/** Some write the whole page anew instead of going on, or begin with the last question that was there. */
function withRest(begun: string, rest: string): string {
  const [first] = questionsOf(rest).map(nameOf)
  const questions = questionsOf(begun)
  const again = [questions[0], questions.at(-1)].find((question) => question && nameOf(question) === first)
  return again === questions[0] ? rest : `${begun.slice(0, again?.start).trimEnd()}\n${rest}`
}

const HEADING = /<h[1-6]\b[^<>]*>[^<]{0,80}<\/h[1-6]>/gi

/** The paragraphs of a page without its headings, which stand above a refusal too. */
const saidIn = (html: string) =>
  html.replace(HEADING, ' ').split(/<\/p>/i).map(stripBlocks).filter(Boolean).join('\n')

/** A check has several, also when it begins with a passage that can't be read; a refusal has one. */
const hasSections = (html: string) => html.split(HEADING).filter(saidIn).length > 1

/** A page without questions gets an empty block, or the short remark that the request asks for. */
function whyNothing(reply: string): 'empty' | 'unclear' | undefined {
  const said = saidIn(withoutWrapping(reply))
  if (!said && reply.trim()) return 'empty'
  if (said.length >= 60) return undefined
  if (said.includes(NOTHING)) return 'empty'
  if (/不清|模糊|重新?拍/.test(said)) return 'unclear'
  return /空白|没有[^，,。；;]{0,8}(?:题目|作[业文])/.test(said) && !isRefusal(said) ? 'empty' : undefined
}

const restOf = (last: string) =>
  `【接着写】这一页已经讲评到${last}，后面的还没有写。这次只讲评它后面的题，从它的下一题开始，格式不变；已经讲评过的题不要再写。`

async function askForPage(
  { client, settings, assignment, photos, done, mode, ctx, job }: GradeWork,
  prompt: string,
  images: string[],
  page: number,
): Promise<{ reply: string; isCut: boolean }> {
  let finish = ''
  const caption = (count: string) =>
    progressLabel(job.kind, page, photos.length, `${mode.writePhase} ${count}`)
  const reply = await withRetry(
    () =>
      client.chatWithImages(prompt, images, {
        model: lectureModel(settings, assignment.subject),
        ...lectureThinkingParam(settings, assignment.subject),
        maxTokens: PAGE_MAX_TOKENS,
        signal: ctx.signal,
        onDelta: heartbeat(ctx, done, photos.length, caption),
        onFinish: (reason) => (finish = reason),
      }),
    { attempts: 3, signal: ctx.signal, onRetry: logRetry(`讲评·第 ${page} 页解析`) },
  )
  return { reply, isCut: isCutOff(finish) }
}
