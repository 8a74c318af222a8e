/*
 * Runs the favourites and the star ledger against real files in a temporary folder, made the data
 * root before a test and deleted after it. Files are planted before the code reads them, and the
 * copies kept of damaged ones are looked up afterwards. Most disk failures come from a folder
 * standing where a file is expected, so the real write path runs into them.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { onDamaged } from '../base/damaged'
import { setDataRoot } from '../base/dataRoot'
import { addFavorite, listFavorites, removeFavorite, renameFavorite, rootTopicOf } from './favorites'
import { rewardGet, rewardRedeem, rewardSettle, rewardSpin } from './rewardStore'

let dir: string
const at = (name: string) => path.join(dir, name)
/**
 * A string is written as it stands, so a test can plant JSON that breaks off; anything else is
 * serialised first.
 */
const put = (name: string, content: unknown) => {
  fs.mkdirSync(path.dirname(at(name)), { recursive: true })
  fs.writeFileSync(at(name), typeof content === 'string' ? content : JSON.stringify(content))
}
/**
 * The end of the copy's name isn't fixed, so the beginning has to find it; undefined when no copy
 * was made.
 */
const asideText = (name: string) => {
  const folder = path.dirname(at(name))
  const aside = fs.readdirSync(folder).find((n) => n.startsWith(`${path.basename(name)}.corrupt-`))
  return aside && fs.readFileSync(path.join(folder, aside), 'utf8')
}

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'ledgers-'))
  setDataRoot(dir)
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  // Stands here and not in the tests, so a test that fails halfway can't leave its fake clock to
  // the next one.
  vi.useRealTimers()
  vi.restoreAllMocks()
  fs.rmSync(dir, { recursive: true, force: true })
})

test('a day is settled once unless forced', async () => {
  await rewardSettle('2026-11-05', 4, false)
  expect((await rewardSettle('2026-11-05', 9, false)).balance).toBe(4)
  // A forced settlement replaces the 4 stars and doesn't add to them: 2.7 is floored to 2, and the
  // balance is 2.
  expect((await rewardSettle('2026-11-05', 2.7, true)).balance).toBe(2)
  await rewardSettle(' 2026-11-03 ', -3, false)
  expect(
    (await rewardSettle('2026-11-5', 4, true)).ledger.days.map(({ day, stars }) => [day, stars]),
  ).toEqual([
    ['2026-11-03', 0],
    ['2026-11-05', 2],
  ])
})

test('stars are spent once, and a prize handed over gives none back', async () => {
  await rewardSettle('2026-11-05', 9, true)
  // 0 and NaN both end as a price of 0, below the least price of 1; the blank prize trims to
  // nothing.
  for (const [cost, prize] of [
    [0, '贴纸'],
    [NaN, '贴纸'],
    [5, ' '],
  ] as const) {
    expect(await rewardSpin(cost, prize)).toMatchObject({ ok: false, error: '抽奖门槛或奖项名称不合法' })
  }
  const { ok, state } = await rewardSpin(5, '看'.repeat(30))
  // 9 earned less 5 spent leaves 4, and the prize is cut from 30 characters to 24.
  expect([ok, state.balance, state.ledger.spins[0]!.prize]).toEqual([true, 4, '看'.repeat(24)])
  expect(await rewardSpin(5, '贴纸')).toMatchObject({ ok: false, error: '星星还不够，再攒一攒吧' })

  const { id } = state.ledger.spins[0]!
  expect((await rewardRedeem(id, true)).ledger.spins[0]!.redeemedAt).toBeGreaterThan(0)
  // Taking the mark back sets redeemedAt to 0 again, so the whole state equals the one right after
  // the spin.
  expect(await rewardRedeem(id, false)).toEqual(state)
  expect(await rewardRedeem('x', true)).toEqual(state)
  // 1 star earned against 5 spent would be -4; the balance stops at 0.
  expect((await rewardSettle('2026-11-05', 1, true)).balance).toBe(0)
})

test('a damaged ledger is kept aside; one that can’t be read or written stays as it is', async () => {
  const text = '{"version":1,"days":[{"day":"2026-11-01","stars":50'
  put('reward/ledger.json', text)
  // Reading alone answers an empty ledger and leaves the file untouched; the copy appears only
  // with the next write.
  expect(rewardGet().balance).toBe(0)
  expect(fs.readFileSync(at('reward/ledger.json'), 'utf8')).toBe(text)
  await rewardSettle('2026-11-05', 4, false)
  expect(asideText('reward/ledger.json')).toBe(text)

  // The write can't open its temporary file where a folder stands. EISDIR isn't answered as a disk
  // fault, so the spin raises it, while the ENOSPC below becomes a refusal.
  fs.mkdirSync(at('reward/ledger.json.tmp'))
  await expect(rewardSettle('2026-11-06', 4, false)).rejects.toThrow('EISDIR')
  await expect(rewardSpin(1, '贴纸')).rejects.toThrow('EISDIR')
  const full = Object.assign(new Error('ENOSPC: no space left on device, open'), { code: 'ENOSPC' })
  vi.spyOn(fs.promises, 'open').mockRejectedValueOnce(full)
  expect(await rewardSpin(1, '贴纸')).toMatchObject({ ok: false, error: '账本写入失败，请检查磁盘空间' })
  expect(rewardGet()).toMatchObject({ balance: 4, ledger: { spins: [] } })

  // A folder in the place of the file stands for one that is locked.
  fs.rmSync(at('reward'), { recursive: true })
  fs.mkdirSync(at('reward/ledger.json'), { recursive: true })
  await expect(rewardSettle('2026-11-06', 4, false)).rejects.toThrow()
  await expect(rewardSpin(1, '贴纸')).rejects.toThrow()
  expect(fs.readdirSync(at('reward'))).toEqual(['ledger.json'])
})

test('an older ledger reads with its prizes still owed', () => {
  // The day 'x', the null and the spin without a prize fall out, so the balance is 9 - 2 = 7 and
  // the cost of 3 isn't charged.
  put('reward/ledger.json', {
    days: [{ day: '2026-01-01', stars: 9 }, { day: 'x', stars: 9 }, null],
    spins: [{ id: 's', at: 5, cost: 2, prize: ' 贴纸 ' }, { cost: 3 }],
  })
  const spin = { id: 's', at: 5, cost: 2, prize: '贴纸', redeemedAt: 0 }
  expect(rewardGet()).toMatchObject({ balance: 7, ledger: { version: 1, spins: [spin] } })
})

test.each([
  ['## 引\n# 牛顿定律 \n## 尾', '牛顿定律'],
  ['- 项\n  ### 浮力', '浮力'],
  ['#没有空格\n文字', ''],
])('the root of %j is %j', (code, name) => {
  expect(rootTopicOf(code)).toBe(name)
})

test('favourites are kept newest first and change one at a time', async () => {
  vi.useFakeTimers({ now: 1000 })
  expect(await addFavorite(' \n')).toBeNull()
  expect(fs.existsSync(at('favorites.json'))).toBe(false)
  const first = (await addFavorite('# 甲'))!
  const second = (await addFavorite('文字', ' 乙 '))!
  vi.setSystemTime(2000)
  const third = (await addFavorite('文字'))!
  expect([first.name, second.name, third.name]).toEqual(['甲', '乙', '未命名导图'])
  // The first two share the time 1000, and the stable sort leaves them in stored order behind the
  // one from 2000.
  expect(listFavorites()).toEqual([third, first, second])
  expect(await renameFavorite(first.id, ' ')).toEqual(first)
  expect(await renameFavorite(first.id, ' 丙 ')).toEqual({ ...first, name: '丙' })
  expect([
    await renameFavorite('x', '丁'),
    await removeFavorite('x'),
    await removeFavorite(second.id),
  ]).toEqual([null, false, true])
  expect(listFavorites().map(({ name }) => name)).toEqual(['未命名导图', '丙'])
})

test('a favourite that could not be stored is no success, and nothing stored is lost', async () => {
  const damaged = vi.fn()
  onDamaged.push(damaged)
  put('favorites.json', '[{"id":"fav-1","na')
  await addFavorite('# 新')
  expect(damaged).toHaveBeenCalledWith(at('favorites.json'), false)
  // The list of listeners is shared by the module, so this one has to go again.
  onDamaged.pop()
  expect(asideText('favorites.json')).toBe('[{"id":"fav-1","na')
  const [kept] = listFavorites()
  // From here on no write can succeed: each change must raise, and the list must still be what was
  // stored before.
  fs.mkdirSync(at('favorites.json.tmp'))
  const failure = 'EISDIR'
  await expect(addFavorite('# 又')).rejects.toThrow(failure)
  await expect(renameFavorite(kept!.id, '改')).rejects.toThrow(failure)
  await expect(removeFavorite(kept!.id)).rejects.toThrow(failure)
  expect(listFavorites()).toEqual([kept])
})
