import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { build } from 'esbuild'
import { expect, test, vi } from 'vitest'
import { setDataRoot } from '../base/dataRoot'
import { listFavorites } from '../ledgers/favorites'
import { loadOpLog } from '../ledgers/opLog'
import { rewardGet } from '../ledgers/rewardStore'
import { readTokenLog } from '../ledgers/tokenLog'
import { loadChatConversation } from './mainChat'
import { loadCompanionQa } from './questionFiles'

/** Writes to every store in turn, adds to what earlier runs left, and says after each round how far it is. */
const writer = `
import fs from 'node:fs'
import { setDataRoot } from './main/base/dataRoot'
import { loadChatConversation, saveChatConversation } from './main/conversations/mainChat'
import { appendCompanionQa } from './main/conversations/questionFiles'
import { saveImage } from './main/images/images'
import { addFavorite } from './main/ledgers/favorites'
import { recordOp } from './main/ledgers/opLog'
import { rewardGet, rewardSettle } from './main/ledgers/rewardStore'
import { recordToken } from './main/ledgers/tokenLog'
setDataRoot(process.argv[2])
const filler = '很长的回答'.repeat(20000)
const finished = Number(process.argv[3])
const chat = { messages: (loadChatConversation()?.messages ?? []).slice(0, finished) }
async function write(round) {
  chat.messages.push({ id: 'm' + round, role: 'ai', text: round % 5 ? '答' : filler })
  await saveChatConversation(chat)
  await appendCompanionQa({ id: 'w' + round, text: '问' })
  await addFavorite('# 图' + round)
  await recordOp({ action: 'nav.menu', result: 'ok', trigger: 'manual', detail: filler })
  await rewardSettle('2026-01-01', round, true)
  recordToken({ ts: Date.now(), detail: filler })
  await saveImage('data:image/png;base64,' + Buffer.from(filler + round).toString('base64'))
  // Fails once nobody reads any more, so that an interrupted test leaves no writer behind.
  fs.writeSync(1, round + '\\n')
  await write(round + 1)
}
write(finished + 1)`

test('a process killed at any moment leaves every file whole, with all that it had stored', async () => {
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'crash-'))
  const warn = vi.spyOn(console, 'warn')
  try {
    const root = path.join(import.meta.dirname, '../..')
    const script = path.join(dir, 'writer.cjs')
    const alias = { electron: path.join(root, 'host/index.ts') }
    const stdin = { contents: writer, resolveDir: root, loader: 'ts' } as const
    await build({ stdin, alias, bundle: true, platform: 'node', outfile: script })
    const data = path.join(dir, 'data')
    setDataRoot(data)

    let stored = 0
    for (let run = 0; run < 6; run++) {
      stored = await killAfter([script, data, String(stored)], stored + 2, run * 7)
      const counts = [
        loadChatConversation()?.messages.length,
        loadCompanionQa().length,
        listFavorites().length,
        loadOpLog().length,
        rewardGet().balance,
        readTokenLog().length,
      ]
      for (const count of counts) expect(count).toBeGreaterThanOrEqual(stored)
    }
    for (const name of fs.readdirSync(path.join(data, 'images')).filter((n) => n.endsWith('.png'))) {
      const hash = createHash('sha1').update(fs.readFileSync(path.join(data, 'images', name)))
      expect(name).toBe(`${hash.digest('hex').slice(0, 16)}.png`)
    }
    expect(
      fs.readdirSync(data, { recursive: true }).filter((name) => String(name).includes('.corrupt-')),
    ).toEqual([])
    expect(warn).not.toHaveBeenCalled()
  } finally {
    fs.rmSync(dir, { recursive: true, force: true })
  }
}, 120_000)

/** Kills the writer a moment after it has reached a round; answers the last round that it finished. */
function killAfter(args: string[], round: number, ms: number): Promise<number> {
  const child = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] })
  let output = ''
  let dying = false
  child.stdout.setEncoding('utf8').on('data', (text: string) => {
    output += text
    if (dying || lastRound(output) < round) return
    dying = true
    setTimeout(() => child.kill('SIGKILL'), ms)
  })
  return new Promise((resolve) => child.on('close', () => resolve(lastRound(output))))
}

/** The writer may log something, too. */
const lastRound = (output: string) => Number(output.match(/^\d+(?=\n)/gm)?.at(-1) ?? 0)
