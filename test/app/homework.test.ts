/*
 * Takes photographed homework through the whole chain of jobs, from reading to marking, against
 * chat and marking services that run locally. Photos are drawn in the page, written to disk and
 * handed over through the file dialog, and the results are read back from the store. The second
 * test kills the application in the middle of an analysis and starts another on the same data
 * folder, so `page` changes hands and the helpers use whichever is current.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import type { JobEvent } from '../../common/records/job'
import { startChatService, type ChatAsk, type ChatService } from '../services/chat'
import { naturalReply } from '../services/chatReplies'
import { startMarkingService, type MarkingService } from '../services/marking'
import { launch, until, type Application } from './harness'

/**
 * Tells the type checker of the list that `beforeAll` puts on the page's window.
 */
declare global {
  interface Window {
    jobEvents: JobEvent[]
  }
}

let chat: ChatService
let marking: MarkingService
let app: Application
let page: Page

// The services and the application don't need each other to start; their addresses are put into
// the settings afterwards.
beforeAll(async () => {
  ;[chat, marking, app] = await Promise.all([startChatService(), startMarkingService(), launch()])
  page = await app.page()
  await page.evaluate(
    async ([chatUrl, markUrl]) => {
      await window.veskoAPI!.saveSettings!({
        llmBaseUrl: chatUrl!,
        llmApiKey: 'key',
        homework: { botId: 'bot', apiKey: 'mark-key', baseUrl: markUrl! },
      })
      window.jobEvents = []
      // Events are gathered inside the page from before the first job on, so that none is missed;
      // the list is lost with the page.
      window.veskoAPI!.onJobEvent!((event) => void window.jobEvents.push(event))
    },
    [chat.url, marking.markUrl],
  )
})
// The application isn't closed here, since `launch` has already arranged for its own end.
afterAll(() => Promise.all([chat.close(), marking.close()]))

/** A sheet of printed questions with the pupil's answers in blue, as a photo on the disk. */
async function photograph(name: string, lines: string[]): Promise<string> {
  const url = await page.evaluate((texts) => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1200, height: 1600 })
    const ink = canvas.getContext('2d')!
    ink.fillStyle = '#f4f0e6'
    ink.fillRect(0, 0, canvas.width, canvas.height)
    // Even lines are print and odd ones the pupil's blue italics, 180 pixels apart: four lines
    // stand at 150, 330, 510 and 690.
    texts.forEach((text, i) => {
      ink.fillStyle = i % 2 ? '#1c3f94' : '#222'
      ink.font = `${i % 2 ? 'italic ' : ''}44px "Noto Sans CJK SC", sans-serif`
      ink.fillText(text, 80, 150 + i * 180)
    })
    return canvas.toDataURL('image/jpeg', 0.9)
  }, lines)
  const file = join(app.home, name)
  // A data URL has its base64 after the comma, and only that part is the picture.
  writeFileSync(file, Buffer.from(url.split(',')[1]!, 'base64'))
  return file
}

async function register(id: string, photos: string[]): Promise<void> {
  const now = Date.now()
  const homework: Assignment = {
    id,
    date: '2026-03-10',
    subject: '数学',
    type: 'paper',
    title: '勾股定理练习',
    description: '',
    requirement: '',
    images: { before: photos, after: photos },
    analysisStatus: 'pending',
    studyStatus: 'todo',
    meta: {},
    wrongItemIds: [],
    createdAt: now,
    updatedAt: now,
  }
  await page.evaluate((assignment) => window.veskoAPI!.upsertAssignment!(assignment), homework)
}

const stored = (id: string) => page.evaluate((one) => window.veskoAPI!.getAssignment!(one), id)
/**
 * An empty queue passes at once, so the jobs must have been handed in before this is called. The
 * comparison is needed because `until` would take a bare 0 for not yet.
 */
const jobsDone = () =>
  until('the queue to run empty', () =>
    page.evaluate(async () => (await window.veskoAPI!.jobSnapshot!()).pending === 0),
  )

test('photos of homework become material, a report, wrong questions, a lecture and checked marks', async () => {
  const files = [
    await photograph('1.jpg', ['1. 直角边是 3 和 4，斜边是多少？', '5 cm', '2. 吸管最长多少？', '6.3 cm']),
    await photograph('2.jpg', ['3. 这四个数里有几个无理数？']),
  ]
  // The answer is laid ready first, as `pickImages` opens the dialog that uses it.
  await app.control.answerDialog(files)
  const photos = await page.evaluate(() => window.veskoAPI!.pickImages!())
  expect(await page.evaluate((names) => window.veskoAPI!.classifyPhotos!(names), photos)).toMatchObject([
    { subject: '数学', type: 'paper', imageIndexes: [0, 1] },
  ])
  await register('a1', photos)

  // All at once, as an impatient pupil presses the buttons: they run one after the other.
  await page.evaluate(async () => {
    const api = window.veskoAPI!
    await api.analyzeAssignment!('a1', 2)
    await api.gradeAssignment!('a1', 2)
    await api.tutorAssignment!('a1', 'lesson', 'fast')
  })
  await jobsDone()
  const homework = await stored('a1')
  expect(homework).toMatchObject({ contentRecognized: true, analysisStatus: 'done' })
  // `[^]*` runs across line breaks too, so this asks for both pages, in order, each with its own
  // text.
  expect(homework?.content).toMatch(/^【第 1 页】\n八年级数学[^]*吸管[^]*【第 2 页】\n八年级数学[^]*梯子/)
  expect(homework?.board).toMatchObject({
    knowledgeMap: expect.stringMatching(/^- 八年级数学 勾股定理/) as string,
    practiceMapQuiz: expect.stringContaining('quiz-group') as string,
    lectureReport: expect.stringContaining('data-verdict="bad"') as string,
    tutorScripts: { 'lesson:fast': { segments: [{ heading: '概述' }, { heading: '第 2 题' }, {}, {}] } },
    missingBlocks: [],
  })
  const wrong = await page.evaluate(() => window.veskoAPI!.listWrongItems!())
  expect(wrong.map(({ question }) => question)).toEqual(['第2题', '第3题', '第5题'])
  const ends = async () =>
    (await page.evaluate(() => window.jobEvents)).flatMap((event) =>
      event.type === 'job-end' ? [event.status] : [],
    )
  // Three jobs were asked for, so three ends must arrive, and a failed one would show another
  // status. The events may reach the page a little after the queue is empty, hence the polling.
  await expect.poll(ends).toEqual(Array(3).fill('done'))

  // The review and the verdict both concern question 2 of the marking, so the marking comes first.
  // The pupil's verdict is set after the review was answered.
  const checked = await page.evaluate(async () => {
    const api = window.veskoAPI!
    await api.markHomework!('a1')
    const review = await api.reviewQuestion!('a1', 2)
    await api.setMarkVerdict!('a1', 2, 'bad', '单位漏了')
    return review
  })
  expect(checked).toMatchObject({
    ok: true,
    blocks: [false],
    solve: expect.stringContaining('9.2') as string,
    answerDiff: false,
  })
  // The arrays must match in length as well: exactly six questions, and none of the answers for
  // the third. Question 2 keeps the review and the pupil's verdict side by side.
  expect((await stored('a1'))?.homeworkMark?.questions).toMatchObject([
    { no: 1, page: 0, answers: [{ correct: true }] },
    { no: 2, page: 0, aiReview: { blocks: [false] }, verdict: { v: 'bad', note: '单位漏了' } },
    { no: 3, answers: [] },
    { no: 4, page: 1, answers: [{ correct: true }] },
    { no: 5, answers: [{ correct: false }] },
    { no: 6 },
  ])
})

test('an analysis that a crash interrupts goes on by itself and reads no photo twice', async () => {
  await app.control.answerDialog([await photograph('3.jpg', ['4. 求圆柱的侧面积。'])])
  await register('a2', await page.evaluate(() => window.veskoAPI!.pickImages!()))
  const readsPhoto = ({ images }: ChatAsk) => images.length > 0
  const isLane = ({ user }: ChatAsk) => user.startsWith('这份作业的内容如下')
  let crashed = false
  // Until the crash these requests get no end, which holds the analysis at this point; afterwards
  // they are answered normally.
  chat.when('这份作业的内容如下', (ask) => (crashed ? naturalReply(ask) : { ending: 'stall' }))
  // Forgets what the first test asked by emptying the same array, so the counts below belong to
  // this analysis alone.
  chat.asks.length = 0
  await page.evaluate(() => window.veskoAPI!.analyzeAssignment!('a2', 1))
  // With five requests for material under way, the photo has been read and nothing made from it is
  // finished.
  await until('the requests for material', () => chat.asks.filter(isLane).length === 5)
  app.kill()
  await app.exited
  // The flag changes only after the process is gone, so the first run can't get a proper answer at
  // the last moment.
  crashed = true

  // The same data folder brings back the settings with the service addresses and the unfinished
  // job; nothing asks for the analysis again.
  const again = await launch({ dataDir: app.dataDir })
  // `stored` and `jobsDone` use this variable, so from here they look into the new process.
  page = await again.page()
  await jobsDone()
  expect(await stored('a2')).toMatchObject({ analysisStatus: 'done', board: { missingBlocks: [] } })
  // There was one photo, and both runs together sent it once: the second went on from the text
  // that the first had stored.
  expect(chat.asks.filter(readsPhoto)).toHaveLength(1)
})
