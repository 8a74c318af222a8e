import { cpSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { writeToneModel } from '../../main/voice/toneModel'
import { BUILD, ROOT } from '../../scripts/setup/root.mjs'

/** The built application in a folder of its own, with a wake-word model that hears tones; answers its main file. */
export function applicationThatHears(folder: string): string {
  for (const name of ['package.json', 'dist', 'assets', 'node_modules']) {
    symlinkSync(join(ROOT, name), join(folder, name))
  }
  cpSync(join(BUILD, 'host'), join(folder, 'build'), { recursive: true })
  writeToneModel(join(folder, 'kws-data'))
  return join(folder, 'build/main.cjs')
}
