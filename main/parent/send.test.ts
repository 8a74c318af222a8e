import { expect, test, vi } from 'vitest'
import { openParentBed } from './testBed'

vi.mock('electron', async (original) =>
  (await import('../testing/testPage')).withPage(original as () => Promise<unknown>),
)

async function openPaired() {
  const bed = await openParentBed()
  bed.put('parent-link.json', JSON.stringify(bed.phones.firstLink))
  return { ...bed, run: await bed.start() }
}

/** Bytes of a request beside the text that fills it, which is Chinese so that pieces cut through characters. */
async function weekly(run: Awaited<ReturnType<typeof openPaired>>['run'], link: object, bytes: number) {
  const rest = Buffer.byteLength(JSON.stringify({ ...link, text: '', generatedAt: 1 }))
  const text = '周'.repeat(Math.floor((bytes - rest) / 3)) + '.'.repeat((bytes - rest) % 3)
  return { text, reply: await run.pushWeeklyReview(text, 1) }
}

test.each([
  { bytes: 92_160, pieces: [] },
  { bytes: 92_161, pieces: [61_440, 30_721] },
  { bytes: 64 * 61_440, pieces: Array<number>(64).fill(61_440) },
])('a request of $bytes bytes arrives whole', async ({ bytes, pieces }) => {
  const { run, phones, asked } = await openPaired()
  const { machineCode, linkToken } = phones.firstLink
  const { text, reply } = await weekly(run, { machineCode, linkToken }, bytes)
  expect(reply).toEqual({ ok: true })
  expect(phones.weekly).toEqual({ text, generatedAt: 1 })
  const sizes = phones.requests.map(({ json }) => (json as { dataB64?: string }).dataB64)
  expect(sizes.flatMap((data) => (data ? [Buffer.from(data, 'base64').length] : []))).toEqual(pieces)
  expect(asked()).toEqual(pieces.length ? pieces.map(() => '/chunk') : ['/weeklypush'])
})

test('a stored photo reaches the parents and the list of what was sent', async () => {
  const { run, phones, put, at, logged } = await openPaired()
  const photo = Buffer.from('作业'.repeat(50_000))
  put('users/u1/uploads/0123.PNG', photo)
  expect(await run.sendToParent('0123.PNG', '注'.repeat(300))).toEqual({ ok: true })
  const sent = { fileName: '0123.PNG', mime: 'image/png', note: '注'.repeat(200) }
  const [{ body, ...upload }] = phones.uploads as [(typeof phones.uploads)[0]]
  // Byte by byte, vitest would need seconds.
  expect([upload, body.equals(photo)]).toEqual([sent, true])
  expect(run.parentStatus().sent).toMatchObject([
    { id: 1, ...sent, srcPath: at('users/u1/uploads/0123.PNG'), thumbUrl: 'appfile://0123.PNG' },
  ])
  expect(logged.join('\n')).toMatch(/\[parent\] 发文件成功 0123\.PNG（293KB）$/m)

  phones.trouble['/fileupload'] = { status: 200, text: '{"ok":false}' }
  put('elsewhere/a.txt', '1')
  expect(await run.sendToParent(at('elsewhere/a.txt'), '')).toEqual({
    ok: false,
    error: '发送失败，请稍后再试',
  })
  expect(logged.join('\n')).toMatch(/发文件失败 a\.txt（0KB）：服务端没给原因$/m)
  expect(run.parentStatus().sent).toHaveLength(1)
})

test.each([
  [3.2 * 1024 * 1024, '文件过大（约 3MB，上限 3MB），请压缩后重试'],
  [3_100_000, '连接失败：文件内容超过分片上限（约 3.8MB），请换小一点的文件'],
])('a file of %i bytes is refused before anything is sent', async (size, error) => {
  const { run, put, at, asked } = await openPaired()
  put('big.pdf', Buffer.alloc(size))
  expect(await run.sendToParent(at('big.pdf'), '')).toEqual({ ok: false, error })
  expect(asked()).toEqual([])
})

test('a refused piece ends the upload with its reason', async () => {
  const { run, phones, put, at, asked } = await openPaired()
  put('a.jpg', Buffer.alloc(200_000))
  phones.trouble['/chunk'] = { status: 413, text: '{"code":"EXCEED_MAX_PAYLOAD_SIZE","message":""}' }
  expect(await run.sendToParent(at('a.jpg'), '')).toEqual({
    ok: false,
    error: '连接失败：第 1/5 片没送上去：单个请求超过网关 100KB 上限（请把客户端升级到带分片发送的新版）',
  })
  expect(asked()).toEqual(['/chunk'])
  expect(await run.sendToParent('删掉的照片.jpg', '')).toEqual({
    ok: false,
    error: '文件不在了（可能已被清理）',
  })
})

test('the day of a summary is the given one, else that of China', async () => {
  const { run, phones } = await openPaired()
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-31T16:30:00Z') })
  const summary = { studentName: '小满' } as never
  for (const day of ['2026-01-05', '2026-1-5', undefined]) {
    expect(await run.pushParentSummary(summary, day)).toEqual({ ok: true })
  }
  expect([...phones.summaries]).toEqual([
    ['2026-01-05', summary],
    ['2026-04-01', summary],
  ])
  expect(await run.pushWeeklyReview(' \n')).toEqual({ ok: false, error: '周报内容为空' })
})

test('a photo says when it was taken and how many there are', async () => {
  const { run, phones, put } = await openPaired()
  put('users/u1/images/a.jpg', 'x')
  const photo = {
    day: '2026-01-05',
    assignmentId: 'a1',
    assignmentTitle: '作业',
    seq: '001',
    photoTotal: 3.7,
    fileName: 'a.jpg',
    dataB64: 'eA==',
  }
  const before = Date.now()
  expect(await run.pushParentPhoto(photo)).toEqual({ ok: true })
  expect(await run.pushParentPhoto({ ...photo, seq: '002', photoTotal: 0, fileName: '../x' })).toEqual({
    ok: true,
  })
  const [first, second] = [...phones.photos.values()]
  expect(first).toEqual({
    ...photo,
    photoTotal: 3,
    mime: 'image/jpeg',
    takenAt: expect.any(Number) as number,
  })
  expect(Number.isInteger(first!.takenAt)).toBe(true)
  expect(second).not.toHaveProperty('photoTotal')
  expect(second!.takenAt).toBeGreaterThanOrEqual(before)
  expect(await run.pushParentPhoto({ ...photo, day: '5.1.' })).toMatchObject({ error: 'day 应为 YYYY-MM-DD' })
  expect(await run.pushParentPhoto({ ...photo, dataB64: '' })).toMatchObject({ error: '缺少照片内容' })
})
