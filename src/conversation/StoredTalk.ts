/** Where a conversation is kept: it is read once, and written soon after each change. */
import type { Said } from '../../common/records/conversation'
import { keepReading } from '../window/keepReading'
import { showToast } from '../window/toast'

interface Options<T> {
  /** What was said earlier, as the screen calls it. */
  what: string
  read: () => Promise<T>
  /** Gets what was read, once. */
  take: (stored: T) => void
  /** Gets the reason while it can't be read. */
  tell: (problem: string) => void
  /** `said` goes along with the record. */
  write: (said: Said<object>) => Promise<unknown>
  /** How long after a change, in milliseconds. */
  saveMs: number
}

export const SAVE_AGAIN_MS = 20_000

export const tellUnsaved = (what: string): void =>
  showToast(
    `刚才的${what}没能存到电脑上，过一会儿会自动再存，先别关掉软件。一直这样的话，请看看磁盘是不是满了。`,
  )

export class StoredTalk<T> {
  readonly #reading
  #loaded = false
  #loading: Promise<boolean> | undefined
  #changed = false
  #failing = false
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly options: Options<T>) {
    this.#reading = keepReading({ ...options, take: (stored) => this.#take(stored) })
  }

  /** Something is still to be written. */
  get changed(): boolean {
    return this.#changed
  }

  /** Reads what was said earlier, once; answers whether it is there. After a failure it comes by itself. */
  async load(): Promise<boolean> {
    if (this.#loaded) return true
    this.#loading ??= this.#reading.refresh()
    await this.#loading
    this.#loading = undefined
    return this.#loaded
  }

  /** Something changes that alone is no reason to write, but is not to be lost. */
  change(): void {
    this.#changed = true
  }

  touch(): void {
    this.#changed = true
    this.#saveIn(this.options.saveMs)
  }

  /** Writes what has changed. Nothing is written over a conversation that could not be read: it waits for that. */
  async save(): Promise<void> {
    clearTimeout(this.#timer)
    if (!this.#changed || !(await this.load())) return
    this.#changed = false
    try {
      await this.options.write({})
      this.#failing = false
    } catch (error) {
      this.#changed = true
      console.warn('问答保存失败：', error)
      if (!this.#failing) tellUnsaved('问答')
      this.#failing = true
      this.#saveIn(SAVE_AGAIN_MS)
    }
  }

  /** Writes at once what has changed, also behind a conversation that could not be read: the window closes. */
  leave(): void {
    if (this.#loaded) void this.save()
    else if (this.#changed) void this.options.write({ behindStored: true })
  }

  #saveIn(ms: number): void {
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => void this.save(), ms)
  }

  #take(stored: T): void {
    if (this.#loaded) return
    this.#loaded = true
    this.options.take(stored)
    if (this.#changed) this.touch()
  }
}
