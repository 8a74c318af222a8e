// Tells which sample a photo shows, as far as a few hundred grey dots can. A photo that is none of the samples is taken
// for the next page of a paper and remembered, with its questions, so that every later request about it agrees.
import sharp, { type Sharp } from 'sharp'
import { cropRect } from '../../main/marking/cropRect'
import { drawPage, drawSheet, placeExercises } from './drawing'
import { PAPERS, SHEETS, type Exercise, type Paper, type Sheet } from './exercises'
import { corners } from './marks'

export type Place =
  { paper: Paper; page: number; answered: boolean; exercise?: Exercise } | { sheet: Sheet; paper?: undefined }

interface Known {
  print: Float32Array
  place: Place
}

const SIDE = 40
/** Enough to know a sample by. */
const WIDTH = 400
const LIKE = 0.8

/** The picture's pattern, whatever its size and light. */
async function printOf(image: Buffer | Sharp): Promise<Float32Array> {
  const photo = Buffer.isBuffer(image) ? sharp(image).autoOrient() : image
  const grey = await photo.resize(SIDE, SIDE, { fit: 'fill' }).greyscale().raw().toBuffer()
  const light = grey.reduce((sum, value) => sum + value, 0) / grey.length
  const values = Float32Array.from(grey, (value) => value - light)
  const length = Math.hypot(...values)
  // One even colour has no pattern, and is like every other.
  if (length < 1) return values.map((_, i) => Number(i === 0))
  return values.map((value) => value / length)
}

const likeness = (a: Float32Array, b: Float32Array) => a.reduce((sum, value, i) => sum + value * b[i]!, 0)

/** A page and each of its questions, as the application cuts them out. */
async function learn(photo: Buffer, place: Place): Promise<Known[]> {
  const whole = { print: await printOf(photo), place }
  if (!place.paper) return [whole]
  const { width, height } = (await sharp(photo).metadata()).autoOrient
  const questions = placeExercises(place.paper, place.page).map(async ({ exercise, box }) => {
    const { x: left, y: top, ...size } = cropRect(corners(box, width, height), width, height)!
    const part = sharp(photo)
      .autoOrient()
      .extract({ left, top, ...size })
    return { print: await printOf(part), place: { ...place, exercise } }
  })
  return [whole, ...(await Promise.all(questions))]
}

const papers = Object.values(PAPERS)
const pages = papers.flatMap((paper) => paper.pages.map((_, page) => ({ paper, page })))

async function learnSamples(): Promise<Known[]> {
  const all = [
    ...pages.flatMap((place) =>
      [true, false].map(async (answered) =>
        learn(await drawPage(place.paper, place.page, answered, WIDTH), { ...place, answered }),
      ),
    ),
    ...Object.values(SHEETS).map(async (sheet) => learn(await drawSheet(sheet, WIDTH), { sheet })),
  ]
  return (await Promise.all(all)).flat()
}

let samples: Promise<Known[]> | undefined
/** What was seen so far; a photo that is still being looked at belongs to the memory in which it began. */
let memory: { known?: Promise<Known[]>; strangers: number } = { strangers: 0 }

/** The next strange paper is taken for the first page again. */
export const forgetStrangers = (): void => void (memory = { strangers: 0 })

/** Takes a file or a data URL. One after the other, or the pages of a strange paper would be dealt out in any order. */
export function recognise(image: Buffer | string): Promise<Place> {
  const photo = typeof image === 'string' ? Buffer.from(image.slice(image.indexOf(',') + 1), 'base64') : image
  const seen = memory
  const found = (seen.known ??= samples ??= learnSamples()).then(async (list) => {
    const print = await printOf(photo).catch(() => null)
    // Tests also send what only claims to be a picture.
    if (!print) return { list, place: { ...pages[0]!, answered: true } }
    const best = list
      .map((entry) => ({ entry, like: likeness(print, entry.print) }))
      .reduce((one, other) => (other.like > one.like ? other : one))
    if (best.like > LIKE) return { list, place: best.entry.place }
    const place = { ...pages[seen.strangers++ % pages.length]!, answered: true }
    return { list: [...list, ...(await learn(photo, place))], place }
  })
  seen.known = found.then(({ list }) => list)
  return found.then(({ place }) => place)
}
