/*
 * Virus scanners and programs that copy files elsewhere hold a file for a moment, often one that was just written, and
 * longer while the computer starts. Such a file says nothing of what it holds: whoever took it for empty would write
 * that over it.
 */

const PAUSE_MS = 250
const PATIENCE_MS = 30_000
/** Tried at once, with the process standing still for a few hundredths of a second. */
const ATTEMPTS = 3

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

/** Does something with a stored file; raises `FileBusy` while another program holds it. */
export function reach<T>(file: string, action: () => T): T {
  for (let attempt = holdOf(file) ? ATTEMPTS : 1; ; attempt++) {
    try {
      const result = action()
      holds.delete(file)
      return result
    } catch (error) {
      if (!isBusy(error)) throw error
      if (attempt >= ATTEMPTS) throw busy(file, error)
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 20 * attempt)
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
 * Does work that begins with stored files, and begins it anew every quarter of a second while another program holds one
 * of them, for half a minute if nothing else is said. Never put a request to a model in here: it would be paid for each
 * time.
 */
export async function whenFree<T>(work: () => T | Promise<T>, patienceMs = PATIENCE_MS): Promise<T> {
  let refusedAt: number | undefined
  for (;;) {
    try {
      return await work()
    } catch (error) {
      // A file that can be read but not replaced looks newly held at each turn.
      refusedAt ??= performance.now()
      if (performance.now() - refusedAt >= patienceMs) throw error
      await pauseAfter(error, patienceMs)
    }
  }
}

/** Ends when it is time to try again; raises what no waiting helps against. */
export async function pauseAfter(error: unknown, patienceMs?: number): Promise<void> {
  if (!(error instanceof FileBusy) || error.isInVain(patienceMs)) throw error
  await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
}
