const WAKE_WORD = '--kws-selftest='

export interface SelfTests {
  /** Path of the recording that the wake-word engine shall hear. */
  recording?: string
  store: boolean
  any: boolean
}

/** Which development self-test the command line asks for; a packaged build knows none. */
export function selfTests(argv: string[], packaged: boolean): SelfTests {
  if (packaged) return { store: false, any: false }
  const recording = argv
    .find((arg) => arg.startsWith(WAKE_WORD))
    ?.slice(WAKE_WORD.length)
    .replace(/^"/, '')
    .replace(/"$/, '')
  const store = argv.includes('--store-selftest')
  return { recording, store, any: recording !== undefined || store }
}
