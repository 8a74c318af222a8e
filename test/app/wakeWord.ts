import { mkdtempSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { writeToneModel } from '../../main/voice/toneModel'
import { build } from '../../scripts/build.mjs'
import { BUILD, ROOT } from '../../scripts/setup/root.mjs'
import { copyFolder } from '../copyFolder'
import { afterwards } from './afterwards'

/** The built application in a folder of its own, with a wake-word model that hears tones; answers its main file. */
export async function applicationThatHears(): Promise<string> {
  await build('host')
  // Inside of the project, where it finds the native packages.
  const folder = mkdtempSync(join(BUILD, 'hears-'))
  afterwards(() => rmSync(folder, { recursive: true, force: true }))
  for (const name of ['package.json', 'dist', 'assets', 'build/host'])
    copyFolder(join(ROOT, name), join(folder, name))
  writeToneModel(join(folder, 'kws-data'))
  return join(folder, 'build/host/main.cjs')
}
