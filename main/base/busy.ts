/*
 * Virus scanners and programs that copy files elsewhere hold a file for a moment, often one that was just written, and
 * longer while the computer starts. Such a file says nothing of what it holds: whoever took it for empty would write
 * that over it.
 */

const PAUSE_MS = 250
/** The first pauses: a new file is mostly free again within a tenth of a second. */
const SHORT_PAUSE_MS = 40
const PATIENCE_MS = 30_000
/** Tried at once, with the process standing still in between. */
const ATTEMPTS = 3
const STANDSTILL_MS = 20

/** Another program keeps us from a stored file. The message is for the page. */
export class FileBusy extends Error {
  constructor(
    readonly file: string,
    cause: unknown,
    /** For how long it has been in the way without a pause. */
    private readonly sinceMs = 0,
  ) {
    super('数据文件正被电脑上的别的程序占用（多半是杀毒或同步软件），请稍后再试', { cause })
  }

  /** Nobody waits any longer. */
  isInVain(patienceMs = PATIENCE_MS): boolean {
    return this.sinceMs >= patienceMs
  }
}

/** The last one is what Windows says of a file that a cloud drive has yet to bring. */
const isBusy = (error: unknown): boolean =>
  ['EBUSY', 'EPERM', 'EACCES', 'UNKNOWN'].includes((error as NodeJS.ErrnoException).code ?? '')

interface Hold {
  since: number
  last: number
}
const holds = new Map<string, Hold>()

/** When nobody has asked for a while, what stands in the way now is something new. */
function holdOf(file: string): Hold | undefined {
  const hold = holds.get(file)
  return hold && performance.now() - hold.last < 4 * PAUSE_MS ? hold : undefined
}

function busy(file: string, cause: unknown): FileBusy {
  const last = performance.now()
  const { since } = holdOf(file) ?? { since: last }
  holds.set(file, { since, last })
  return new FileBusy(file, cause, last - since)
}

/**
 * Does something with a stored file; raises `FileBusy` while another program holds it. Nothing else happens in the
 * application during the `attempts`, so there is only one once it is known that they don't help.
 */
export function reach<T>(file: string, action: () => T, attempts = ATTEMPTS): T {
  for (let attempt = holdOf(file) ? attempts : 1; ; attempt++) {
    try {
      const result = action()
      holds.delete(file)
      return result
    } catch (error) {
      if (!isBusy(error)) throw error
      if (attempt >= attempts) throw busy(file, error)
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, STANDSTILL_MS)
    }
  }
}

/** The same for work that takes its time. */
export async function reachLater<T>(file: string, action: () => Promise<T>): Promise<T> {
  try {
    const result = await action()
    holds.delete(file)
    return result
  } catch (error) {
    throw isBusy(error) ? busy(file, error) : error
  }
}

/**
 * Does work that begins with stored files, and begins it anew from time to time while another program holds one of them,
 * for half a minute if nothing else is said. Never put a request to a model in here: it would be paid for each time.
 */
export async function whenFree<T>(work: () => T | Promise<T>, patienceMs = PATIENCE_MS): Promise<T> {
  let refusedAt: number | undefined
  for (;;) {
    try {
      return await work()
    } catch (error) {
      // A file that can be read but not replaced looks newly held at each turn.
      refusedAt ??= performance.now()
      const waitedMs = performance.now() - refusedAt
      if (waitedMs >= patienceMs) throw error
      await pauseAfter(error, patienceMs, Math.max(SHORT_PAUSE_MS, waitedMs / 2))
    }
  }
}

/** Ends when it is time to try again; raises what no waiting helps against. */
export async function pauseAfter(error: unknown, patienceMs?: number, pauseMs = PAUSE_MS): Promise<void> {
  if (!(error instanceof FileBusy) || error.isInVain(patienceMs)) throw error
  await new Promise((resolve) => setTimeout(resolve, Math.min(pauseMs, PAUSE_MS)))
}
