import fs from 'node:fs'
import path from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { textChangedAt, textMark } from '../../common/assignment/ownText'
import { PAGE_CUT, withoutPageNotes } from '../../common/assignment/pageNotes'
import type { Assignment } from '../../common/records/assignment'
import type { JobEvent, JobMeta } from '../../common/records/job'
import type { ChatAsk, ChatReply } from '../../test/services/chat'
import { setDataRoot } from '../base/dataRoot'
import { registerJobs } from '../jobs/kinds'
import { cancel, enqueue, retry, startQueue } from '../jobs/queue'
import {
  addAssignment,
  addPhoto,
  boardOf,
  copyAsAfterCrash,
  ended,
  fakeWindows,
  idle,
  isAsked,
  openTestBed,
  photo,
  photoOf,
  skipPauses,
  until,
  type TestBed,
} from '../jobs/testBed'
import { loadOpLog } from '../ledgers/opLog'
import { PROMPT_DEFAULTS } from '../prompts/catalog'
import { SAMPLE_REPLIES } from '../prompts/samples'
import { getAssignment, patchAssignment, removeAssignment } from '../store/assignments'
import { loadJobs } from '../store/jobs'
import { loadKb } from '../store/knowledge'
import { runAnalyze } from './analyze'
import { NO_TASK } from './lanes'
import { extractFenced } from './reply'

const { events, windows, labels } = fakeWindows()
vi.mock('electron', async (original) => ({
  ...(await original<object>()),
  BrowserWindow: { getAllWindows: () => windows },
}))

let bed: TestBed
beforeEach(async () => {
  bed = await openTestBed()
  registerJobs({ 'analyze-assignment': runAnalyze })
  bed.chat.when(isLane, sampleOf)
  bed.chat.when(isPhoto, (ask) => `题目：${photoOf(ask)}`)
})

const isLane = (ask: ChatAsk) => !isPhoto(ask)
/** The sample reply to the request's prompt, in few pieces. */
const sampleOf = ({ system }: ChatAsk): ChatReply => {
  const id = [...PROMPT_DEFAULTS].find(([, text]) => text === system)?.[0] ?? ''
  return { text: SAMPLE_REPLIES[id], piece: 500 }
}
const isPhoto = (ask: ChatAsk) => ask.images.length > 0
const lane = (id: 'map' | 'previewBrief' | 'practiceMapQuiz') => (ask: ChatAsk) =>
  ask.system === PROMPT_DEFAULTS.get(`assignment.${id}`)
const html = (id: string) => extractFenced(SAMPLE_REPLIES[`assignment.${id}`]!, 'html')!
const photosRead = () => bed.chat.asks.filter(isPhoto).map(photoOf)

async function homework(photos: string[], members: Partial<Assignment> = {}): Promise<void> {
  photos.forEach((name) => addPhoto(bed, name))
  await addAssignment('a', { images: { before: photos, after: [] }, ...members })
}

/** Runs one analysis to its end and answers its job. */
const analyse = (meta?: JobMeta) => ended(enqueue('analyze-assignment', 'a', 0, meta))

test('only what is to be learnt by heart is read off the photos of a recitation, also after its type was chosen', async () => {
  const recited = (ask: ChatAsk) => ask.prompt.startsWith(PROMPT_DEFAULTS.get('assignment.transcribeRecite')!)
  await homework(['1.jpg'], { type: 'recite_2' })
  await analyse({ contentOnly: true })
  await patchAssignment('a', { type: 'preview' })
  await analyse()
  await patchAssignment('a', { type: 'recite' })
  await analyse()
  expect(bed.chat.asks.filter(isPhoto).map(recited)).toEqual([true, false, true])
  await analyse()
  expect(photosRead()).toHaveLength(3)
})

test('homework that only names a page gets no made-up knowledge, and whoever asks for it learns why', async () => {
  await homework([], { content: '数学练习册第 36 页 1～8 题' })
  bed.chat.when(isLane, `${NO_TASK}。`)
  expect(await analyse({ preserveContent: true })).toMatchObject({ status: 'done' })
  expect(getAssignment('a')).toMatchObject({ analysisStatus: 'done' })
  expect([boardOf('a').knowledgeMap ?? '', loadKb()]).toEqual(['', []])
  const asked = await analyse({ regenPane: 'map', regenItems: { brief: true } as JobMeta['regenItems'] })
  expect(asked).toMatchObject({ status: 'failed', error: expect.stringContaining('拍下题目') as string })
})

test('photos become text in their order, and the text becomes the whole board', async () => {
  await homework(['1.jpg', '2.jpg', '3.jpg'], {
    board: {
      summary: '旧',
      lectureReport: '<h2>第1题</h2>',
      practiceFlash: '<div>旧卡片</div>',
      missingBlocks: ['讲评报告', '知识图谱'],
    },
  })
  bed.chat.when(photo('1.jpg'), { text: '题目：1.jpg', everyMs: 20 })
  expect(await analyse()).toMatchObject({ status: 'done' })

  const stored = getAssignment('a')!
  const content = '【第 1 页】\n题目：1.jpg\n\n【第 2 页】\n题目：2.jpg\n\n【第 3 页】\n题目：3.jpg'
  expect(stored).toMatchObject({ content, contentRecognized: true, analysisStatus: 'done' })
  expect(stored.transcripts?.texts).toEqual(['题目：1.jpg', '题目：2.jpg', '题目：3.jpg'])
  const map = extractFenced(SAMPLE_REPLIES['assignment.map']!, 'markmap')!
  expect(stored.board).toMatchObject({
    knowledgeMap: map,
    previewBrief: html('previewBrief'),
    practiceMapFlash: html('practiceFlash'),
    practiceMapCloze: html('practiceCloze'),
    practiceMapQuiz: html('practiceQuiz'),
    practiceFlash: '<div>旧卡片</div>',
    lectureReport: '<h2>第1题</h2>',
    weakPoints: [],
    missingBlocks: [],
  })
  expect(stored.board?.summary).not.toMatch(/旧|第一块/)
  expect(loadKb()).toMatchObject([
    { id: 'kb-a', scope: 'day', period: '2026-03-10', sourceIds: ['a'], knowledgeMap: map },
  ])
  const lanes = bed.chat.asks.filter(isLane)
  for (const { user } of lanes) expect(user.startsWith(`这份作业的内容如下：\n\n${content}\n`)).toBe(true)
  expect(lanes.map(({ max_tokens }) => max_tokens)).toEqual([8192, 8192, 16384, 16384, 16384])
  expect(
    loadOpLog()
      .filter(({ result }) => result === 'ok')
      .map(({ action }) => action)
      .sort(),
  ).toEqual([
    'assign.create',
    'map.brief',
    'practice.mapCloze',
    'practice.mapFlash',
    'practice.mapQuiz',
    'preview.brief',
  ])
  const blocks = events[0]!.flatMap((event) => (event.type === 'job-block' ? [event.block] : []))
  expect(blocks[0]).toBe('content')
  expect(blocks.length).toBeGreaterThan(1)

  const first = loadKb()[0]!.createdAt
  await analyse()
  expect(loadKb().map(({ createdAt }) => createdAt)).toEqual([first])
})

test('only photos that are new, turned or unread cost a request', async () => {
  await homework(['1.jpg', '2.jpg', '3.jpg', '4.jpg'], {
    transcripts: {
      names: ['3.jpg', '2.jpg', '1.jpg'],
      texts: [' ', `第一题\n${'[批改] 3分\n'.repeat(50)}`, '旧的第一页'],
    },
  })
  await analyse({ contentOnly: true })
  expect(photosRead().sort()).toEqual(['3.jpg', '4.jpg'])
  expect(getAssignment('a')?.transcripts?.texts).toEqual([
    '旧的第一页',
    '第一题',
    '题目：3.jpg',
    '题目：4.jpg',
  ])
  expect([boardOf('a'), loadKb()]).toEqual([{}, []])

  addPhoto(bed, '1.jpg', 'turned')
  await patchAssignment('a', { images: { before: ['4.jpg', '1.jpg'], after: [] } })
  bed.chat.asks.length = 0
  await analyse({ contentOnly: true })
  expect(photosRead()).toEqual(['turned'])
  expect(getAssignment('a')?.content).toBe('【第 1 页】\n题目：4.jpg\n\n【第 2 页】\n题目：turned')
})

test('a reading that follows by itself pays for no photo that was read', async () => {
  await homework(['1.jpg', '2.jpg', '3.jpg'])
  const keep = (before: string[]) => patchAssignment('a', { images: { before, after: [] } })
  const readBy = async (meta: JobMeta) => {
    bed.chat.asks.length = 0
    await analyse(meta)
    return photosRead().sort()
  }
  expect(await readBy({ contentOnly: true })).toHaveLength(3)
  await keep(['1.jpg', '3.jpg'])
  expect(await readBy({ contentOnly: true })).toEqual([])
  expect(getAssignment('a')?.content).toBe('【第 1 页】\n题目：1.jpg\n\n【第 2 页】\n题目：3.jpg')

  // The wish for another reading is kept, with and without a photo that was deleted just before.
  expect(await readBy({ contentOnly: true })).toEqual(['1.jpg', '3.jpg'])
  await keep(['3.jpg'])
  expect(await readBy({ contentOnly: true, force: true })).toEqual(['3.jpg'])
  // Ended by a crash after its text was stored, the job begins once more.
  await patchAssignment('a', { contentReadAt: Date.now() + 60_000, analysisStatus: 'running' })
  expect(await readBy({ contentOnly: true })).toEqual([])
})

test('no bad reading is kept: it is asked for once more, said in its place, and read again next time', async () => {
  await homework(['1.jpg', '2.jpg', '3.jpg', '4.jpg'])
  const refusal = '抱歉，我无法查看这张图片'
  let asked = 0
  bed.chat.when(photo('1.jpg'), () => (asked++ ? '以下是图片中的内容：\n```text\n第一题\n```' : refusal))
  bed.chat.when(photo('2.jpg'), refusal)
  bed.chat.when(photo('3.jpg'), { text: '第三题，写到一半', finish: 'length' })
  await analyse({ contentOnly: true })
  const { content, transcripts } = getAssignment('a')!
  expect(content).toMatch(
    /^【第 1 页】\n第一题\n\n【第 2 页】\n（这一页没能识别出来。.+）\n\n【第 3 页】\n第三题，写到一半\n（这一页字太多.+）\n\n【第 4 页】\n题目：4.jpg$/,
  )
  expect(transcripts?.texts).toEqual(['第一题', '', '', '题目：4.jpg'])
  expect(bed.chat.asks.filter(({ max_tokens }) => max_tokens === 8000).map(photoOf)).toEqual(['3.jpg'])

  bed.chat.asks.length = 0
  bed.chat.when(isPhoto, (ask) => `新读：${photoOf(ask)}`)
  await analyse({ contentOnly: true })
  expect(photosRead().sort()).toEqual(['2.jpg', '3.jpg'])

  // With every page there, only a reading anew can be meant; a worse one changes nothing, and is no success.
  bed.chat.when(photo('4.jpg'), refusal)
  const worse = await analyse({ contentOnly: true })
  expect(worse.error).toMatch(/^第 4 页这次没能识别出来，还是原来的文字/)
  const texts = () => getAssignment('a')?.transcripts?.texts
  const fresh = [1, 2, 3].map((no) => `新读：${no}.jpg`)
  expect(texts()).toEqual([...fresh, '题目：4.jpg'])
  expect(getAssignment('a')).toMatchObject({ contentRecognized: false, analysisStatus: 'failed' })
  bed.chat.when(photo('4.jpg'), '新读：4.jpg')
  bed.chat.asks.length = 0
  await retry(worse.id)
  await idle()
  expect([photosRead(), texts()]).toEqual([['4.jpg'], [...fresh, '新读：4.jpg']])
})

const TYPED = '抄写第 3 课\n读两遍'
test.each<[string, Partial<Assignment>, string]>([
  [
    'a text of an earlier version, without its readings',
    { content: '【第 1 页】\n原来第一页\n\n【第 2 页】\n原来第二页' },
    '【第 1 页】\n题目：1.jpg\n\n【第 2 页】\n原来第二页',
  ],
  ['a typed text that may be replaced', { content: TYPED, readText: textMark(TYPED) }, TYPED],
  [
    'a text that was read for another type',
    {
      content: '【第 1 页】\n原来第一页\n\n【第 2 页】\n原来第二页',
      transcripts: { names: ['1.jpg', '2.jpg'], texts: ['原来第一页', '原来第二页'], recite: true },
    },
    '【第 1 页】\n题目：1.jpg\n\n【第 2 页】\n原来第二页',
  ],
])('a page that can’t be read anew takes nothing from the text: %s', async (_what, members, left) => {
  await homework(['1.jpg', '2.jpg'], members)
  bed.chat.when(photo('2.jpg'), '抱歉，我无法查看这张图片')
  const job = await analyse({ contentOnly: true })
  expect(job.error).toMatch(/^第 2 页这次没能识别出来，还是原来的文字/)
  expect(getAssignment('a')?.content).toBe(left)

  bed.chat.when(photo('2.jpg'), '第二题')
  bed.chat.asks.length = 0
  await retry(job.id)
  await idle()
  expect(getAssignment('a')?.content).toBe('【第 1 页】\n题目：1.jpg\n\n【第 2 页】\n第二题')
  expect(photosRead()).toEqual(['2.jpg'])
})

test('half a page stays where the next reading gets less of it', async () => {
  await homework(['1.jpg', '2.jpg'])
  bed.chat.when(photo('2.jpg'), { text: '第二题，写到一半', finish: 'content_filter' })
  await analyse({ contentOnly: true })
  const { content } = getAssignment('a')!
  expect(content).toContain(`第二题，写到一半\n${PAGE_CUT}`)
  bed.chat.when(photo('2.jpg'), '抱歉，我无法查看这张图片')
  await analyse({ contentOnly: true })
  expect(getAssignment('a')?.content).toBe(content)
})

test('photos that can’t be read at all fail the job and leave the text', async () => {
  await homework(['1.jpg'], { content: '我写的' })
  bed.chat.when(isPhoto, '很抱歉，图片太模糊，我看不清上面的文字。')
  expect((await analyse()).error).toMatch(/^照片里的内容没能识别出来/)
  expect([getAssignment('a')?.content, bed.chat.asks.filter(isLane)]).toEqual(['我写的', []])
})

test('a photo whose connection breaks starts again in sight of the pupil, and its loop is cut', async () => {
  skipPauses()
  await homework(['1.jpg'])
  let attempt = 0
  bed.chat.when(photo('1.jpg'), (): ChatReply =>
    attempt++ === 0
      ? { text: '先读到一半', ending: 'cut' }
      : { text: `第一题\n${'[批改] 3分\n'.repeat(60)}`, finish: 'length' },
  )
  await analyse({ contentOnly: true })
  const live = events[0]!.flatMap((event) => (event.type === 'job-stream' ? [event.chunk] : [])).join('')
  expect(live).toBe(
    `\n\n【第 1 页】\n先读到一半\n\n（第 1 张识别中断，正在重试…）\n第一题\n${'[批改] 3分\n'.repeat(60)}`,
  )
  expect(getAssignment('a')?.content).toMatch(/【第 1 页】\n第一题$/)
  expect(labels()).toContain('分析·读图 1/1')
  expect(labels().some((label) => /^分析·读图 1\/1·4\d\d字$/.test(label))).toBe(true)
})

test('a photo that is deleted while it is being read leaves nothing in the text and the outline', async () => {
  await homework(['1.jpg', '2.jpg', '3.jpg'])
  const leave = (before: string[]) => patchAssignment('a', { images: { before, after: [] } })
  bed.chat.when(photo('3.jpg'), { text: '第三张的题目'.repeat(30), everyMs: 5 })
  const reading = analyse()
  await isAsked(bed, photo('3.jpg'))
  await leave(['1.jpg', '3.jpg'])
  await reading
  const content = `【第 1 页】\n题目：1.jpg\n\n【第 2 页】\n${'第三张的题目'.repeat(30)}`
  expect(getAssignment('a')).toMatchObject({ content, transcripts: { names: ['1.jpg', '3.jpg'] } })
  expect(bed.chat.asks.find(isLane)?.user).not.toContain('2.jpg')

  const again = analyse({ contentOnly: true })
  await until(() => expect(photosRead()).toHaveLength(5))
  await leave([])
  expect((await again).error).toBe('这份作业还没有上传题目照片')
  expect(getAssignment('a')).toMatchObject({ content })
})

test('photos are read side by side, and shown page after page', async () => {
  await homework(['1.jpg', '2.jpg', '3.jpg'])
  const slow = (name: string, text: string, everyMs: number) =>
    bed.chat.when(photo(name), { text: text.repeat(150), everyMs })
  slow('1.jpg', '甲', 6)
  slow('2.jpg', '乙', 1)
  slow('3.jpg', '丙', 4)
  await analyse({ contentOnly: true })
  const live = events[0]!.flatMap((event) => (event.type === 'job-stream' ? [event.chunk] : [])).join('')
  expect(live.replace(/\s/g, '').replace(/(.)\1+/gu, '$1')).toBe('【第1页】甲【第2页】乙【第3页】丙')
})

test('two photos fail while others are being read: nothing late reaches the job, and a retry reads the rest', async () => {
  const photos = ['1.jpg', '2.jpg', '3.jpg', '4.jpg', '5.jpg']
  await homework(photos, { content: '原来的内容' })
  bed.chat.when(photo('1.jpg'), { text: '字'.repeat(900), everyMs: 2 })
  bed.chat.when(photo('2.jpg'), { text: '第', error: 'image too dark', everyMs: 50 })
  bed.chat.when(photo('3.jpg'), { text: '第', error: 'image too dark', everyMs: 50 })
  const job = await analyse()
  expect(job.error).toContain('image too dark')
  const seen = [...events[0]!]
  expect(seen.at(-1)).toMatchObject({ type: 'job-end', status: 'failed' })
  // If the disk was slow, the first photo wasn't even sent.
  const slow = bed.chat.requests.find(({ body }) => body.includes(btoa('BM1.jpg')))
  await until(() => expect(slow?.gone ?? true).toBe(true))
  expect(events[0]).toEqual(seen)
  expect(photosRead()).not.toContain('5.jpg')
  expect(getAssignment('a')).toMatchObject({
    content: '原来的内容',
    contentRecognized: false,
    analysisStatus: 'failed',
  })

  bed.chat.when(isPhoto, (ask) => `题目：${photoOf(ask)}`)
  expect(await retry(job.id)).toBe(true)
  await idle()
  expect(getAssignment('a')?.transcripts?.names).toEqual(photos)
})

test('photos that were read before another one failed are not read again', async () => {
  const photos = ['1.jpg', '2.jpg', '3.jpg', '4.jpg']
  await homework(photos)
  bed.chat.when(photo('4.jpg'), { status: 400 })
  const job = await analyse()
  expect(job.status).toBe('failed')
  expect(getAssignment('a')?.transcripts).toBeUndefined()
  const paid = photosRead().filter((name) => name !== '4.jpg')

  bed.chat.when(isPhoto, (ask) => `题目：${photoOf(ask)}`)
  await retry(job.id)
  await idle()
  expect(
    photosRead()
      .slice(paid.length + 1)
      .filter((name) => paid.includes(name)),
  ).toEqual([])
  expect(getAssignment('a')?.transcripts?.texts).toEqual(photos.map((name) => `题目：${name}`))
  // Once they are stored, reading anew means reading.
  await analyse({ contentOnly: true })
  expect(photosRead().slice(-4).sort()).toEqual(photos)
})

test('with a dead network the job fails after its attempts, and photos once read are never paid again', async () => {
  skipPauses()
  await homework(['1.jpg'], { board: { knowledgeMap: '- 旧导图' } })
  bed.chat.when(isLane, { ending: 'cut' })
  const job = await analyse()
  expect(job.error).toMatch(/^这一轮没能生成出内容（思维导图、知识清单、.+：terminated/)
  expect(bed.chat.asks.filter(isLane)).toHaveLength(15)
  expect(getAssignment('a')).toMatchObject({ contentRecognized: true, analysisStatus: 'failed' })
  expect(boardOf('a')).toEqual({ knowledgeMap: '- 旧导图' })

  bed.chat.when(isLane, { status: 503 })
  bed.chat.when(lane('previewBrief'), SAMPLE_REPLIES['assignment.previewBrief']!)
  await retry(job.id)
  await idle()
  expect(photosRead()).toEqual(['1.jpg'])
  // One new block is a success; what failed keeps what it had.
  expect(getAssignment('a')?.analysisStatus).toBe('done')
  expect(boardOf('a')).toMatchObject({ knowledgeMap: '- 旧导图', previewBrief: html('previewBrief') })
})

test('half an outline replaces no whole one, and is known as what it is', async () => {
  await homework([], { content: '勾股定理：直角三角形两直角边的平方和等于斜边的平方。' })
  const outline = (points: number) => `- 勾股定理${'\n  - 要点'.repeat(points)}`
  const regenerate = async (
    points: number,
    isWhole: boolean,
    items: JobMeta['regenItems'] = { brief: true },
  ) => {
    const text = `\`\`\`markmap\n${outline(points)}\n${isWhole ? '```' : '  - 要'}`
    bed.chat.when(lane('map'), { text, finish: isWhole ? 'stop' : 'length' })
    const { status, error } = await analyse({ regenPane: 'map', regenItems: items })
    const { knowledgeMap, halfBlocks, keptBlocks } = boardOf('a')
    return [status, knowledgeMap, halfBlocks, keptBlocks, error]
  }
  const kept = '这一轮没能生成出内容（思维导图：只写出一半，还是原来的那一份）'
  expect(await regenerate(5, false)).toEqual(['done', outline(5), ['knowledgeMap'], undefined, undefined])
  expect(await regenerate(3, false)).toEqual(['failed', outline(5), ['knowledgeMap'], undefined, kept])
  expect(await regenerate(6, false)).toEqual(['done', outline(6), ['knowledgeMap'], undefined, undefined])
  expect(await regenerate(4, true)).toEqual(['done', outline(4), [], undefined, undefined])
  expect(await regenerate(9, false)).toEqual(['failed', outline(4), [], undefined, kept])
  // The job is done where something else was made, and the board remembers the rest.
  const both = { brief: true, list: true }
  expect(await regenerate(9, false, both)).toEqual(['done', outline(4), [], ['knowledgeMap'], undefined])
  expect(await regenerate(8, true)).toEqual(['done', outline(8), [], [], undefined])

  // A model that ended by itself may forget its last fence.
  bed.chat.asks.length = 0
  bed.chat.when(lane('map'), `\`\`\`markmap\n${outline(7)}`)
  await analyse({ regenPane: 'map', regenItems: { brief: true } })
  expect([boardOf('a').knowledgeMap, boardOf('a').halfBlocks, bed.chat.asks.length]).toEqual([
    outline(7),
    [],
    1,
  ])
})

test('nonsense replies fail the job and leave every stored block as it was', async () => {
  await homework(['1.jpg'], { board: { previewBrief: '<div>旧清单</div>' } })
  bed.chat.when(isLane, '抱歉，我无法完成')
  bed.chat.when(lane('map'), '第一块：作业内容总结\n只有总结。\n```markmap\n- 没写完')
  expect((await analyse()).error).toBe('模型这次没有按格式产出作业分析内容，请重试')
  expect(boardOf('a')).toMatchObject({
    previewBrief: '<div>旧清单</div>',
    knowledgeMap: '',
    missingBlocks: ['知识图谱'],
  })
  expect(boardOf('a').summary).toContain('只有总结。')
  const results = loadOpLog().map(({ action, result }) => `${action} ${result}`)
  expect(results).toEqual(expect.arrayContaining(['map.brief fail', 'preview.brief ok', 'analyze.all fail']))
})

test('an assignment deleted during its analysis does not come back', async () => {
  await homework(['1.jpg'])
  bed.chat.when(isLane, { text: '字'.repeat(3000), everyMs: 20 })
  bed.chat.when(lane('map'), SAMPLE_REPLIES['assignment.map']!)
  const { id } = await enqueue('analyze-assignment', 'a')
  await until(() => expect(boardOf('a').knowledgeMap).toBeTruthy())
  await removeAssignment('a')
  await cancel(id)
  await idle()
  expect([getAssignment('a'), loadKb(), loadJobs()]).toEqual([null, [], []])
})

test('an abort keeps what is stored, and a run with a new block counts as done', async () => {
  await homework(['1.jpg'], { board: { practiceMapQuiz: '<div>旧自测</div>' } })
  bed.chat.when(isLane, { ending: 'stall' })
  bed.chat.when(lane('map'), SAMPLE_REPLIES['assignment.map']!)
  const { id } = await enqueue('analyze-assignment', 'a')
  await until(() => expect(boardOf('a').knowledgeMap).toBeTruthy())
  await isAsked(bed, lane('practiceMapQuiz'))
  await cancel(id)
  await idle()
  expect(loadJobs()[0]?.status).toBe('done')
  expect(boardOf('a').practiceMapQuiz).toBe('<div>旧自测</div>')
})

test('text that the pupil types while the photos are being read stays, and the material follows it', async () => {
  await homework(['1.jpg'])
  bed.chat.when(isPhoto, { text: '字'.repeat(150), everyMs: 5 })
  await enqueue('analyze-assignment', 'a')
  await isAsked(bed, isPhoto)
  await patchAssignment('a', { content: '我自己写的', contentEditedAt: Date.now() })
  await idle()
  expect(bed.chat.asks.find(isLane)?.user).toContain('我自己写的')
  expect(getAssignment('a')).toMatchObject({
    content: `我自己写的\n\n【第 1 页】\n${'字'.repeat(150)}`,
    contentRecognized: true,
    transcripts: { names: ['1.jpg'] },
  })
})

test('an outline is as old as its text, also when only something else is made anew', async () => {
  await homework([], { content: '第一稿' })
  const isOld = () => getAssignment('a')!.contentEditedAt! > boardOf('a').generatedAt!
  bed.chat.when(lane('map'), { text: SAMPLE_REPLIES['assignment.map']!, piece: 20, everyMs: 5 })
  const first = enqueue('analyze-assignment', 'a', 0, { regenPane: 'map' })
  await isAsked(bed, lane('map'))
  await patchAssignment('a', { content: '第二稿', contentEditedAt: Date.now() })
  await ended(first)
  expect(isOld()).toBe(true)
  await analyse({ regenPane: 'map', regenItems: { list: true } })
  expect(isOld()).toBe(true)
  await analyse({ regenPane: 'map', regenItems: { brief: true, list: true } })
  expect(isOld()).toBe(false)
})

test('an outline is older than a page that was added to its text, but not than the reading that it came with', async () => {
  await homework(['1.jpg'])
  const isOld = () => textChangedAt(getAssignment('a')!) > boardOf('a').generatedAt!
  await analyse()
  expect(isOld()).toBe(false)
  await analyse({ contentOnly: true })
  expect(isOld()).toBe(false)
  addPhoto(bed, '2.jpg')
  await patchAssignment('a', { images: { before: ['1.jpg', '2.jpg'], after: [] } })
  await analyse({ contentOnly: true })
  expect(isOld()).toBe(true)
  await analyse({ regenPane: 'map', regenItems: { brief: true, list: true } })
  expect(isOld()).toBe(false)
})

test('a page that is added while the pupil edits the text comes behind his edit', async () => {
  await homework(['1.jpg'])
  bed.chat.when(isPhoto, { text: '第一页的题' })
  await enqueue('analyze-assignment', 'a')
  await idle()
  addPhoto(bed, '2.jpg')
  await patchAssignment('a', { images: { before: ['1.jpg', '2.jpg'], after: [] } })
  bed.chat.when(isPhoto, { text: `第二页的题${'字'.repeat(150)}`, everyMs: 5 })
  const asked = bed.chat.asks.filter(isPhoto).length
  await enqueue('analyze-assignment', 'a')
  await vi.waitFor(() => expect(bed.chat.asks.filter(isPhoto).length).toBeGreaterThan(asked))
  await patchAssignment('a', { content: '第一页，我改过', contentEditedAt: Date.now() })
  await idle()
  expect(getAssignment('a')?.content).toMatch(/^第一页，我改过\n\n【第 2 页】\n第二页的题/)
})

test.each<[string, Partial<Assignment>, string]>([
  ['typed or dictated before there was a photo', { content: '抄写第 3 课' }, '抄写第 3 课\n\n'],
  [
    'corrected',
    { content: '【第 1 页】\n我改过', transcripts: { names: ['1.jpg'], texts: ['第一页'] } },
    '【第 1 页】\n我改过\n\n',
  ],
  [
    'an earlier version’s reading',
    {
      content: `【第 1 页】\n第一页\n${PAGE_CUT}`,
      contentEditedAt: 1,
      transcripts: { names: ['1.jpg'], texts: ['第一页'] },
    },
    '【第 1 页】\n第一页\n\n',
  ],
])('new pages replace nothing but a reading: %s', async (_what, members, before) => {
  const photos = members.transcripts ? ['1.jpg', '2.jpg'] : ['2.jpg']
  await homework(photos, members)
  await analyse({ contentOnly: true })
  const page = `【第 ${photos.length} 页】\n题目：2.jpg`
  expect(getAssignment('a')?.content).toBe(before + page)

  // He may let a reading replace his text, but what he writes afterwards is his own again.
  await patchAssignment('a', ({ content }) => ({ readText: textMark(content!) }))
  bed.chat.when(isPhoto, '重新读的')
  await analyse({ contentOnly: true })
  expect(getAssignment('a')?.content).toMatch(/^【第 1 页】\n重新读的/)
  await patchAssignment('a', { content: '又写的' })
  await analyse({ contentOnly: true })
  expect(getAssignment('a')?.content).toBe('又写的')
})

test('after a crash the job goes on by itself and reads no photo twice', async () => {
  await homework(['1.jpg'])
  bed.chat.when(isLane, { ending: 'stall' })
  await enqueue('analyze-assignment', 'a')
  await isAsked(bed, lane('practiceMapQuiz'))
  const after = copyAsAfterCrash(bed)
  await cancel(loadJobs()[0]!.id)
  await idle()
  setDataRoot(after)
  expect([loadJobs()[0]?.status, getAssignment('a')?.analysisStatus]).toEqual(['running', 'running'])

  bed.chat.when(isLane, (ask) => sampleOf(ask))
  startQueue()
  await idle()
  expect([loadJobs()[0]?.status, getAssignment('a')?.analysisStatus]).toEqual(['done', 'done'])
  expect(photosRead()).toEqual(['1.jpg'])
})

test.each<[string, Partial<Assignment>, JobMeta | undefined, string]>([
  ['no photo', {}, undefined, '这份作业还没有上传题目照片'],
  ['no photo but a text', { content: '手写的' }, { contentOnly: true }, '这份作业还没有上传题目照片'],
  [
    'no text for a pane',
    { content: ' ' },
    { regenPane: 'map' },
    '这份作业还没有可依据的作业内容——先在「试卷练习登记」页写好内容',
  ],
  [
    'no text to keep',
    {},
    { preserveContent: true },
    '这份作业还没有可依据的作业内容——先在「试卷练习登记」页写好内容',
  ],
  [
    'a photo that has gone',
    { images: { before: ['gone.jpg'], after: [] } },
    undefined,
    '第 1 张照片打不开，删掉或换一张',
  ],
])('%s: refused before anything is asked or written', async (_what, members, meta, error) => {
  await addAssignment('a', members)
  expect((await analyse(meta)).error).toBe(error)
  expect(bed.chat.asks).toEqual([])
  expect(getAssignment('a')?.content).toBe(members.content)
})

test('a photo that can’t be opened is named where its text would stand, and the others are read', async () => {
  await homework(['1.jpg', '2.jpg', '3.jpg'])
  fs.rmSync(path.join(bed.dir, 'images', '2.jpg'))
  expect((await analyse({ contentOnly: true })).status).toBe('done')
  const content = getAssignment('a')!.content!
  expect(content).toBe(
    '【第 1 页】\n题目：1.jpg\n\n【第 2 页】\n（第 2 张照片打不开，删掉或换一张。）\n\n【第 3 页】\n题目：3.jpg',
  )
  expect(withoutPageNotes(content)).not.toContain('打不开')
})

test('heartbeats name the lane and count past the photos', async () => {
  await homework(['1.jpg'], { content: '已有内容' })
  bed.chat.when(lane('previewBrief'), { text: '<div>勾股定理</div>', piece: 50 })
  await analyse({ regenPane: 'map', regenItems: { list: true } })
  const progress = events[0]!.filter(
    (event): event is JobEvent & { type: 'job-progress' } => event.type === 'job-progress',
  )
  expect(progress.map(({ done, total, label }) => [done, total, label])).toEqual([
    [0, 1, '分析·作业分析'],
    [2, 1, '分析·知识清单 15字·0s'],
    [1, 1, '分析·整理结果'],
  ])
  expect(loadOpLog()[0]).toMatchObject({ action: 'preview.brief', trigger: 'regen' })
})

test('a later reading names homework that its registration could not read, and leaves what the pupil chose', async () => {
  const isNaming = ({ user }: ChatAsk) => user.includes(PROMPT_DEFAULTS.get('assignment.classify')!)
  const cover = '{"subject":"未识别","type":"other","title":"练习册封面","imageIndexes":[0]}'
  const reply = `[${cover},{"subject":"物理","type":"paper","title":"浮力练习","imageIndexes":[1]}]`
  const cases: [Partial<Assignment>, string, string, number][] = [
    [{ subject: '', title: '' }, '物理', '浮力练习', 1],
    [{ subject: '未识别', title: '待确认的照片' }, '物理', '浮力练习', 1],
    [{ subject: '', title: '我的标题' }, '物理', '我的标题', 1],
    [{ subject: '数学', title: '', titleUnread: true }, '数学', '浮力练习', 1],
    [{ subject: '数学', title: '' }, '数学', '', 0],
  ]
  for (const [given, subject, title, asks] of cases) {
    await homework(['1.jpg', '2.jpg'], given)
    bed.chat.when(isNaming, { status: 400 })
    expect(await analyse({ contentOnly: true })).toMatchObject({ status: 'done' })
    expect(getAssignment('a')).toMatchObject(given)
    bed.chat.when(isNaming, reply)
    const before = bed.chat.asks.filter(isNaming).length
    await analyse({ contentOnly: true })
    expect(getAssignment('a')).toMatchObject({ subject, title })
    expect(bed.chat.asks.filter(isNaming).length - before).toBe(asks)
  }
})
