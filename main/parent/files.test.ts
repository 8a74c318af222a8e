/*
 * Follows an entry in the lists of received and sent files to the file on the disk: which entry is
 * found, where its file is looked for, and whether it is opened, copied, refused or called gone.
 * Each test has a bed of its own, puts the lists and their files under users/u1 and then asks by
 * kind and id, as the page does. The lists are written by hand, so they can also hold entries that
 * are broken or come from another computer.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openParentBed } from './testBed'

// vi.mock is moved above the imports, so the factory has to import its helper itself.
vi.mock('electron', async (original) =>
  (await import('../testing/testPage')).withPage(original as () => Promise<unknown>),
)

test('received and sent files are opened and copied; programs from outside are not opened', async () => {
  const bed = await openParentBed()
  const run = await bed.start()
  const { shell, dialog } = await import('electron')
  // The real call would start a program on this computer. An empty text is how it reports success.
  const opened = vi.spyOn(shell, 'openPath').mockResolvedValue('')
  const meta = { note: '', mime: '', createdAt: 1, savedAt: 1 }
  const names: Record<number, string> = {
    1: '通知.docx',
    2: '作业.pdf.exe',
    3: '没有了.txt',
    4: '../../x.txt',
  }
  const entries = Object.entries(names).map(([id, fileName]) => [id, { ...meta, fileName }])
  // The entries are keyed by id, and a file is found as the id and its storable name:
  // "../../x.txt" of entry 4 lies there as 4-x.txt. Entry 3 gets no file at all.
  bed.put('users/u1/parent-inbox/meta.json', JSON.stringify(Object.fromEntries(entries)))
  for (const name of ['1-通知.docx', '2-作业.pdf.exe', '4-x.txt'])
    bed.put(`users/u1/parent-inbox/${name}`, name)
  bed.put('users/u1/images/a.jpg', 'photo')
  const srcPath = bed.at('users/u1/images/a.jpg')
  bed.put('x/作业.exe', 'program')
  // Windows lets only administrators link files.
  const canLink = process.platform !== 'win32'
  if (canLink) fs.symlinkSync(bed.at('x/作业.exe'), bed.at('x/作业.docx'))
  // Both programs are shown as 作业.docx. The second is given away by its path, the third only by
  // the target of its link.
  const items = [
    { id: 1, srcPath },
    { id: 2, fileName: '作业.docx', srcPath: bed.at('x/作业.exe') },
    { id: 3, fileName: '作业.docx', srcPath: bed.at('x/作业.docx') },
  ]
  bed.put('users/u1/parent-inbox/sent.json', JSON.stringify({ nextId: 5, items }))

  expect(await run.openParentFile('inbox', 1)).toEqual({ ok: true })
  expect(await run.openParentFile('sent', 1)).toEqual({ ok: true })
  // Any kind but "sent" means the inbox, even an empty one.
  expect(await run.openParentFile('', 4)).toEqual({ ok: true })
  for (const [kind, id] of [['inbox', 2], ['sent', 2], ...(canLink ? [['sent', 3] as const] : [])] as const) {
    const error = expect.stringContaining('「下载」') as string
    expect(await run.openParentFile(kind, id)).toMatchObject({ ok: false, error })
  }
  opened.mockResolvedValueOnce('Failed to open path')
  expect(await run.openParentFile('inbox', 1)).toMatchObject({
    error: expect.stringMatching(/^电脑上没有能打开它的程序/) as string,
  })
  // The failed attempt was recorded too and is taken out. The three calls that remain show that no
  // program got as far as openPath.
  opened.mock.calls.pop()
  expect(opened.mock.calls).toEqual([[bed.inbox('1-通知.docx')], [srcPath], [bed.inbox('4-x.txt')]])
  const gone = { ok: false, error: '文件不在了（可能已被清理）' }
  // An entry without its file, an unknown id and NaN all get the same reply.
  for (const id of [3, 9, NaN]) expect(await run.openParentFile('inbox', id)).toEqual(gone)

  const from = { window: null, send: () => {} }
  const answer = vi.spyOn(dialog, 'showSaveDialog')
  answer.mockResolvedValueOnce({ canceled: true, filePath: '' })
  // Closing the dialog is no failure, so the reply has no error to show.
  expect(await run.saveParentFileAs(from, 'inbox', 2)).toEqual({ ok: false, canceled: true })
  for (const [name, reply] of [
    ['copy.exe', { ok: true, path: bed.at('copy.exe') }],
    ['missing/copy.exe', { ok: false, error: expect.stringMatching(/^保存没成功：/) as string }],
  ] as const) {
    answer.mockResolvedValueOnce({ canceled: false, filePath: bed.at(name) })
    // A program may be saved, though not opened. A folder that doesn't exist gives a reply with a
    // sentence, not a rejected promise.
    expect(await run.saveParentFileAs(from, 'inbox', 2)).toEqual(reply)
  }
  expect(fs.readFileSync(bed.at('copy.exe'), 'utf8')).toBe('2-作业.pdf.exe')
})

test('one malformed entry takes no other from the lists', async () => {
  const bed = await openParentBed()
  // Null is dropped, while an empty object stays in the list as id 0 with the name 文件. A number as
  // the name is read as text, and a note that is no text becomes empty.
  const items = [null, {}, { id: 2, fileName: 7, note: {}, srcPath: null }]
  bed.put('users/u1/parent-inbox/sent.json', JSON.stringify({ nextId: 3, items }))
  const meta = { 1: null, 2: { fileName: '通知.docx', note: {} }, x: {} }
  bed.put('users/u1/parent-inbox/meta.json', JSON.stringify(meta))
  bed.put('users/u1/parent-inbox/2-通知.docx', '1')
  await bed.start()
  const [inbox, sent] = [(await import('./inbox')).listInbox(), (await import('./sent')).listSent()]
  const empty = { note: '', mime: '', createdAt: 0 }
  expect(inbox).toMatchObject([{ id: 2, fileName: '通知.docx', ...empty }])
  expect(sent).toMatchObject([
    { id: 2, fileName: '7', ...empty },
    { id: 0, fileName: '文件', ...empty },
  ])
})

test('the list of sent files keeps the newest 300 and never uses a number twice', async () => {
  const bed = await openParentBed()
  await bed.start()
  const { listSent, recordSent } = await import('./sent')
  // 300 entries are there already, so the two new ones, 301 and 302, push out 1 and 2: the list
  // then runs from 302 down to 3.
  const items = Array.from({ length: 300 }, (_, i) => ({
    id: i + 1,
    srcPath: '/gone',
    thumbUrl: 'appimg://a',
  }))
  bed.put('users/u1/parent-inbox/sent.json', JSON.stringify({ nextId: 301, items }))
  bed.put('users/u1/images/b.jpg', '1')
  const srcPath = bed.at('users/u1/images/b.jpg')
  const sent = { fileName: '', note: '', mime: '', srcPath, thumbUrl: 'appimg://b.jpg' }
  await recordSent(sent)
  await recordSent(sent)
  const list = listSent()
  expect([list.length, list[0]!.id, list.at(-1)!.id]).toEqual([300, 302, 3])
  // These are 301 and 300. The first was recorded without a name; the second lost its preview,
  // since its file isn't there.
  expect(list.slice(1, 3).map(({ fileName, thumbUrl }) => [fileName, thumbUrl])).toEqual([
    ['文件', 'appimg://b.jpg'],
    ['文件', ''],
  ])
})

test('a file on another computer is not looked for, whoever names it', async () => {
  const bed = await openParentBed()
  const run = await bed.start()
  const share = fs.mkdtempSync(path.join(os.tmpdir(), 'share-'))
  onTestFinished(() => fs.rmSync(share, { recursive: true }))
  for (const name of ['a.jpg', 'b.jpg']) fs.writeFileSync(path.join(share, name), 'theirs')
  bed.put('users/u1/images/b.jpg', 'ours')
  // Both slashes name a computer on Windows, and here the folder itself.
  const items = ['a.jpg', 'b.jpg'].map((name, i) => ({ id: i + 1, srcPath: `/${share}/${name}` }))
  bed.put('users/u1/parent-inbox/sent.json', JSON.stringify({ nextId: 3, items }))
  // The newest comes first, so true belongs to b.jpg, which has a namesake among the user's own
  // images. a.jpg does exist in the share and still counts as missing.
  expect(run.parentStatus().sent.map(({ there }) => there)).toEqual([true, false])
  expect(await run.readParentFile('sent', 1)).toMatchObject({ ok: false })
  // The content tells which of the two files was read: "ours" and not "theirs".
  expect(await run.readParentFile('sent', 2)).toMatchObject({ data: new Uint8Array(Buffer.from('ours')) })
})

test('photos sent from another computer are found by their names', async () => {
  const bed = await openParentBed()
  const run = await bed.start()
  // Neither this folder nor the user u9 exists here. What still helps is the end of the path,
  // images or uploads with the file's name, which is looked up under u1.
  const old = 'C:\\Users\\小满\\AppData\\Roaming\\data\\users\\u9\\'
  const items = [
    { id: 1, fileName: '1.jpg', srcPath: `${old}images\\ab.jpg`, thumbUrl: 'appimg://ab.jpg' },
    { id: 2, fileName: '2.mp3', srcPath: `${old}uploads\\cd.mp3`, thumbUrl: 'http://elsewhere.test/cd.mp3' },
    { id: 3, fileName: '3.jpg', srcPath: `${old}images\\gone.jpg`, thumbUrl: 'appimg://gone.jpg' },
    { id: 4, fileName: '4.pdf', srcPath: bed.at('elsewhere.pdf'), thumbUrl: '' },
  ]
  bed.put('elsewhere.pdf', 'PDF')
  bed.put('users/u1/parent-inbox/sent.json', JSON.stringify({ nextId: 4, items }))
  bed.put('users/u1/images/ab.jpg', 'photo')
  bed.put('users/u1/uploads/cd.mp3', 'sound')
  const files = run.parentStatus().sent.map(({ thumbUrl, there }) => [thumbUrl, there])
  // In the order 4, 3, 2, 1. The PDF is found at its full path outside the user's folders. The
  // sound gets an address made from its file, and the web address from the list is not passed on.
  expect(files).toEqual([
    ['', true],
    ['', false],
    ['appfile://cd.mp3', true],
    ['appimg://ab.jpg', true],
  ])
  expect(await run.readParentFile('sent', 2)).toEqual({
    ok: true,
    data: new Uint8Array(Buffer.from('sound')),
  })
  expect(await run.readParentFile('sent', 3)).toMatchObject({ ok: false })
})
