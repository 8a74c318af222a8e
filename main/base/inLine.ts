import { pauseAfter, whenFree } from './busy'

/** The end of each line that has work in it. */
const lines = new Map<string, Promise<void>>()

/**
 * Changes something stored when all earlier changes in the line of that name have ended, and waits while another program
 * holds the file: a later change that found it free again must not be undone by an earlier one. With nobody ahead it
 * begins before this returns.
 */
export function inLine<T>(name: string, change: () => T | Promise<T>): Promise<T> {
  const ahead = lines.get(name)
  if (ahead)
    return join(
      name,
      ahead.then(() => whenFree(change)),
    )
  const begun = begin(change)
  if (!(begun instanceof Promise)) return Promise.resolve(begun)
  return join(
    name,
    begun.catch(async (error: unknown) => {
      await pauseAfter(error)
      return whenFree(change)
    }),
  )
}

function begin<T>(change: () => T | Promise<T>): T | Promise<T> {
  try {
    return change()
  } catch (error) {
    return Promise.reject(error as Error)
  }
}

function join<T>(name: string, run: Promise<T>): Promise<T> {
  const leave = () => void (lines.get(name) === end && lines.delete(name))
  const end = run.then(leave, leave)
  lines.set(name, end)
  return run
}

export const isLineWaiting = (): boolean => lines.size > 0

/** Ends when everybody who waits now has had his turn. */
export const linesDone = (): Promise<unknown> => Promise.all(lines.values())
