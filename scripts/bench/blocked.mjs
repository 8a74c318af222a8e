// Loaded into the main process ahead of everything else: says on SIGUSR2 for how long it had no time since the last
// question, in all and at most at once.
import { performance } from 'node:perf_hooks'

/** What any timer may come late without anything standing in its way. */
const USUAL_MS = 4

if (process.argv[1]?.endsWith('main.cjs')) {
  let [last, all, longest] = [performance.now(), 0, 0]
  const note = () => {
    const now = performance.now()
    const late = now - last - 1
    last = now
    if (late < USUAL_MS) return
    all += late
    longest = Math.max(longest, late)
  }
  setInterval(note, 1).unref()
  process.on('SIGUSR2', () => {
    note()
    process.stdout.write(`[blocked] ${all} ${longest}\n`)
    ;[all, longest] = [0, 0]
  })
}
