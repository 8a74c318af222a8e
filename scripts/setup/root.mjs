import { fileURLToPath } from 'node:url'
import { join } from 'node:path'

/** The application folder. */
export const ROOT = fileURLToPath(new URL('../..', import.meta.url))

/** Everything that the commands leave behind lies here. */
export const BUILD = join(ROOT, 'build')
export const LOCKS = join(BUILD, '.locks')

/** @param {string} text */
export const say = (text) => console.log(text)

/**
 * Ends the command with one sentence instead of a stack.
 * @param {string} text
 * @returns {never}
 */
export function stop(text) {
  console.error(text)
  process.exit(1)
}
