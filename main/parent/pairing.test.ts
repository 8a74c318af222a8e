/*
 * Plays pairing, renewing and unlinking through against a service and a Windows protection that
 * the test bed controls, and compares what the caller is told, what the service was asked and what
 * parent-link.json holds. A further `bed.start()` works on the same files, so it shows what
 * outlives the application. `phones.trouble` makes one path of the service fail or wait, and
 * `bed.windows.set` does so for the protection. `bed.asked()` tells what was requested since its
 * last call, so a call whose result is dropped starts the count afresh. `pass` moves the clock by
 * seconds, and `until` waits for work in the background.
 */
import fs from 'node:fs'
import { expect, test, vi } from 'vitest'
import { startRedirect } from '../../test/services/redirect'
import { openParentBed, pass, until } from './testBed'

// Vitest lifts this call above the imports, so the factory has to load its helper itself instead
// of using an imported name.
vi.mock('electron', async (original) =>
  (await import('../testing/testPage')).withPage(original as () => Promise<unknown>),
)

const linkFile = 'parent-link.json'

test('a computer pairs, keeps its pairing over a start, and sends nothing after it was unlinked', async () => {
  const bed = await openParentBed()
  const { phones } = bed
  let run = await bed.start()
  run.startParentLink()
  await pass(600)
  expect(run.parentStatus()).toMatchObject({ linked: false, parents: [], inbox: [], lastPullAt: 0 })
  expect(bed.asked()).toEqual([])

  // Two characters repeated 20 times make 40. The request carries the first 32, while `saveLink`
  // gets the uncut name, so the file and the status hold all 40.
  const name = '小满'.repeat(20)
  const reply = await run.generatePairCode(name)
  expect(reply).toMatchObject({ ok: true, code: phones.code, ttlSec: 600 })
  expect(phones.requests[0]!.json).toMatchObject({ studentName: name.slice(0, 32) })
  expect(run.events('parent:changed')).toHaveLength(1)
  await until(() => run.parentStatus().lastPullAt)

  // The parent who has just typed the code shows up within seconds.
  phones.type(phones.code, '妈妈')
  // Drops the requests made so far. The count below then covers 3 + 44 seconds and finds one poll,
  // the quick one that discovers the parent. After it the pace is 45 seconds: 44 bring nothing,
  // and one more brings the next poll.
  bed.asked()
  await pass(3)
  await until(() => run.parentStatus().parents.length)
  expect(run.events('parent:changed')).toHaveLength(3)
  await pass(44)
  expect(bed.asked()).toEqual(['/filepull'])
  const { lastPullAt } = run.parentStatus()
  await pass(1)
  await until(() => run.parentStatus().lastPullAt > lastPullAt)

  const onDisk = fs.readFileSync(bed.at(linkFile), 'utf8')
  expect(JSON.parse(onDisk)).toMatchObject({
    studentName: name,
    linkToken: expect.stringMatching(/^dpapi:/) as string,
  })
  // The parents are empty although one is bound, because they are known from polls alone and this
  // start has made none. Name and machine code come from the file.
  run = await bed.start()
  expect(run.parentStatus()).toMatchObject({ linked: true, studentName: name, parents: [] })
  expect(run.parentStatus().machineCode).toBe(fs.readFileSync(bed.at('device-id'), 'utf8'))
  // Opened once, not at every look.
  expect(bed.windows.runs()).toEqual(['protect', 'unprotect'])

  expect(await run.unlinkParent()).toMatchObject({ linked: false, machineCode: '' })
  expect(phones.parents).toEqual([])
  run.startParentLink()
  bed.asked()
  await pass(600)
  bed.put('photo.jpg', 'x')
  // The first call answers with a status instead of a refusal, since unlinking an unpaired
  // computer simply clears again. That is why the comparison starts at the second reply.
  const replies = await Promise.all([
    run.unlinkParent(),
    run.ackFile(1, 'printed'),
    run.sendToParent(bed.at('photo.jpg'), ''),
    run.pushParentSummary({} as never),
    run.pushWeeklyReview('周报'),
    run.pushParentPhoto({ day: '2026-01-05', dataB64: 'eA==' } as never),
  ])
  expect(replies.slice(1).map((each) => 'error' in each && each.error)).toEqual([
    '还没有绑定家长小程序',
    '还没有绑定家长小程序，请先在设置页生成配对码',
    ...Array<string>(3).fill('还没有绑定家长小程序'),
  ])
  expect(bed.asked()).toEqual([])
  expect((await bed.start()).parentStatus().linked).toBe(false)
})

test('offline, unlinking leaves everything as it was and says why', async () => {
  const bed = await openParentBed()
  const run = await bed.start()
  await run.generatePairCode('')
  // The first failure is a broken connection, the second an answer that arrives and says no. In
  // both cases `unlinkParent` returns before `clearLink`, so memory and file keep the pairing and
  // the next start still finds it.
  bed.phones.trouble['/clientunbind'] = 'cut'
  expect(await run.unlinkParent()).toMatchObject({ linked: true, error: '连不上家长服务，请检查联网状态' })
  bed.phones.trouble['/clientunbind'] = { status: 200, text: '{"ok":false}' }
  expect(await run.unlinkParent()).toMatchObject({
    linked: true,
    error: '家长服务没有处理成功，请稍后再试',
  })
  expect((await bed.start()).parentStatus().linked).toBe(true)
})

test('a poll that learns of the end before the unlinking has its answer makes no failure of it', async () => {
  const bed = await openParentBed()
  const { phones } = bed
  const run = await bed.start()
  await run.generatePairCode('')
  await until(() => run.parentStatus().lastPullAt)
  // The service has ended the pairing but its answer stays out for good. The quick poll within the
  // next 3 seconds learns of the void token and clears the link, which also breaks off the waiting
  // request. `unlinkParent` then finds no link any more and goes on as after a success; an `error`
  // in the reply would fail the comparison.
  phones.trouble['/clientunbind'] = new Promise(() => {})
  bed.asked()
  const unlinking = run.unlinkParent()
  await until(() => phones.requests.length)
  await pass(3)
  expect(await unlinking).toEqual({ ...run.parentStatus(), linked: false })
})

test('without an address, or a usable answer, there is no code and the old pairing stays', async () => {
  const bed = await openParentBed()
  const run = await bed.start()
  await run.generatePairCode('')
  const before = fs.readFileSync(bed.at(linkFile), 'utf8')
  // A code without a token can't be used, so nothing is saved. The answer did arrive on the first
  // try, so the message carries no warning about the old pairing.
  bed.phones.trouble['/paircode'] = { status: 200, text: '{"ok":true,"code":"123456"}' }
  expect(await run.generatePairCode('')).toEqual({ ok: false, error: '生成配对码失败，请稍后再试' })
  // A failure with status 500 leaves open whether the token was already replaced. `pair` asks once
  // more, fails again and, as a link exists, adds the sentence that the old pairing may have
  // ended.
  bed.phones.trouble['/paircode'] = { status: 500, text: '<html>' }
  expect(await run.generatePairCode('')).toEqual({
    ok: false,
    error: expect.stringMatching(/^家长服务暂时不可用，请稍后再试。原来的绑定可能已经失效/) as string,
  })
  // With these addresses the request can't have reached the service, so `pair` gives up without a
  // second try and without the warning.
  for (const address of ['', 'parents.example/parentapp']) {
    vi.stubEnv('PARENT_API_BASE', address)
    expect(await run.generatePairCode('')).toEqual({ ok: false, error: '连不上家长服务，请检查联网状态' })
  }
  expect(fs.readFileSync(bed.at(linkFile), 'utf8')).toBe(before)
})

test('a second parent shows up within seconds too, although the first is there at every look', async () => {
  const bed = await openParentBed()
  const { phones } = bed
  const run = await bed.start()
  run.startParentLink()
  // One look at the quick pace: the time of the last poll is noted before the clock moves, so an
  // earlier poll can't pass for the new one.
  const looked = async () => {
    const { lastPullAt } = run.parentStatus()
    await pass(3)
    await until(() => run.parentStatus().lastPullAt > lastPullAt)
  }
  for (const who of ['妈妈', '爸爸']) {
    await run.generatePairCode('')
    // In the second round the first parent is in all three answers. If that were taken for the
    // awaited parent, the pace would drop to 45 seconds and the 3 seconds of the next look would
    // bring no poll.
    for (let look = 0; look < 3; look++) await looked()
    phones.type(phones.code, who)
    await looked()
    expect(run.parentStatus().parents.at(-1)).toMatchObject({ who })
  }
})

test('a redirect gets no token, and the parents stay bound', async () => {
  const bed = await openParentBed()
  const run = await bed.start()
  await run.generatePairCode('')
  const { url, reached } = await startRedirect()
  vi.stubEnv('PARENT_API_BASE', url)
  // The `$` matters: it rules out the sentence about a lost pairing that `mayHaveEnded` would
  // append.
  const error = expect.stringMatching(/^连接失败：服务要把内容转给另一个网址.*检查服务地址$/) as string
  for (const reply of [await run.generatePairCode(''), await run.pushWeeklyReview('好')]) {
    expect(reply).toEqual({ ok: false, error })
  }
  expect(reached()).toEqual([true, false])
})

test('a lost answer to a request for another code leaves the parents bound', async () => {
  const bed = await openParentBed()
  const { phones } = bed
  const run = await bed.start()
  // The first pairing has nothing to lose.
  phones.trouble['/paircode'] = { status: 502, text: '<html>' }
  expect(await run.generatePairCode('')).toEqual({ ok: false, error: '家长服务暂时不可用，请稍后再试' })
  delete phones.trouble['/paircode']
  await run.generatePairCode('')
  // The service has replaced the token, but the answer that held it is gone. `pair` asks again,
  // and the code it returns must be the service's latest. The review then shows that the token
  // saved with it is accepted.
  phones.trouble['/paircode'] = 'lost'
  expect(await run.generatePairCode('')).toMatchObject({ ok: true, code: phones.code })
  expect(await run.pushWeeklyReview('周报')).toEqual({ ok: true })
})

test('what is on its way while another code is asked for arrives, once, and the pairing stays', async () => {
  const bed = await openParentBed()
  const { phones } = bed
  const run = await bed.start()
  await run.generatePairCode('')
  await until(() => run.parentStatus().lastPullAt)
  bed.put('photo.jpg', Buffer.alloc(200_000, '作业'))
  // Both are replaced when the promises below are created, since a promise runs its function at
  // once. They let the test decide when the chunk and the new code are answered.
  let [goOn, answer] = [() => {}, () => {}]
  phones.trouble['/chunk'] = new Promise((resolve) => (goOn = resolve))
  const sending = run.sendToParent(bed.at('photo.jpg'), '')
  await until(() => phones.requests.some(({ path }) => path.endsWith('/chunk')))
  // The old token is void, and the new one is not here yet.
  phones.trouble['/paircode'] = new Promise((resolve) => (answer = resolve))
  const { code } = phones
  const pairing = run.generatePairCode('')
  // A changed code shows that the service has handled the request, so the old token is void from
  // here on although the computer has not heard of it.
  await until(() => phones.code !== code)
  // Removed before the waiting chunk is let go, so that its repetition under the new token isn't
  // held up as well.
  delete phones.trouble['/chunk']
  goOn()
  bed.asked()
  await pass(3)
  // Two refusals that name the token must be logged before the new one arrives. Without this wait
  // the answer could come first, and nothing would show that a refusal during a renewal leaves the
  // pairing alone.
  await until(() => bed.logged.filter((line) => line.includes('令牌')).length === 2)
  answer()
  expect(await pairing).toMatchObject({ ok: true })
  expect(await sending).toEqual({ ok: true })
  // One upload of the full length: the repetition neither doubled the file nor lost a part of it.
  expect(phones.uploads.map(({ body }) => body.length)).toEqual([200_000])
  expect(run.parentStatus().linked).toBe(true)
})

test('codes asked for at the same time leave the pairing that holds', async () => {
  const bed = await openParentBed()
  const run = await bed.start()
  // `inOrder` lets the second request begin after the first has been saved, so the last reply
  // holds the valid code. The refusal below concerns the file and not the pairing, so the stored
  // token is the valid one too.
  const replies = await Promise.all([run.generatePairCode(''), run.generatePairCode('')])
  expect(replies.at(-1)).toMatchObject({ code: bed.phones.code })
  expect(await run.ackFile(1, 'printed')).toEqual({ ok: false, error: '没有这个文件' })
})

test.each([
  { what: 'a token in clear is protected', behaviour: 'work', stays: false },
  { what: 'a token that can’t be protected stays as it was', behaviour: 'fail', stays: true },
] as const)('after an update $what, and the computer paired', async ({ behaviour, stays }) => {
  const bed = await openParentBed()
  const old = JSON.stringify(bed.phones.firstLink)
  bed.put(linkFile, old)
  bed.windows.set({ behaviour })
  // The first round reads the token in clear, the second whatever the first has left: a protected
  // token, or the same clear one.
  for (let i = 0; i < 2; i++) {
    const run = await bed.start()
    expect(run.parentStatus()).toMatchObject({ linked: true, studentName: '小满' })
    expect(await run.pushWeeklyReview('周报')).toEqual({ ok: true })
    // `loadLink` doesn't wait for the protected token to be written, so the file changes some time
    // after the start.
    if (!stays) await until(() => fs.readFileSync(bed.at(linkFile), 'utf8') !== old)
  }
  const now = fs.readFileSync(bed.at(linkFile), 'utf8')
  expect(now === old).toBe(stays)
  expect(now.includes(bed.phones.firstLink.linkToken)).toBe(stays)
})

test('where the new token can’t be kept, the pupil is told at once, and the pairing of before stays', async () => {
  const bed = await openParentBed()
  let run = await bed.start()
  await run.generatePairCode('')
  const before = fs.readFileSync(bed.at(linkFile), 'utf8')
  // The present token is stored, so `canRenewLink` first has a sample protected. Whether that
  // fails or gets no answer, the refusal comes before `/paircode` is asked, and the service has no
  // reason to void the old token.
  for (const behaviour of ['fail', 'hang'] as const) {
    bed.windows.set({ behaviour })
    bed.asked()
    const error = expect.stringContaining('不能安全地保存和家长的绑定，没有生成配对码') as string
    expect(await run.generatePairCode('')).toEqual({ ok: false, error })
    expect(bed.asked()).not.toContain('/paircode')
    expect(run.parentStatus().linked).toBe(true)
  }
  expect(fs.readFileSync(bed.at(linkFile), 'utf8')).toBe(before)

  // One slow moment costs no later pairing.
  bed.windows.set({ behaviour: 'work' })
  expect(await run.generatePairCode('')).toMatchObject({ ok: true })
  run = await bed.start()
  expect(run.parentStatus().linked).toBe(true)
  expect(await run.pushWeeklyReview('周报')).toEqual({ ok: true })
})

test.each(['nobody', 'a parent'])(
  'where Windows protects nothing, a computer of %s pairs until the application ends',
  async (before) => {
    const bed = await openParentBed()
    const { phones } = bed
    if (before === 'a parent') {
      await (await bed.start()).generatePairCode('')
      phones.type(phones.code, '妈妈')
    }
    bed.windows.set({ behaviour: 'fail' })
    const run = await bed.start()
    // Makes the stored token fail to open before the pairing. With no open token there is nothing
    // that `canRenewLink` must preserve, so a new pairing may replace it even though it can't be
    // stored.
    run.parentStatus()
    // The second one takes the place of one that has expired.
    for (let i = 0; i < 2; i++) {
      expect(await run.generatePairCode('')).toMatchObject({ ok: true, code: phones.code })
      expect(run.parentStatus()).toMatchObject({ linked: true, unkept: true })
      expect(await run.pushWeeklyReview('周报')).toEqual({ ok: true })
    }
    expect(phones.parents).toHaveLength(before === 'a parent' ? 1 : 0)
    // The flag `a+` creates a missing file instead of raising. Where nobody was paired there may
    // be no file; where a parent was, the old one has been emptied.
    expect(fs.readFileSync(bed.at(linkFile), { encoding: 'utf8', flag: 'a+' })).toBe('')
    expect((await bed.start()).parentStatus().linked).toBe(false)
  },
)

test.each(['kept', 'unlinked meanwhile'])(
  'a pairing that is %s is stored once Windows protects again, or never',
  async (fate) => {
    const bed = await openParentBed()
    bed.windows.set({ behaviour: 'fail' })
    const run = await bed.start()
    expect(await run.generatePairCode('小满')).toMatchObject({ ok: true })
    await until(() => run.parentStatus().lastPullAt)
    // Counts the runs of the protection while the clock moves a second at a time. Run 1 belongs to
    // the pairing, run 2 comes after a pause of 60 seconds, and run 3 after a further 120, since
    // `keepLater` doubles the pause.
    const tries = (count: number) =>
      until(() => {
        vi.advanceTimersByTime(1000)
        return bed.windows.runs().length === count
      })
    await tries(2)
    const stored = () => fs.readFileSync(bed.at(linkFile), { encoding: 'utf8', flag: 'a+' })
    expect([run.parentStatus().unkept, stored()]).toEqual([true, ''])
    bed.windows.set({ behaviour: 'work' })
    await tries(3)
    if (fate === 'kept') {
      await until(() => !run.parentStatus().unkept)
      expect(run.events('parent:changed').length).toBeGreaterThan(1)
    } else {
      // Read before unlinking, because the link is gone afterwards. Once this token has a cipher
      // and the queued writes are done, `store` has had its chance to write. The file stays empty
      // because the token is no longer that of the current link.
      const token = bed.phones.requests.at(-1)!.query.get('linkToken')!
      await run.unlinkParent()
      const { cipherOf } = await import('../settings/secureStore')
      await until(() => cipherOf(token))
      await (await import('../base/inLine')).linesDone()
      expect(stored()).toBe('')
    }
    const next = await bed.start()
    expect(next.parentStatus().linked).toBe(fate === 'kept')
    if (fate === 'kept') expect(await next.pushWeeklyReview('周报')).toEqual({ ok: true })
  },
)

test('a token that can’t be stored after all is told of, and no void one stays behind', async () => {
  const bed = await openParentBed()
  const run = await bed.start()
  await run.generatePairCode('')
  const full = Object.assign(new Error('ENOSPC: no space left on device, open'), { code: 'ENOSPC' })
  // The protection works, so `canRenewLink` agrees and the service replaces the token; what fails
  // is the writing. Emptying the old file uses `truncateSync`, which this replacement doesn't
  // touch.
  vi.spyOn(fs.promises, 'open').mockRejectedValue(full)
  expect(await run.generatePairCode('')).toMatchObject({ ok: true })
  expect(run.parentStatus()).toMatchObject({ linked: true, unkept: true })
  await until(() => fs.readFileSync(bed.at(linkFile), 'utf8') === '')
})

test('while Windows has not opened the token the computer is paired, and says why it sends nothing', async () => {
  const bed = await openParentBed()
  await (await bed.start()).generatePairCode('小满')
  const run = await bed.start()
  bed.windows.set({ behaviour: 'fail' })
  // Name and state come from `shut`, which `openLink` fills when the token can't be opened for
  // now.
  expect(run.parentStatus()).toMatchObject({ linked: true, studentName: '小满', parents: [], lastPullAt: 0 })
  bed.put('photo.jpg', 'x')
  bed.asked()
  const replies = [
    await run.sendToParent(bed.at('photo.jpg'), ''),
    await run.pushParentSummary({} as never),
    await run.pushWeeklyReview('周报'),
    await run.unlinkParent(),
  ]
  for (const reply of replies)
    expect(reply).toMatchObject({ error: expect.stringContaining('还没能打开保存好的家长绑定') as string })
  expect([bed.asked(), run.parentStatus().linked]).toEqual([[], true])

  bed.windows.set({ behaviour: 'work' })
  // `link` stayed undefined while the token was shut, so the next call reads the file again and
  // finds the token opened, without a restart.
  await (await import('../settings/secureStore')).openLeft()
  expect(await run.sendToParent(bed.at('photo.jpg'), '')).toEqual({ ok: true })
  expect(await run.unlinkParent()).toMatchObject({ linked: false })
})

test('a token of another Windows user is no pairing', async () => {
  const bed = await openParentBed()
  await (await bed.start()).generatePairCode('')
  const run = await bed.start()
  bed.windows.set({ behaviour: 'fail' })
  expect(run.parentStatus().linked).toBe(true)
  // Now the protection works but refuses this user. `openLink` then answers null instead of
  // undefined, so the link no longer counts as shut and the computer as unpaired.
  bed.windows.set({ behaviour: 'work', user: 'papa' })
  await (await import('../settings/secureStore')).openLeft()
  expect(run.parentStatus().linked).toBe(false)
  expect(await run.pushWeeklyReview('周报')).toEqual({ ok: false, error: '还没有绑定家长小程序' })
})

// The empty file is what unlinking leaves behind. The others have no token text, no machine code,
// no object or no end.
test.each(['', '{"machineCode":"a","linkToken":""}', '{"linkToken":"t"}', '[]', '{"machineCode":"a"'])(
  'the file «%s» is no pairing',
  async (content) => {
    const bed = await openParentBed()
    bed.put(linkFile, content)
    expect((await bed.start()).parentStatus().linked).toBe(false)
  },
)
