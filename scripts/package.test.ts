import { mkdirSync, mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { getRawHeader } from '@electron/asar'
import { Platform, build } from 'electron-builder'
import { NtExecutable, NtExecutableResource, Resource } from 'resedit'
import { afterAll, expect, test } from 'vitest'
import config from '../electron-builder.config.js'
import { stage } from './package.mjs'
import { ROOT } from './setup/root.mjs'

const tmp = mkdtempSync(join(tmpdir(), 'pelomi-package-'))
afterAll(() => rmSync(tmp, { recursive: true, force: true }))

/** What the packager expects of an unpacked Electron for Windows, without the 200 MB. */
function standInElectron(dir: string) {
  // Creates `dir` itself as well, which the next line relies on.
  mkdirSync(join(dir, 'resources'), { recursive: true })
  mkdirSync(join(dir, 'locales'))
  // A real program file is needed for a version resource to be put into it; the two `false` ask
  // for 64 bits and for a program, not a library.
  const program = NtExecutable.createEmpty(false, false)
  const resources = NtExecutableResource.from(program)
  const version = Resource.VersionInfo.createEmpty()
  version.lang = 1033
  version.setStringValues({ lang: 1033, codepage: 1200 }, { ProductName: 'Electron' })
  version.outputToResourceEntries(resources.entries)
  resources.outputResource(program)
  writeFileSync(join(dir, 'electron.exe'), Buffer.from(program.generate()))
  for (const file of ['version', 'LICENSE', 'LICENSES.chromium.html', 'locales/zh-CN.pak'])
    writeFileSync(join(dir, file), 'x')
}

type Entry = { files?: Record<string, Entry>; unpacked?: boolean }

/**
 * Flattens the header's tree into paths: `dist` holding `index.html` becomes `dist/index.html`
 * with its entry. Empty folders yield nothing.
 */
function entries(entry: Entry, path = ''): [string, Entry][] {
  return Object.entries(entry.files ?? {}).flatMap(([name, child]) =>
    child.files ? entries(child, `${path}${name}/`) : [[path + name, child]],
  )
}

test('no module is told from another by its capitals alone: Windows would build one for the other', () => {
  // Endings are dropped too, so `src/Board.tsx` and `src/board.ts` both become `src/board` and
  // clash.
  const modules = ['src', 'main', 'common'].flatMap((half) =>
    readdirSync(join(ROOT, half), { recursive: true, encoding: 'utf8' })
      .filter((file) => /\.tsx?$/.test(file))
      .map((file) => `${half}/${file.replace(/\.tsx?$/, '').toLowerCase()}`),
  )
  // Keeps each repeat of an earlier name, so a failure shows which modules clash.
  expect(modules.filter((module, at) => modules.indexOf(module) !== at)).toEqual([])
})

test('the Windows package holds what the application needs at run time and nothing else', async () => {
  const electronDist = join(tmp, 'electron')
  const app = join(tmp, 'app')
  standInElectron(electronDist)
  await stage(app)
  // The target `dir` stops at the unpacked folder, without an installer.
  await build({
    projectDir: ROOT,
    config: {
      ...config,
      electronDist,
      directories: { ...config.directories, app, output: join(tmp, 'release') },
    },
    targets: Platform.WINDOWS.createTarget('dir'),
    publish: 'never',
  })

  const unpacked = join(tmp, 'release/win-unpacked')
  expect(readdirSync(unpacked)).toContain('Pelomi.exe')
  expect(readdirSync(join(unpacked, 'resources')).sort()).toEqual(
    expect.arrayContaining([
      'icon.ico',
      'icon.png',
      'pack-config.json',
      'pack-settings.json',
      'volcano-guide.pdf',
    ]),
  )

  const packed = entries(getRawHeader(join(unpacked, 'resources/app.asar')).header as Entry)
  const names = packed.map(([name]) => name)
  const manifest = JSON.parse(readFileSync(join(ROOT, 'package.json'), 'utf8')) as { main: string }
  expect(names).toEqual(
    expect.arrayContaining([
      manifest.main,
      'build/electron/kws.cjs',
      ...['main', 'camera', 'history'].map((name) => `build/electron/bridge-${name}.cjs`),
      'dist/index.html',
    ]),
  )
  // What only developers see: the start page for their page server, React's slow build.
  expect(names.filter((name) => /loading\.html|jsx-dev/.test(name))).toEqual([])
  const packages = new Set(
    names.flatMap((name) => /^node_modules\/((?:@[^/]+\/)?[^/]+)/.exec(name)?.[1] ?? []),
  )
  // An exact list: a native package that gains or loses a dependency fails here until the list
  // follows.
  expect([...packages].sort()).toEqual([
    '@img/colour',
    '@img/sharp-win32-x64',
    'detect-libc',
    'semver',
    'sharp',
    'sherpa-onnx-node',
    'sherpa-onnx-win-x64',
  ])
  const libraries = packed.filter(([name]) => /\.(node|dll)$/.test(name))
  // Without this, an empty list would let the next check pass.
  expect(libraries.length).toBeGreaterThan(3)
  // Windows loads libraries from real files, so they have to lie beside the archive, not in it.
  expect(libraries.filter(([, { unpacked }]) => !unpacked)).toEqual([])
}, 300_000)
