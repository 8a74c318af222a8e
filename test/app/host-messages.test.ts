/*
 * Tests the bridge between page and main process: what values survive the trip, how errors and
 * events travel, who may use it, and what still gets through while a page unloads. Calls go from
 * the page to handlers in the main process, and the notes collected there show what arrived and in
 * which order. The tests share one application and one page. The last test quits that application,
 * so it has to stay last.
 */
import type { Page } from 'playwright-core'
import { beforeAll, describe, expect, test } from 'vitest'
import { launchHostApp, notesOf, run as runIn } from '../fixtures/host-app/drive'
import { until, type Application } from './harness'

let app: Application
let page: Page
beforeAll(async () => {
  app = await launchHostApp()
  page = await app.page()
})
const run = (code: string, ...args: unknown[]) => runIn(page, code, ...args)

describe('values between page and main process', () => {
  test('arrive as they were sent, in both directions', async () => {
    const seen = await page.evaluate(async () => {
      const bytes = new Uint8Array([0, 1, 255])
      // Values that plain JSON would lose or change. The part is a view of two bytes on a buffer
      // of four, and the computed "__proto__" is an own key, where the plain spelling would set
      // the prototype.
      const sent = {
        absent: undefined,
        none: null,
        numbers: [NaN, -0, Infinity, 1.5],
        date: new Date(86_400_000),
        bytes,
        part: new Uint8Array([9, 8, 7, 6]).subarray(1, 3),
        buffer: bytes.buffer,
        samples: new Float32Array([0.5, -1]),
        text: '题目\u0000\ud83d\ude00',
        $: 'a name that the transport uses itself',
        ['__proto__']: 1,
      }
      // The undefined and null behind the object must come back as two arguments of their own.
      const [back, ...others] = (await window.bridge.invoke('echo', sent, undefined, null)) as [
        typeof sent,
        ...unknown[],
      ]
      // The tag names the real type, so a typed array that came back as a plain object or list
      // would show.
      const kinds = Object.entries(back).map(([key, value]) => [key, Object.prototype.toString.call(value)])
      // The part returns with a buffer of exactly its own two bytes, so "whole" is 2 and not 4.
      // Object.is is needed because -0 prints as "0".
      return {
        kinds: Object.fromEntries(kinds) as Record<string, string>,
        others: [others.length, others[0], others[1]],
        hasAbsent: 'absent' in back,
        numbers: back.numbers.map((number) => (Object.is(number, -0) ? '-0' : String(number))),
        date: back.date.getTime(),
        bytes: [...back.bytes, ...back.part, ...new Uint8Array(back.buffer), ...back.samples],
        whole: back.part.buffer.byteLength,
        text: back.text === sent.text && back.$ === sent.$,
      }
    })
    expect(seen).toEqual({
      kinds: expect.objectContaining({
        absent: '[object Undefined]',
        none: '[object Null]',
        date: '[object Date]',
        bytes: '[object Uint8Array]',
        buffer: '[object ArrayBuffer]',
        samples: '[object Float32Array]',
      }) as object,
      others: [2, undefined, null],
      hasAbsent: true,
      numbers: ['NaN', '-0', 'Infinity', '1.5'],
      date: 86_400_000,
      bytes: [0, 1, 255, 8, 7, 0, 1, 255, 0.5, -1],
      whole: 2,
      text: true,
    })
  })

  test('a handler sees which arguments were left out', async () => {
    // A key whose value is undefined must still be there, which only the "in" test can tell from a
    // missing key.
    expect(
      await run('return [args.length, "a" in args[0], args[0].a === undefined]', { a: undefined }),
    ).toEqual([1, true, true])
    expect(await run('return args.length')).toBe(0)
  })

  test('failures carry their channel and message', async () => {
    // Success and failure both end as a string, so a call that wrongly succeeds shows its result
    // in the comparison.
    const failure = (channel: string, ...args: unknown[]) =>
      page.evaluate(
        ([name, values]) =>
          window.bridge.invoke(name, ...values).then(String, (error: Error) => error.message),
        [channel, args] as const,
      )
    expect(await failure('run', 'throw new Error("找不到这份作业")')).toBe(
      "Error invoking remote method 'run': Error: 找不到这份作业",
    )
    // A function cannot be cloned, so the handler succeeds but its result cannot be sent.
    expect(await failure('run', 'return () => 1')).toBe(
      "Error invoking remote method 'run': Error: An object could not be cloned.",
    )
    expect(await failure('nobody')).toBe(
      "Error invoking remote method 'nobody': Error: No handler registered for 'nobody'",
    )
  })

  test('events reach each subscription until it ends', async () => {
    const heard = await page.evaluate(async () => {
      const calls: unknown[][] = []
      const add = (...values: unknown[]) => calls.push(values)
      // The same function is added twice and counts as two subscriptions, so the first message is
      // heard twice.
      const endFirst = window.bridge.on('news', add)
      window.bridge.on('news', add)
      const send = (n: number) =>
        window.bridge.invoke('run', 'event.sender.send("news", args[0], undefined)', n)
      await send(1)
      endFirst()
      // Ending a subscription again must do nothing; in particular it must not take away the
      // second one, which holds the same function.
      endFirst()
      // Nothing waits for the event itself: it has to be heard before the call that caused it
      // resolves.
      await send(2)
      return calls
    })
    expect(heard).toEqual([
      [1, undefined],
      [1, undefined],
      [2, undefined],
    ])
  })

  test('a synchronous request comes after all that was sent before it, however big', async () => {
    const answer = await page.evaluate(() => {
      window.bridge.send('note', 'big', new Uint8Array(5_000_000).length, 'x'.repeat(3_000_000).length)
      // The small message behind the large one must not overtake it.
      for (const size of [10, 3_000_000, 10]) window.bridge.send('note', 'text', 'x'.repeat(size))
      return window.bridge.sendSync('note', 'last', new Uint8Array([1, 2]))
    })
    expect(answer).toEqual(['last', expect.anything()])
    // Read without waiting, because the synchronous answer means that everything sent earlier has
    // been handled.
    const notes = notesOf(app).slice(-5)
    // Lengths of the printed values: 5000000 has 7 digits. The bytes of the last note are a plain
    // object by now, printed as "[object Object]" with 15 characters.
    expect(notes.map(([word, text]) => [word, String(text).length])).toEqual([
      ['big', 7],
      ['text', 10],
      ['text', 3_000_000],
      ['text', 10],
      ['last', 15],
    ])
  })
})

describe('only the window itself has the bridge', () => {
  test('a page below it neither finds nor imitates it', async () => {
    const found = await page.evaluate(async () => {
      const frame = document.createElement('iframe')
      // Scripts are allowed but not the same origin, so the frame runs with an opaque origin of
      // its own.
      frame.sandbox.add('allow-scripts')
      // The socket and the held script are the two ways in; both are tried with what such a page can know.
      frame.srcdoc = `<script>
        function askHost(_question) { let answer; debugger; return answer }
        const question = { secret: '', document: 'x', sent: 0, earlier: [], channel: 'note', text: 'j["stolen"]', bytes: [] }
        const socket = new WebSocket('ws://app.localhost/.bridge/x.y')
        socket.onopen = () => socket.send('["send",null,"note",0,0]\\nj["stolen"]')
        socket.onclose = async () => parent.postMessage({
          bridge: typeof bridge, host: typeof __host, answer: String(askHost(JSON.stringify(question))),
          file: await fetch('http://app.localhost' + ${JSON.stringify(location.pathname)}).then((r) => r.status, () => 'refused'),
        }, '*')
      </script>`
      // Listening starts before the frame is added, so its message cannot be missed. The frame
      // reports once its socket has closed, when that attempt is over.
      const answer = new Promise((resolve) =>
        addEventListener('message', ({ data }) => resolve(data), { once: true }),
      )
      document.body.append(frame)
      return answer
    })
    // Nothing fills in the answer at the debugger statement, so the function returns the undefined
    // it started with.
    expect(found).toEqual({ bridge: 'undefined', host: 'undefined', answer: 'undefined', file: 'refused' })
    expect(JSON.stringify(notesOf(app))).not.toContain('stolen')
  })

  test('the page itself sees the bridge object and nothing behind it', async () => {
    const seen = await page.evaluate(() => {
      // Reflect.set returns false where an assignment in strict code would throw, so both attempts
      // run through and the lookup afterwards shows whether they changed anything.
      const { bridge } = window
      Reflect.set(window, 'bridge', null)
      Reflect.set(bridge, 'invoke', null)
      return [
        typeof window.bridge.invoke,
        '__host' in window,
        'require' in window,
        document.body.dataset.module,
      ]
    })
    expect(seen).toEqual(['function', false, false, 'ran'])
  })
})

describe('a page that unloads', () => {
  test('still saves in full, and what comes after its reload is another page', async () => {
    // Each character takes three bytes in UTF-8, about 900 kB in all, which must arrive uncut
    // during the unload.
    const unsaved = '存'.repeat(300_000)
    // Marks the moment of navigation in the same list as the page's own notes, so that their order
    // can be compared.
    await run('event.sender.once("did-navigate", () => note("navigated"))')
    await page.evaluate((text) => void (window.unsaved = text), unsaved)
    await page.reload()
    const notes = await until('the new page', () => {
      const all = notesOf(app)
      return all.some(([word]) => word === 'navigated') ? all : null
    })
    const words = notes.map(([word]) => word)
    expect(words.indexOf('beforeunload')).toBeLessThan(words.indexOf('navigated'))
    expect(notes.find(([word]) => word === 'beforeunload')?.[1]).toBe(unsaved)
    // A call from the new document must be tied to the current main frame, not to that of the page
    // before the reload.
    expect(await run('return event.senderFrame === event.sender.mainFrame')).toBe(true)
  })

  test('holds up the end of the application until it has saved', async () => {
    await page.evaluate(() => void (window.unsaved = 'last words'))
    expect(await app.quit()).toBe(0)
    // Notes of hiding are left out, so the expected order does not depend on when they come.
    const notes = notesOf(app).filter(([word]) => word !== 'hidden')
    // The page saves twice, at beforeunload and at pagehide, and both notes must be in before the
    // window counts as closed.
    expect(notes.slice(-7)).toEqual([
      ['before-quit'],
      ['close'],
      ['beforeunload', 'last words'],
      ['pagehide', 'last words'],
      ['closed'],
      ['will-quit'],
      ['quit'],
    ])
  })
})
