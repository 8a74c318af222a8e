/*
 * Runs the poller of a paired computer against the test bed's service and follows files from the
 * poll through download, storing and announcement to the receipt. `openPaired` stores a link, lets
 * the test prepare the service and waits for the first poll; `nextPoll` then moves the clock to a
 * later one. A file without a receipt is offered again, so many tests break one step and check
 * which requests the next poll repeats. The rest cover what ends a pairing and what happens to
 * requests still on their way then.
 */
import fs from 'node:fs'
import type { ServerResponse } from 'node:http'
import { expect, test, vi } from 'vitest'
import { openParentBed, pass, until, type ParentBed } from './testBed'

vi.mock('electron', async (original) =>
  (await import('../testing/testPage')).withPage(original as () => Promise<unknown>),
)

const body = Buffer.from('1 + 1 =')

/** A paired computer whose poller has made its first poll. */
async function openPaired(prepare?: (bed: ParentBed) => void) {
  const bed = await openParentBed()
  bed.put('parent-link.json', JSON.stringify(bed.phones.firstLink))
  // Comes before the start, so that the files and failures set up here already meet the first
  // poll.
  prepare?.(bed)
  const run = await bed.start()
  run.startParentLink()
  // The second call must not set a second poller going; the tests that compare exact lists of
  // requests would see its polls.
  run.startParentLink()
  await until(() => run.parentStatus().lastPullAt)
  /** The next poll, to the end of its last request. */
  const nextPoll = async (seconds = 45) => {
    // Noted before the clock moves, because the poll is recognised by a later time than this one.
    const { lastPullAt } = run.parentStatus()
    await pass(seconds)
    await until(() => run.parentStatus().lastPullAt > lastPullAt)
  }
  return { ...bed, run, nextPoll }
}

test('each file is stored, listed, announced and then receipted, once', async () => {
  const { phones, run, inbox, nextPoll, asked } = await openPaired(({ phones }) => {
    phones.wrapped = true
    // The files get ids from 101 in the order they are sent. Of this name the part after the last
    // backslash remains, with `:` and `?` turned into `_`. Files 102 and 103 fail in different
    // ways and must not keep 104 from arriving.
    phones.send({ fileName: 'C:\\temp\\第3课:练习?.jpg', note: '打印', mime: 'image/jpeg', body })
    phones.send({ fileName: '半个.pdf', body: Buffer.alloc(9000), download: 'cut' })
    phones.send({ fileName: '没有.pdf', body, download: 403 })
    phones.send({ fileName: '作业（一）.pdf', body })
    phones.askForNews()
  })
  await until(() => phones.receipts.length === 2)
  const names = ['101-第3课_练习_.jpg', '104-作业（一）.pdf']
  // The exact list also shows that the download that broke off left no partial file.
  expect(fs.readdirSync(inbox())).toEqual([...names, 'meta.json'])
  expect(run.parentStatus().inbox).toMatchObject([
    { id: 101, fileName: '第3课_练习_.jpg', note: '打印', mime: 'image/jpeg', path: inbox(names[0]) },
    { id: 104, fileName: '作业（一）.pdf', note: '', mime: '' },
  ])
  expect(run.page.events).toEqual([
    ['parent:changed'],
    ['parent:file', { id: 101, fileName: '第3课_练习_.jpg', note: '打印', path: inbox(names[0]) }],
    ['parent:file', { id: 104, fileName: '作业（一）.pdf', note: '', path: inbox(names[1]) }],
    ['parent:want-summary'],
  ])

  // Deleted by hand, it leaves the list; the others come with the next poll.
  fs.rmSync(inbox(names[0]))
  expect(run.parentStatus().inbox).toHaveLength(1)
  // `listInbox` leaves the entry out at once but removes it from meta.json in the background.
  await until(() => !fs.readFileSync(inbox('meta.json'), 'utf8').includes('第3课'))
  asked()
  await nextPoll()
  await until(() => phones.requests.length === 3)
  // File 101 isn't fetched again although it is gone from the disk: its receipt settled it. 102
  // and 103 had none.
  expect(asked()).toEqual(['/filepull', '/files/102', '/files/103'])
})

test('neither a login page nor an empty answer is stored as the worksheet, and a malformed parent is no parent', async () => {
  let goOn = false
  const { phones, run, inbox, nextPoll } = await openPaired(({ phones }) => {
    // Both bad answers have status 200, so the content type or the missing bytes must give them
    // away. Once `goOn` is set, the same downloads deliver a worksheet.
    const answer = (type: string, text: string) => (response: ServerResponse) => {
      response.writeHead(200, { 'Content-Type': goOn ? 'application/pdf' : type })
      response.end(goOn ? '%PDF' : text)
    }
    // The first two have no `who` and are dropped. The third stays, with its unusable name emptied
    // and the text '1' read as the number 1.
    phones.parents = [null, {}, { who: '妈妈', studentName: {}, createdAt: '1' }] as never
    phones.send({ fileName: '练习.pdf', body, download: answer('text/html; charset=utf-8', '<html>登录') })
    phones.send({ fileName: '口算.pdf', body, download: answer('application/pdf', '') })
    phones.send({ fileName: '生字.pdf', body })
  })
  expect(run.parentStatus().parents).toEqual([{ who: '妈妈', studentName: '', createdAt: 1 }])
  // They come one after the other.
  await until(() => phones.receipts.length)
  expect(run.parentStatus().inbox.map(({ id }) => id)).toEqual([103])
  goOn = true
  await nextPoll()
  await until(() => phones.receipts.length === 3)
  expect(fs.readFileSync(inbox('101-练习.pdf'), 'utf8')).toBe('%PDF')
})

test('a file that can’t be listed is neither announced nor receipted, and comes again', async () => {
  const { phones, run, inbox, nextPoll, warned } = await openPaired((bed) => {
    // Stands in the way of every write.
    fs.mkdirSync(bed.inbox('meta.json.tmp'), { recursive: true })
    bed.phones.send({ fileName: '作业.pdf', body })
  })
  await until(() => warned.length)
  expect(warned[0]![0]).toBe('[parentLink] 收件元数据落盘失败')
  // `noteReceived` answered false, so the pages could not list the file. A receipt now would make
  // the service stop offering it, and it would be lost to the pupil.
  expect([run.events('parent:file'), phones.receipts]).toEqual([[], []])
  fs.rmdirSync(inbox('meta.json.tmp'))
  await nextPoll()
  await until(() => phones.receipts.length)
  expect(run.parentStatus().inbox).toHaveLength(1)
})

test('a receipt that was lost is repeated, and the file neither fetched nor announced again', async () => {
  const { phones, run, nextPoll, asked } = await openPaired(({ phones }) => {
    phones.trouble['/fileack'] = 'cut'
    phones.send({ fileName: '作业.pdf', body })
  })
  await until(() => phones.requests.some(({ path }) => path.endsWith('/fileack')))
  delete phones.trouble['/fileack']
  asked()
  await nextPoll()
  await until(() => phones.receipts.length)
  expect(phones.waiting()).toEqual([])
  // There is no `/files/101`: the stored entry shows that the file is here, so the receipt alone
  // is made up for.
  expect(asked()).toEqual(['/filepull', '/fileack'])
  expect(run.events('parent:file')).toHaveLength(1)
})

test('a slow download takes its time beside the polls, and only one that falls silent is given up', async () => {
  let download!: ServerResponse
  const { phones, run, inbox, nextPoll } = await openPaired(({ phones }) => {
    phones.send({
      fileName: '很大的.pdf',
      body,
      download: (response) => void (download = response.writeHead(200, { 'Content-Length': 4 })),
    })
  })
  // Waits until the byte is on the disk, so that the clock doesn't move before the download has
  // shown a sign of life.
  const part = async (text: string, size: number) => {
    download.write(text)
    await until(
      () =>
        fs.existsSync(inbox('101-很大的.pdf.tmp')) && fs.statSync(inbox('101-很大的.pdf.tmp')).size === size,
    )
  }
  await until(() => download)
  await part('%', 1)
  // The pauses are 25, 15 and 5 seconds. Together they make 45, so a poll falls due while the
  // download is open; singly they stay below the 30 seconds of silence that end the second
  // download further down.
  await pass(25)
  await part('P', 2)
  await pass(15)
  await part('D', 3)
  await nextPoll(5)
  download.end('F')
  await until(() => phones.receipts.length)
  expect(fs.readFileSync(inbox('101-很大的.pdf'), 'utf8')).toBe('%PDF')

  phones.send({ fileName: '断了.pdf', body, download: 'stall' })
  await nextPoll()
  await until(() => phones.requests.some(({ path }) => path === '/files/102'))
  await pass(30)
  await until(() => phones.requests.find(({ path }) => path === '/files/102')!.gone)
  expect(run.events('parent:file')).toHaveLength(1)
}, 20_000)

test('a failing service changes nothing, a void token ends the pairing, and neither shows the token', async () => {
  const { phones, run, dir, logged, warned } = await openPaired()
  phones.trouble['/filepull'] = { status: 500, text: '{"message":"数据库忙"}' }
  await pass(45)
  await until(() => logged.length)
  expect(run.parentStatus()).toMatchObject({ linked: true, parents: [{ who: '妈妈' }] })

  const { linkToken } = phones.firstLink
  // The service repeats the token in its message, so the log would show it if it weren't replaced
  // by `***`.
  phones.trouble['/filepull'] = { status: 200, text: `{"ok":false,"error":"令牌 ${linkToken} 已失效"}` }
  await pass(45)
  await until(() => !run.parentStatus().linked)
  // One event came from the first poll, the other from the end of the pairing; the failed poll
  // between them raised none.
  expect(run.events('parent:changed')).toHaveLength(2)
  expect(warned).toEqual([['[parentLink] 连接令牌已作废，本机联动解除（需重新配对）']])
  await until(() => fs.readFileSync(`${dir}/parent-link.json`, 'utf8') === '')
  // The pattern strips the leading bracket of the log line, up to its first closing one, and
  // leaves `[parent]`.
  expect(logged.map((line) => line.replace(/^\[.*?\] /, ''))).toEqual([
    '[parent] 请求失败 /filepull HTTP 500：数据库忙',
    '[parent] 请求失败 /filepull HTTP 200：令牌 *** 已失效',
  ])
})

test.each(['good', 'void'])('a %s answer to an earlier pairing leaves the new one alone', async (answer) => {
  const { phones, run, asked } = await openPaired()
  let send = () => {}
  phones.trouble['/filepull'] = new Promise((resolve) => (send = resolve))
  if (answer === 'void') phones.voidToken()
  else phones.send({ fileName: '作业.pdf', body })
  asked()
  await pass(45)
  await until(() => phones.requests.length)
  // The poll has been sent with the old token and still waits, so its answer arrives when another
  // link is in place.
  await run.generatePairCode('小满')
  const { lastPullAt } = run.parentStatus()
  send()
  // Two seconds are less than the quick pace of 3, so an unchanged `lastPullAt` means that the
  // late answer was ignored and not that a new poll has yet to answer.
  await pass(2)
  expect(run.parentStatus()).toMatchObject({ linked: true, lastPullAt })
  expect(run.events('parent:file')).toEqual([])
  // The pairing's own poll follows at its quick pace.
  delete phones.trouble['/filepull']
  asked()
  await until(() => {
    vi.advanceTimersByTime(100)
    return run.parentStatus().lastPullAt > lastPullAt
  })
  expect(asked()[0]).toBe('/filepull')
})

test('unlinking breaks off what is on its way', async () => {
  const { phones, run, inbox, nextPoll, asked, put, at } = await openPaired()
  phones.send({ fileName: '很大的.pdf', body, download: 'stall' })
  // Files come one after the other, so this one waits behind the stalled download and must not
  // begin once that is broken off.
  phones.send({ fileName: '作业.pdf', body })
  await nextPoll()
  put('photo.jpg', Buffer.alloc(300_000))
  phones.trouble['/chunk'] = 'stall'
  const sending = run.sendToParent(at('photo.jpg'), '')
  await until(() => phones.requests.some(({ path }) => path.endsWith('/chunk')))
  await run.unlinkParent()
  // The text is the reason that `endLink` gives when it aborts the link's signal, so the upload
  // ended by the unlinking and not by running out of time.
  expect(await sending).toEqual({ ok: false, error: '连接失败：家长小程序已经解绑，没有继续发送' })
  asked()
  await pass(600)
  expect(asked()).toEqual([])
  // Neither a partial download nor meta.json is there: nothing was noted for either file.
  expect(fs.readdirSync(inbox())).toEqual([])
})
