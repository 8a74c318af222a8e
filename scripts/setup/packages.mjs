// Installs the npm packages when they are missing or differ from the lock file.
import { spawnSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { withLock } from './lock.mjs'
import { LOCKS, ROOT, say, stop } from './root.mjs'

/** @typedef {{ packages: Record<string, { version?: string, optional?: boolean }> }} Lock */

/**
 * npm writes what it installed into node_modules once it has finished, so that list tells more than a date.
 * @param {string} root
 */
export function packagesCurrent(root) {
  /** @param {string} file @returns {Lock} */
  const read = (file) => JSON.parse(readFileSync(join(root, file), 'utf8'))
  try {
    const installed = read('node_modules/.package-lock.json').packages
    return Object.entries(read('package-lock.json').packages).every(
      // Optional packages are those of other systems.
      ([path, { version, optional }]) => path === '' || optional || installed[path]?.version === version,
    )
  } catch {
    return false
  }
}

/**
 * Some of the tools lack what they need in other versions; package.json says the same.
 * @param {string} version
 */
export function canRunTools(version) {
  const [major = 0, minor = 0] = version.split('.').map(Number)
  return major >= 24 || (major === 22 && minor >= 13) || (major === 20 && minor >= 19)
}

/** @param {string[]} args @param {import('node:child_process').SpawnSyncOptions} [options] */
export function npm(args, options) {
  const cli = process.env.npm_execpath
  return cli?.endsWith('.js')
    ? spawnSync(process.execPath, [cli, ...args], { cwd: ROOT, ...options })
    : spawnSync('npm', args, { cwd: ROOT, shell: process.platform === 'win32', ...options })
}

export async function ensurePackages() {
  if (!canRunTools(process.versions.node))
    stop(
      `需要 Node.js 20.19 以上的 20 版、22.13 以上的 22 版，或者 24 及更新的版本，当前是 ${process.versions.node}。`,
    )
  if (packagesCurrent(ROOT)) return
  await withLock(LOCKS, 'packages', () => {
    if (packagesCurrent(ROOT)) return
    say('正在安装程序包（约半分钟）…')
    const { status } = npm(['ci', '--include=dev', '--loglevel=error'], { stdio: 'inherit' })
    if (status !== 0) stop('程序包安装失败，请检查网络后重试。')
  })
}
