// How long it takes to turn and to cut a stored photo of 12 megapixels, from its file to its file, in the real window.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { build } from 'vite'
import { launch } from '../../test/app/harness'
import { ROOT } from '../setup/root.mjs'
import { timed, type Measurement, type Row } from './frame'

const RUNS = 7
const [WIDTH, HEIGHT] = [4000, 3000]
const PART = { left: 300, top: 200, width: 3000, height: 2400 }

/** Writing on uneven paper, with the noise of a camera. */
async function photo(): Promise<Buffer> {
  const line = (at: number) =>
    `<text x="200" y="${200 + at * 110}">${at + 1}. 解方程 x² − 5x + 6 = 0，并写出过程。</text>`
  const page = `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${HEIGHT}"><rect width="100%" height="100%" fill="#efe9dc"/><g font-size="72" fill="#26384f">${Array.from({ length: 25 }, (_, at) => line(at)).join('')}</g></svg>`
  const noise = await sharp({
    create: {
      width: WIDTH,
      height: HEIGHT,
      channels: 3,
      background: '#fff',
      noise: { type: 'gaussian', mean: 128, sigma: 6 },
    },
  })
    .png()
    .toBuffer()
  return sharp(Buffer.from(page))
    .composite([{ input: noise, blend: 'soft-light' }])
    .jpeg({ quality: 92 })
    .toBuffer()
}

async function script(): Promise<string> {
  const result = await build({
    root: ROOT,
    configFile: false,
    logLevel: 'error',
    // A library leaves that to whoever uses it.
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      write: false,
      target: 'chrome140',
      lib: { entry: join(ROOT, 'src/gallery/editPhoto.ts'), formats: ['iife'], name: 'unused' },
    },
  })
  const files = [result].flat().flatMap((one) => ('output' in one ? one.output : []))
  return files.flatMap((file) => (file.type === 'chunk' ? [file.code] : [])).join('\n')
}

async function measure(): Promise<Row[]> {
  const app = await launch()
  const { id } = await app.window()
  // No debugger takes part: it would get a copy of every message as text.
  const run = <T>(code: string) => app.control.evaluate(id, code) as Promise<T>
  await run(`${await script()}\n;0`)
  const original = await photo()
  const url = `data:image/jpeg;base64,${original.toString('base64')}`
  const name = await run<string>(`veskoAPI.saveImage(${JSON.stringify(url)})`)
  const file = join(app.dataDir, 'reference.jpg')
  writeFileSync(file, original)
  const edit = {
    turn: `editPhoto.turn('${name}')`,
    cut: `editPhoto.cut('${name}', ${PART.left}, ${PART.top}, ${PART.width}, ${PART.height})`,
  }
  const reference = {
    turn: async () =>
      writeFileSync(file, await sharp(readFileSync(file)).rotate(90).jpeg({ quality: 94 }).toBuffer()),
    cut: async () =>
      writeFileSync(
        `${file}.part`,
        await sharp(readFileSync(file)).extract(PART).jpeg({ quality: 90 }).toBuffer(),
      ),
  }
  const rows: Row[] = []
  // Cutting comes first, while the photo still lies as it came.
  for (const [what, title] of [
    ['cut', '裁剪并保存'],
    ['turn', '旋转并写回'],
  ] as const) {
    const [ms, blank, longest]: number[][] = [[], [], []]
    for (let round = -1; round < RUNS; round++) {
      const ours = await run<{ all: number; longest: number }>(edit[what])
      const plain = await timed(reference[what])
      // The first run warms up.
      if (round < 0) continue
      ms!.push(ours.all)
      longest!.push(ours.longest)
      blank!.push(plain)
    }
    rows.push({ what: `${title}（对照：sharp）`, ms: ms!, blank }, { what: '　页面最长停顿', ms: longest! })
  }
  return rows
}

export default { title: '编辑 1200 万像素的照片', measure } satisfies Measurement
