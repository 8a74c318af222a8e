// The Windows installer. scripts/package.mjs puts the application together in build/package first, so
// that only what it needs at run time is packed.
import { existsSync, readFileSync } from 'node:fs'

/** @param {string} file @returns {Record<string, string>} */
const json = (file) => JSON.parse(readFileSync(new URL(file, import.meta.url), 'utf8'))
const { releaseFeed = '' } = json('resources/build-settings.json')
if (!releaseFeed.endsWith('releases/')) throw new Error('releaseFeed must end in releases/')

/** @type {import('electron-builder').Configuration} */
export default {
  appId: 'app.pelomi.desktop',
  productName: 'Pelomi',
  // Never one with Node 24.0 to 24.13.0: on Windows it removes no file with Chinese in its path, and says nothing.
  electronVersion: json('node_modules/electron/package.json').version,
  directories: { app: 'build/package', output: 'release', buildResources: 'assets' },
  files: ['**/*', '!**/*.{map,h,cc,d.ts}', '!package-lock.json'],
  // A program library can't be loaded from inside an archive.
  asarUnpack: ['node_modules/{sharp,@img,sherpa-onnx-*}/**'],
  npmRebuild: false,
  electronLanguages: ['zh-CN', 'en-US'],
  extraResources: [
    { from: 'assets', to: '.', filter: ['icon.ico', 'icon.png', 'volcano-guide.pdf'] },
    { from: 'resources', to: '.', filter: ['pack-settings.json', 'pack-config.json'] },
    ...(existsSync(new URL('resources/kws', import.meta.url)) ? [{ from: 'resources/kws', to: 'kws' }] : []),
  ],
  win: { target: [{ target: 'nsis', arch: ['x64'] }], icon: 'assets/icon.ico' },
  nsis: {
    oneClick: false,
    // For the current user only: neither the installation nor an update asks for an administrator.
    perMachine: false,
    allowElevation: false,
    allowToChangeInstallationDirectory: true,
    // An update or a new installation finds the pupil's records again.
    deleteAppDataOnUninstall: false,
    artifactName: 'Pelomi-Setup-${version}.${ext}',
    shortcutName: 'Pelomi',
    language: '2052',
  },
  publish: { provider: 'generic', url: releaseFeed, channel: 'latest' },
}
