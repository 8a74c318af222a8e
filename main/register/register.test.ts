/*
 * Drives the registration channels the way a page does: sorting photos into homework, reading
 * their text, parsing a sentence, writing gists and picking files. A test sets what the model
 * replies through `bed.chat`, asks a channel through `page.ask`, and then checks the answer
 * together with the recorded requests, log lines and page events. The test bed is opened anew
 * before each test, while the channels are registered once for them all. The file dialog is
 * replaced by a mock that answers with paths set beforehand.
 */
import fs from 'node:fs'
import path from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatReply } from '../../test/services/chat'
import { ops, setAbortReason } from '../operations/ops'
import { TINY_PNG_DATA_URL } from '../services/samples'
import { openTestBed, photoUrl, type TestBed } from '../testing/testBed'
import { page } from '../testing/testPage'
import { PAGE_CUT } from '../../common/assignment/pageNotes'
import { registerRegisterChannels } from './channels'

// Vitest runs `vi.mock` ahead of the imports, so the factory loads testPage itself instead of
// using the `page` imported above.
vi.mock('electron', async (original) => (await import('../testing/testPage')).withPage(original))
/**
 * Hoisted so that it exists when the mock below is set up. Nothing resets it between tests:
 * `chosen` and `asked` keep their contents until a test changes them.
 */
const dialog = vi.hoisted(() => ({ chosen: [] as string[], asked: [] as object[] }))
vi.mock('../base/dialogs', () => ({
  askOpenPaths: (_from: unknown, options: object) => {
    dialog.asked.push(options)
    return Promise.resolve(dialog.chosen)
  },
}))
registerRegisterChannels()

let bed: TestBed
beforeEach(async () => {
  bed = await openTestBed()
})
const NO_KEY = '未配置火山方舟 API Key，请先在"设置"中填写并保存'
const analysisLog = () => bed.logged.filter((line) => line.startsWith('[analysis]'))
/**
 * Puts 0.jpg, 1.jpg and so on into the bed and gives their names, so a photo's number is also its
 * index in the request.
 */
const photos = (n: number) => Array.from({ length: n }, (_, i) => bed.photo(`${i}.jpg`))

test('seven photos are sorted three at a time, and the suggestions are joined', async () => {
  const isLast = (images: string[]) => images[0] === photoUrl('6.jpg')
  bed.chat.when('', ({ images }) =>
    isLast(images)
      ? '什么也没有'
      : JSON.stringify([{ subject: '数学', type: 'paper', imageIndexes: images.map((_, i) => i) }]),
  )
  const groups = await page.ask('analysis:classify', photos(7))
  // The model counts within its batch, so the second reply's 0, 1, 2 must come back as 3, 4, 5.
  // The seventh photo, never sorted by a readable reply, still gets a group of its own.
  expect(groups).toMatchObject([
    { subject: '数学', imageIndexes: [0, 1, 2, 3, 4, 5] },
    { subject: '未识别', imageIndexes: [6] },
  ])
  expect(bed.chat.asks.map(({ images }) => images)).toEqual([
    [0, 1, 2].map((i) => photoUrl(`${i}.jpg`)),
    [3, 4, 5].map((i) => photoUrl(`${i}.jpg`)),
    // What can't be read is asked for once more.
    [photoUrl('6.jpg')],
    [photoUrl('6.jpg')],
  ])
  expect(bed.chat.asks[0]).toMatchObject({
    model: 'extract',
    max_tokens: 2000,
    thinking: { type: 'disabled' },
    response_format: { type: 'json_object' },
  })
  expect(bed.usage[0]).toMatchObject({ capability: '照片分类', kind: 'vision' })
  expect(analysisLog()).toEqual([
    '[analysis] 分类开始 共7张 → 3批（单批≤3）',
    '[analysis] 分类对账：补 1 张"未识别"占位（序号 6）',
    '[analysis] 分类结果解析失败，整批降级为"未识别"占位（照片不丢）',
    '[analysis] 分类完成 2 组：数学/paper(6张) 未识别/other(1张)',
  ])
})

test('photos that are gone or damaged are left out, and the others keep their places', async () => {
  const names = photos(6)
  fs.rmSync(path.join(bed.dir, 'images', '0.jpg'))
  // Two zero bytes make a file that exists but is no picture, unlike 0.jpg, which is gone.
  for (const name of ['3.jpg', '4.jpg', '5.jpg']) fs.writeFileSync(path.join(bed.dir, 'images', name), '\0\0')
  bed.chat.when('', '[{"subject":"数学","imageIndexes":[1]},{"subject":"语文","imageIndexes":[0]}]')
  // The model sees 1.jpg and 2.jpg as its 0 and 1, so its index 1 means photo 2 of the list the
  // page sent, and its index 0 means photo 1.
  expect(await page.ask('analysis:classify', names)).toMatchObject([
    { subject: '数学', imageIndexes: [2] },
    { subject: '语文', imageIndexes: [1] },
  ])
  // The second batch has no usable photo left, so no request goes out for it.
  expect(bed.chat.asks.map(({ images }) => images)).toEqual([['1.jpg', '2.jpg'].map(photoUrl)])
})

test('a paper that goes on in the next batch becomes one homework once two of its pages are seen together', async () => {
  const first = [
    { subject: '语文', type: 'copy', title: '生字', imageIndexes: [0], isDone: true },
    { subject: '数学', type: 'paper', title: '期中卷', imageIndexes: [2, 1], isDone: false },
  ]
  const next = [{ subject: '数学', type: 'paper', title: '答题卡', imageIndexes: [0], isDone: true }]
  let second: string | ChatReply = '[{"subject":"数学","type":"paper","imageIndexes":[0,1]}]'
  // The number of images tells the requests apart: three for the first batch, one for the next,
  // two for the question whether pages on either side of the edge belong together.
  bed.chat.when('', ({ images }) =>
    images.length === 2 ? second : JSON.stringify(images.length === 3 ? first : next),
  )
  const apart = [
    { title: '生字', imageIndexes: [0] },
    { title: '期中卷', imageIndexes: [2, 1], isDone: false },
    { title: '答题卡', imageIndexes: [3], isDone: true },
  ]
  const sort = (options?: object) => page.ask('analysis:classify', photos(4), options)
  // The joined paper keeps the title of its first part, has its pages in rising order, and takes
  // `isDone` from the later page.
  expect(await sort({ reqId: 'r' })).toMatchObject([
    { title: '生字', imageIndexes: [0] },
    { title: '期中卷', imageIndexes: [1, 2, 3], isDone: true },
  ])
  // Photo 2 is the last one before the batch edge and photo 3 the first one after it.
  expect(bed.chat.asks.at(-1)!.images).toEqual(['2.jpg', '3.jpg'].map(photoUrl))
  // The pupil sees how far it is, and may go on with what was found.
  expect(page.events).toMatchObject([
    ['analysis:sorted', 'r', apart.slice(0, 2), 3],
    ['analysis:sorted', 'r', apart, 4],
  ])

  // When the question about the two pages is refused, the sorting doesn't fail; the papers just
  // stay apart.
  second = { status: 400 }
  expect(await sort()).toMatchObject(apart)
  // Emptied so that the count of three below covers this run alone: two batches and the question
  // about the pair.
  bed.chat.asks.length = 0
  second = { ending: 'stall' }
  // The expectation is attached before the abort, so the rejection already has a handler when it
  // comes.
  const stopped = expect(sort()).rejects.toThrow('已取消后台分析任务')
  // Stopping before the third request would end a batch, not the question that stalls here.
  await vi.waitFor(() => expect(bed.chat.asks).toHaveLength(3))
  setAbortReason('已取消后台分析任务')
  ops.abortAnalysis()
  await stopped
})

test('photos have the subjects that the family has added to its list', async () => {
  bed.configure({ subjects: ['数学', '英语', '奥数', '新概念英语'] })
  const reply = [
    { subject: '数学', type: 'paper', title: '奥数练习第三讲', imageIndexes: [0] },
    { subject: '新概念英语', type: 'copy', title: 'Lesson 5', imageIndexes: [1] },
    { subject: 'Math', type: 'paper', title: '口算', imageIndexes: [2] },
  ]
  bed.chat.when('', JSON.stringify(reply))
  const groups = await page.ask('analysis:classify', photos(3))
  // A title that names a listed subject beats the broader one, so 奥数练习第三讲 moves from 数学 to 奥数; the
  // English name Math is brought back to 数学.
  expect(groups).toMatchObject(['奥数', '新概念英语', '数学'].map((subject) => ({ subject })))
})

// Each row holds two groups from the first batch and the one that should name the whole. A known
// subject beats 未识别 and a definite type beats other; where neither group says more, the first
// stays, even though the second has more photos.
test.each([
  ['未识别 other 练习册封面', '数学 paper 第三单元练习', '数学 paper 第三单元练习'],
  ['数学 other 数学练习册', '数学 paper 第三单元练习', '数学 paper 第三单元练习'],
  ['语文 copy 生字', '数学 paper 口算', '语文 copy 生字'],
  ['未识别 other 桌子', '美术 other 剪纸', '美术 other 剪纸'],
  ['未识别 other 练习册封面', '未识别 other 风景', '未识别 other 练习册封面'],
])('photos of one homework, told apart as %s and %s, are %s', async (one, other, expected) => {
  const group = (name: string, ...imageIndexes: number[]) => {
    const [subject, type, title] = name.split(' ')
    return { subject, type, title, imageIndexes }
  }
  // The second reply leaves its photo out.
  bed.chat.when('', ({ images }) =>
    images.length === 1 ? '[]' : JSON.stringify([group(one, 0), group(other, 1, 2)]),
  )
  // Photo 3 is in the result although the reply about it was empty.
  expect(await page.ask('analysis:classify', photos(4), { isOne: true })).toMatchObject([
    group(expected, 0, 1, 2, 3),
  ])
  // No doubt about their pages is worth a request.
  expect(bed.chat.asks.map(({ images }) => images.length)).toEqual([3, 1, 1])
})

test('the model learns what the pupil has chosen his photos to be, where that says anything', async () => {
  bed.chat.when('', '[]')
  for (const type of ['🎧听写', '']) await page.ask('analysis:classify', photos(1), { isOne: true, type })
  const told = bed.chat.asks.map(({ user }) => /学生选的类型是「(.*)」/.exec(user)?.[1])
  // The empty reply makes a sorting ask more than once, so repeats are folded. What must remain is
  // one request text with the chosen type and one without that sentence.
  expect([...new Set(told)]).toEqual(['🎧听写', undefined])
})

test('one batch that fails for good fails the whole sorting; a passing failure is tried again', async () => {
  let refusals = 1
  // The batch of three meets one 503 and then succeeds, while the single photo gets a 400 each
  // time.
  bed.chat.when('', ({ images }) =>
    images.length === 1 ? { status: 400 } : refusals-- > 0 ? { status: 503 } : '[{"imageIndexes":[0,1,2]}]',
  )
  await expect(page.ask('analysis:classify', photos(4))).rejects.toThrow(/^HTTP 400/)
  // Two requests for the batch of three and one for the refused photo: a 400 isn't repeated.
  expect(bed.chat.asks).toHaveLength(3)
  expect(analysisLog()[1]).toMatch(/^\[analysis\] 分类失败，第 1 次重试（等 1200ms）：HTTP 503/)
  // A failed sorting must not leave its operation registered as running.
  expect(ops.analysisSize).toBe(0)
})

test('stopping background work ends a request with that reason, and it isn’t tried again', async () => {
  bed.chat.when('', { ending: 'stall' })
  const failed = expect(page.ask('analysis:classify', photos(1))).rejects.toThrow('已取消后台分析任务')
  await vi.waitFor(() => expect(bed.chat.asks).toHaveLength(1))
  setAbortReason('已取消后台分析任务')
  ops.abortAnalysis()
  await failed
  expect(bed.chat.asks).toHaveLength(1)
})

test.each([
  ['analysis:classify', [['a.jpg']], 360, '照片识别超时，请重试'],
  ['analysis:read-photo-text', [['a.jpg'], false], 360, '识别照片内容超时，请重试'],
  ['analysis:parse-assignment-text', ['交作业'], 60, '这句话解析超时了，已自动终止；可以直接手动填表单'],
  ['review:askgist', [['为什么']], 45, '提问要点超时了，这一句就不写了；不影响其它内容'],
  ['review:quizgist', [[{ text: '会了' }]], 45, '完成测验要点超时了，这一段就不写了；不影响其它内容'],
])('%s %j ends after %i seconds', async (channel, args, limit, said) => {
  bed.photo('a.jpg')
  bed.chat.when('', { ending: 'stall' })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // A gist never fails; its reason stands in the log only.
  const answer = page.ask(channel, ...args).then(
    (text) => text || bed.logged.at(-1),
    (error: Error) => error.message,
  )
  // With fake timers, `vi.waitFor` moves the clock by its interval at each check. One millisecond
  // keeps that far below the two seconds of slack used next.
  await vi.waitFor(() => expect(bed.chat.asks).toHaveLength(1), { interval: 1 })
  // Two seconds before the limit the operation must still be running; for 360 seconds that is at
  // 358.
  vi.advanceTimersByTime((limit - 2) * 1000)
  expect(ops.analysisSize).toBe(1)
  vi.advanceTimersByTime(2000)
  expect(await answer).toContain(said)
})

test('the text of up to three photos comes in their order', async () => {
  // The bytes of a bed photo after the first two spell its file name, so the reply shows which
  // photo was sent. Photo 1 plays a blank page.
  bed.chat.when('', ({ images }) => ({
    text:
      images[0] === photoUrl('1.jpg')
        ? ' \n'
        : ` ${Buffer.from(images[0]!.split(',')[1]!, 'base64').toString().slice(2)}\n`,
  }))
  // The three useless entries are dropped before the limit of three applies, so photos 0 to 2 are
  // read and 3.jpg is left over.
  const names = ['', ' ', 5, ...photos(4)]
  expect(await page.ask('analysis:read-photo-text', names, true)).toBe('0.jpg\n\n2.jpg')
  // The blank page is looked at twice.
  expect(bed.chat.asks).toHaveLength(4)
  const [recite] = bed.chat.asks
  expect(recite).toMatchObject({ model: 'extract', max_tokens: 4000 })
  await page.ask('analysis:read-photo-text', ['0.jpg'], false)
  // Index 4 is the first request of the second call, as the first call made four.
  expect(bed.chat.asks[4]!.prompt).not.toBe(recite!.prompt)
  // The message counts photos from 1, so the missing second name is called 第 2 张.
  await expect(page.ask('analysis:read-photo-text', ['0.jpg', 'gone.jpg'], false)).rejects.toThrow(
    '第 2 张照片打不开，删掉或换一张',
  )
})

test('what breaks off is read once more with more room, and half of it never passes for the whole', async () => {
  bed.photo('a.jpg')
  const read = () => page.ask('analysis:read-photo-text', ['a.jpg'], true)
  bed.chat.when('', ({ max_tokens: room }) =>
    room === 4000 ? { text: '床前明', finish: 'length' } : '床前明月光',
  )
  expect(await read()).toBe('床前明月光')
  // Now the larger room breaks off as well, so the half text comes back with the note that the
  // page was cut.
  bed.chat.when('', { text: '床前明', finish: 'length' })
  expect(await read()).toBe(`床前明\n${PAGE_CUT}`)
  // A gist that broke off is dropped altogether, with no cut note.
  expect(await page.ask('review:askgist', ['为什么'])).toBe('')
})

test('a photo that fails costs only itself when the pupil tries again, and no half page that was there', async () => {
  let broken = true
  // Photo 2 is refused while `broken` holds. Afterwards its first reading breaks off and the
  // second is refused, which leaves only the half page.
  bed.chat.when('', ({ images, max_tokens: room }) => {
    if (images[0] !== photoUrl('2.jpg')) return '床前明月光'
    if (broken) return { status: 400 }
    return room === 4000 ? { text: '疑是', finish: 'length' } : { status: 400 }
  })
  // `photos(3)` writes the same files again on each call, so the texts kept from the failed run
  // still match.
  const read = () => page.ask('analysis:read-photo-text', photos(3), true)
  await expect(read()).rejects.toThrow(/^HTTP 400/)
  broken = false
  expect(await read()).toBe(`床前明月光\n\n床前明月光\n\n疑是\n${PAGE_CUT}`)
  // Over both runs photos 0 and 1 cost one request each; without the kept texts there would be
  // four.
  expect(
    bed.chat.asks.map(({ images }) => images[0]).filter((url) => url !== photoUrl('2.jpg')),
  ).toHaveLength(2)
})

test('a sentence without any fields is still in the form when the second request fails', async () => {
  let asked = 0
  // The first reply has no fields and leads to a second request, which is refused. That refusal
  // must not reach the pupil.
  bed.chat.when('', () => (asked++ ? { status: 400 } : '好的'))
  expect(await page.ask('analysis:parse-assignment-text', '背第三课')).toMatchObject({ title: '背第三课' })
})

test('one sentence fills the form', async () => {
  // `thinkLlm` is on here, yet the request below must have thinking disabled.
  bed.configure({}, { thinkLlm: true })
  const fields = await page.ask('analysis:parse-assignment-text', ' 明天交数学练习卷，家长签字 ')
  expect(fields).toMatchObject({ subject: '数学', type: 'paper', requirement: '家长签字' })
  expect(bed.chat.asks[0]).toMatchObject({
    model: 'llm',
    max_tokens: 800,
    user: '明天交数学练习卷，家长签字',
    // The pupil waits for a few words only.
    thinking: { type: 'disabled' },
  })
  await page.ask('analysis:parse-assignment-text', '练习册第25页', '数学练习册第二十五页')
  // The tidied text comes first, then a single line of explanation, then the words as he said
  // them.
  expect(bed.chat.asks[1]!.user).toMatch(/^练习册第25页\n\n.+\n数学练习册第二十五页$/)
  await expect(page.ask('analysis:parse-assignment-text', ' ')).rejects.toThrow('没听清，再说一遍吧')
})

test('without a key the pupil is told so, and the gists stay empty', async () => {
  bed.configure({ llmApiKey: '' })
  for (const channel of ['analysis:classify', 'analysis:read-photo-text', 'analysis:parse-assignment-text']) {
    // An empty list would give an empty answer or the complaint about not hearing; the missing key
    // must be reported before either.
    await expect(page.ask(channel, [])).rejects.toThrow(NO_KEY)
  }
  expect(await page.ask('review:askgist', ['为什么'])).toBe('')
  expect(analysisLog()).toEqual([])
  // With a key again, an empty list or something that is no list gives an empty answer without a
  // request.
  bed.configure({})
  expect(await page.ask('analysis:classify', [])).toEqual([])
  expect(await page.ask('analysis:read-photo-text', 'x', false)).toBe('')
  expect(bed.chat.asks).toEqual([])
})

test('the gists send short clean lists and come back as one line', async () => {
  // Three lines of 40 characters make 122 with their two joins. The question gist is cut to 80,
  // while the quiz gist below keeps all 122.
  bed.chat.when('', Array(3).fill('长'.repeat(40)).join('\n'))
  const asked = [
    '',
    ' 为什么\n\t要  通分 ',
    '问'.repeat(300),
    '答'.repeat(240),
    ...Array<string>(50).fill('再问'),
  ]
  expect(await page.ask('review:askgist', asked)).toHaveLength(80)
  const { questions } = JSON.parse(bed.chat.asks[0]!.user) as { questions: string[] }
  // Of 54 entries the blank one goes, and of the 53 left the first 40 are sent.
  expect(questions).toHaveLength(40)
  // Inner white space shrinks to single spaces. 300 characters are cut to 240 plus an ellipsis,
  // while exactly 240 stay as they are.
  expect(questions.slice(0, 3)).toEqual(['为什么 要 通分', `${'问'.repeat(240)}…`, '答'.repeat(240)])

  // The blank turn and the null are dropped; the long block name is cut from 30 characters to 24.
  const turns = [{ block: '小结', text: ' ' }, null, { block: '第'.repeat(30), text: '我\n觉得' }]
  expect(await page.ask('review:quizgist', turns)).toHaveLength(122)
  expect(bed.chat.asks[1]).toMatchObject({
    user: expect.stringMatching(
      // Nobody may judge by the words alone how well it went.
      new RegExp(
        `^{"turns":\\[{"block":"${'第'.repeat(24)}","text":"我 觉得"}\\],"note":".*不评价背得全不全`,
      ),
    ) as string,
    max_tokens: 400,
  })
  expect(await page.ask('review:quizgist', [{ block: 'x', text: '' }])).toBe('')
  // Still two, since turns without any text lead to no request.
  expect(bed.chat.asks).toHaveLength(2)

  bed.chat.when('', { status: 400, error: '坏了' })
  expect(await page.ask('review:askgist', ['x'])).toBe('')
  expect(bed.logged.at(-1)).toMatch(/^\[analysis\] 提问要点降级为不写：HTTP 400/)
})

test('chosen photos are stored; those that can’t be used are left out, and the page learns why', async () => {
  const file = path.join(bed.dir, '卷子.JPEG')
  const photo = Buffer.from(TINY_PNG_DATA_URL.split(',')[1]!, 'base64')
  fs.writeFileSync(file, photo)
  const text = path.join(bed.dir, '作业.jpg')
  fs.writeFileSync(text, '不是照片')
  const pdf = path.join(bed.dir, '卷子.jpg')
  fs.writeFileSync(pdf, '%PDF-1.4')
  // The order matters: the reasons are expected in the order of the failures, and the good file
  // stands twice.
  dialog.chosen = [file, path.join(bed.dir, 'gone.png'), text, file, pdf]
  const names = (await page.ask('img:pick')) as string[]
  // The same picture chosen twice gives the same stored name both times, and the ending .JPEG
  // becomes .jpg.
  expect(names).toEqual([expect.stringMatching(/^[0-9a-f]{16}\.jpg$/), names[0]])
  expect(fs.readFileSync(path.join(bed.dir, 'images', names[0]!))).toEqual(photo)
  expect(bed.logged[0]).toContain(`[store] 照片导入失败 ${dialog.chosen[1]}：`)
  expect(bed.logged.at(-1)).toBe('[store] 导入照片 2/5 张')
  // Three failures with three different reasons, each on its own line; a PDF named .jpg gets its
  // own sentence.
  const why = /^文件或文件夹已经不在原来的位置了.*\n有一张图片在这里显示不出来.*\n选的是 PDF/s
  expect(page.events).toEqual([['img:left-out', 3, expect.stringMatching(why)]])
  const images = path.join(bed.dir, 'images')
  fs.rmSync(images, { recursive: true })
  // A plain file where the image folder should be makes storing fail although the chosen photo is
  // readable. The page then gets the general sentence, without capital letters such as those of an
  // error code.
  fs.writeFileSync(images, 'no folder')
  dialog.chosen = [file]
  expect(await page.ask('img:pick')).toEqual([])
  expect(page.events.at(-1)).toEqual([
    'img:left-out',
    1,
    expect.stringMatching(/^电脑上的文件没能读写[^A-Z]*$/),
  ])
  dialog.chosen = []
  expect(await page.ask('img:pick', { title: '选择答案照片' })).toEqual([])
  // The empty object matches whatever options came second, so this checks that the dialog opened
  // three times and that a given title replaces the default.
  expect(dialog.asked).toMatchObject([{ title: '选择作业照片' }, {}, { title: '选择答案照片' }])
})
