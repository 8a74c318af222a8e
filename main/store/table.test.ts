/*
 * These tests check a Table against the bytes of its file, with a small row type and the real file
 * system. Rows are changed in memory first, and `tableSaves.saved()` waits until the write has
 * ended or failed, so the file is compared only after it. A second Table on the same file shows
 * what a restart would find. The later groups damage, lock or swap the file, or stand between the
 * table and the disk, and check which rows survive, what is set aside and when the copy in memory
 * still counts.
 */
import fs from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import { beforeEach, describe, expect, it, test, vi } from 'vitest'
import { isRecord } from '../../common/settings/normalize'
import { onDamaged } from '../base/damaged'
import { tableSaves } from './saves'
import { freshDataRoot } from './fixtures'
import { Table } from './table'

interface Row {
  id: string
  text?: string
}

const root = freshDataRoot()
const FILE = 'rows/index.json'
/**
 * Every call makes a table without anything in memory, as after a restart.
 */
const open = () =>
  new Table<Row>('rows', {
    key: (row) => row.id,
    isRow: (value): value is Row => isRecord(value) && typeof value.id === 'string',
  })
/**
 * The exact form that the table writes: version 1, indented by two. Tests also damage this text at
 * chosen places.
 */
const stored = (data: unknown[]) => JSON.stringify({ v: 1, data }, null, 2)
/**
 * Copies of damaged files stand beside the table under this name with an ending of their own.
 */
const aside = () => root.names('rows').filter((name) => name.startsWith('index.json.corrupt-'))

let warn: ReturnType<typeof vi.spyOn>
beforeEach(() => {
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
})

describe('the file', () => {
  it('holds exactly the indented JSON of its rows after any series of changes', async () => {
    // Texts that are easy to get wrong in a file that is handled in pieces: one looks like the
    // border between two rows, one holds half of a surrogate pair, which JSON has to escape, one
    // is empty and one is very long.
    const texts = ['分数的意义', '换行\n    },\n    {"id"', '😀 \ud83d "引号" \\', '', 'x'.repeat(70_000)]
    // A plain array goes through the same changes and says what the table should hold.
    const expected: Row[] = []
    let table = open()
    let seed = 7
    // A fixed seed makes every run the same. The first call gives 7 * 48271 = 337897, and modulo
    // 12 that is 1, so the series starts with r1. The products stay far below 2^53 and are
    // therefore exact.
    const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below
    for (let step = 0; step < 200; step++) {
      const row: Row = { id: `r${random(12)}`, text: texts[random(texts.length)]! }
      const index = expected.findIndex(({ id }) => id === row.id)
      if (random(3) === 0) {
        table.remove(({ id }) => id === row.id)
        if (index >= 0) expected.splice(index, 1)
      } else {
        table.put(row)
        // A known row is replaced at its place, a new one goes to the end.
        expected.splice(index < 0 ? expected.length : index, 1, row)
      }
      expect(table.rows()).toEqual(expected)
      // Some changes share a write with the next ones.
      if (random(3) === 0) continue
      await tableSaves.saved()
      // A fresh table may take over only after the save, as it knows nothing of changes that are
      // still waiting.
      if (random(5) === 0) table = open()
      expect(table.rows()).toEqual(expected)
      // Compared outside of expect, so that a failure doesn't print two huge texts. The file may
      // still be missing if nothing has been put yet.
      if (fs.existsSync(root.at(FILE))) expect(root.read(FILE) === stored(expected)).toBe(true)
    }
    table.remove(() => true)
    await tableSaves.saved()
    // Removing the last row leaves a file with an empty list, not no file.
    expect(root.read(FILE)).toBe(stored([]))
  })

  // The second case mixes in values that isRow refuses: null, 5 and a row whose id is a number.
  // They are left out, and the next write loses them.
  it.each([
    ['a bare list', '[{"id":"a"},{"id":"b"}]'],
    ['another layout', '{"v":1,"data":[{"id":"a"},\n    null, 5, {"id":7},{"id":"b"}]}'],
    [
      'a newer version number',
      '{\n  "v": 2,\n  "data": [\n    {\n      "id": "a"\n    },\n    {"id":"b"}\n  ]\n}',
    ],
  ])('may come as %s and is written in the usual form', async (_, content) => {
    root.put(FILE, content)
    const table = open()
    expect(table.rows()).toEqual([{ id: 'a' }, { id: 'b' }])
    // Reading alone doesn't bring the file into the usual form. Only the next change does, and it
    // also turns version 2 into 1.
    expect(root.read(FILE)).toBe(content)
    table.add({ id: 'c' })
    await tableSaves.saved()
    expect(root.read(FILE)).toBe(stored([{ id: 'a' }, { id: 'b' }, { id: 'c' }]))
  })
})

describe('a file that is not as it should be', () => {
  it.each([
    ['emptied by a power cut', '\0'.repeat(64)],
    ['no list', '{"id":"a"}'],
  ])('reads as empty when it is %s, and is kept aside once the table changes', async (_, content) => {
    root.put(FILE, content)
    const table = open()
    expect(table.rows()).toEqual([])
    // Neither call finds a row to change, so nothing is written and the damaged file stays where
    // it is.
    expect(table.remove(() => true)).toBe(0)
    expect(table.edit('a', (row) => row)).toBeNull()
    expect(root.read(FILE)).toBe(content)

    table.add({ id: 'new' })
    await tableSaves.saved()
    expect(root.read(FILE)).toBe(stored([{ id: 'new' }]))
    // The copy has to hold the old content byte for byte, because the new file contains nothing of
    // it.
    expect(aside().map((name) => root.read(`rows/${name}`))).toEqual([content])
    expect(warn).toHaveBeenCalled()
  })

  // Long enough that the table puts off parsing it, so damage inside has to be noticed in another
  // way.
  const long = 'x'.repeat(5000)
  // A row survives if its borders can be found, but without the member that is damaged. In the
  // second case b keeps its id while c, whose beginning is gone, is lost. In the third, b is
  // dropped whole because only its later half is left. In the last, cutting 20 characters ends the
  // file inside the key "id" of b, so only a remains.
  it.each([
    [
      'a long text turns out to be damaged',
      stored([{ id: 'a', text: long }, { id: 'b' }, { id: 'c', text: long }]).replace('xxx', '\0\0\0'),
      [{ id: 'a' }, { id: 'b' }, { id: 'c', text: long }],
    ],
    [
      'zeros run from one record into the next',
      stored([{ id: 'a' }, { id: 'b', text: long }, { id: 'c' }, { id: 'd' }]).replace(
        /x{9}",?\s*\},\s*\{\s*"id": "c/,
        '\0',
      ),
      [{ id: 'a' }, { id: 'b' }, { id: 'd' }],
    ],
    [
      'zeros lead from one record into the middle of the next',
      stored([
        { id: 'a', text: long },
        { id: 'b', tags: [1], text: long, photos: ['b.jpg'] },
      ]).replace(/x{9}"[^]*"tags": \[/, '\0'),
      [{ id: 'a' }],
    ],
    ['it is cut off', stored([{ id: 'a' }, { id: 'b' }]).slice(0, -20), [{ id: 'a' }]],
  ])('keeps what is whole when %s, and a copy of the file', async (_, content, rest) => {
    const tell = vi.fn()
    // The list of listeners belongs to the module and outlives this test, hence the pop at the
    // end.
    onDamaged.push(tell)
    root.put(FILE, content)
    const table = open()
    expect(table.rows()).toEqual(rest)
    // Reading reports the damage but leaves the file as it is. The copy is made with the first
    // change.
    expect(root.read(FILE)).toBe(content)
    expect(tell).toHaveBeenCalledWith(root.at(FILE), true)

    table.add({ id: 'new' })
    await tableSaves.saved()
    expect(aside().map((name) => root.read(`rows/${name}`))).toEqual([content])
    expect(open().rows()).toEqual([...rest, { id: 'new' }])
    onDamaged.pop()
  })

  it('keeps what is whole also when the next change fails', async () => {
    root.put(FILE, stored([{ id: 'a' }, { id: 'b' }]).slice(0, -20))
    const table = open()
    expect(table.rows()).toEqual([{ id: 'a' }])
    // The new content becomes the table's file by a rename, so this fails the write at its last
    // step.
    vi.spyOn(fs.promises, 'rename').mockRejectedValue(new Error('EIO'))
    table.add({ id: 'new' })
    await expect(tableSaves.saved()).rejects.toThrow('没能写入磁盘')
    // The failed row is gone from memory as well, so the old table and a new one agree on what was
    // saved.
    for (const reader of [table, open()]) expect(reader.rows()).toEqual([{ id: 'a' }])
  })

  it('finds other damage in a long text as soon as somebody wants it', () => {
    // A bare tab isn't allowed in a JSON string, so this text can't be parsed, though its row has
    // sound borders.
    root.put(FILE, stored([{ id: 'a', text: long }, { id: 'b' }]).replace('xxx', 'x\tx'))
    const table = open()
    // The error comes when the text is asked for.
    expect(() => table.rows()[0]!.text).toThrow('损坏')
    // After that the text is gone from the row, and its neighbour is untouched.
    expect(table.rows()).toEqual([{ id: 'a' }, { id: 'b' }])
  })

  it('brings members to their types', () => {
    // One value of a wrong kind for each rule, and `extra`, which the shape below doesn't name.
    const odd = {
      id: 'a',
      text: 12,
      tags: [7, {}, 'x'],
      flags: [false, null, 1],
      more: { at: '5', note: null },
      extra: [1],
      list: 'x',
    }
    const shape = {
      id: 'text',
      text: 'text',
      tags: ['text'],
      flags: ['flag'],
      more: { at: 'number', note: 'text' },
      list: [{}],
    } as const
    const rows = (content: string) => {
      root.put(FILE, content)
      const isRow = (value: unknown): value is Row => isRecord(value)
      return new Table<Row>('rows', { key: ({ id }) => id, isRow, shape }).rows()
    }
    // Numbers become text and the other way round, an object or null becomes an empty text, and 1
    // becomes true while a null flag stays null. What should be a list and isn't becomes an empty
    // one. `extra` passes unchanged.
    const even = {
      id: 'a',
      text: '12',
      tags: ['7', '', 'x'],
      flags: [false, null, true],
      more: { at: 5, note: '' },
      extra: [1],
      list: [],
    }
    // The usual layout and a bare list on one line must give the same rows.
    expect(rows(stored([odd]))).toEqual([even])
    expect(rows(JSON.stringify([odd]))).toEqual([even])
    // Long members are parsed later.
    const many = (tag: unknown) => Array.from({ length: 400 }, () => tag)
    // 400 tags make the member long, and the conversion must not be forgotten when it is parsed at
    // last.
    expect(rows(stored([{ ...odd, tags: many(7) }]))).toEqual([{ ...even, tags: many('7') }])
  })

  it('fails every change while it cannot be read, and loses nothing', async () => {
    const content = stored([{ id: 'a' }])
    root.put(FILE, content)
    // Taken before the spy replaces it, so that other files can still be opened.
    const { openSync } = fs
    const lock = vi.spyOn(fs, 'openSync').mockImplementation((file, flags, mode) => {
      if (file === root.at(FILE)) throw Object.assign(new Error('EBUSY: locked'), { code: 'EBUSY' })
      return openSync(file, flags, mode)
    })
    const table = open()
    for (const change of [
      () => table.rows(),
      () => table.add({ id: 'b' }),
      () => table.edit('a', (row) => row),
      () => table.remove(({ id }) => id === 'a'),
      () => table.replace([]),
    ]) {
      // A change may throw at once or only fail the save. Wrapped like this, both end as a
      // rejection.
      const changed = async () => {
        change()
        await tableSaves.saved()
      }
      await expect(changed()).rejects.toThrow('占用')
    }
    lock.mockRestore()
    // Even `replace([])` has left the file alone, and the same table can read it once the lock is
    // gone.
    expect(root.read(FILE)).toBe(content)
    expect(table.rows()).toEqual([{ id: 'a' }])
  })

  it('keeps its content when writing fails half-way, and takes the next change', async () => {
    const table = open()
    table.add({ id: 'a' })
    await tableSaves.saved()
    // Four characters reach the disk before it is full, so a half-written file exists when the
    // error comes.
    spyOnWrites(async (handle) => {
      await handle.write('{"v"')
      throw Object.assign(new Error('ENOSPC: no space left'), { code: 'ENOSPC' })
    })
    table.add({ id: 'b' })
    // No capital letter may follow, which keeps the system's ENOSPC out of what the user reads.
    await expect(tableSaves.saved()).rejects.toThrow(/^没能写入磁盘[^A-Z]*$/)
    vi.restoreAllMocks()
    // The half-written file has been cleared away, and the table's own file was never touched.
    expect(root.names('rows')).toEqual(['index.json'])
    expect(table.rows()).toEqual([{ id: 'a' }])
    table.add({ id: 'c' })
    await tableSaves.saved()
    // The failed b doesn't return with the next successful write.
    expect(open().rows()).toEqual([{ id: 'a' }, { id: 'c' }])
  })

  it('is completed when the system takes only a part of the bytes at once', async () => {
    // Writes at most the first two pieces and truthfully answers how many bytes that was, so the
    // table has to send the rest itself.
    spyOnWrites((_handle, parts, writev) => writev(parts.slice(0, 2)))
    open().replace([{ id: 'a' }, { id: 'b' }])
    await tableSaves.saved()
    expect(root.read(FILE)).toBe(stored([{ id: 'a' }, { id: 'b' }]))
  })
})

type Writev = FileHandle['writev']

/** Stands between the table and the disk. */
function spyOnWrites(
  write: (handle: FileHandle, parts: Parameters<Writev>[0], writev: Writev) => ReturnType<Writev>,
) {
  // The real function has to be fetched before it is spied on, or the replacement would call
  // itself.
  const { open } = fs.promises
  vi.spyOn(fs.promises, 'open').mockImplementation(async (...args) => {
    const handle = await open(...args)
    // Bound to its handle before the handle's own method is replaced, so that a test can still
    // really write.
    const writev = handle.writev.bind(handle)
    handle.writev = ((parts) => write(handle, parts, writev)) as Writev
    return handle
  })
}

test('the version that an earlier application kept until the disk had the new one still counts after a power cut', async () => {
  const long = 'x'.repeat(5000)
  const safe = stored([{ id: 'a', text: long }])
  // Nobody looks into a long text unless he wants it, and yet it must not be trusted.
  const emptied = stored([{ id: 'a', text: long }, { id: 'b' }]).replace('xxx', '\0\0\0')
  // The older version is whole but lacks b, while the newer one has b and a damaged text. The
  // whole one has to win.
  root.put(`${FILE}.safe.tmp`, safe)
  root.put(FILE, emptied)
  const early = open()
  await early.readAhead()
  // Reading ahead must come to the same result as reading on demand.
  for (const table of [early, open()]) expect(table.rows()).toEqual([{ id: 'a', text: long }])

  early.put({ id: 'c' })
  await tableSaves.saved()
  expect(aside().map((name) => root.read(`rows/${name}`))).toEqual([emptied])
  expect(open().rows()).toEqual([{ id: 'a', text: long }, { id: 'c' }])
  // Once the new file is written, the older version must go, or it would win over newer rows at
  // the next start.
  expect(root.names('rows')).not.toContain('index.json.safe.tmp')
})

describe('the copy in memory', () => {
  it('gives way to whatever replaces the file, even at once and with as many bytes', async () => {
    const table = open()
    table.add({ id: 'a0' })
    await tableSaves.saved()
    const time = fs.statSync(root.at(FILE))
    // A clock that ticks slowly gives all these files the same time.
    vi.useFakeTimers({ toFake: ['Date'] })
    // The faked clock stands still, so all the files get one time. utimes takes seconds, hence the
    // division.
    const tick = Date.now() / 1000
    for (let n = 1; n < 10; n++) {
      root.put(FILE, stored([{ id: `b${n}` }]))
      fs.utimesSync(root.at(FILE), tick, tick)
      // The contents b1 to b9 are equally long too, so neither size nor time tells these files
      // apart.
      expect(table.rows()).toEqual([{ id: `b${n}` }])
    }
    vi.useRealTimers()
    fs.copyFileSync(root.at(FILE), root.at('backup.json'))
    table.replace([{ id: 'cc' }])
    await tableSaves.saved()
    fs.renameSync(root.at('backup.json'), root.at(FILE))
    // The restored file gets the time of the very first one, so a file that looks older has to be
    // noticed as well.
    fs.utimesSync(root.at(FILE), time.atime, time.mtime)
    expect(table.rows()).toEqual([{ id: 'b9' }])
    fs.rmSync(root.at(FILE))
    expect(table.rows()).toEqual([])
  })

  it('spares reading the file again', async () => {
    const table = open()
    table.add({ id: 'a' })
    await tableSaves.saved()
    // Spied on only after the save, so that just the reads of the loop count.
    const reads = vi.spyOn(fs, 'openSync')
    for (let n = 0; n < 5; n++) table.rows()
    expect(reads).not.toHaveBeenCalled()
  })

  it('refuses a row without an id instead of losing it at the next read', () => {
    const table = open()
    table.add({ id: 'a' })
    // isRow refuses these three, so they would vanish at the next read if they were written.
    for (const row of [{}, null, { id: 5 }] as unknown as Row[])
      expect(() => table.put(row)).toThrow('没有保存')
    expect(table.rows()).toEqual([{ id: 'a' }])
  })
})
