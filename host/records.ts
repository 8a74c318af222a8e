// What the application asked of the system, for tests to read.

type SystemCall = { what: string; detail: unknown }

const calls: SystemCall[] = []

export function record(what: string, detail: unknown): void {
  calls.push({ what, detail })
}

export const recorded = (): SystemCall[] => calls
