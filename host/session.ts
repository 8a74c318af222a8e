// What belongs to a group of windows: which requests pass, and what pages may use.

type RequestDetails = {
  id: number
  url: string
  method: string
  resourceType: string
  referrer: string
  timestamp: number
}
type Filter = { urls: string[] }
type Verdict = { cancel?: boolean }
type BeforeRequest = (details: RequestDetails, answer: (verdict: Verdict) => void) => void
type PermissionHandler = (
  contents: never,
  permission: never,
  answer: (granted: boolean) => void,
  details: never,
) => void

const matcher = ({ urls }: Filter) => {
  const patterns = urls.map((url) => url.split('*').map(escape).join('.*'))
  return new RegExp(`^(${patterns.join('|')})$`)
}
const escape = (text: string) => text.replace(/[.+?^${}()|[\]\\]/g, '\\$&')

export class Session {
  #before: BeforeRequest | undefined
  #urls: RegExp | undefined
  #permissions: PermissionHandler | undefined

  readonly webRequest = {
    /** Takes effect for windows that are created afterwards. */
    onBeforeRequest: (filter: Filter | BeforeRequest | null, listener?: BeforeRequest | null): void => {
      this.#urls = filter && typeof filter === 'object' ? matcher(filter) : undefined
      this.#before = (typeof filter === 'function' ? filter : listener) ?? undefined
    },
  }

  get filters(): boolean {
    return this.#before !== undefined
  }

  blocks(details: RequestDetails): Promise<boolean> {
    const before = this.#before
    if (!before || (this.#urls && !this.#urls.test(details.url))) return Promise.resolve(false)
    return new Promise((resolve) => before(details, ({ cancel }) => resolve(cancel === true)))
  }

  /** Asked once for each kind of access, when a window first loads a page. */
  setPermissionRequestHandler(handler: PermissionHandler | null): void {
    this.#permissions = handler ?? undefined
  }

  allows(contents: unknown, permission: string): Promise<boolean> {
    const handler = this.#permissions
    if (!handler) return Promise.resolve(true)
    return new Promise((resolve) => handler(contents as never, permission as never, resolve, {} as never))
  }
}

const partitions = new Map<string, Session>()

function fromPartition(name: string): Session {
  const known = partitions.get(name) ?? new Session()
  partitions.set(name, known)
  return known
}

/** Partitions have filters of their own here, but share what pages store. */
export const session = {
  fromPartition,
  get defaultSession(): Session {
    return fromPartition('')
  },
}
