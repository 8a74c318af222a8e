// npm run package: builds the Windows installer and the files of the release feed into release/.
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { NATIVE, buildMain, buildPage } from './build.mjs'
import { ensurePackages, npm } from './setup/packages.mjs'
import { BUILD, ROOT, isCommand, say, stop } from './setup/root.mjs'

/** @typedef {{ version?: string, optional?: boolean, os?: string[], cpu?: string[], dependencies?: Record<string, string>, optionalDependencies?: Record<string, string> }} Entry */

/** @param {string} file */
const json = (file) => JSON.parse(readFileSync(join(ROOT, file), 'utf8'))

/**
 * The part of the lock file that belongs to some packages and all that they need.
 * @param {Record<string, Entry>} packages @param {string[]} names
 */
export function lockFor(packages, names) {
  /** @type {Record<string, Entry>} */
  const found = {}
  /** @param {string} from @param {string} name */
  const add = (from, name) => {
    // As Node looks for it: beside the package that asks, then further out.
    for (let dir = from; ; dir = dir.slice(0, Math.max(dir.lastIndexOf('/node_modules/'), 0))) {
      const path = `${dir ? `${dir}/` : ''}node_modules/${name}`
      const entry = packages[path]
      if (entry && !found[path]) {
        found[path] = entry
        const needs = { ...entry.dependencies, ...entry.optionalDependencies }
        for (const need of Object.keys(needs)) add(path, need)
      }
      if (entry || !dir) return
    }
  }
  for (const name of names) add('', name)
  return found
}

/**
 * Answers what went wrong. npm itself calls it a success when a package for one system only can't be had.
 * @param {string} dir @param {Record<string, Entry>} packages @param {string[]} more
 */
function installNative(dir, packages, ...more) {
  const quiet = ['--ignore-scripts', '--loglevel=error', '--no-audit', '--no-fund']
  const { status, stderr } = npm(['ci', '--os=win32', '--cpu=x64', ...quiet, ...more], {
    cwd: dir,
    encoding: 'utf8',
  })
  if (status !== 0) return String(stderr) || 'npm ci'
  return Object.entries(packages)
    .filter(([, { os, cpu }]) => os?.includes('win32') && cpu?.includes('x64'))
    .map(([path]) => path)
    .filter((path) => !existsSync(join(dir, path)))
    .join(', ')
}

/**
 * Puts the application together as it is packed: the bundles, the page and the native packages for
 * Windows, in the versions of the lock file.
 * @param {string} dir
 */
export async function stage(dir) {
  rmSync(dir, { recursive: true, force: true })
  mkdirSync(dir, { recursive: true })
  const { version, description, author, main, dependencies } = json('package.json')
  const manifest = {
    name: 'pelomi',
    productName: 'Pelomi',
    version,
    description,
    author,
    main,
    dependencies: Object.fromEntries(NATIVE.map((name) => [name, dependencies[name]])),
  }
  const lock = {
    name: manifest.name,
    version,
    lockfileVersion: 3,
    requires: true,
    packages: { '': manifest, ...lockFor(json('package-lock.json').packages, NATIVE) },
  }
  writeFileSync(join(dir, 'package.json'), JSON.stringify(manifest, null, 2))
  writeFileSync(join(dir, 'package-lock.json'), JSON.stringify(lock, null, 2))
  // A list that npm cached may be older than the lock file; only then it is asked for anew.
  const problem = installNative(dir, lock.packages, '--prefer-offline') && installNative(dir, lock.packages)
  if (problem) throw new Error(`native packages: ${problem}`)
  await Promise.all([buildMain('electron', join(dir, 'build/electron')), buildPage(join(dir, 'dist'))])
}

if (isCommand(import.meta.url)) {
  await ensurePackages()
  say('正在构建…')
  await stage(join(BUILD, 'package'))
  const { build, Platform } = await import('electron-builder')
  const { default: config } = await import('../electron-builder.config.js')
  say('正在生成安装程序…')
  try {
    await build({ projectDir: ROOT, config, targets: Platform.WINDOWS.createTarget(), publish: 'never' })
  } catch (error) {
    stop(`安装程序没有生成（需要能下载 Electron 的网络）：${error instanceof Error ? error.message : error}`)
  }
  // What the running application reads to learn of a new version.
  const { version } = json('package.json')
  const { releaseFeed } = json('resources/build-settings.json')
  const latest = {
    version,
    downloadUrl: `${releaseFeed}Pelomi-Setup-${version}.exe`,
    releaseNotes: '',
    releaseDate: new Date().toISOString().slice(0, 10),
  }
  writeFileSync(join(ROOT, 'release/latest.json'), JSON.stringify(latest, null, 2))
  say('完成：release 文件夹里的 latest.json、latest.yml、安装程序和它的 .blockmap 要一起发布。')
}
