import { realpathSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { join } from 'node:path'

/** The application folder. */
export const ROOT = fileURLToPath(new URL('../..', import.meta.url))

/** Everything that the commands leave behind lies here. */
export const BUILD = join(ROOT, 'build')
export const LOCKS = join(BUILD, '.locks')

/**
 * Whether a script was started, and not imported. The folder may have been reached through a link.
 * @param {string} url the script's own
 */
export const isCommand = (url) => realpathSync(process.argv[1] ?? '') === fileURLToPath(url)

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
