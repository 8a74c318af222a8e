// The browser keeps its state in a folder of its own inside the data folder, which nothing else touches.
import { readFileSync, readlinkSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

/** The browser of an earlier run that still holds the profile, if any. */
function holder(profile: string): number | undefined {
  try {
    const pid = Number(readlinkSync(join(profile, 'SingletonLock')).split('-').pop())
    // The number may belong to another program by now.
    return readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(profile) ? pid : undefined
  } catch {
    return undefined
  }
}

/**
 * Frees the profile from a run that was killed. Its browser ends by itself within moments; what remains is a lock
 * that would stop the next one, above all when the data folder has moved to a computer with another name.
 */
export async function freeProfile(profile: string): Promise<void> {
  for (let tries = 0; tries < 60 && holder(profile) !== undefined; tries++) await wait(50)
  const pid = holder(profile)
  if (pid !== undefined) process.kill(pid, 'SIGKILL')
  for (const name of ['SingletonLock', 'SingletonCookie', 'SingletonSocket']) {
    rmSync(join(profile, name), { force: true })
  }
}
