// The browser keeps its state in a folder of its own inside the data folder, which nothing else touches.
import { mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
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

/** The browser's own socket lies in a temporary folder, which a killed one leaves behind. */
function forgetSocket(profile: string): void {
  try {
    const folder = dirname(readlinkSync(join(profile, 'SingletonSocket')))
    if (basename(folder).startsWith('org.chromium.')) rmSync(folder, { recursive: true, force: true })
  } catch {
    // The last browser ended in order.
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
  forgetSocket(profile)
  for (const name of ['SingletonLock', 'SingletonCookie', 'SingletonSocket']) {
    rmSync(join(profile, name), { force: true })
  }
}

/**
 * An application offers neither to translate its pages nor to keep passwords, asks where to save, and calls no server
 * on a mere hint of a page.
 */
const WISHES = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  download: { prompt_for_download: true },
  net: { network_prediction_options: 2 },
}

/** Puts our wishes among the settings that the browser keeps in the profile. */
export function settleProfile(profile: string): void {
  const file = join(profile, 'Default', 'Preferences')
  let known: Record<string, unknown> = {}
  try {
    known = JSON.parse(readFileSync(file, 'utf8')) as typeof known
  } catch {
    mkdirSync(join(profile, 'Default'), { recursive: true })
  }
  const merged = { ...known }
  for (const [key, wish] of Object.entries(WISHES)) {
    merged[key] = typeof wish === 'object' ? { ...(known[key] as object | undefined), ...wish } : wish
  }
  if (JSON.stringify(merged) !== JSON.stringify(known)) writeFileSync(file, JSON.stringify(merged))
}
