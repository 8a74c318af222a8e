// What a test file leaves running. Its helpers stay loaded for the files after it, so they can't ask the test runner for
// an `afterAll` of their own: the setup of every file does.

type Work = () => unknown

/** Outside the module, since every measurement is loaded with modules of its own. */
const works = ((globalThis as { afterwards?: Work[] }).afterwards ??= [])

export const afterwards = (work: Work): void => void works.push(work)

/** Ends what was started last first, and all of it, also when one thing fails to end. */
export async function finish(): Promise<void> {
  const work = works.pop()
  if (!work) return
  try {
    await work()
  } finally {
    await finish()
  }
}
