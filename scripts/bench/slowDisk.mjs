// Loaded into the main process ahead of everything else: what is done to files below SLOW_DISK takes as long as on a worn
// USB stick, and holds up the process where that waits for it.
import fs from 'node:fs'

const MS = { open: 15, readdir: 3, stat: 1, mkdir: 3, rename: 3 }
const root = process.env.SLOW_DISK

/** @param {unknown[]} args */
const isSlow = (args) => root && args.some((arg) => typeof arg === 'string' && arg.startsWith(root))

for (const [name, ms] of Object.entries(MS)) {
  /** @type {any} */
  const [later, now] = [fs.promises, fs]
  const [copy, copySync] = [later[name], now[`${name}Sync`]]
  later[name] = async (/** @type {unknown[]} */ ...args) => {
    if (isSlow(args)) await new Promise((resolve) => setTimeout(resolve, ms))
    return copy(...args)
  }
  now[`${name}Sync`] = (/** @type {unknown[]} */ ...args) => {
    if (isSlow(args)) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms)
    return copySync(...args)
  }
}
