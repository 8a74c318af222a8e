/** Answers a function that runs work in the order in which it is given, each after the one before has ended. */
export function oneByOne() {
  let last: Promise<unknown> = Promise.resolve()
  return <T>(work: () => T | Promise<T>): Promise<T> => {
    const run = last.then(() => work())
    last = run.catch(() => {})
    return run
  }
}
