/*
 * Runs a table with one large row against real files and checks what its journal keeps through
 * crashes, damage, foreign writes, held files and full disks. The usual path is to let `journaled`
 * write the table and one entry for each name, then to harm the files or make calls of
 * `fs.promises` fail, and to compare the rows seen by the table in use with those of a newly
 * opened one. Tests put their listener on the shared `onDamaged` and take it off at the end, so
 * the order of push and pop matters.
 */
import fs from 'node:fs'
import { expect, it, test, vi } from 'vitest'
import { isRecord } from '../../common/settings/normalize'
import { onDamaged } from '../base/damaged'
import { whenSaved } from '../base/saves'
import { freshDataRoot } from './fixtures'
import { changesIn } from './journalText'
import { tableSaves } from './saves'
import { Table } from './table'

interface Row {
  id: string
  text?: string
}

const root = freshDataRoot()
const FILE = 'rows/index.json'
const JOURNAL = `${FILE}.changes`
/** Enough for a journal. */
const LARGE: Row = { id: 'large', text: '分数'.repeat(700_000) }

/**
 * A new instance stands for the next start of the application: it has to find its rows from the
 * files.
 */
const open = () =>
  new Table<Row>('rows', {
    key: (row) => row.id,
    isRow: (value): value is Row => isRecord(value) && typeof value.id === 'string',
  })
/**
 * Must match the form of a table written whole to the byte, since tests compare it with the file
 * and journals are bound to size and checksum.
 */
const stored = (data: unknown[]) => JSON.stringify({ v: 1, data }, null, 2)
const ids = (table = open()) => table.rows().map(({ id }) => id)
const aside = () => root.names('rows').filter((name) => name.startsWith('index.json.changes.corrupt-'))
const journal = () => fs.readFileSync(root.at(JOURNAL))

let hour = 0
/** What a start finds there, however soon it comes: a file changed just now would be read again each time. */
function leave(name: string, content: string | Buffer): void {
  fs.writeFileSync(root.at(name), content)
  // The times are in seconds, so each file left here is an hour younger than the one before, and
  // no two share a time.
  hour += 3600
  fs.utimesSync(root.at(name), hour, hour)
}

/** A large table with these rows behind the large one, each in an entry of its own. */
async function journaled(...names: string[]): Promise<Table<Row>> {
  root.put(FILE, '')
  leave(FILE, stored([LARGE]))
  const table = open()
  await change(table, ...names)
  return table
}

async function change(table: Table<Row>, ...names: string[]): Promise<void> {
  // Waiting for each save gives every row its own entry; rows put without a wait could share one.
  for (const id of names) {
    table.put({ id, text: id })
    await tableSaves.saved()
  }
}

/**
 * Only calls whose first argument is hit are rejected; the others reach the function taken before
 * the spy. For `rename` that argument is the old name, not the new one.
 */
function fail(code: string, names: ('open' | 'rename')[], isHit: (file: string) => boolean) {
  for (const name of names) {
    const call = fs.promises[name] as (...args: unknown[]) => Promise<never>
    vi.spyOn(fs.promises, name).mockImplementation((...args: unknown[]) =>
      isHit(String(args[0])) ? Promise.reject(Object.assign(new Error(code), { code })) : call(...args),
    )
  }
}

test('any series of changes is read back, costs what has changed, and is folded into a table of the usual form', async () => {
  let table = await journaled()
  let expected = [LARGE]
  // Stands in for the large row by its id, so that a failed comparison doesn't print millions of
  // characters. Its text is checked after each fold, with the whole file.
  const small = (rows: readonly Row[]) => rows.map((row) => (row.id === LARGE.id ? LARGE.id : row))
  // A fixed seed makes each run take the same steps, so a failure can be repeated. The first draw
  // gives 7 * 48271 = 337897, and 337897 % 9 = 1 picks `r1`. The products stay far below 2^53,
  // hence exact.
  let seed = 7
  const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below
  for (let step = 0; step < 60; step++) {
    // Up to 1999 repeats of 7 bytes make entries from one block to several, yet 60 of them stay
    // well below half the table, where the journal would run out of room.
    const row: Row = { id: `r${random(9)}`, text: '换行\n'.repeat(random(2000)) }
    const index = expected.findIndex(({ id }) => id === row.id)
    const what = random(8)
    if (what === 0) {
      expected = [...expected].reverse()
      table.replace([...table.rows()].reverse())
    } else if (what < 3) {
      expected = expected.filter(({ id }) => id !== row.id)
      table.remove(({ id }) => id === row.id)
    } else {
      expected = index < 0 ? [...expected, row] : expected.with(index, row)
      table.put(row)
    }
    // Leaves changes unsaved in a third of the steps, so that several gather in one entry. It must
    // also skip the reopening below, which would lose them.
    if (random(3) === 0) continue
    await tableSaves.saved()
    if (random(4) === 0) table = open()
    if (random(4) === 0) await table.readAhead()
    expect(small(table.rows())).toEqual(small(expected))
    if (random(9) > 0) continue
    expect(root.names('rows')).toEqual(['index.json', 'index.json.changes'])
    await table.fold()
    expect(root.names('rows')).toEqual(['index.json'])
    expect(root.read(FILE) === stored(expected)).toBe(true)
  }
})

it('holds every reported change wherever a crash cuts the next one, and goes on from there', async () => {
  const table = await journaled('a', 'b')
  const before = journal().length
  await change(table, 'c')
  const whole = journal()
  const [, , last] = changesIn(whole)!.entries
  // Where the text of the last entry ends. The line feeds that fill up its block are left out, as
  // a cut among them loses nothing. The buffer may itself be a view, hence the difference of
  // offsets.
  const end = last!.table.byteOffset - whole.byteOffset + last!.table.length
  for (let cut = before; cut < end; cut++) expect(changesIn(whole.subarray(0, cut))!.no).toBe(2)
  for (let cut = before; cut < end; cut += 23) {
    // With an odd cut the file just ends there; with an even one it has its full length, but zeros
    // in place of the rest. As 23 is odd, the two take turns: 8192 with zeros, 8215 without.
    const zeros = Buffer.alloc(cut % 2 ? 0 : whole.length - cut)
    leave(JOURNAL, Buffer.concat([whole.subarray(0, cut), zeros]))
    const next = open()
    if (cut % 3) await next.readAhead()
    expect(ids(next)).toEqual(['large', 'a', 'b'])
    // The next entry has to go where the broken one began, not behind its remains.
    await change(next, 'd')
    expect(ids()).toEqual(['large', 'a', 'b', 'd'])
  }
  expect(aside()).toEqual([])
})

it('is as old as the run that uses it, however long the one before had lasted', async () => {
  const day = 24 * 3600_000
  // The clock starts anew with each process. The journal is begun at day 10 of one run and used
  // from 0 to day 2 of the next: measured from its beginning it would be minus 8 days old,
  // measured from its opening it is 2, which is more than one.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(10 * day)
  await journaled('a')
  clock.mockReturnValue(0)
  const table = open()
  await change(table, 'b')
  clock.mockReturnValue(2 * day)
  await table.fold((journal) => journal.isOlder(day, 0))
  expect(root.names('rows')).toEqual(['index.json'])
})

it('loses one entry to damage, tells of it, and is kept', async () => {
  const tell = vi.fn()
  onDamaged.push(tell)
  await journaled('a', 'b', 'c')
  // Each of the three entries fills one block of 4096 bytes, so this wipes the checksum and the
  // head of `b` alone. Reading goes on at the next block, where `c` counts though number 2 is
  // missing.
  const damaged = journal().fill(0, 4096, 4200)
  leave(JOURNAL, damaged)
  const table = open()
  expect(ids(table)).toEqual(['large', 'a', 'c'])
  expect(tell).toHaveBeenCalledWith(root.at(FILE), true)
  await change(table, 'd')
  expect(ids()).toEqual(['large', 'a', 'c', 'd'])
  expect(aside().map((name) => fs.readFileSync(root.at(`rows/${name}`)).equals(damaged))).toEqual([true])
  onDamaged.pop()
})

it.each<[string, () => void, Row[]]>([
  ['damaged', () => leave(FILE, root.read(FILE).replace('分数', '\0'.repeat(6))), [{ id: 'large' }]],
  ['gone', () => fs.rmSync(root.at(FILE)), []],
])('still gives the newest records when the table itself is %s', async (_, harm, rest) => {
  await journaled('a', 'b')
  harm()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const table = open()
  expect(table.rows()).toEqual([...rest, { id: 'a', text: 'a' }, { id: 'b', text: 'b' }])
  await change(table, 'c')
  expect(ids()).toEqual([...rest.map(({ id }) => id), 'a', 'b', 'c'])
})

it('counts for the very table that it was begun for, and for no other of the same length', async () => {
  const tell = vi.fn()
  onDamaged.push(tell)
  const table = await journaled('a')
  const own = root.read(FILE)
  // Both words take six bytes, so only the checksum tells the two tables apart.
  const other = own.replace('分数', '小数')
  leave(FILE, other)
  // The table already in use must notice the exchange as well, not just one that is opened
  // afterwards.
  for (const reader of [table, open()]) expect(ids(reader)).toEqual(['large'])
  expect(tell).toHaveBeenCalledWith(root.at(FILE), true)
  onDamaged.pop()
  // Somebody puts it back, from a copy with another time and place on the disk.
  leave(FILE, own)
  for (const reader of [table, open()]) expect(ids(reader)).toEqual(['large', 'a'])

  leave(FILE, other)
  const changes = journal()
  await change(table, 'b')
  expect(ids()).toEqual(['large', 'b'])
  expect(aside().map((name) => fs.readFileSync(root.at(`rows/${name}`)).equals(changes))).toEqual([true])
})

it('says nothing new when the application ends before it is removed, and makes room for the next one', async () => {
  const table = await journaled('a', 'b')
  // A second name keeps the file alive when the fold removes the first. Renamed back, it gives the
  // state of a run that ended after the table was written but before the journal was removed.
  fs.linkSync(root.at(JOURNAL), root.at('left'))
  await table.fold()
  fs.renameSync(root.at('left'), root.at(JOURNAL))
  const next = open()
  await next.readAhead()
  for (const reader of [next, open()]) expect(ids(reader)).toEqual(['large', 'a', 'b'])
  await change(next, 'c')
  expect(ids()).toEqual(['large', 'a', 'b', 'c'])
  expect(aside()).toEqual([])
})

it.each<[string, string[], (table: Table<Row>) => unknown, string[]]>([
  ['as the application ended', ['a', 'b'], (table) => table.fold(), ['large', 'a', 'b']],
  ['when the next change came', ['a', 'b'], (table) => change(table, 'c'), ['large', 'a', 'b', 'c']],
  [
    'while a record changed once more',
    ['a', 'b'],
    (table) => (table.put({ id: 'a', text: '后来' }), tableSaves.saved()),
    ['large', 'a', 'b'],
  ],
  [
    'while a record was deleted',
    ['a', 'b'],
    (table) => (table.remove(({ id }) => id === 'a'), tableSaves.saved()),
    ['large', 'b'],
  ],
  [
    'while all was taken back',
    ['a'],
    (table) => (table.replace([LARGE, { id: 'old', text: 'old' }]), tableSaves.saved()),
    ['large', 'old'],
  ],
  ['and told of a deletion only', [], (table) => table.fold(), ['large']],
])('is no damage when another program held it %s', async (_, names, act, left) => {
  const tell = vi.fn()
  onDamaged.push(tell)
  const table = await journaled('old')
  // `old` is now in the table file itself, so its removal makes a first entry that has only an
  // order and no records. Putting it back, as one case does, gives the table the content its file
  // already has.
  await table.fold()
  table.remove(({ id }) => id === 'old')
  await tableSaves.saved()
  await change(table, ...names)
  // The journal can be neither written nor removed, so its last entry can't be added. The note
  // beside it has a name with another ending and still gets through.
  fail('EBUSY', ['open', 'rename'], (file) => file.endsWith('.changes'))
  vi.spyOn(fs.promises, 'rm').mockRejectedValue(Object.assign(new Error('EBUSY'), { code: 'EBUSY' }))
  // The clock runs a hundred times too fast: three seconds of patience are over in 30 ms.
  vi.spyOn(performance, 'now').mockImplementation(() => Date.now() * 100)
  await act(table)
  vi.restoreAllMocks()
  // Without the leftover journal the rest would prove nothing.
  expect(root.names('rows')).toContain('index.json.changes')
  const next = open()
  await next.readAhead()
  for (const reader of [next, open()]) expect(ids(reader)).toEqual(left)
  expect(tell).not.toHaveBeenCalled()
  await change(next, 'd')
  expect([ids(), aside()]).toEqual([[...left, 'd'], []])
  onDamaged.pop()
})

it('undoes nothing in a table that an earlier version has written, also when that is damaged', async () => {
  await journaled('a', 'b')
  // The journal knows an older `a` and a `b` that is missing here. The table's own `a` has to win,
  // and only `b` may be added, at the end.
  const later = [LARGE, { id: 'a', text: '后来' }, { id: 'c' }]
  leave(FILE, stored(later).replace('分数', '\0'.repeat(6)))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(open().rows()).toEqual([{ id: 'large' }, ...later.slice(1), { id: 'b', text: 'b' }])
})

it('stays where it is when somebody holds the table, and lets the application end soon', async () => {
  const table = await journaled('a')
  fail('EBUSY', ['rename'], (file) => file.endsWith('.tmp'))
  let now = 0
  // Each look at the clock costs half a second, so the limit below allows fewer than 30 looks
  // before the fold gives up.
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 500))
  await expect(table.fold()).rejects.toThrow('占用')
  expect(now).toBeLessThan(15_000)
  vi.restoreAllMocks()
  for (const reader of [table, open()]) expect(ids(reader)).toEqual(['large', 'a'])
})

it('is not taken up behind the back of somebody who needs the files to stay as they are', async () => {
  const table = await journaled('a')
  // Not awaited, so that the next call comes while the fold is under way; its work must find the
  // journal gone already.
  const folded = table.fold()
  await whenSaved(() => expect(root.names('rows')).toEqual(['index.json']))
  await folded
})

it('brings nothing back that was taken back, though the table is the very same again', async () => {
  const table = await journaled()
  const own = root.read(FILE)
  // Leaves no room for the next change.
  table.put({ id: 'a', text: 'x'.repeat(Buffer.byteLength(own) / 2 - 4500) })
  await tableSaves.saved()
  fs.linkSync(root.at(JOURNAL), root.at('left'))
  // The entry above fills 512 blocks, 2,097,152 bytes, of about 2,100,040 that are half the table.
  // The rest is less than one block, so this removal makes the table be written whole.
  table.remove(({ id }) => id === 'a')
  await tableSaves.saved()
  // The content that the journal was begun for is back, so its entries would fit again. Only its
  // last one, which names this same content as the one that took them up, keeps `a` away.
  expect(root.read(FILE) === own).toBe(true)
  fs.renameSync(root.at('left'), root.at(JOURNAL))
  const next = open()
  expect(ids(next)).toEqual(['large'])
  await next.fold()
  expect(root.names('rows')).toEqual(['index.json'])
})

it('is newer than what was read ahead while it grew, also when the next change fails', async () => {
  await journaled('a')
  const table = open()
  const { open: openFile } = fs.promises
  let isRead = false
  let isFull = false
  vi.spyOn(fs.promises, 'open').mockImplementation(async (file, flags) => {
    // The table comes last, and only when the next change is under way.
    if (file === root.at(FILE) && flags === 'r') {
      isRead = true
      await vi.waitUntil(() => isFull)
    } else if (isFull) {
      // Holds the failing save back until the reading has ended, so the old state arrives after
      // `b` was stored and before `c` fails. `reading` is set by then, as `isFull` turns true only
      // later.
      await reading
      throw Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' })
    }
    return openFile(file, flags)
  })
  const reading = table.readAhead()
  await vi.waitUntil(() => isRead)
  await change(table, 'b')
  table.put({ id: 'c' })
  isFull = true
  await expect(tableSaves.saved()).rejects.toThrow('没能写入磁盘')
  vi.restoreAllMocks()
  expect(ids(table)).toEqual(['large', 'a', 'b'])
})

it.each([
  ['removed', () => fs.rmSync(root.at(JOURNAL))],
  ['held by another program for long', () => fail('EBUSY', ['open'], (file) => file.endsWith('.changes'))],
  ['on a bad part of the disk', () => fail('EIO', ['open'], (file) => file.endsWith('.changes'))],
])('leaves the next change to the table when it is %s', async (_, harm) => {
  const table = await journaled('a', 'b')
  harm()
  vi.spyOn(performance, 'now').mockImplementation(() => Date.now() * 100)
  await change(table, 'c')
  vi.restoreAllMocks()
  expect(ids()).toEqual(['large', 'a', 'b', 'c'])
  // All four rows are in the table file itself, so it was written whole and not helped by a
  // journal.
  expect((JSON.parse(root.read(FILE)) as { data: Row[] }).data).toHaveLength(4)
})

it('takes a change that a full disk has no room for elsewhere, and loses none to one that has none at all', async () => {
  const table = await journaled('a')
  // The table can't be written whole, and the row of 4.2 million bytes is above half its size. The
  // journal has to take it nevertheless, without a limit.
  fail('ENOSPC', ['open'], (file) => file.endsWith('.json.tmp'))
  // Too long for a journal otherwise.
  table.put({ id: 'b', text: LARGE.text })
  await tableSaves.saved()
  await expect(table.fold()).rejects.toThrow('ENOSPC')
  expect(ids(table)).toEqual(['large', 'a', 'b'])

  vi.restoreAllMocks()
  const { open: openFile } = fs.promises
  vi.spyOn(fs.promises, 'open').mockImplementation(async (...args) => {
    const handle = await openFile(...args)
    const { write } = handle
    // Half of it still finds room.
    const full = async (bytes: Buffer, from: number, _: number, at: number) => {
      // Leaves 2000 bytes of the entry behind before it fails. They have to be cut off again, or a
      // start could meet parts of a change that was reported as failed.
      await (write as (...args: unknown[]) => Promise<unknown>).call(handle, bytes, from, 2000, at)
      throw Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' })
    }
    return Object.assign(handle, { write: full, writev: () => full(Buffer.alloc(2000), 0, 0, 0) })
  })
  table.put({ id: 'c' })
  await expect(tableSaves.saved()).rejects.toThrow('没能写入磁盘')
  // The failed row has to be gone from memory as well as from the disk, so that both tell the
  // same.
  for (const reader of [table, open()]) expect(ids(reader)).toEqual(['large', 'a', 'b'])
  vi.restoreAllMocks()
  await change(table, 'd')
  expect(ids()).toEqual(['large', 'a', 'b', 'd'])
})
