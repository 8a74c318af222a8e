/** Where a conversation is kept: it is read once, and written soon after each change. */
import { showToast } from '../window/toast'

interface Options {
  read: () => Promise<void>
  write: () => Promise<unknown>
  /** How long after a change, in milliseconds. */
  saveMs: number
  /** What the log says when either fails. */
  unread: string
  unsaved: string
}

export class StoredTalk {
  #loading: Promise<boolean> | undefined
  #changed = false
  #timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly options: Options) {}

  /** Something is still to be written. */
  get changed(): boolean {
    return this.#changed
  }

  /** Reads what was said earlier, once; a read that failed is tried again by whoever needs it next. */
  async load(): Promise<boolean> {
    this.#loading ??= this.#read()
    const loaded = await this.#loading
    if (!loaded) this.#loading = undefined
    return loaded
  }

  /** Something changes that alone is no reason to write, but is not to be lost. */
  change(): void {
    this.#changed = true
  }

  touch(): void {
    this.#changed = true
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => void this.save(), this.options.saveMs)
  }

  /** Writes what has changed. Nothing is written over a conversation that could not be read. */
  async save(): Promise<void> {
    clearTimeout(this.#timer)
    if (!this.#changed) return
    this.#changed = false
    try {
      if (!(await this.load())) throw new Error('已有的会话还读不出来')
      await this.options.write()
    } catch (error) {
      this.#changed = true
      console.warn(this.options.unsaved, error)
      showToast('刚才的问答没能存到电脑上，关掉软件就会丢。请看看磁盘是不是满了。')
    }
  }

  async #read(): Promise<boolean> {
    try {
      await this.options.read()
      return true
    } catch (error) {
      console.warn(this.options.unread, error)
      return false
    }
  }
}
