import fs from 'node:fs'
import type { FileHandle } from 'node:fs/promises'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { isRecord } from '../../common/settings/normalize'
import { freshDataRoot } from './fixtures'
import { readRecordFile } from './recordFile'
import { tableSaves } from './saves'
import { Table } from './table'

interface Row {
  id: string
  text: string
}

const root = freshDataRoot()
const BLOCK = 4096
const LARGE: Row = { id: 'large', text: '分数'.repeat(700_000) }

/** Whole: Windows has numbers that others only come near to. */
const inoOf = (file: string) => fs.statSync(file, { bigint: true }).ino

let seed = 1
const random = (below: number) => Math.floor(((seed = (seed * 48271) % 2147483647) / 2147483647) * below)

/**
 * A disk that keeps for certain only what it was asked to: the content of each file at its last sync, and the names in a
 * folder at the last sync of that. Files are told apart by their numbers, which a link of each keeps from being given anew.
 */
class Disk {
  private content = new Map<bigint, Buffer>()
  private names = new Map<string, bigint>()

  constructor(
    private readonly folder: string,
    private readonly links: string,
  ) {
    fs.mkdirSync(links)
    this.keep(folder)
    for (const name of this.names.keys()) this.keep(path.join(folder, name))
  }

  private present(): Map<string, bigint> {
    const names = fs.readdirSync(this.folder)
    const present = new Map(names.map((name) => [name, inoOf(path.join(this.folder, name))]))
    for (const [name, ino] of present) {
      const link = path.join(this.links, String(ino))
      if (!fs.existsSync(link)) fs.linkSync(path.join(this.folder, name), link)
    }
    return present
  }

  keep(file: string): void {
    const present = this.present()
    if (file === this.folder) this.names = present
    else this.content.set(inoOf(file), fs.readFileSync(file))
  }

  /** What may be left when the power goes now. */
  cut(to: string): void {
    fs.rmSync(to, { recursive: true, force: true })
    fs.mkdirSync(to)
    const present = this.present()
    for (const name of new Set([...this.names.keys(), ...present.keys()])) {
      const ino = (random(2) ? present : this.names).get(name)
      if (ino) this.leave(ino, path.join(to, name))
    }
  }

  private leave(ino: bigint, to: string): void {
    const link = path.join(this.links, String(ino))
    const written = fs.readFileSync(link)
    const kept = this.content.get(ino) ?? Buffer.alloc(0)
    if (written.equals(kept)) return fs.linkSync(link, to)
    const what = random(3)
    if (what === 0) return fs.writeFileSync(to, kept)
    for (let at = 0; at < written.length; at += BLOCK) {
      const [block, old] = [written, kept].map((bytes) => bytes.subarray(at, at + BLOCK)) as [Buffer, Buffer]
      // The blocks of a file reach the disk in any order, or only its new length does.
      if (!block.equals(old) && (what === 1 || random(2))) old.copy(block.fill(0))
    }
    fs.writeFileSync(to, written)
  }
}

test('a power cut at any moment leaves every change that was reported as stored', async () => {
  root.put('rows/index.json', JSON.stringify({ v: 1, data: [LARGE] }, null, 2))
  const folder = root.at('rows')
  const disk = new Disk(folder, root.at('links'))
  const table = new Table<Row>('rows', {
    key: ({ id }) => id,
    isRow: (value): value is Row => isRecord(value),
  })
  const stateOf = (rows: readonly unknown[]) =>
    (rows as Row[]).map((row) => `${row.id}:${row.id === LARGE.id ? '' : row.text.length}`).join()
  const states = [stateOf(table.rows())]
  let reported = 0
  const found: { reported: number; state: number; lost: boolean }[] = []
  const maybeCut = () => {
    if (random(3) > 0) return
    disk.cut(root.at('cut'))
    const { records, lost } = readRecordFile(root.at('cut/index.json'))
    found.push({ reported, state: states.lastIndexOf(stateOf(records)), lost })
  }

  const { open, rename, rm } = fs.promises
  vi.spyOn(fs.promises, 'open').mockImplementation(async (...args) => {
    const handle = await open(...args)
    // A scanner wants a look at it.
    if (String(args[0]).endsWith('.changes') && random(6) === 0)
      vi.spyOn(handle, 'utimes').mockRejectedValueOnce(Object.assign(new Error('EBUSY'), { code: 'EBUSY' }))
    const after = (name: 'write' | 'writev' | 'truncate' | 'sync', then: () => void) => {
      const call = handle[name].bind(handle) as (...args: unknown[]) => Promise<unknown>
      const next = async (...args: unknown[]) => {
        const result = await call(...args)
        then()
        maybeCut()
        return result
      }
      Object.assign(handle, { [name]: next } as Partial<FileHandle>)
    }
    // Windows syncs no folder: there names go with their files.
    if (args[0] === folder) handle.sync = () => Promise.resolve()
    for (const name of ['write', 'writev', 'truncate'] as const) after(name, () => {})
    after('sync', () => disk.keep(String(args[0])))
    return handle
  })
  vi.spyOn(fs.promises, 'rename').mockImplementation((...args) => rename(...args).then(maybeCut))
  vi.spyOn(fs.promises, 'rm').mockImplementation((...args) => rm(...args).then(maybeCut))

  for (let step = 1; step <= 40; step++) {
    const id = `r${random(9)}`
    if (random(5) === 0) table.remove((row) => row.id === id)
    // No two states look the same.
    table.put({ id: 'step', text: 'x'.repeat(step) })
    if (random(2)) table.put({ id, text: 'x'.repeat(random(9000)) })
    states.push(stateOf(table.rows()))
    if (random(4) === 0) continue
    await tableSaves.saved()
    reported = states.length - 1
    if (random(6) === 0) await table.fold()
  }
  expect(found.filter(({ reported, state, lost }) => state < reported || lost)).toEqual([])
  expect(found.length).toBeGreaterThan(20)
}, 120_000)
