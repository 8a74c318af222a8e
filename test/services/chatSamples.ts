// Replies to the application's own prompts in the form that each of them demands, so that every feature can be
// tried without a model. What they say fits the photo or the text that was sent.
import { PROMPT_DEFAULTS } from '../../main/prompts/catalog'
import { GEOGEBRA_HINT } from '../../main/prompts/texts/fragments'
import { SAMPLE_REPLIES } from '../../main/prompts/samples'
import { WEEKLY_BRIEF_REPLY } from '../../main/prompts/samples/report'
import { WEEKLY_BRIEF_PROMPT } from '../../main/prompts/texts/report'
import { exercisesIn, materialIn } from '../samples/find'
import { recognise, type Place } from '../samples/recognise'
import {
  checkReply,
  fence,
  knowledgeListOf,
  lectureOf,
  mapReply,
  practiceOf,
  reportOf,
  sheetText,
  transcriptOf,
  wrongLectureOf,
} from '../samples/texts'
import type { ChatAsk } from './chat'
import { CHECKS } from './chatChecks'
import { mergedMap } from './mergedMap'
import { spokenHomework } from './spokenHomework'

/**
 * Undefined means that the sample has nothing fitting to say; sampleReply then falls back to the
 * fixed reply of the same name in SAMPLE_REPLIES.
 */
export type Sample = (ask: ChatAsk) => string | undefined | Promise<string | undefined>

/**
 * Promise.all keeps the order of the images, so the place at index i belongs to image i. classify
 * relies on this for its imageIndexes.
 */
const placesOf = (ask: ChatAsk) => Promise.all(ask.images.map((image) => recognise(image)))

/**
 * Texts follow the order of the photos. Without images the join gives an empty string, which is
 * turned into undefined so that the fallback applies.
 */
const transcribe: Sample = async (ask) => {
  const texts = (await placesOf(ask)).map((place) =>
    place.paper ? transcriptOf(place.paper, place.page, place.answered) : sheetText(place.sheet),
  )
  return texts.join('\n\n') || undefined
}

/**
 * Looks at the first photo alone. A sheet has no paper and gives undefined.
 */
const report: Sample = async (ask) => {
  const [place] = await placesOf(ask)
  return place?.paper && fence('html', reportOf(place.paper, place.page))
}

/**
 * The counterpart of report: here a paper gives undefined and a sheet gets its check.
 */
const check: Sample = async (ask) => {
  const [place] = await placesOf(ask)
  return place && !place.paper ? checkReply(place.sheet) : undefined
}

/**
 * Turns a writer of text into a Sample. The material is looked up in the user's message, and the
 * writer runs only when one is found.
 */
const aboutMaterial =
  (write: (material: NonNullable<ReturnType<typeof materialIn>>) => string): Sample =>
  ({ user }) => {
    const material = materialIn(user)
    return material && write(material)
  }

/**
 * The first pattern that matches the title decides, so order matters if a title fits two. A sheet
 * that fits none becomes 'essay' in classify.
 */
const SHEET_TYPES: [title: RegExp, type: string][] = [
  [/^春/, 'recite'],
  [/抄写/, 'copy'],
  [/笔记/, 'reading'],
  [/课本/, 'preview'],
  [/观察/, 'other'],
]

/** One suggestion for the pages of each paper, and one for each sheet. */
const classify: Sample = async (ask) => {
  // Keyed by the paper or sheet object itself, not by its title, so photos join a group only when
  // recognise gives them the very same object.
  const groups = new Map<unknown, { place: Place; indexes: number[] }>()
  for (const [i, place] of (await placesOf(ask)).entries()) {
    const group = groups.get(place.paper ?? place.sheet)
    if (group) group.indexes.push(i)
    else groups.set(place.paper ?? place.sheet, { place, indexes: [i] })
  }
  // Groups come out in the order of their first photo. If photos 0 and 2 show one paper and photo
  // 1 a sheet, the result is two assignments with indexes [0, 2] and [1]. Each keeps the place of
  // its first photo, so isDone for a paper depends on that photo.
  const assignments = [...groups.values()].map(({ place, indexes }) => {
    const { subject, title, about } = place.paper ?? place.sheet
    return {
      subject,
      type: place.paper ? 'paper' : (SHEET_TYPES.find(([name]) => name.test(title))?.[1] ?? 'essay'),
      title,
      imageIndexes: indexes,
      description: about.split('：')[0],
      isDone: place.paper ? place.answered : Boolean(place.sheet.written),
    }
  })
  return JSON.stringify({ assignments })
}

/** The pupil has got as far as the last answer on the paper. */
const progress: Sample = async (ask) => {
  const [place] = await placesOf(ask)
  if (!place?.paper || !place.answered) return '识别不出'
  // Pages count from 0 while question numbers run through the whole paper. With 5 questions on
  // page 0 and the last answer at index 2 of page 1, the result is 5 + 2 + 1 = 第8题. If the page
  // holds no answer, findLastIndex gives -1 and the number is that of the last question before it.
  const before = place.paper.pages.slice(0, place.page).flat().length
  return `第${before + place.paper.pages[place.page]!.findLastIndex(({ answer }) => answer) + 1}题`
}

/**
 * Keys are prompt ids, except that all ids starting with 'assignment.lecturePage' share one entry.
 * CHECKS is spread last, so its entries replace earlier ones with the same id.
 */
const BY_PROMPT: Record<string, Sample> = {
  'assignment.classify': classify,
  'assignment.transcribe': transcribe,
  'assignment.transcribeRecite': transcribe,
  'chat.deepTranscribe': transcribe,
  'assignment.voiceParse': ({ user }) => spokenHomework(user),
  'assignment.lecturePage': report,
  'assignment.checkCopy': check,
  'assignment.checkEssay': check,
  'assignment.checkGeneric': check,
  'assignment.map': aboutMaterial(mapReply),
  'assignment.previewBrief': aboutMaterial((material) => fence('html', knowledgeListOf(material))),
  ...Object.fromEntries(
    (['Flash', 'Cloze', 'Quiz'] as const).flatMap((section) => {
      // One writer per section serves both the plain and the map prompt.
      const write = aboutMaterial((material) => practiceOf(material, section))
      return [
        [`assignment.practice${section}`, write],
        [`assignment.practiceMap${section}`, write],
      ]
    }),
  ),
  'assignment.tutor': ({ prompt }) => {
    // The tutor prompts carry their material in the prompt, so the search runs there and not in
    // the user's message alone.
    const material = materialIn(prompt)
    return material && lectureOf(material)
  },
  'assignment.tutorWrong': ({ prompt }) => {
    // A question without a verdict counts as wrong too, because only 'ok' is left out.
    const wrong = exercisesIn(prompt).filter(({ verdict }) => verdict !== 'ok')
    return wrong.length ? wrongLectureOf(wrong) : undefined
  },
  'companion.progress': progress,
  'kb.merge': ({ user }) => mergedMap(user),
  ...CHECKS,
}

/** What a prompt keeps once its placeholders are filled, also in a build that can't draw. */
const fixedParts = (prompt: string) => prompt.replaceAll(GEOGEBRA_HINT, '').split(/\{\w+\}/)

/**
 * Split once at load. A text such as 'a {x} b' gives the parts 'a ' and ' b'.
 */
const PROMPTS = [...PROMPT_DEFAULTS].map(([id, text]) => ({ id, parts: fixedParts(text) }))

/** The sample reply to one of the application's prompts, or undefined for free conversation. */
export async function sampleReply(ask: ChatAsk): Promise<string | undefined> {
  const holds = (part: string) => ask.prompt.includes(part)
  // Tested before the catalogue loop, so this prompt gets its reply whatever the catalogue holds.
  if (fixedParts(WEEKLY_BRIEF_PROMPT).every(holds)) return WEEKLY_BRIEF_REPLY
  for (const { id, parts } of PROMPTS) {
    const name = id.startsWith('assignment.lecturePage') ? 'assignment.lecturePage' : id
    // Prompts without any reply are passed over, so they can't stop the search. Among the rest the
    // first one whose fixed parts all occur wins; the order of the parts in the prompt isn't
    // compared.
    if (!(BY_PROMPT[name] || SAMPLE_REPLIES[name]) || !parts.every(holds)) continue
    // The await has to come before the ??, since a pending promise is not undefined and would hide
    // the fallback.
    return (await BY_PROMPT[name]?.(ask)) ?? SAMPLE_REPLIES[name]
  }
  return undefined
}
