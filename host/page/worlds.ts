// A page's own scripts and its bridge script live in two worlds that share nothing but the document. Events reach
// both at once and copy what they carry, so functions are called and promises settled through them.
// `joinWorlds` and `installMainWorld` are sent to the page as text: they may use nothing from outside themselves.

type Wrapped = { v?: unknown; f?: number; p?: number; e?: { name: string; message: string } }
/**
 * The `f` of `call` and `drop` is a number that the receiver gave out, the `p` of `done` and
 * `fail` one that the sender gave out. `back` needs no number, since it answers the call that is
 * being dispatched.
 */
type Signal =
  | { k: 'tell'; v: unknown }
  | { k: 'call'; f: number; a: Wrapped[] }
  | { k: 'back'; v: Wrapped }
  | { k: 'done' | 'fail'; p: number; v: Wrapped }
  | { k: 'drop'; f: number }

type AnyFunction = (...args: unknown[]) => unknown
export type Shape = Wrapped | { o: [string, Shape][] }

type Join = {
  tell(value: unknown): void
  describe(value: unknown): Shape
  build(shape: Shape): unknown
}

/**
 * Each world runs this once, with `here` and `there` swapped. `dispatchEvent` returns only after
 * the listeners have run, which is what lets a call across the worlds give its result at once.
 */
export function joinWorlds(here: string, there: string, hear: (value: unknown) => void): Join {
  // Functions of this world that the other may call; each stays until the other sends `drop`.
  const functions = new Map<number, AnyFunction>()
  // Promises of the other world that this one waits for, under the other's numbers.
  const pending = new Map<number, [(value: unknown) => void, (error: unknown) => void]>()
  let last = 0
  let back: Wrapped | undefined

  const say = (detail: Signal) => dispatchEvent(new CustomEvent(there, { detail }))
  const collected = new FinalizationRegistry<number>((f) => say({ k: 'drop', f }))

  const wrapError = (error: unknown): Wrapped =>
    error instanceof Error ? { e: { name: error.name, message: error.message } } : { v: error }

  // Looks only at the value itself: a function inside an object isn't numbered, and makes the copy
  // fail.
  function wrap(value: unknown): Wrapped {
    if (typeof value === 'function') {
      functions.set(++last, value as AnyFunction)
      return { f: last }
    }
    if (value instanceof Promise) {
      const p = ++last
      value.then(
        (result) => say({ k: 'done', p, v: wrap(result) }),
        (error) => say({ k: 'fail', p, v: wrapError(error) }),
      )
      return { p }
    }
    return { v: value }
  }

  // Just the name and message cross over, so a `TypeError` arrives as a plain `Error` with that
  // name.
  const raise = ({ name, message }: { name: string; message: string }) =>
    Object.assign(new Error(message), name === 'Error' ? {} : { name })

  function unwrap({ v, f, p, e }: Wrapped): unknown {
    if (e) return raise(e)
    if (f !== undefined) {
      const call = (...args: unknown[]) => {
        back = undefined
        say({ k: 'call', f, a: args.map(wrap) })
        const result = back as Wrapped | undefined
        // Calls can nest when a function calls back. Cleared here, an inner answer can't pass for
        // that of an outer call which got none.
        back = undefined
        // The other world saw nothing, because something in the arguments can't be copied.
        if (!result) throw new Error('An object could not be cloned.')
        if (result.e) throw raise(result.e)
        return unwrap(result)
      }
      collected.register(call, f)
      return call
    }
    if (p !== undefined) return new Promise((resolve, reject) => pending.set(p, [resolve, reject]))
    return v
  }

  // What the function throws travels back as `e` and is thrown again at the caller; a promise it
  // returns goes back as a number.
  function serve(f: number, args: Wrapped[]): Wrapped {
    try {
      return wrap(functions.get(f)?.(...args.map(unwrap)))
    } catch (error) {
      return wrapError(error)
    }
  }

  addEventListener(here, (event) => {
    const signal = (event as CustomEvent<Signal | null>).detail
    // A detail that couldn't be copied arrives empty.
    if (!signal) return
    switch (signal.k) {
      case 'tell':
        return hear(signal.v)
      case 'call':
        // Must be sent before this listener returns, because the caller reads `back` right after
        // its dispatch.
        say({ k: 'back', v: serve(signal.f, signal.a) })
        return
      case 'back':
        back = signal.v
        return
      case 'done':
      case 'fail':
        pending.get(signal.p)?.[signal.k === 'done' ? 0 : 1](unwrap(signal.v))
        pending.delete(signal.p)
        return
      case 'drop':
        functions.delete(signal.f)
    }
  })

  const isRecord = (value: unknown): value is Record<string, unknown> =>
    typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype

  // Takes plain objects apart so that functions at any depth get numbers: `{ a: { b: fn }, n: 1 }`
  // becomes `{ o: [['a', { o: [['b', { f: 1 }]] }], ['n', { v: 1 }]] }`. Arrays and class
  // instances go whole through `wrap`.
  const describe = (value: unknown): Shape =>
    isRecord(value)
      ? { o: Object.entries(value).map(([key, member]) => [key, describe(member)]) }
      : wrap(value)
  const build = (shape: Shape): unknown =>
    'o' in shape
      ? Object.freeze(Object.fromEntries(shape.o.map(([key, member]) => [key, build(member)])))
      : unwrap(shape)

  return { tell: (v) => void say({ k: 'tell', v }), describe, build }
}

export type Told =
  { hello: true } | { key: string; shape: Shape } | { schemes: string[]; schemeAddress: string }

/** Runs in the page's own world, before its scripts: takes over what the bridge script offers. */
export function installMainWorld(mark: string, join: typeof joinWorlds): void {
  if (window !== window.top) return
  const exposed = new Set<string>()
  const worlds = join(`${mark}-main`, `${mark}-bridge`, (value) => {
    const told = value as Told
    // The first offer of a key stays; defining the fixed property again would throw.
    if ('shape' in told && !exposed.has(told.key)) {
      exposed.add(told.key)
      Object.defineProperty(window, told.key, { value: worlds.build(told.shape), enumerable: true })
    }
    if ('schemes' in told) allowFetch(told.schemes, told.schemeAddress)
  })

  // The browser refuses to fetch from schemes that it doesn't know.
  function allowFetch(schemes: string[], address: string): void {
    const original = window.fetch
    const resolve = (url: string) => {
      const scheme = url.slice(0, url.indexOf(':')).toLowerCase()
      return schemes.includes(scheme) ? address + encodeURIComponent(url) : undefined
    }
    window.fetch = (input, init) => {
      const url = resolve(input instanceof Request ? input.url : String(input))
      return url === undefined ? original(input, init) : original(url, init)
    }
  }

  // Comes last: the answer may arrive during this very dispatch, and its handling needs `worlds`
  // to be set.
  worlds.tell({ hello: true })
}
