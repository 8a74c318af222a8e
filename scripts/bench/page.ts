// Opens a part of the page alone, built as it is for users, in the installed browser.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { chromium, type Page } from 'playwright-core'
import { build, preview } from 'vite'
import { frameScripts } from '../setup/frameScripts.mjs'
import { ROOT } from '../setup/root.mjs'
import { findBrowser } from '../setup/system.mjs'

/**
 * Builds one source entry into a fresh temporary folder, puts this HTML shell beside it, serves
 * the folder on a local port and hands `work` a loaded page. The shell's two fixed names must
 * agree with the build: `entryFileNames` yields entry.js, and with `cssCodeSplit` off the styles
 * land in a single style.css. The server, the browser and the folder last just as long as `work`
 * runs.
 */
const DOCUMENT = `<!doctype html><link rel="stylesheet" href="./style.css"><div id="root"></div>
<script type="module" src="./entry.js"></script>`

/** Builds `entry`, a file of src, and lets `work` use it in a page. */
export async function onPage<T>(entry: string, work: (page: Page) => Promise<T>): Promise<T> {
  const outDir = mkdtempSync(join(tmpdir(), 'bench-page-'))
  const shared = { root: ROOT, configFile: false, base: './', logLevel: 'error' } as const
  try {
    await build({
      ...shared,
      plugins: [frameScripts, react()],
      build: {
        outDir,
        emptyOutDir: false,
        target: 'chrome140',
        cssCodeSplit: false,
        rolldownOptions: {
          input: join(ROOT, entry),
          output: { entryFileNames: 'entry.js', assetFileNames: '[name][extname]' },
        },
      },
    })
    writeFileSync(join(outDir, 'index.html'), DOCUMENT)
    // Port 0 lets the system choose a free one, so the address has to be read from `resolvedUrls`
    // afterwards.
    const server = await preview({ ...shared, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } })
    const browser = await chromium.launch({
      executablePath: findBrowser() ?? undefined,
      args: ['--no-sandbox'],
    })
    try {
      const page = await browser.newPage({ viewport: { width: 1280, height: 820 } })
      await page.goto(server.resolvedUrls!.local[0]!, { waitUntil: 'load' })
      // Without `await` here the `finally` would close the browser while `work` is still using the
      // page.
      return await work(page)
    } finally {
      await browser.close()
      await server.close()
    }
  } finally {
    rmSync(outDir, { recursive: true, force: true })
  }
}
