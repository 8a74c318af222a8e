// Draws homework as photos: printed questions on paper, with the pupil's answers in blue.
import { createHash, randomUUID } from 'node:crypto'
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import sharp from 'sharp'
import { escapeHtml } from '../../common/text/escapeHtml'
import { BUILD } from '../../scripts/setup/root.mjs'
import type { Exercise, Paper, Sheet } from './exercises'

/**
 * The page in drawing units. `photo` scales it to any width through the view box, so positions are
 * reckoned in these units alone.
 */
const WIDTH = 1200
const HEIGHT = 1600
const MARGIN = 80
const SIZE = 36
const LINE = 58
const PRINT = 'Noto Serif CJK SC'
const HAND = 'Noto Sans CJK SC'

/** Part of a page, from 0 to 1. */
export interface Box {
  left: number
  top: number
  right: number
  bottom: number
}

/**
 * An exercise with the place of its whole block and of the answer within it, both as parts of the
 * page, so they hold for a photo of any width.
 */
export interface Placed {
  exercise: Exercise
  box: Box
  answer: Box
}

/** A formula as one would write it by hand. */
export const byHand = (formula: string): string =>
  formula
    .replace(/\\text\{([^}]*)\}/g, '$1')
    .replace(/\\frac\{([^}]*)\}\{([^}]*)\}/g, '$1/$2')
    .replace(/\\sqrt\{(\w+)\}/g, '√$1')
    .replace(/\\sqrt\{([^}]*)\}/g, '√($1)')
    .replace(/\^2/g, '²')
    .replace(/\^3/g, '³')
    .replace(/\\(times|approx|ne|pi|rho) ?/g, (_, name: string) => SYMBOLS[name] ?? '')
    .replace(/\\ /g, ' ')

/**
 * Rewrites just what stands between dollar signs: `$\sqrt{3^2+4^2}=5$` becomes √(3²+4²)=5.
 */
export const plain = (text: string): string =>
  text.replace(/\$([^$]+)\$/g, (_, formula: string) => byHand(formula))
const SYMBOLS: Record<string, string> = { times: '×', approx: '≈', ne: '≠', pi: 'π', rho: 'ρ' }

/**
 * Breaks text into lines of at most about `columns` full characters. Empty text gives one empty
 * line, so a blank answer still takes up one line.
 */
function wrap(text: string, columns: number): string[] {
  const lines = ['']
  let used = 0
  // A run of printable ASCII stays whole, so words and numbers aren't split; other characters may
  // be parted anywhere.
  for (const piece of text.match(/[\x21-\x7e]+|[^]/g) ?? []) {
    // A character beyond Latin-1 counts as two halves, 1.06 columns, and others as 0.53.
    const length = piece.replace(/[^\x00-\xff]/g, '00').length * 0.53
    const closes = /^[，。、；：？！）」]$/.test(piece)
    // Closing punctuation may overhang rather than begin a line, and a piece too long for an empty
    // line stays on it.
    if (used + length > columns && !closes && used > 0) {
      lines.push('')
      used = 0
    }
    lines[lines.length - 1] += piece
    used += length
  }
  return lines
}

/**
 * (1200 − 160) / 36, about 28.9 characters.
 */
const COLUMNS = (WIDTH - 2 * MARGIN) / SIZE

function text(lines: string[], x: number, y: number, hand = false): string {
  const style = hand
    ? `font-family="${HAND}" font-style="italic" fill="#23479b"`
    : `font-family="${PRINT}" fill="#26231f"`
  return lines
    .map(
      (line, i) =>
        `<text x="${x}" y="${y + i * LINE}" font-size="${SIZE}" ${style}>${escapeHtml(line)}</text>`,
    )
    .join('')
}

const heading = (title: string, page = '') =>
  `<text x="${WIDTH / 2}" y="120" text-anchor="middle" font-size="42" font-weight="700" font-family="${PRINT}" fill="#26231f">${escapeHtml(title)}</text>` +
  `<line x1="${MARGIN}" x2="${WIDTH - MARGIN}" y1="155" y2="155" stroke="#6d665c" stroke-width="2"/>` +
  `<text x="${WIDTH / 2}" y="${HEIGHT - 45}" text-anchor="middle" font-size="26" font-family="${PRINT}" fill="#6d665c">${page}</text>`

/** Paper under a lamp: lighter above, with a shadow at the edges. */
async function photo(content: string, width: number): Promise<Buffer> {
  const height = (width / WIDTH) * HEIGHT
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${WIDTH} ${HEIGHT}">
    <defs><radialGradient id="lamp" cx="45%" cy="30%" r="85%">
      <stop offset="0" stop-color="#fffdf8"/><stop offset="0.7" stop-color="#f3eee4"/><stop offset="1" stop-color="#d8d0c2"/>
    </radialGradient></defs>
    <rect width="100%" height="100%" fill="url(#lamp)"/>${content}</svg>`
  return drawnOnce(svg, () => sharp(Buffer.from(svg)).jpeg({ quality: 84 }).toBuffer())
}

/** Every test that starts with the sample week needs the same two dozen photos, and drawing them takes seconds. */
async function drawnOnce(drawing: string, draw: () => Promise<Buffer>): Promise<Buffer> {
  // The name comes from the SVG, width included, so a changed drawing gets a new file. The JPEG
  // quality isn't part of it: after changing that, clear the folder.
  const file = join(BUILD, '.drawn', `${createHash('sha1').update(drawing).digest('hex')}.jpg`)
  const known = await readFile(file).catch(() => null)
  if (known) return known
  const picture = await draw()
  // Written under a name of its own and then renamed, so that tests running side by side never
  // read half a picture.
  const fresh = `${file}.${process.pid}-${randomUUID()}`
  await mkdir(dirname(file), { recursive: true })
  await writeFile(fresh, picture)
  // Windows replaces no file that somebody reads; then it is there already.
  await rename(fresh, file).catch(() => rm(fresh))
  return picture
}

/** Where each question of a page stands. */
export function placeExercises(paper: Paper, page: number): (Placed & { lines: string[]; no: number })[] {
  // Numbers run on across pages: with three questions on page 0, page 1 starts at 4.
  const first = paper.pages.slice(0, page).flat().length + 1
  // `page` counts from 0 and must exist.
  const exercises = paper.pages[page]!
  // Questions share the height evenly: three get about 437 each, with tops at 190, 627 and 1063.
  const height = (HEIGHT - 290) / exercises.length
  return exercises.map((exercise, i) => {
    const no = first + i
    const lines = wrap(`${no}. ${plain(exercise.ask)}`, COLUMNS)
    const top = 190 + i * height
    const written = top + lines.length * LINE + 40
    const box = (from: number, to: number, left: number, right: number) => ({
      left: left / WIDTH,
      right: right / WIDTH,
      top: from / HEIGHT,
      bottom: to / HEIGHT,
    })
    // Must wrap to the same width as the answer in `drawPage`, or the box won't fit the writing.
    const answerLines = wrap(plain(exercise.answer), COLUMNS - 3).length
    return {
      exercise,
      no,
      lines,
      box: box(top, top + height - 20, MARGIN - 25, WIDTH - MARGIN + 25),
      answer: box(written - 10, written + answerLines * LINE + 10, MARGIN + 40, WIDTH - MARGIN),
    }
  })
}

/** One page of a paper, before or after the pupil's work. */
export function drawPage(paper: Paper, page: number, answered: boolean, width = WIDTH): Promise<Buffer> {
  const questions = placeExercises(paper, page).map(({ exercise, lines, box, answer }) => {
    const written = answered ? wrap(plain(exercise.answer), COLUMNS - 3) : []
    // Multiplying by the height turns the parts back into drawing units; the added amounts reach
    // the first baseline.
    return (
      text(lines, MARGIN, box.top * HEIGHT + 45) + text(written, MARGIN + 55, answer.top * HEIGHT + 50, true)
    )
  })
  return photo(heading(paper.title, `第 ${page + 1} 页`) + questions.join(''), width)
}

export function drawSheet({ title, lines, written }: Sheet, width = WIDTH): Promise<Buffer> {
  let y = 240
  const paragraphs = lines.map((line) => {
    const wrapped = wrap(line, COLUMNS)
    const drawn = text(wrapped, MARGIN, y, written)
    // A paragraph of two lines moves the next one down by 2 × 58 + 34 = 150.
    y += wrapped.length * LINE + 34
    return drawn
  })
  return photo(heading(title) + paragraphs.join(''), width)
}
