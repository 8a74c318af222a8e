import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startParentService, type ParentService } from '../services/parents'
import { launch, until, type Application } from './harness'

let phones: ParentService
beforeAll(async () => (phones = await startParentService()))
afterAll(() => phones.close())

const open = (dataDir?: string) =>
  launch({
    dataDir,
    env: { PARENT_API_BASE: phones.apiBase },
    prepare: async (dir) => {
      if (dataDir) return
      writeFileSync(join(dir, 'device-id'), phones.firstLink.machineCode)
      writeFileSync(join(dir, 'parent-link.json'), JSON.stringify(phones.firstLink))
    },
  })

const statusOf = async (app: Application) =>
  (await app.page()).evaluate(() => window.veskoAPI!.parentStatus!())

test('a file that came before the application was killed is there afterwards, and once', async () => {
  const worksheet = phones.send({ fileName: '第3课:练习?.txt', note: '晚饭前做', body: Buffer.from('1+1') })
  phones.send({ fileName: '很大的.pdf', body: Buffer.from('%PDF'), download: 'stall' })
  const first = await open()
  await until('the second download', () => phones.requests.find(({ path }) => path === '/files/102'))
  await until('the receipt', () => phones.receipts.length)
  first.kill()
  await first.exited
  expect(phones.waiting()).toEqual([102])

  const again = await open(first.dataDir)
  const { linked, parents, inbox } = await until('the parents', async () => {
    const status = await statusOf(again)
    return status.parents.length ? status : undefined
  })
  expect({ linked, parents }).toMatchObject({ linked: true, parents: [{ who: '妈妈' }] })
  expect(inbox).toMatchObject([{ id: worksheet, fileName: '第3课_练习_.txt', note: '晚饭前做' }])
  expect(readFileSync(inbox[0]!.path, 'utf8')).toBe('1+1')
  expect(phones.requests.filter(({ path }) => path === `/files/${worksheet}`)).toHaveLength(1)
  expect(readFileSync(join(again.dataDir, 'logs/main.log'), 'utf8')).not.toContain(phones.firstLink.linkToken)

  const status = await (await again.page()).evaluate(() => window.veskoAPI!.parentUnlink!())
  expect(status).toMatchObject({ linked: false, inbox: [] })
})
