/**
 * The frame may store nothing. What its page wants to keep lasts as long as the page is open: the frame's name outlives
 * the page that loads itself anew.
 */

const LONGEST = 1_000_000

class Store {
  [key: string]: unknown
  get length() {
    return Object.keys(this).length
  }
  key(at: number) {
    return Object.keys(this)[at] ?? null
  }
  getItem(key: string) {
    return Object.hasOwn(this, key) ? this[key] : null
  }
  setItem(key: string, value: unknown) {
    this[key] = value
  }
  removeItem(key: string) {
    delete this[key]
  }
  clear() {
    for (const key of Object.keys(this)) delete this[key]
  }
}

if (parent !== window) {
  // Scripts have variables of that name.
  const own = Object.getOwnPropertyDescriptor(window, 'name')!
  let saved = String(own.get?.call(window))
  Object.defineProperty(window, 'name', { value: '', writable: true, configurable: true })
  const stores = { localStorage: new Store(), sessionStorage: new Store() }
  try {
    const kept = JSON.parse(saved) as typeof stores
    Object.assign(stores.localStorage, kept.localStorage)
    Object.assign(stores.sessionStorage, kept.sessionStorage)
  } catch {
    // Opened for the first time.
  }
  const save = () => {
    saved = JSON.stringify(stores)
    own.set?.call(window, saved)
    return true
  }
  for (const [name, store] of Object.entries(stores)) {
    const value = new Proxy(store, {
      set: (_, key: string, written) => {
        const text = String(written)
        if (saved.length + text.length > LONGEST)
          throw new DOMException('The quota has been exceeded.', 'QuotaExceededError')
        Object.defineProperty(store, key, {
          value: text,
          writable: true,
          enumerable: true,
          configurable: true,
        })
        return save()
      },
      deleteProperty: (_, key: string) => Reflect.deleteProperty(store, key) && save(),
    })
    Object.defineProperty(window, name, { value, configurable: true })
  }
}
