/*
 * Holds the generated sample texts against the application's own parsers, and a drawn sample page
 * against the recogniser. The first test goes through the papers and then the materials, building
 * each text with its generator and reading it back with the parser for that form. The second test
 * shrinks and recompresses a drawn page before looking it up, then looks up two pictures that were
 * not drawn as sample pages.
 */
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { parseLectureSections } from '../../common/lecture/report'
import { applyLectureVerification } from '../../common/lecture/verify'
import { extractFenced, readMapReply } from '../../main/analysis/reply'
import { parseTutorScript } from '../../main/analysis/tutorScript'
import { drawPage } from './drawing'
import { PAPERS } from './exercises'
import { MATERIALS, PAPER_LIST } from './find'
import { recognise } from './recognise'
import { lectureOf, mapReply, practiceOf, reportOf } from './texts'

test('every sample text has the form that the application reads', () => {
  for (const paper of PAPER_LIST) {
    const report = paper.pages.map((_, page) => reportOf(paper, page)).join('\n')
    // Equality with the input means that the verification step neither rewrites the report nor
    // downgrades a verdict.
    expect(applyLectureVerification(report), paper.title).toEqual({ html: report, downgraded: 0 })
    expect(parseLectureSections(report).map(({ verdict }) => verdict)).toEqual(
      paper.pages.flat().map(({ verdict }) => verdict),
    )
  }
  for (const material of MATERIALS) {
    expect(readMapReply(mapReply(material)).knowledgeMap).toContain(material.title)
    // One segment more than there are points, because the lecture opens with a general segment.
    expect(parseTutorScript(lectureOf(material), 'map', 'fast', 5).segments).toHaveLength(
      material.points.length + 1,
    )
    for (const section of ['Flash', 'Cloze', 'Quiz'] as const)
      expect(extractFenced(practiceOf(material, section), 'html')).toBeTruthy()
  }
})

test('a sample is known again in another size, and a strange photo stays what it was taken for', async () => {
  const { density } = PAPERS
  const small = await sharp(await drawPage(density, 0, true))
    .resize(700)
    .jpeg({ quality: 50 })
    .toBuffer()
  expect(await recognise(small)).toEqual({ paper: density, page: 0, answered: true })

  const strange = async (color: string) => {
    const square = `<svg width="800" height="600"><rect width="300" height="600" fill="${color}"/></svg>`
    return sharp(Buffer.from(square)).flatten({ background: 'white' }).jpeg().toBuffer()
  }
  const first = await recognise(await strange('black'))
  // Which sample the black picture is taken for does not matter here; the dark grey one only has
  // to get the same answer.
  expect(await recognise(await strange('#333'))).toEqual(first)
})
