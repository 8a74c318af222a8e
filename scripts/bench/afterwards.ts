// Stands in for the test runner, so that measurements can use the tests' way of starting the application.

/** Outside the module, since every measurement file is loaded with modules of its own. */
const works = ((globalThis as { benchAfterwards?: (() => unknown)[] }).benchAfterwards ??= [])

export const afterAll = (work: () => unknown) => void works.push(work)

export async function finish(): Promise<void> {
  for (const work of works.splice(0)) await work()
}
