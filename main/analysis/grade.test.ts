import fs from 'node:fs'
import path from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { textMark } from '../../common/assignment/ownText'
import { DEFAULT_AUTO_EXEC } from '../../common/assignment/types'
import { ELSEWHERE } from '../../common/lecture/answerSheets'
import type { Assignment } from '../../common/records/assignment'
import type { Job, JobEvent, JobMeta } from '../../common/records/job'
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
import { PROMPT_DEFAULTS, type PromptId } from '../prompts/catalog'
import { SAMPLE_REPLIES } from '../prompts/samples'
import { LECTURE_SUBJECT_DEFS } from '../prompts/texts/lectureSubjects'
import { getAssignment, patchAssignment, removeAssignment } from '../store/assignments'
import { loadJobs } from '../store/jobs'
import {
  loadWrongItems,
  setWrongItemMastery,
  setWrongItemState,
  setWrongItemSummary,
} from '../store/wrongItems'
import { runGrade } from './grade'
import { checkedAs } from '../../common/assignment/types'
import { gradePromptOf } from './gradeMode'
import { extractFenced } from './reply'
import { runTutor } from './tutor'

const { events, windows, labels } = fakeWindows()
vi.mock('electron', async (original) => ({
  ...(await original<object>()),
  BrowserWindow: { getAllWindows: () => windows },
}))
vi.mock('../store/assignments', async (original) => {
  const store = await original<{ patchAssignment: typeof patchAssignment }>()
  return { ...store, patchAssignment: vi.fn(store.patchAssignment) }
})

let bed: TestBed
beforeEach(async () => {
  bed = await openTestBed()
  registerJobs({ 'grade-assignment': runGrade, tutor: runTutor })
})

const question = (no: number, verdict = 'bad', body = '你的作答：1。可能的原因：看错数。') =>
  `<h2 data-no="${no}" data-verdict="${verdict}">第 ${no} 题</h2>\n<p>${body}</p>`
const page = (...questions: string[]) => '```html\n' + questions.join('\n') + '\n```'
const wrongOnes = () => loadWrongItems().map(({ question }) => question)

async function handIn(photos: string[], members: Partial<Assignment> = {}): Promise<void> {
  photos.forEach((name) => addPhoto(bed, name))
  await addAssignment('a', { images: { before: [], after: photos }, ...members })
}

/** As if the last check had been stopped half-way. */
const unfinished = () => patchAssignment('a', ({ board }) => ({ board: { ...board, lecturePhotos: [] } }))

/** Runs one grading to its end and answers its job. */
const grade = (meta?: JobMeta) => ended(enqueue('grade-assignment', 'a', 0, meta))

test('the report grows page by page in photo order, and its wrong questions fill the book', async () => {
  await handIn(['1.jpg', '2.jpg', '3.jpg'], {
    subject: '初二物理',
    board: { knowledgeMap: '- 导图', missingBlocks: ['知识图谱', '讲评报告'] },
  })
  const shown: number[][] = []
  /** Comes once so many versions of the report were shown. */
  const after = (versions: number, reply: string) => async () => {
    await until(() => expect(shown).toHaveLength(versions))
    return reply
  }
  bed.chat.when(photo('3.jpg'), page(question(5), question(6, 'ok')))
  bed.chat.when(
    photo('1.jpg'),
    after(1, page(question(1), question(2, 'bad', '解题思路：显然。你的作答：2'))),
  )
  bed.chat.when(photo('2.jpg'), after(2, page(question(3, 'blank'), question(4, 'unknown'))))
  const sent: unknown[] = []
  const send = vi.spyOn(windows[0]!.webContents, 'send').mockImplementation((channel, event) => {
    if (channel === 'data:changed') sent.push(event)
    if ((event as JobEvent).type === 'job-block') {
      shown.push((boardOf('a').lectureNav ?? []).map(({ heading }) => Number(heading.split(' ')[1])))
    }
  })
  expect(await grade()).toMatchObject({ status: 'done' })
  send.mockRestore()

  const final = [1, 2, 3, 4, 5, 6]
  expect(shown).toEqual([[5, 6], [1, 2, 5, 6], final, final])
  expect(sent).toEqual([{ kinds: ['wrong'] }])
  const { lectureReport, ...board } = boardOf('a')
  expect(lectureReport).toContain('已标为「存疑」')
  expect(board).toMatchObject({ knowledgeMap: '- 导图', missingBlocks: ['知识图谱'] })
  expect(board.lectureNav?.map(({ verdict }) => verdict)).toEqual([
    'bad',
    'unknown',
    'blank',
    'unknown',
    'bad',
    'ok',
  ])
  expect(wrongOnes()).toEqual(['第1题', '第3题', '第5题'])
  expect(getAssignment('a')).toMatchObject({
    analysisStatus: 'done',
    wrongItemIds: ['a-w01', 'a-w02', 'a-w03'],
  })
  expect(loadOpLog()[0]).toMatchObject({
    action: 'lecture.report',
    result: 'ok',
    trigger: 'auto',
    detail: expect.stringMatching(/^逐题 \d+ 字（3 页）$/) as string,
  })
  const [ask] = bed.chat.asks
  expect(ask).toMatchObject({ system: '', max_tokens: 6144, stream: true })
  expect(ask!.prompt.startsWith(PROMPT_DEFAULTS.get('assignment.lecturePage.physics')!)).toBe(true)
  expect(ask!.prompt).toContain(ELSEWHERE)
  expect(bed.chat.asks).toHaveLength(3)
})

test('a new report replaces the items of the old one, and the pupil’s own words move on', async () => {
  await handIn(['1.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1), question(2), question(3)))
  await grade()
  const mastery = { solve: '解', knowledge: '知', drill: '练', updatedAt: 1, stemHash: 'h', ver: 1 }
  await setWrongItemSummary('a-w02', '下次先画图')
  await setWrongItemMastery('a-w03', mastery)
  await setWrongItemState('a-w03', 'mastered')

  bed.chat.when(photo('1.jpg'), page(question(2), question(3, 'blank'), question(4)))
  await grade()
  expect(
    loadWrongItems().map(({ id, question, state, selfSummary, mastery }) => ({
      id,
      question,
      state,
      selfSummary,
      mastery,
    })),
  ).toEqual([
    { id: 'a-w01', question: '第2题', state: 'open', selfSummary: '下次先画图' },
    { id: 'a-w02', question: '第3题', state: 'mastered', mastery },
    { id: 'a-w03', question: '第4题', state: 'open' },
  ])

  // Work that is no paper has no wrong questions.
  await patchAssignment('a', { type: 'essay', copyErrors: ['旧的'] })
  bed.chat.when(photo('1.jpg'), SAMPLE_REPLIES['assignment.checkEssay']!)
  await grade()
  expect([wrongOnes(), getAssignment('a')?.wrongItemIds]).toEqual([[], []])
  expect(getAssignment('a')?.copyErrors).toEqual(['旧的'])
})

test.each<[type: string, prompt: PromptId, copyErrors?: string[]]>([
  [
    'copy',
    'assignment.checkCopy',
    ['「鹅」写成「我鸟」（错别字）', '「红掌拨清波」写成「红掌拨波」（漏项）'],
  ],
  ['essay', 'assignment.checkEssay'],
  ['paper_2', 'assignment.checkGeneric'],
])('work of the type %s is checked as a whole by %s', async (type, prompt, copyErrors) => {
  await handIn(['1.jpg'], { type, board: { lectureReport: '<p>旧</p>' } })
  const reply = SAMPLE_REPLIES[prompt]!
  bed.chat.when(PROMPT_DEFAULTS.get(prompt)!, reply)
  await grade()
  expect(boardOf('a')).toMatchObject({ lectureReport: extractFenced(reply, 'html'), lectureNav: [] })
  expect(getAssignment('a')).toMatchObject({ wrongItemIds: [], analysisStatus: 'done' })
  expect(getAssignment('a')?.copyErrors).toEqual(copyErrors)
  expect([labels()[0], labels()[1], labels().at(-1)]).toEqual([
    '批改·整体检查',
    expect.stringMatching(/^批改·写检查 \d+字·0s$/),
    '批改·第 1 页讲评完成',
  ])
})

test.each([
  [' 试卷 ', 'paper'],
  ['preview', 'preview'],
  ['周末大礼包', 'other'],
  ['', 'other'],
  [undefined, 'other'],
])('the stored type "%s" is graded as %s', (type, graded) => expect(checkedAs(type)).toBe(graded))

test.each<[subject: string, prompt: PromptId]>([
  ...LECTURE_SUBJECT_DEFS.map(({ name, id }): [string, PromptId] => [`初二${name}`, id]),
  ['道德与法治', 'assignment.lecturePage.politics'],
  ['外语', 'assignment.lecturePage.english'],
  ['道法', 'assignment.lecturePage.politics'],
  ['美术', 'assignment.lecturePage'],
])('a paper in %s is marked by the rules of %s', (subject, id) =>
  expect(gradePromptOf('paper', subject)).toBe(PROMPT_DEFAULTS.get(id)),
)

test('a photo that is deleted while it is being marked brings no mistakes into the book', async () => {
  await handIn(['1.jpg', '2.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1)))
  bed.chat.when(photo('2.jpg'), { text: page(question(2)), piece: 20, everyMs: 5 })
  const grading = grade()
  await isAsked(bed, photo('2.jpg'))
  await patchAssignment('a', { images: { before: [], after: ['1.jpg'] } })
  expect(await grading).toMatchObject({ status: 'done' })
  expect(loadWrongItems().map(({ question }) => question)).toEqual(['第1题'])
  expect(boardOf('a').lecturePhotos).toEqual(['1.jpg'])

  bed.chat.when(photo('1.jpg'), async () => {
    await patchAssignment('a', { images: { before: [], after: [] } })
    return page(question(3))
  })
  expect((await grade()).error).toContain('检查时照片都被删掉了')
  expect(loadWrongItems().map(({ question }) => question)).toEqual(['第1题'])
})

test('the pupil’s own words stay with their photos: an exchanged one has other questions under the same numbers', async () => {
  await handIn(['1.jpg', '2.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1)))
  bed.chat.when(photo('2.jpg'), page(question(2)))
  await grade()
  await setWrongItemSummary('a-w01', '我把半径当成了直径')
  await setWrongItemSummary('a-w02', '忘了单位')

  // A report may name the same question in other words.
  bed.chat.when(photo('1.jpg'), page(question(1).replace('第 1 题', '第 1 题：圆的面积')))
  await grade()
  expect(loadWrongItems()[0]!.selfSummary).toBe('我把半径当成了直径')

  addPhoto(bed, '3.jpg')
  await patchAssignment('a', { images: { before: [], after: ['1.jpg', '3.jpg'] } })
  bed.chat.when(photo('3.jpg'), page(question(2)))
  await grade()
  expect(loadWrongItems().map(({ selfSummary }) => selfSummary)).toEqual(['我把半径当成了直径', undefined])

  // Nor do mistakes stay whose photo has gone.
  addPhoto(bed, '4.jpg')
  await patchAssignment('a', { images: { before: [], after: ['1.jpg', '4.jpg'] } })
  bed.chat.when(photo('4.jpg'), '抱歉，我看不清这张照片')
  await grade()
  expect(wrongOnes()).toEqual(['第1题'])
})

test('a page taken anew takes nothing from what the pupil wrote, neither about it nor about the others', async () => {
  const asking = (no: number, asked: string) => question(no, 'bad', `这道题在问什么：${asked}。你的作答：1。`)
  await handIn(['1.jpg', '2.jpg'])
  bed.chat.when(photo('1.jpg'), page(asking(1, '解方程 3x+5=20'), asking(2, '求圆柱的体积')))
  bed.chat.when(photo('2.jpg'), page(asking(1, '把句子改成否定句'), asking(3, '默写《春晓》')))
  await grade()
  const words = ['移项要变号', '先看单位', '加 not', '晓字写错']
  for (const [at, said] of words.entries()) await setWrongItemSummary(`a-w0${at + 1}`, said)
  const { createdAt } = loadWrongItems()[0]!
  for (const id of ['a-w01', 'a-w03']) await setWrongItemState(id, 'mastered')

  // He has corrected question 2, and the report words the others anew.
  addPhoto(bed, '3.jpg')
  await patchAssignment('a', { images: { before: [], after: ['3.jpg', '2.jpg'] } })
  bed.chat.when(photo('3.jpg'), page(asking(1, '求方程 3x+5=20 的解'), question(2, 'ok')))
  bed.chat.when(photo('2.jpg'), page(asking(1, '将句子改写为否定句'), asking(3, '写出古诗')))
  await grade()
  expect(loadWrongItems().map(({ selfSummary, first, state }) => [selfSummary, first?.id, state])).toEqual([
    ['移项要变号', 'a-w01', 'open'],
    ['加 not', 'a-w03', 'mastered'],
    ['晓字写错', 'a-w04', 'open'],
  ])
  await grade()
  expect(loadWrongItems()[2]!.first).toMatchObject({ id: 'a-w04', createdAt, photos: ['1.jpg', '2.jpg'] })

  // What he need not go over stays so, whatever he answers there next.
  await setWrongItemState('a-w01', 'ignored')
  addPhoto(bed, '4.jpg')
  await patchAssignment('a', { images: { before: [], after: ['4.jpg', '2.jpg'] } })
  bed.chat.when(photo('4.jpg'), page(asking(1, '方程 3x+5=20 的解是多少')))
  await grade()
  expect(loadWrongItems().map(({ state }) => state)).toEqual(['ignored', 'mastered', 'open'])
})

test('a page that can’t be had is asked for once more, then named, and its earlier mistakes stay', async () => {
  await handIn(['1.jpg', '2.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1), question(2)))
  bed.chat.when(photo('2.jpg'), page(question(3), question(4)))
  await grade()

  addPhoto(bed, '3.jpg')
  await patchAssignment('a', { images: { before: [], after: ['1.jpg', '2.jpg', '3.jpg'] } })
  bed.chat.asks.length = 0
  bed.chat.when(photo('1.jpg'), '抱歉，我看不清这张照片')
  bed.chat.when(photo('2.jpg'), page(question(3), question(4, 'ok')))
  bed.chat.when(photo('3.jpg'), page())
  expect(await grade({ force: true })).toMatchObject({ status: 'done' })
  expect(bed.chat.asks.map(photoOf).sort()).toEqual(['1.jpg', '1.jpg', '2.jpg', '3.jpg', '3.jpg'])
  // The blank back of a page is read, too.
  expect(boardOf('a').lecturePhotos).toEqual(['2.jpg', '3.jpg'])
  expect(boardOf('a').lectureReport).toMatch(/^<h2>第 1 页<\/h2>\n<p>这一页没能检查出来。/)
  expect(boardOf('a').lectureNav?.map(({ label }) => label)).toEqual(['第3题', '第4题'])
  expect(wrongOnes()).toEqual(['第3题', '第1题', '第2题'])
  expect(getAssignment('a')?.wrongItemIds).toEqual(['a-w01', 'a-w02', 'a-w03'])
})

test('what a report says of photos that nobody could read goes and moves with them', async () => {
  await handIn(['1.jpg', '2.jpg', '3.jpg', '4.jpg'])
  for (const name of ['1.jpg', '4.jpg']) bed.chat.when(photo(name), '抱歉，我看不清这张照片')
  bed.chat.when(photo('2.jpg'), page(question(1)))
  // Taken away while the others are looked at.
  bed.chat.when(photo('3.jpg'), async () => {
    await patchAssignment('a', { images: { before: [], after: ['1.jpg', '2.jpg', '4.jpg'] } })
    return page(question(2))
  })
  await grade()
  const headings = () => boardOf('a').lectureReport?.match(/第 \d [页题]/g)
  expect(headings()).toEqual(['第 1 页', '第 1 题', '第 3 页'])
  await patchAssignment('a', { images: { before: [], after: ['2.jpg', '4.jpg'] } })
  expect(headings()).toEqual(['第 1 题', '第 2 页'])
  await patchAssignment('a', { images: { before: [], after: ['2.jpg'] } })
  expect(headings()).toEqual(['第 1 题'])
})

test('what a report says of a photo stays with it beside another one that is there twice', async () => {
  await handIn(['1.jpg', '1.jpg', '2.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1)))
  bed.chat.when(photo('2.jpg'), '抱歉，我看不清这张照片')
  await grade()
  const headings = () => boardOf('a').lectureReport?.match(/第 \d [页题]/g)
  expect(headings()).toEqual(['第 1 题', '第 3 页'])
  await patchAssignment('a', { images: { before: [], after: ['1.jpg', '1.jpg', '2.jpg', '3.jpg'] } })
  expect(headings()).toEqual(['第 1 题', '第 3 页'])
})

test.each<[string, ChatReply | string]>([
  ['is refused', '抱歉，我无法查看图片'],
  ['is refused on a page', page('<h2>第 1 页</h2><p>抱歉，我无法查看图片。</p>')],
  ['fails', { status: 400 }],
  ['is called empty', '这一页没有题目。'],
])('a complete report stays, with its mistakes, when a page of the next one %s', async (_, reply) => {
  await handIn(['1.jpg', '2.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1), question(2)))
  bed.chat.when(photo('2.jpg'), page(question(3)))
  await grade()
  const before = [boardOf('a'), loadWrongItems()]
  bed.chat.when(photo('1.jpg'), page(question(1, 'ok')))
  bed.chat.when(photo('2.jpg'), reply)
  expect(await grade()).toMatchObject({ status: 'failed' })
  expect([boardOf('a'), loadWrongItems()]).toEqual(before)
})

test('the request holds the task, but not where it was read off the very work', async () => {
  const asked = async (members: Partial<Assignment>) => {
    await patchAssignment('a', members)
    bed.chat.asks.length = 0
    await grade()
    return bed.chat.asks[0]!.prompt
  }
  const content = '【第 1 页】\n歌舞 雄伟\n〔图：一只鹅〕'
  await handIn(['1.jpg'], { type: 'copy', title: '抄写第 3 课词语', requirement: '每个词抄 3 遍' })
  bed.chat.when(photo('1.jpg'), SAMPLE_REPLIES['assignment.checkCopy']!)
  const books = { before: ['book.jpg'], after: ['1.jpg'] }
  const whole = await asked({ content, readText: textMark(content), images: books })
  for (const part of ['抄写第 3 课词语', '每个词抄 3 遍', '歌舞 雄伟']) expect(whole).toContain(part)
  expect(whole).not.toContain('照片不止这些')
  expect(await asked({ images: { before: ['1.jpg'], after: ['1.jpg'] } })).not.toContain('雄伟')
  bed.chat.when(photo('1.jpg'), page(question(1)))
  expect(await asked({ type: 'paper' })).not.toContain('雄伟')
  const paper = await asked({ images: books, description: '只做第 1～5 题' })
  for (const part of ['歌舞 雄伟', '只做第 1～5 题']) expect(paper).toContain(part)
})

test('an essay is judged once with all its photos, also with those that come later', async () => {
  const photosOf = ({ images }: ChatAsk) =>
    images.map((image) => photoOf({ images: [image] } as ChatAsk)).join()
  const essay = (about: string) =>
    page(`<h2>第 1 页 · 作文评价</h2>\n<h2>整体评价</h2>\n<p>${about}写得很具体。</p>`)
  const asked = async (job: Promise<Job>) => {
    bed.chat.asks.length = 0
    const { status, error } = await job
    return [status === 'done' ? status : error, ...bed.chat.asks.map(photosOf).sort()]
  }
  await handIn(['1.jpg', '2.jpg'], { type: 'essay' })
  bed.chat.when('', (ask) => essay(photosOf(ask)))
  expect(await asked(grade())).toEqual(['done', '1.jpg,2.jpg'])
  expect(boardOf('a')).toMatchObject({
    lectureReport: extractFenced(essay('1.jpg,2.jpg'), 'html'),
    lecturePhotos: ['1.jpg', '2.jpg'],
  })

  // The fourth photo doesn't fit into the request.
  const photos = [3, 4].map((no) => addPhoto(bed, `${no}.jpg`))
  bed.chat.when('', async (ask) => {
    if (photosOf(ask) === '1.jpg')
      await patchAssignment('a', { images: { before: [], after: ['1.jpg', '2.jpg', ...photos] } })
    return essay(photosOf(ask))
  })
  await patchAssignment('a', { images: { before: [], after: ['1.jpg'] } })
  expect(await asked(grade())).toEqual(['done', '1.jpg', '1.jpg,2.jpg,3.jpg', '4.jpg'])
  expect(boardOf('a').lecturePhotos).toHaveLength(4)
  expect(boardOf('a').lectureReport?.match(/第 \d 页|[\d.jpg,]+写/g)).toEqual([
    ...['第 1 页', '1.jpg,2.jpg,3.jpg写'],
    ...['第 4 页', '4.jpg写'],
  ])

  // One that goes takes its words with it.
  await patchAssignment('a', { images: { before: [], after: ['2.jpg', '3.jpg'] } })
  bed.chat.when('', async (ask) => {
    await patchAssignment('a', { images: { before: [], after: ['3.jpg'] } })
    return essay(photosOf(ask))
  })
  expect(await asked(grade())).toEqual(['done', '2.jpg,3.jpg', '3.jpg'])
  expect(boardOf('a').lectureReport).not.toContain('2.jpg')

  const four = [5, 6, 7, 8].map((no) => addPhoto(bed, `${no}.jpg`))
  await patchAssignment('a', { images: { before: [], after: four } })
  bed.chat.when('', async (ask) => {
    await patchAssignment('a', { images: { before: [], after: four.filter((name) => name !== '6.jpg') } })
    return essay(photosOf(ask))
  })
  await asked(grade())
  expect(boardOf('a').lectureReport?.match(/[\d.jpg,]+写/g)).toEqual(['5.jpg,7.jpg,8.jpg写'])
  expect(bed.chat.asks.at(-1)!.prompt).not.toContain('照片不止这些')

  // Half an essay is judged by nobody.
  fs.writeFileSync(path.join(bed.dir, 'images', '4.jpg'), '')
  await patchAssignment('a', { images: { before: [], after: ['3.jpg', '4.jpg'] } })
  expect(await asked(grade())).toEqual(['讲评报告没生成：第 2 张照片打不开，删掉或换一张'])
})

test('questions are unanswered only when no photo holds their answers', async () => {
  const asking = (no: number) =>
    question(
      no,
      'unknown',
      `这道题在问什么：求第${'甲乙丙丁'[no]}块地的面积。正确答案：${no * 7}。你的作答：${ELSEWHERE}。判定：存疑`,
    )
  await handIn(['1.jpg', '2.jpg'])
  bed.chat.when(photo('1.jpg'), page(asking(1), asking(2), asking(3)))
  bed.chat.when(photo('2.jpg'), '抱歉，我看不清这张照片')
  await grade()
  expect(wrongOnes()).toEqual([])
  bed.chat.when(
    photo('2.jpg'),
    page(question(1, 'ok', '正确答案：7'), question(2, 'bad', '正确答案：14。你的作答：13')),
  )
  await unfinished()
  await grade()
  expect(boardOf('a').lectureNav?.map(({ label, verdict }) => `${label} ${verdict}`)).toEqual([
    '第3题 blank',
    '第1题 ok',
    '第2题 bad',
  ])
  expect(loadWrongItems().map((item) => item.studentAnswer)).toEqual(['〔未作答〕', '13'])
})

test('pages that come during a check are part of it, and cost nothing twice', async () => {
  await handIn(['1.jpg'])
  addPhoto(bed, '2.jpg')
  bed.chat.when(photo('1.jpg'), { text: page(question(1, 'ok')), piece: 20, everyMs: 5 })
  bed.chat.when(photo('2.jpg'), page(question(2)))
  const grading = grade()
  await isAsked(bed, photo('1.jpg'))
  await patchAssignment('a', { images: { before: [], after: ['1.jpg', '2.jpg'] } })
  expect(await grading).toMatchObject({ status: 'done' })
  expect(bed.chat.asks.map(photoOf)).toEqual(['1.jpg', '2.jpg'])
  expect([boardOf('a').lecturePhotos, wrongOnes()]).toEqual([['1.jpg', '2.jpg'], ['第2题']])
})

test('a page that comes while the rest is being stored is looked at as well', async () => {
  await handIn(['1.jpg'])
  addPhoto(bed, '2.jpg')
  bed.chat.when(photo('1.jpg'), page(question(1)))
  bed.chat.when(photo('2.jpg'), page(question(2)))
  const store = vi.mocked(patchAssignment).getMockImplementation()!
  vi.mocked(patchAssignment).mockImplementation(async (id, patch) => {
    if ('analysisStatus' in patch && patch.analysisStatus === 'done')
      await store(id, { images: { before: [], after: ['1.jpg', '2.jpg'] } })
    return store(id, patch)
  })
  try {
    expect(await grade()).toMatchObject({ status: 'done' })
  } finally {
    vi.mocked(patchAssignment).mockImplementation(store)
  }
  expect([bed.chat.asks.map(photoOf), boardOf('a').lecturePhotos]).toEqual([
    ['1.jpg', '2.jpg'],
    ['1.jpg', '2.jpg'],
  ])
})

test('a page is asked for once, whatever becomes of the others, until the pupil wants another report', async () => {
  await handIn(['1.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1), question(2)))
  await grade()
  const before = [boardOf('a'), loadWrongItems()]
  addPhoto(bed, '2.jpg')
  await patchAssignment('a', { images: { before: [], after: ['1.jpg', '2.jpg'] } })
  bed.chat.when(photo('1.jpg'), page(question(1), question(2, 'ok')))
  const asked = async (job: Promise<unknown>) => {
    bed.chat.asks.length = events[0]!.length = 0
    await job
    await idle()
    return bed.chat.asks.map(photoOf).sort()
  }
  const failing: ChatReply = { text: '半页', piece: 1, everyMs: 100, error: 'busy' }
  bed.chat.when(photo('2.jpg'), failing)
  expect(await asked(grade())).toEqual(['2.jpg'])
  expect([boardOf('a'), loadWrongItems()]).toEqual(before)
  bed.chat.when(photo('2.jpg'), page(question(3)))
  expect(await asked(retry(loadJobs().at(-1)!.id))).toEqual(['2.jpg'])
  expect(wrongOnes()).toEqual(['第1题', '第2题', '第3题'])

  // The first photo's page has come by the time that the second one fails.
  bed.chat.when(photo('2.jpg'), async () => {
    await until(() => expect(labels()).toContain('批改·第 1 页讲评完成'))
    return failing
  })
  expect(await asked(grade({ force: true }))).toEqual(['1.jpg', '2.jpg'])
  bed.chat.when(photo('2.jpg'), page(question(3)))
  expect(await asked(retry(loadJobs().at(-1)!.id))).toEqual(['2.jpg'])
  expect(wrongOnes()).toEqual(['第1题', '第3题'])
})

test('a page that fails after its photo was deleted holds up no other', async () => {
  await handIn(['1.jpg', '2.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1)))
  bed.chat.when(photo('2.jpg'), async () => {
    await patchAssignment('a', { images: { before: [], after: ['1.jpg'] } })
    return { status: 400 }
  })
  expect(await grade()).toMatchObject({ status: 'done' })
  expect([boardOf('a').lecturePhotos, wrongOnes()]).toEqual([['1.jpg'], ['第1题']])
})

test('copying errors stay with a page that is not read again', async () => {
  const errors = (...found: string[]) =>
    page(
      `<h2>第 1 页 · 抄写检查</h2><ul data-copy-errors>${found.map((one) => `<li data-err>${one}</li>`).join('')}</ul>`,
    )
  await handIn(['1.jpg', '2.jpg'], { type: 'copy' })
  bed.chat.when(photo('1.jpg'), errors('「己」写成「已」'))
  bed.chat.when(photo('2.jpg'), errors('「鹅」写成「我鸟」'))
  await grade()
  addPhoto(bed, '3.jpg')
  await patchAssignment('a', { images: { before: [], after: ['1.jpg', '2.jpg', '3.jpg'] } })
  bed.chat.when(photo('1.jpg'), errors())
  bed.chat.when(photo('2.jpg'), '抱歉，我无法查看图片')
  bed.chat.when(photo('3.jpg'), errors('漏了「清」'))
  expect(await grade({ force: true })).toMatchObject({ status: 'done' })
  expect(getAssignment('a')?.copyErrors).toEqual(['漏了「清」', '「鹅」写成「我鸟」'])

  // Nobody has read it since the check before the last one.
  bed.chat.when(photo('3.jpg'), errors())
  await grade({ force: true })
  expect(getAssignment('a')?.copyErrors).toEqual(['「鹅」写成「我鸟」'])
  bed.chat.when(photo('2.jpg'), errors())
  await grade({ force: true })
  expect(getAssignment('a')?.copyErrors).toEqual([])
})

test('no finished report is ever there without its mistakes, as if the work were flawless', async () => {
  const flawless: string[] = []
  const send = vi.spyOn(windows[0]!.webContents, 'send').mockImplementation(() => {
    const { board, copyErrors, type } = getAssignment('a')!
    if (board?.lecturePhotos?.length && !copyErrors?.length && !wrongOnes().length) flawless.push(type)
    return undefined
  })
  await handIn(['1.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1)))
  await grade()
  await patchAssignment('a', { type: 'copy', board: {} })
  bed.chat.when(photo('1.jpg'), SAMPLE_REPLIES['assignment.checkCopy']!)
  await grade()
  send.mockRestore()
  expect(flawless).toEqual([])
  expect(getAssignment('a')?.copyErrors).toHaveLength(2)
})

test('each page keeps its own mistakes where a paper counts its parts anew', async () => {
  await handIn(['1.jpg', '2.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1), question(2)))
  bed.chat.when(photo('2.jpg'), page(question(1)))
  await grade()
  const pages = () => loadWrongItems().map(({ question, photos }) => [question, photos!.length])
  expect(pages()).toEqual([
    ['第1题', 1],
    ['第2题', 1],
    ['第1题（第 2 个）', 2],
  ])
  await unfinished()
  bed.chat.when(photo('1.jpg'), '抱歉，我看不清这张照片')
  await grade({ force: true })
  expect(pages()).toEqual([
    ['第1题', 2],
    ['第1题', 1],
    ['第2题', 1],
  ])
})

test('without any question a paper’s report and its mistakes stay as they were', async () => {
  await handIn(['1.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1)))
  await grade()
  const report = boardOf('a').lectureReport
  for (const reply of ['抱歉，我无法查看图片', '', page('<h2>这次做得怎么样</h2><p>很好</p>')]) {
    bed.chat.when(photo('1.jpg'), reply)
    expect((await grade()).error).toBe('讲评报告没生成：模型这次各页都没有按格式产出讲评')
    expect([boardOf('a').lectureReport, wrongOnes()]).toEqual([report, ['第1题']])
  }
  expect(getAssignment('a')?.analysisStatus).toBe('failed')
})

test('a page that broke off goes on where it ended', async () => {
  await handIn(['1.jpg'])
  const rights = ['地球绕着太阳转', '蜻蜓', '光合作用', '公元前 221 年']
  const told = (no: number) => question(no, 'bad', `正确答案：${rights[no - 1]}。你的作答：1。`)
  const half = `\`\`\`html\n${told(1)}\n${told(2)}\n${told(3)}\n<h2 data-no="4" data-ver`
  const cut: ChatReply = { text: half, finish: 'length' }
  bed.chat.when(photo('1.jpg'), ({ prompt }) =>
    prompt.includes('已经讲评到「第 2 题」') ? page(told(3), told(4)) : cut,
  )
  await grade()
  const whole = [1, 2, 3, 4].map((no) => told(no)).join('\n')
  expect(boardOf('a').lectureReport).toBe(whole)

  // Some begin with the question that they were told of.
  bed.chat.when(photo('1.jpg'), ({ prompt }) =>
    prompt.includes('【接着写】') ? page(told(2), told(3), told(4)) : cut,
  )
  await grade({ force: true })
  expect(boardOf('a').lectureReport).toBe(whole)

  // Whoever stops it while the rest is asked for gets no report with half a page.
  let asked = 0
  bed.chat.when(photo('1.jpg'), (): ChatReply => (asked++ ? { ending: 'stall' } : cut))
  const { id } = await enqueue('grade-assignment', 'a', 0, { force: true })
  await vi.waitFor(() => expect(asked).toBe(2))
  await cancel(id)
  await idle()
  expect(loadJobs().at(-1)).toMatchObject({ id, status: 'failed', error: '已取消' })

  // The same half page again is no better than the whole one that is there.
  bed.chat.when(photo('1.jpg'), cut)
  expect((await grade({ force: true })).error).toContain('第 1 页没能检查完')
  expect(boardOf('a').lectureNav).toHaveLength(4)

  // Without that, what is there counts, and the rest is named.
  await unfinished()
  bed.chat.when(photo('1.jpg'), cut)
  await grade({ force: true })
  expect(boardOf('a').lectureNav).toHaveLength(3)
  expect(boardOf('a').lectureReport).toMatch(/<h2>第 1 页<\/h2>\n<p>这一页后面的内容这次没有写完。/)
  expect(wrongOnes()).toEqual(['第1题', '第2题', '第3题', '第4题'])
})

test('the first part of a page that broke off stays where its rest begins with question 1 of the next part', async () => {
  await handIn(['1.jpg'])
  const told = (no: number, asked: string, right: string) =>
    question(no, 'bad', `这道题在问什么：${asked}。正确答案：${right}。你的作答：1。`)
  const first = [told(1, '计算 1/2+1/3', '5/6'), told(2, '计算 2/3+1/4', '11/12')]
  const next = [told(1, '计算 1/2-1/3', '1/6'), told(2, '计算 2/3-1/4', '5/12')]
  bed.chat.when(photo('1.jpg'), ({ prompt }) =>
    prompt.includes('【接着写】')
      ? page(...next)
      : { text: `\`\`\`html\n${[...first, next[0]].join('\n')}`, finish: 'length' },
  )
  await grade()
  expect(wrongOnes()).toEqual(['第1题', '第2题', '第1题（第 2 个）', '第2题（第 2 个）'])

  // Choice questions of two parts often have one answer.
  const chosen = ['1A', '2B', '3C', '1C', '2B'].map(([no, right]) =>
    question(Number(no), 'bad', `正确答案：${right}。你的作答：D。`),
  )
  bed.chat.when(photo('1.jpg'), ({ prompt }) =>
    prompt.includes('【接着写】')
      ? page(...chosen.slice(4))
      : { text: `\`\`\`html\n${chosen.join('\n')}`, finish: 'length' },
  )
  await grade({ force: true })
  expect(boardOf('a').lectureNav).toHaveLength(5)
})

test.each([
  [page('<p>没有题目</p>'), true],
  ['这张照片是空白页，没有可以讲评的题目。', true],
  ['照片里没有看到题目和作答，可能是试卷的背面。', true],
  [page('<p>这一页只有老师的评语，没有题目。</p>'), true],
  ['照片里是一只小猫，没有作业内容。', true],
  ['照片只拍到一角，题目不完整，没办法讲评。', false],
  ['这一页 12 道口算题全部正确，没有错题。', false],
  ['光线太暗了，什么都看不见，请重新拍摄。', false],
  [page('<p>图片损坏，没有显示内容。</p>'), false],
])('whoever says "%s" has looked at a page without work: %s', async (reply, isRead) => {
  await handIn(['1.jpg', '2.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1)))
  bed.chat.when(photo('2.jpg'), reply)
  await grade()
  expect(boardOf('a').lecturePhotos).toEqual(isRead ? ['1.jpg', '2.jpg'] : ['1.jpg'])
})

test.each(['paper', 'essay', 'copy', 'other'])(
  'whoever checks a %s asks for a better photo, or says that there is nothing on it, in a form of its own',
  async (type) => {
    await handIn(['1.jpg'], { type })
    bed.chat.when(photo('1.jpg'), '')
    await grade()
    const { prompt } = bed.chat.asks[0]!
    for (const [about, told] of [
      ['整张照片都看不清', '第 1 张照片看不清，请重新拍一张'],
      [/根本没有作业|一道可写的题都没有/, '照片上没有找到要检查的内容'],
    ] as const) {
      const asked = prompt.slice(prompt.search(about)).match(/<p>.*?<\/p>/)![0]
      bed.chat.when(photo('1.jpg'), page(asked))
      expect((await grade()).error).toBe(`讲评报告没生成：${told}`)
    }
  },
)

test('a photo that was handed in twice is looked at once', async () => {
  await handIn(['1.jpg', '1.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1)))
  await grade()
  expect([bed.chat.asks.length, wrongOnes()]).toEqual([1, ['第1题']])
})

test('notes with a passage that can’t be read are checked all the same', async () => {
  await handIn(['1.jpg'], { type: 'reading' })
  const said = '照片右下角有点模糊，无法辨认，其余部分写得很认真。'
  const check = `<h2>第 1 页 · 检查评价</h2>\n<p>${said}</p>\n<h2>检查总结</h2>\n<p>写了三条感想。</p>`
  bed.chat.when(photo('1.jpg'), page(check))
  expect(await grade()).toMatchObject({ status: 'done' })
  expect([boardOf('a').lectureReport, bed.chat.asks.length]).toEqual([check, 1])

  // A photo of which nothing can be said has a form of its own, and leaves the report alone.
  const refusal = /<p>.*看不清.*<\/p>/.exec(bed.chat.asks[0]!.prompt)![0]
  bed.chat.when(photo('1.jpg'), page(`<h2>第 1 页 · 检查评价</h2>\n${refusal}`))
  expect(await grade()).toMatchObject({ status: 'failed' })
  expect(boardOf('a').lectureReport).toBe(check)
})

test('a copied page without its list of errors is asked for again, and said to be unfinished', async () => {
  await handIn(['1.jpg'], { type: 'copy' })
  const check = '<h2>第 1 页 · 抄写检查</h2><p>漏了「清」字</p>'
  const list = '<ul data-copy-errors><li data-err>「清」漏抄（漏项）</li></ul>'
  const replies = [check, check, check, check + list]
  bed.chat.when(photo('1.jpg'), () => page(replies.shift()!))
  await grade()
  expect(boardOf('a').lecturePhotos).toEqual([])
  expect(boardOf('a').lectureReport).toContain('这次没有写完')
  await grade()
  expect(getAssignment('a')?.copyErrors).toEqual(['「清」漏抄（漏项）'])

  // Marked items are a list as well.
  bed.chat.asks.length = 0
  bed.chat.when(photo('1.jpg'), page(check + list.replace(' data-copy-errors', '')))
  await grade({ force: true })
  expect([bed.chat.asks.length, boardOf('a').lecturePhotos]).toEqual([1, ['1.jpg']])
})

test('a photo that can’t be opened is named in the report, and the others are marked', async () => {
  await handIn(['1.jpg', '2.jpg'])
  fs.writeFileSync(path.join(bed.dir, 'images', '1.jpg'), '')
  bed.chat.when(photo('2.jpg'), page(question(1)))
  expect((await grade()).status).toBe('done')
  expect(boardOf('a').lectureReport).toContain('第 1 张照片打不开，删掉或换一张')
  expect(wrongOnes()).toHaveLength(1)
})

test('a page that fails ends the job: what was shown stays, and nothing late is written', async () => {
  skipPauses()
  await handIn(['1.jpg', '2.jpg', '3.jpg'])
  await grade()
  await unfinished()
  const book = wrongOnes()
  bed.chat.asks.length = 0
  bed.chat.when(photo('1.jpg'), page(question(7), question(8)))
  let attempt = 0
  bed.chat.when(photo('2.jpg'), async (): Promise<ChatReply> => {
    if (attempt++ < 2) return { status: 503 }
    await until(() => expect(boardOf('a').lectureNav?.[0]?.label).toBe('第7题'))
    await isAsked(bed, photo('3.jpg'))
    return { text: '半页', error: 'busy' }
  })
  bed.chat.when(photo('3.jpg'), { text: page(question(9), question(10)), everyMs: 50, ending: 'stall' })
  const job = await grade({ force: true })
  expect(job.error).toBe('讲评报告没生成：busy')
  expect(attempt).toBe(3)
  expect(boardOf('a').lectureNav?.map(({ label }) => label)).toEqual(['第7题', '第8题'])
  expect(boardOf('a').lecturePhotos).toEqual([])
  expect(wrongOnes()).toEqual(book)
  const seen = events[0]!.length
  const slow = bed.chat.requests.findLast(({ body }) => body.includes(btoa('BM3.jpg')))!
  await vi.waitFor(() => expect(slow.gone).toBe(true))
  expect(events[0]).toHaveLength(seen)
  expect(boardOf('a').lectureNav).toHaveLength(2)

  bed.chat.when(photo('2.jpg'), page(question(1, 'ok')))
  bed.chat.when(photo('3.jpg'), page(question(2, 'ok')))
  expect(await retry(job.id)).toBe(true)
  await idle()
  expect(wrongOnes()).toEqual(['第7题', '第8题'])
})

test('a version that can’t be shown early is skipped; a final one that can’t be stored fails the job', async () => {
  await handIn(['1.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1), question(2)))
  const store = vi.mocked(patchAssignment).getMockImplementation()!
  const failReports = (times: number) =>
    vi.mocked(patchAssignment).mockImplementation((id, patch) => {
      const isReport = typeof patch === 'function' && patch(getAssignment(id)!).board?.lectureReport
      return isReport && times-- > 0 ? Promise.reject(new Error('磁盘满了')) : store(id, patch)
    })
  try {
    failReports(1)
    expect(await grade()).toMatchObject({ status: 'done' })
    expect(boardOf('a').lectureNav).toHaveLength(2)
    failReports(2)
    expect((await grade()).error).toBe('讲评报告没生成：磁盘满了')
    expect(wrongOnes()).toHaveLength(2)
  } finally {
    vi.mocked(patchAssignment).mockImplementation(store)
  }
})

test('a cancelled grading can be done again, and one cut off by a crash goes on by itself', async () => {
  await handIn(['1.jpg', '2.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1), question(2)))
  bed.chat.when(photo('2.jpg'), { ending: 'stall' })
  const { id } = await enqueue('grade-assignment', 'a')
  await vi.waitFor(() => expect(boardOf('a').lectureNav).toHaveLength(2))
  await isAsked(bed, photo('2.jpg'))
  const after = copyAsAfterCrash(bed)
  await cancel(id)
  await idle()
  expect(loadJobs()[0]).toMatchObject({ status: 'failed', error: '已取消' })
  expect([getAssignment('a')?.analysisStatus, wrongOnes()]).toEqual(['pending', []])
  expect(boardOf('a').lectureNav).toHaveLength(2)

  setDataRoot(after)
  expect([loadJobs()[0]?.status, getAssignment('a')?.analysisStatus]).toEqual(['running', 'running'])
  bed.chat.when(photo('2.jpg'), page(question(3)))
  startQueue()
  await idle()
  expect([loadJobs()[0]?.status, getAssignment('a')?.analysisStatus]).toEqual(['done', 'done'])
  expect(wrongOnes()).toEqual(['第1题', '第2题', '第3题'])
})

test('an assignment deleted during its grading leaves nothing behind', async () => {
  await handIn(['1.jpg'])
  bed.chat.when(photo('1.jpg'), { text: page(question(1)), piece: 10_000, everyMs: 50 })
  await enqueue('grade-assignment', 'a')
  await isAsked(bed, photo('1.jpg'))
  await removeAssignment('a')
  await vi.waitFor(() => expect(events[0]!.at(-1)).toMatchObject({ type: 'job-end' }))
  expect([getAssignment('a'), wrongOnes(), loadJobs()]).toEqual([null, [], []])
  expect(loadOpLog().map(({ action }) => action)).toEqual(['assign.create'])
})

test('switched off, the report costs nothing and touches nothing, unless it is asked for by hand', async () => {
  await handIn(['1.jpg'], { autoExec: { lectureReport: false, lectureWrong: true }, wrongItemIds: ['old'] })
  bed.chat.when(photo('1.jpg'), page(question(1)))
  expect(await grade()).toMatchObject({ status: 'done' })
  expect([bed.chat.asks, boardOf('a'), getAssignment('a')?.wrongItemIds]).toEqual([[], {}, ['old']])
  await grade({ force: true })
  expect(boardOf('a')).toMatchObject({ summary: '', weakPoints: [], lectureReport: question(1) })
  expect(loadOpLog()[0]).toMatchObject({ action: 'lecture.report', trigger: 'manual' })
  expect(loadJobs().map(({ kind }) => kind)).toEqual(['grade-assignment', 'grade-assignment'])
})

test('a paper’s wrong questions are explained by themselves when that is switched on', async () => {
  bed.configure({ autoExec: { ...DEFAULT_AUTO_EXEC, lectureWrong: true } })
  await handIn(['1.jpg'])
  await grade()
  await vi.waitFor(() => expect(boardOf('a').tutorScripts?.['lesson:fast']).toBeDefined())
  await idle()
  const report = boardOf('a').lectureReport!
  expect(report).toMatch(/data-verdict="bad"[^]*data-verdict="blank"/)
  expect(bed.chat.asks.at(-1)?.system).toContain(`\n---\n${report}\n---\n`)
  expect(boardOf('a').tutorScripts?.['lesson:fast']?.segments.map(({ heading }) => heading)).toEqual([
    '概述',
    '第 2 题',
    '第 3 题',
  ])
  expect(getAssignment('a')?.analysisStatus).toBe('done')
})

test('work without photos is refused', async () => {
  await handIn([])
  expect((await grade()).error).toBe('这份作业还没有上传答后的照片')
})

test('a paper that numbers its parts anew loses no wrong question', async () => {
  await handIn(['1.jpg', '2.jpg'])
  bed.chat.when(photo('1.jpg'), page(question(1), question(2), question(1, 'ok')))
  bed.chat.when(photo('2.jpg'), page(question(1), question(2)))
  await grade()
  const book = loadWrongItems()
  expect(book.map((item) => item.question).sort()).toEqual(
    ['第1题', '第2题', '第1题（第 3 个）', '第2题（第 2 个）'].sort(),
  )
  expect(getAssignment('a')?.wrongItemIds?.toSorted()).toEqual(book.map(({ id }) => id).sort())
})

test('homework of several subjects has each mistake under its own, whatever it is called later', async () => {
  await handIn(['1.jpg', '2.jpg'], { subject: '语文', title: '今天的作业' })
  const maths = question(1).replace('<h2', '<h2 data-subject="数学"')
  bed.chat.when(photo('1.jpg'), page(question(1)))
  bed.chat.when(photo('2.jpg'), (ask: ChatAsk) => (ask.prompt.includes('data-subject') ? page(maths) : ''))
  await grade()
  const subjects = () => loadWrongItems().map(({ subject }) => subject)
  expect(subjects()).toEqual(['语文', '数学'])
  await patchAssignment('a', { title: '练习', subject: '英语' })
  expect(subjects()).toEqual(['英语', '数学'])
  // To a model a subject of the family's own would be another one.
  await patchAssignment('a', { subject: '阅读' })
  await grade()
  expect(bed.chat.asks.at(-1)?.prompt).not.toContain('data-subject')
})

test('a mistake is one though others on its page have its number, or its answer says no more than the right one', async () => {
  await handIn(['1.jpg'])
  const told = (no: number, asked: string, right: string, answer: string) =>
    question(no, 'bad', `这道题在问什么：${asked}。正确答案：${right}。你的作答：${answer}。判定：❌ 错误`)
  const reply = page(
    told(2, '看拼音 qīng tíng 写词语', '蜻蜓', '青蜓'),
    told(2, '看拼音 zhàn fàng 写词语', '绽放', '占放'),
    told(3, '判断对错，错的改正：1 吨等于 100 千克', '×', '×'),
    told(1, '用「因为……所以……」造句', '答案不唯一', '因为运动会改期，所以下雨'),
  )
  // Forgetting the end of the block is no breaking off.
  bed.chat.when(photo('1.jpg'), reply.slice(0, -'\n```'.length))
  await grade()
  expect(wrongOnes()).toEqual(['第2题', '第2题（第 2 个）', '第3题', '第1题'])
  expect([bed.chat.asks.length, boardOf('a').lecturePhotos]).toEqual([1, ['1.jpg']])
})
