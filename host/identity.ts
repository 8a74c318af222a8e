// Name, version and folders of the application. Nothing is read or resolved before it is asked for.
import { existsSync, readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, isAbsolute, join, resolve } from 'node:path'
import { commandLine } from './command-line'

type Manifest = { name?: string; productName?: string; version?: string }

let root: string | undefined
let manifest: Manifest | undefined
let name: string | undefined
const paths = new Map<string, string>()

/** The nearest folder with a package.json, seen from this code: the same one for the build and for tests. */
export function getAppPath(): string {
  if (root) return root
  let dir = __dirname
  while (!existsSync(join(dir, 'package.json')) && dirname(dir) !== dir) dir = dirname(dir)
  return (root = dir)
}

function readManifest(): Manifest {
  manifest ??= JSON.parse(readFileSync(join(getAppPath(), 'package.json'), 'utf8')) as Manifest
  return manifest
}

export const getName = (): string =>
  (name ??= readManifest().productName ?? readManifest().name ?? 'Electron')
export const getVersion = (): string => readManifest().version ?? '0.0.0'
export function setName(value: string): void {
  name = value
}

function configHome(): string {
  if (process.platform === 'win32') return process.env.APPDATA ?? join(homedir(), 'AppData', 'Roaming')
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  return process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
}

const DEFAULTS: Record<string, () => string> = {
  home: homedir,
  appData: configHome,
  userData() {
    const chosen = commandLine.getSwitchValue('user-data-dir')
    return chosen ? resolve(chosen) : join(getPath('appData'), getName())
  },
  sessionData: () => getPath('userData'),
  temp: tmpdir,
  exe: () => process.execPath,
  module: () => process.execPath,
  desktop: () => join(homedir(), 'Desktop'),
  documents: () => join(homedir(), 'Documents'),
  downloads: () => join(homedir(), 'Downloads'),
  music: () => join(homedir(), 'Music'),
  pictures: () => join(homedir(), 'Pictures'),
  videos: () => join(homedir(), 'Videos'),
  logs: () => join(getPath('userData'), 'logs'),
  crashDumps: () => join(getPath('userData'), 'Crashpad'),
}

/** As in Electron a folder is settled when it is first asked for: a later `setName` doesn't move it. */
export function getPath(key: string): string {
  const known = paths.get(key)
  if (known) return known
  const path = DEFAULTS[key]?.()
  if (path === undefined) throw new Error(`Failed to get '${key}' path`)
  paths.set(key, path)
  return path
}

export function setPath(key: string, path: string): void {
  if (!isAbsolute(path)) throw new Error('Path must be absolute')
  if (!DEFAULTS[key]) throw new Error(`Failed to set path`)
  paths.set(key, path)
}
