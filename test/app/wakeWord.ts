import { mkdtempSync, rmSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { join } from 'node:path'
import { writeToneModel } from '../../main/voice/toneModel'
import { build } from '../../scripts/build.mjs'
import { BUILD, ROOT } from '../../scripts/setup/root.mjs'
import { afterwards } from './afterwards'

/** The built application in a folder of its own, with a wake-word model that hears tones; answers its main file. */
export async function applicationThatHears(): Promise<string> {
  await build('host')
  // Inside of the project, where it finds the native packages.
  const folder = mkdtempSync(join(BUILD, 'hears-'))
  afterwards(() => rmSync(folder, { recursive: true, force: true }))
  for (const name of ['package.json', 'dist', 'assets', 'build/host'])
    await cp(join(ROOT, name), join(folder, name), { recursive: true })
  writeToneModel(join(folder, 'kws-data'))
  return join(folder, 'build/host/main.cjs')
}
