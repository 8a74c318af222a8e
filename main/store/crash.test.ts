import { spawn } from 'node:child_process'
import { once } from 'node:events'
import path from 'node:path'
import { expect, test } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { writeChildScript } from '../../test/childScript'
import { assignment, freshDataRoot, wrongItem } from './fixtures'
import { readRecordFile } from './recordFile'

const root = freshDataRoot()

/** Lets the child write for a moment, kills it, and answers the last change that it reported. */
async function writeUntilKilled(script: string, folder: string, from: number): Promise<number> {
  const child = spawn(process.execPath, [script, folder, String(from)], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  let output = ''
  child.stdout.on('data', (chunk) => (output += String(chunk)))
  // Of the first change in a journal, the kill before may have left half; that is put aside, and logged.
  const reported = () => output.match(/^\d+(?=\n)/gm)?.at(-1)
  while (!reported()) await once(child.stdout, 'data')
  setTimeout(() => child.kill('SIGKILL'), Math.random() * 25)
  await once(child, 'close')
  return Number(reported())
}

test('a process killed in mid-write leaves whole files with every change that it reported', async () => {
  const script = root.at('child.mjs')
  await writeChildScript(path.join(import.meta.dirname, 'crash.child.ts'), script)
  const kills = Array.from({ length: 8 }, async (_, lane) => {
    const name = `user${lane}/assignments/index.json`
    const wrong = `user${lane}/wrongbook/index.json`
    // Every other table is large enough for a journal.
    const description = '题'.repeat(lane % 2 ? 75_000 : 20_000)
    const rows = Array.from({ length: 20 }, (_, i) => assignment(`a${i}`, { description }))
    const leaving = Array.from({ length: 300 }, (_, i) => assignment(`gone${i}`))
    const items = leaving.map(({ id }) => wrongItem(`w-${id}`, { assignmentId: id }))
    root.put(name, JSON.stringify({ v: 1, data: [...rows, ...leaving] }, null, 2))
    root.put(wrong, JSON.stringify({ v: 1, data: items }, null, 2))
    let reported = 0
    for (let round = 0; round < 4; round++) {
      reported = await writeUntilKilled(script, root.at(`user${lane}`), reported)
      JSON.parse(root.read(name))
      const stored = readRecordFile(root.at(name)).records as Assignment[]
      const data = stored.slice(0, rows.length)
      // Whoever is still there has kept what belongs to him, and no more went than was asked for.
      const left = new Set(stored.slice(rows.length).map(({ id }) => id))
      const book = JSON.parse(root.read(wrong)) as { data: WrongItem[] }
      const owners = new Set(book.data.map(({ assignmentId }) => assignmentId))
      expect([...left].filter((id) => !owners.has(id))).toEqual([])
      for (let i = 1; i <= reported; i++) expect(left).not.toContain(`gone${i}`)
      expect(data.map(({ id }) => id)).toEqual(rows.map(({ id }) => id))
      const counts = data.map(({ meta }) => Number(meta.count ?? 0))
      expect(Math.max(...counts)).toBeGreaterThanOrEqual(reported)
      reported = Math.max(...counts)
    }
  })
  await Promise.all(kills)
}, 120_000)
