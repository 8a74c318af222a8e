import fs from 'node:fs'
import path from 'node:path'
import sharp from 'sharp'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { HomeworkMark, HomeworkMarkQuestion } from '../../common/records/assignment'
import type { SettingsPatch } from '../../common/records/settings'
import { startMarkingService, type MarkingService } from '../../test/services/marking'
import { startRedirect } from '../../test/services/redirect'
import { endDataLife } from '../base/dataLife'
import { addAssignment, addPhoto, openTestBed, skipPauses, type TestBed } from '../jobs/testBed'
import { loadOpLog } from '../ledgers/opLog'
import { readTokenLog } from '../ledgers/tokenLog'
import { getAssignment, removeAssignment, patchAssignment } from '../store/assignments'
import { markAndStore } from './mark'
import { setVerdict } from './review'

// The pauses between two queries pass at once.
vi.mock('../services/retry', async (original) => ({
  ...(await original<object>()),
  // vi.mock is hoisted above the declarations, but pauses is touched only when sleep is called,
  // and by then it exists. The lengths are kept so that a test can check them.
  sleep: (ms: number) => Promise.resolve(void pauses.push(ms)),
}))
const pauses: number[] = []

let bed: TestBed
let service: MarkingService
beforeEach(async () => {
  bed = await openTestBed()
  // The service has to run before configure, which puts its address into the settings.
  service = await startMarkingService()
  onTestFinished(() => service.close())
  configure()
})

/**
 * The defaults carry blanks around the bot id and two slashes after the address; the requests must
 * show neither. Each call starts from these defaults again, so an override of an earlier call
 * doesn't last unless it is repeated.
 */
const configure = (homework: SettingsPatch['homework'] = {}, more: SettingsPatch = {}) =>
  bed.configure({
    homework: { botId: ' bot ', apiKey: 'mark-key', baseUrl: `${service.markUrl}//`, ...homework },
    ...more,
  })
/**
 * Registers the assignment under the same id each time, so a test can call it again to give it
 * other photos.
 */
const register = (...photos: string[]) =>
  addAssignment('a1', { images: { before: [], after: photos.map((name) => addPhoto(bed, name)) } })
const queries = () => service.requests.filter(({ path }) => path.endsWith('/query'))
const progress: string[] = []
const mark = () => {
  // Emptied in place, because the callback below and the mocked sleep hold on to these same
  // arrays.
  progress.length = pauses.length = 0
  return markAndStore('a1', ({ phase, page, pages }) => progress.push(`${phase} ${page}/${pages}`))
}
/**
 * Read anew at each call, so a value taken before a marking can be compared with one taken after
 * it.
 */
const stored = () => getAssignment('a1')!.homeworkMark!
const lastOp = () => loadOpLog()[0]!
const NOTHING = { status: 'success', mark_results: [] }
/**
 * Each box becomes one question of the result, so n is also the expected number of questions.
 */
const boxes = (n: number, more = {}) => Array.from({ length: n }, () => ({ answer_results: [], ...more }))

// The service can answer in two shapes, and the same result has to come out of both.
test.each([true, false])('a photo is handed in, asked for and stored (enveloped: %s)', async (enveloped) => {
  service.enveloped = enveloped
  const photo = await sharp({ create: { width: 400, height: 600, channels: 3, background: 'white' } })
    .jpeg()
    .toBuffer()
  await register('p.jpg')
  fs.writeFileSync(path.join(bed.dir, 'images', 'p.jpg'), photo)

  const reply = await mark()
  expect(reply).toMatchObject({ ok: true, mark: { usage: { prompt: 1800, completion: 420, total: 2220 } } })
  expect(reply.mark).toEqual(stored())
  expect(stored().questions.map(({ no, answers }) => [no, answers[0]?.correct])).toEqual([
    [1, true],
    [2, false],
    [3, undefined],
  ])
  // Pages count from 0 here. There is one poll report for each of the two queries.
  expect(progress).toEqual(['submit 0/1', 'poll 0/1', 'poll 0/1', 'done 0/1'])
  const { source, corrected } = stored().pages[0]!
  expect(source).toBe('p.jpg')
  expect(fs.existsSync(path.join(bed.dir, 'images', corrected!))).toBe(true)

  const [submit, query] = service.requests
  expect(submit).toMatchObject({
    path: '/agent_api/agent/home_work/mark/submit',
    headers: { authorization: 'Bearer mark-key', 'content-type': 'application/json' },
    json: { bot_id: 'bot', image_base64: expect.stringMatching(/^data:image\/jpeg;base64,/) as string },
  })
  // The task id goes back as a string.
  expect(query!.json).toEqual({ bot_id: 'bot', task_id: '0' })
  expect(readTokenLog()).toMatchObject([
    {
      kind: 'homework-mark',
      capability: '卷面批改',
      provider: 'ark-agent',
      model: 'bot',
      totalTokens: 2220,
      success: true,
    },
  ])
  expect(lastOp()).toMatchObject({ action: 'hw.mark', result: 'ok', detail: '1 页 / 3 题' })
})

test('whoever asks while a marking runs follows it and pays for no second one', async () => {
  await register('1.jpg')
  // Two scripts for one photo: the first serves both callers, the second the marking that starts
  // afterwards.
  service.photos = Array(2).fill({ queries: [NOTHING] })
  const second: string[] = []
  // Both calls start before either has finished, so the second joins the first and gets the same
  // reply and its own progress reports.
  const replies = await Promise.all([mark(), markAndStore('a1', ({ phase }) => second.push(phase))])
  expect(replies[1]).toEqual(replies[0])
  expect(second).toContain('done')
  expect(service.requests.filter(({ path }) => path.endsWith('/submit'))).toHaveLength(1)

  // Joining ends with the marking: a later request is a new one and hands the photo in again.
  await mark()
  expect(service.requests.filter(({ path }) => path.endsWith('/submit'))).toHaveLength(2)
})

test('a photo that can’t be opened is neither sent nor in the way of the others', async () => {
  await register('1.jpg', '2.jpg')
  // An empty file is no picture. The single script below therefore serves the second photo, whose
  // questions carry page index 1.
  fs.writeFileSync(path.join(bed.dir, 'images', '1.jpg'), '')
  service.photos = [{ queries: [{ status: 'success', mark_results: boxes(2) }] }]
  expect(await mark()).toMatchObject({
    ok: true,
    mark: { pages: [{ source: '1.jpg' }, { source: '2.jpg' }] },
  })
  expect(stored().questions.map(({ page }) => page)).toEqual([1, 1])
  // With no usable photo left, the marking fails and names the first one.
  fs.writeFileSync(path.join(bed.dir, 'images', '2.jpg'), '')
  expect(await mark()).toMatchObject({ ok: false, error: '第 1 张照片打不开，删掉或换一张' })
})

test('a failed marking says why, and leaves the earlier result with its verdicts as it was', async () => {
  await register('1.jpg', '2.jpg')
  // Three boxes on each of two photos give the numbers 1 to 6, so question 5 is the second one on
  // the second photo.
  service.photos = Array(2).fill({
    queries: [{ status: 'success', mark_results: boxes(3), usage: { total_tokens: 9 } }],
  })
  await mark()
  await setVerdict('a1', 2, 'bad', ' 单位漏了 ')
  await setVerdict('a1', 5, 'ok', '')
  const verdicts = () =>
    stored().questions.flatMap(({ no, verdict }) => (verdict ? [[no, verdict.v, verdict.note]] : []))
  const before = verdicts()
  const { at, pages, questions } = stored()

  const page = service.photos[0]!
  // The second marking uses up the third and fourth scripts and fails on photo 2. Photo 1 is done
  // by then, so the third marking hands in photo 2 alone and meets oops, and the fourth gets one
  // box for it: 3 + 1 = 4 questions.
  service.photos = [
    ...service.photos,
    page,
    { queries: [{ status: 'FAILED' }] },
    { submit: 'oops' },
    { queries: [{ status: 'success', mark_results: boxes(1) }] },
  ]
  const failure = '批改任务被服务端标记为失败（可能是图片不清晰或没有识别到题目）'
  expect(await mark()).toEqual({ ok: false, error: failure, mark: stored() })
  // The error is added beside the earlier result; its time, pages and questions stay.
  expect(stored()).toMatchObject({ pages, questions, at, error: failure })
  expect(lastOp()).toMatchObject({ result: 'fail', detail: failure })
  // The usage of the page that was paid for is known.
  expect(readTokenLog().at(-1)).toMatchObject({ success: false, totalTokens: 9, error: failure })
  expect(await mark()).toMatchObject({ ok: false, error: '批改接口返回的不是 JSON：oops' })
  expect(verdicts()).toEqual(before)
  expect(await mark()).toMatchObject({ ok: true })
  expect(before).toEqual([
    [2, 'bad', '单位漏了'],
    [5, 'ok', undefined],
  ])
  // The new marking found four questions only.
  expect(verdicts()).toEqual([[2, 'bad', '单位漏了']])
  // A success also clears the message of the failure before it.
  expect(stored()).not.toHaveProperty('error')

  // Without the first photo, question 2 is another one.
  await patchAssignment('a1', { images: { before: [], after: ['2.jpg'] } })
  // This script has three boxes, so there is a question 2 again. The verdict is missing because
  // the photos changed, not because the number did.
  service.photos = [...service.photos, page]
  expect(await mark()).toMatchObject({ ok: true })
  expect(verdicts()).toEqual([])
})

test('a marking that finds nothing replaces no earlier one of the same photos', async () => {
  await register('1.jpg')
  // The second marking succeeds at the service but finds no question, which must not wipe out the
  // two that are stored.
  service.photos = [{ queries: [{ status: 'success', mark_results: boxes(2) }] }, { queries: [NOTHING] }]
  await mark()
  const { questions } = stored()
  expect(questions).toHaveLength(2)
  expect(await mark()).toMatchObject({
    ok: false,
    error: expect.stringContaining('还是原来的结果') as string,
  })
  expect(stored().questions).toEqual(questions)

  // Another photo has nothing to do with them.
  await patchAssignment('a1', { images: { before: [], after: [addPhoto(bed, '2.jpg')] } })
  service.photos.push({ queries: [NOTHING] })
  // With nothing earlier for this photo, an empty result is accepted.
  expect(await mark()).toMatchObject({ ok: true, mark: { questions: [] } })
})

test('a lost query is asked again, and a page that was paid for is not handed in twice', async () => {
  skipPauses()
  await register('1.jpg', '2.jpg', '3.jpg')
  const found = { status: 'success', mark_results: boxes(1) }
  // The first marking hands in three pages: the first gets over a lost query, the second is done,
  // the third fails at its submit. The fourth script is left for the next try.
  service.photos = [
    { queries: [{ status: 502, text: 'bad gateway' }, found] },
    { queries: [found] },
    { submit: { status: 502, text: 'bad gateway' } },
    { queries: [{ status: 'running', mark_results: boxes(2) }] },
  ]
  const submitted = () => service.requests.filter(({ path }) => path.endsWith('/submit')).length
  expect(await mark()).toMatchObject({ ok: false })
  expect(submitted()).toBe(3)
  // A photo that was turned is another picture under the same name.
  addPhoto(bed, '2.jpg', 'turned')
  // The turned photo 2 is handed in again and takes this script, photo 3 takes the one after it,
  // and photo 1 is kept: 3 + 2 = 5 hand-ins.
  service.photos.splice(3, 0, { queries: [found] })
  expect(await mark()).toMatchObject({ ok: true })
  expect(submitted()).toBe(5)
  // Photo 3 brings two boxes but no final reply, so its questions count and its page is marked as
  // unfinished.
  expect(stored().questions.map(({ page }) => page)).toEqual([0, 1, 2, 2])
  expect(stored().pages.map(({ unfinished }) => !!unfinished)).toEqual([false, false, true])
  // Marked anew is marked anew. A page that the service works on while the network is away is asked for later.
  const away = Array<object>(5).fill({ status: 502, text: 'bad gateway' })
  // After a success all three photos are handed in again, which makes 8. The five lost queries of
  // the third fail this marking; the sixth reply answers the next try, which asks for the same
  // task.
  service.photos.push(...Array<object>(2).fill({ queries: [found] }), { queries: [...away, found] })
  expect(await mark()).toMatchObject({ ok: false })
  expect(submitted()).toBe(8)
  expect(await mark()).toMatchObject({ ok: true })
  expect(submitted()).toBe(8)
})

test('a result that finds no room on the disk is stored by the next try, without another hand-in', async () => {
  await register('1.jpg')
  service.photos = [{ queries: [{ status: 'success', mark_results: boxes(2) }] }]
  // The real function is taken before the spy replaces it; otherwise the mock would call itself.
  const { open } = fs.promises
  const disk = vi.spyOn(fs.promises, 'open').mockImplementation(async (file, ...how) => {
    // Only the files of assignments find no room, so other writes still work.
    if (String(file).includes('assignments')) throw Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' })
    return open(file, ...how)
  })
  await expect(mark()).rejects.toThrow('没能写入磁盘')
  disk.mockRestore()
  expect(await mark()).toMatchObject({ ok: true })
  expect(stored().questions).toHaveLength(2)
  // The result that was paid for outlives the failed save and is used by the second try.
  expect(service.requests.filter(({ path }) => path.endsWith('/submit'))).toHaveLength(1)
})

/**
 * A network that wants a login answers with a page of its own instead of the JSON of the service.
 */
const LOGIN_PAGE = '<html><form>请登录校园网</form></html>'
// The number is the count of hand-ins after two tries. With 1 the task is kept, since the refusal
// concerns the key, the account or the network; with 2 the task itself is lost or failed, and the
// page has to be handed in anew.
test.each<[object | string, number]>([
  [{ status: 401, text: 'invalid api key' }, 1],
  [{ status: 402, text: 'AccountOverdueError' }, 1],
  [{ status: 403, text: 'no right' }, 1],
  [LOGIN_PAGE, 1],
  [{ status: 404, text: 'no such task' }, 2],
  [{ status: 'failed' }, 2],
  [{ BaseResp: { StatusCode: 7, StatusMessage: 'invalid api key' } }, 1],
])('after a query that met %j, the next try has handed the page in %i times', async (refusal, times) => {
  await register('1.jpg')
  // A kept task gets its second reply from the first script, a new one gets it from the second
  // script.
  service.photos = [{ queries: [refusal, NOTHING] }, { queries: [NOTHING] }]
  expect(await mark()).toMatchObject({ ok: false })
  expect(await mark()).toMatchObject({ ok: true })
  expect(service.requests.filter(({ path }) => path.endsWith('/submit'))).toHaveLength(times)
})

test('a task that the service refuses twice is handed in anew, unless it was the key that is refused', async () => {
  await register('1.jpg')
  const refused = { BaseResp: { StatusCode: 7, StatusMessage: 'refused' } }
  // The first try is refused once. The second is refused again and hands the page in anew, but
  // that submit is refused as well, so the old task stays. The third try asks it again and gets
  // the result: two hand-ins.
  service.photos = [{ queries: [refused, refused, NOTHING] }, { submit: refused }]
  const submitted = () => service.requests.filter(({ path }) => path.endsWith('/submit')).length
  expect(await mark()).toMatchObject({ ok: false, error: 'refused' })
  // The key still is.
  expect(await mark()).toMatchObject({ ok: false, error: 'refused' })
  expect(await mark()).toMatchObject({ ok: true })
  expect(submitted()).toBe(2)

  // Here the new submit is accepted, so the second refusal of the old task leads to a result:
  // hand-ins 3 and 4.
  service.photos = [...service.photos, { queries: [refused] }, { queries: [NOTHING] }]
  await mark()
  expect(await mark()).toMatchObject({ ok: true })
  expect(submitted()).toBe(4)
})

test('a page that was handed in with the key of another account doesn’t stand in the way', async () => {
  await register('1.jpg')
  const refused = { status: 403, text: 'no right' }
  // The first task answers 403 however often it is asked, so success can only come from a new
  // hand-in.
  service.photos = [{ queries: [refused] }, { queries: [NOTHING] }]
  expect(await mark()).toMatchObject({ ok: false })
  // The first try with the other key may still fail over the old task; the one after it has to get
  // through.
  configure({ apiKey: 'other-key' })
  expect(await mark()).toMatchObject({ ok: false })
  expect(await mark()).toMatchObject({ ok: true })
})

test('a verdict given while the service is at work stands on the new result, a second look does not', async () => {
  const question = (no: number, more: Partial<HomeworkMarkQuestion> = {}): HomeworkMarkQuestion => ({
    id: `${no}`,
    page: 0,
    no,
    points: [],
    answers: [],
    finish: true,
    ...more,
  })
  const earlier: HomeworkMark = {
    pages: [{ source: '1.jpg' }],
    at: 1,
    questions: [question(1, { aiReview: { at: 1, model: 'm', blocks: [true] } }), question(2)],
  }
  await register('1.jpg')
  // Registered a second time, now with an earlier result; the photo is already in its folder.
  const { id } = await addAssignment('a1', {
    images: { before: [], after: ['1.jpg'] },
    homeworkMark: earlier,
  })
  service.photos = [{ queries: [{ status: 'running' }, { status: 'success', mark_results: boxes(2) }] }]
  let verdict: Promise<unknown> | undefined
  await markAndStore(id, ({ phase }) => {
    // Polling is reported more than once, but the verdict is given at the first report only. The
    // promise is awaited later, so the callback doesn't hold up the marking.
    if (phase === 'poll') verdict ??= setVerdict(id, 2, 'blank', '')
  })
  await verdict
  expect(stored().questions).toMatchObject([{ no: 1 }, { no: 2, verdict: { v: 'blank' } }])
  // The second look judged the answers of the earlier marking, so it is dropped with them.
  expect(stored().questions[0]).not.toHaveProperty('aiReview')
})

// A number is the expected count of questions, a text the expected error; the last column counts
// the queries. Neither done nor a missing status ends the asking. It stops after 110 queries, and
// 110 pauses of 2.2 s make 242 s, the four minutes of the message.
test.each<[string, object[], number | string, number]>([
  [
    'a final reply without results keeps the earlier ones',
    [
      { status: 'running', mark_results: boxes(2) },
      { status: 'running', mark_results: [] },
      { status: 'success' },
    ],
    2,
    3,
  ],
  ['a final empty list counts', [{ mark_results: boxes(2) }, { status: 'success', mark_results: [] }], 0, 2],
  [
    'boxes are enough when the end never comes',
    [{ status: 'done', mark_results: boxes(3) }, { status: 'running' }],
    3,
    110,
  ],
  [
    'without any box that is a failure',
    [{ status: 'running' }],
    '等批改结果超时（4 分钟）——图片太大或题目太多时可稍后重试',
    110,
  ],
])('%s', async (_, replies, wanted, asked) => {
  await register('1.jpg')
  service.photos = [{ queries: replies }]
  const reply = await mark()
  expect(reply.ok ? reply.mark.questions.length : reply.error).toBe(wanted)
  expect(queries()).toHaveLength(asked)
  // Only a final reply ends the asking without a pause.
  expect(pauses).toEqual(Array(asked < 110 ? asked - 1 : asked).fill(2200))
})

test('a task id longer than a number holds is sent back unchanged', async () => {
  await register('1.jpg')
  // Given as text, because a number literal this far above 2^53 would be rounded before it was
  // sent.
  service.photos = [{ submit: '{"task_id": 7301234567890123457}', queries: [NOTHING] }]
  await mark()
  expect(queries()[0]!.json).toMatchObject({ task_id: '7301234567890123457' })
})

const HINT = '（Key 无效或没开通：卷面批改要联网问答 Agent 控制台签发的 API Key，不是方舟那把 ark- Key）'
// The key is masked before the text is cut to 200 characters: 没有权限, a blank, three stars and
// another blank are 9, which leaves 191 of the 300 x. Cut first, the 8 letters of the key would
// have left 186.
test.each<[object, string]>([
  [
    { status: 403, text: `没有权限 mark-key ${'x'.repeat(300)}` },
    `批改接口 HTTP 403${HINT}：没有权限 *** ${'x'.repeat(191)}`,
  ],
  [{ status: 502, text: 'bad gateway' }, '批改接口 HTTP 502：bad gateway'],
  [{ BaseResp: { StatusCode: 1, StatusMessage: '' } }, '提交批改任务失败'],
  [{ BaseResp: { StatusCode: 1, StatusMessage: 'bad mark-key' } }, 'bad ***'],
  [{ task_id: '' }, '批改接口没有返回 task_id（检查 Bot ID 是否正确、教育场景增值服务是否已开通）'],
])('the refusal %j is worded', async (submit, message) => {
  await register('1.jpg')
  service.photos = [{ submit }]
  expect(await mark()).toMatchObject({ ok: false, error: message })
})

test('what is missing is said before anything is sent, and the chat key stands in', async () => {
  // No photo yet, so each missing setting has to be reported ahead of the missing photo.
  await register()
  const error = async () => ((await mark()) as { error?: string }).error
  configure({ baseUrl: '' })
  expect(await error()).toBe('这一版应用没有填批改服务的地址，卷面快批还不能用')
  configure({ botId: ' ' })
  expect(await error()).toBe('还没填 Bot ID（设置 → 服务密钥 → 卷面批改）')
  configure({ apiKey: '' }, { llmApiKey: '' })
  expect(await error()).toBe('还没填 API Key（设置 → 服务密钥 → 卷面批改）')
  // Missing settings leave no entry in the ledger, whereas the missing photo below leaves one.
  expect(readTokenLog()).toEqual([])
  configure({ apiKey: '' }, { llmApiKey: 'chat-key' })
  expect(await error()).toBe('这份作业还没有上交照片（先在「试卷练习上交」页上传）')
  expect(readTokenLog()).toHaveLength(1)

  await register('1.jpg')
  service.photos = [{ queries: [NOTHING] }]
  await mark()
  expect(service.requests[0]!.headers.authorization).toBe('Bearer chat-key')
})

test('a redirect gets no photo', async () => {
  await register('1.jpg')
  const { url, reached } = await startRedirect()
  configure({ baseUrl: url })
  expect(await mark()).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^服务要把内容转给/) as string,
  })
  // The configured address was reached, the one it points to was not.
  expect(reached()).toEqual([true, false])
})

test('a key that can’t be sent never shows up in a message', async () => {
  await register('1.jpg')
  // A line break can't stand in an HTTP header, so the key is refused with a message that doesn't
  // quote it.
  configure({ apiKey: 'secret\nkey' })
  expect(await mark()).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^API Key 里混进了/) as string,
  })
  // The assignment and both logs are searched, since an error text can end up in each of them.
  const written = JSON.stringify([getAssignment('a1'), readTokenLog(), loadOpLog()])
  expect(written).not.toMatch(/secret/)
})

// The content decides, not the declared type: a real picture sent as text/plain is stored under 16
// hex digits. A web page, a 404 or an empty body leaves the page without a corrected picture, and
// the marking succeeds all the same.
test.each([
  [{ type: 'text/plain', body: fs.readFileSync('assets/icon.png') }, /^[0-9a-f]{16}\.jpg$/],
  [{ type: 'text/html', body: Buffer.from('<h1>请先登录</h1>') }, undefined],
  [{ status: 404 }, undefined],
  [{ body: Buffer.alloc(0) }, undefined],
])('the corrected picture %j is no reason to fail', async (picture, name) => {
  await register('1.jpg')
  service.picture = picture
  service.photos = [{ queries: [{ status: 'success', mark_results: boxes(1) }] }]
  expect(await mark()).toMatchObject({ ok: true })
  const { corrected } = stored().pages[0]!
  if (name) expect(corrected).toMatch(name)
  else expect(corrected).toBeUndefined()
})

test('an assignment that is deleted meanwhile reports no success', async () => {
  await register('1.jpg')
  service.photos = [{ queries: [NOTHING] }]
  const gone = '找不到这份作业，可能已经被删掉了'
  // The deletion comes with the last progress report, when the service is done but the result
  // isn't stored yet.
  await expect(
    markAndStore('a1', ({ phase }) => void (phase === 'done' && removeAssignment('a1'))),
  ).rejects.toThrow(gone)
  await expect(mark()).rejects.toThrow(gone)
  expect(loadOpLog().filter(({ action }) => action === 'hw.mark')).toEqual([])
})

test('what was marked before an import goes into no homework of the backup', async () => {
  await register('1.jpg')
  // The second script is for the marking after the import, which hands the photo in again.
  service.photos = Array(2).fill({ queries: [NOTHING] })
  const other = { pages: [], questions: [], at: 5 }
  const marking = markAndStore('a1', ({ phase }) => {
    if (phase !== 'done') return
    // The marking began before the data life ended, so its result must not overwrite what the
    // assignment holds afterwards.
    endDataLife()
    void patchAssignment('a1', { homeworkMark: other })
  })
  await expect(marking).rejects.toThrow('正在导入备份')
  expect(stored()).toEqual(other)
  // A marking that starts after the change is stored as usual.
  expect(await mark()).toMatchObject({ ok: true })
})
