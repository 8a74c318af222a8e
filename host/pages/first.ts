// The browser takes longer to start than the application to know what it wants to show. So the browser's first
// request simply waits for that address, instead of loading a blank page that has to be left again.

/** An application that shows nothing for so long gets a blank page meanwhile. */
const PATIENCE_MS = 1000

export class FirstAddress {
  #answer: (url: string | null) => void = () => {}
  #open = true
  readonly #wanted = new Promise<string | null>((resolve) => (this.#answer = resolve))

  /** Leads the waiting window to its page; false when it has already been given a blank one. */
  readonly offer = (url: string): boolean => {
    const open = this.#open
    this.#open = false
    this.#answer(url)
    return open
  }

  /** The address for the first window, or null for a blank page. */
  wait(): Promise<string | null> {
    const timer = setTimeout(() => {
      this.#open = false
      this.#answer(null)
    }, PATIENCE_MS)
    return this.#wanted.finally(() => clearTimeout(timer))
  }
}
