/** The prepared text of a recitation. It belongs to the homework's content by a hash, and is made anew when that changes. */
import { withoutPageNotes } from '../../common/assignment/pageNotes'
import { withoutTasks } from '../../common/assignment/taskLines'
import type { Assignment, ReciteParagraph, ReciteScript } from '../../common/records/assignment'
import { fnv1a } from '../../common/text/fnv1a'
import { withoutUnderlines } from '../../common/text/underlined'
import { withoutMarkup } from '../assignment/homeworkLines'
import { normalizeReciteText, type Span } from './clauses'
import { reciteHintSpans, wordIn } from './hints'
import { reciteLineKinds, reciteLines } from './lines'

const RECITE_HASH_PREFIX = 'v5|'

export const fnv1aHex = (text: string): string => fnv1a(text).toString(16).padStart(8, '0')

/** Taken before the text is normalised: stored scripts rely on it. */
const reciteSourceHash = (text: string): string => fnv1aHex(RECITE_HASH_PREFIX + text)

/** Stands above each page of a text that was read from photos. */
const PAGE_LABEL_RE = /^【第 \d+ 页】\n/gm

/** All that a homework holds, also where it only says what to learn. */
export const givenText = (content: string): string =>
  normalizeReciteText(withoutUnderlines(withoutMarkup(withoutPageNotes(content).replace(PAGE_LABEL_RE, ''))))

/** A model is asked about so many stretches at most, and answers as many lists of words. */
const MAX_STRETCHES = 60
/** Where a text begins and ends is told line by line. */
const EDGE = 10

/** The lines of a homework, those within a very long one a few together: what a model gives its core words for. */
export function stretchesOf(text: string): Span[] {
  const lines = reciteLines(text).filter(({ kind }) => kind !== 'blank')
  const inner = lines.slice(EDGE, -EDGE)
  const size = Math.ceil(inner.length / (MAX_STRETCHES - 2 * EDGE))
  const together = inner.flatMap(({ s }, i) =>
    i % size ? [] : [{ s, e: inner.slice(i, i + size).at(-1)!.e }],
  )
  return lines.length > MAX_STRETCHES ? [...lines.slice(0, EDGE), ...together, ...lines.slice(-EDGE)] : lines
}

type Words = readonly (readonly string[])[]

/**
 * The text that a model has found: from the first line that it has words for to the last. Undefined where these words
 * stand elsewhere, since a reply that has slipped tells nothing about the lines around them.
 */
function foundText(given: string, words: Words): string | undefined {
  const lines = stretchesOf(given)
    .map(({ s, e }, i) => ({ s, e, line: given.slice(s, e), words: words[i] ?? [''] }))
    .filter(({ line }) => /[\p{L}\p{N}]/u.test(line))
  const learnt = lines.filter((line) => line.words.length > 0)
  const edges = [learnt[0], learnt.at(-1)]
  if (edges.some((edge) => edge && !edge.words.some((word) => wordIn(edge.line, word)))) return undefined
  return given.slice(edges[0]?.s ?? 0, edges[1]?.e ?? 0)
}

/** The whole text is learnt as one paragraph; an empty one has none. It may be a part of what the words are for. */
function paragraphsOf(text: string, words: Words = [], given = text): ReciteParagraph[] {
  if (!text.trim()) return []
  // An order above it may quote it.
  const start = given.lastIndexOf(text)
  const tokens = stretchesOf(given).flatMap((stretch, i) => {
    const from = Math.max(0, stretch.s - start)
    const line = text.slice(from, Math.max(0, stretch.e - start))
    return reciteHintSpans(line, words[i]).map(({ s, e, on }) => ({ s: from + s, e: from + e, on }))
  })
  return [{ text, tokens, lineKinds: reciteLineKinds(text) }]
}

/** `words` are a model's core words, a list for each stretch of the homework, empty where that isn't learnt. */
export function buildReciteScript(content: string, words: Words = []): ReciteScript {
  const given = givenText(content)
  const found = words.length > 0 ? foundText(given, words) : undefined
  return {
    sourceHash: reciteSourceHash(content),
    paragraphs: paragraphsOf(found ?? withoutTasks(given), words, given),
    generatedAt: Date.now(),
    by: found === undefined ? 'local' : 'model',
  }
}

/** The pupil's own text; it lasts as long as the homework's content stays as it is. */
export const editedReciteScript = (script: ReciteScript, text: string): ReciteScript => ({
  ...script,
  paragraphs: paragraphsOf(normalizeReciteText(text)),
  generatedAt: Date.now(),
  by: 'local',
  edited: true,
})

/** A text that the pupil changed or a model found stays. Else the script holds what we find to learn now, or is made anew. */
export const isReciteScriptCurrent = (
  script: ReciteScript | undefined,
  content: string,
): script is ReciteScript =>
  Array.isArray(script?.paragraphs) &&
  script.sourceHash === reciteSourceHash(content) &&
  (script.edited || script.by === 'model'
    ? script.paragraphs.length > 0
    : (script.paragraphs[0]?.text ?? '') === withoutTasks(givenText(content)))

/** The homework for a teacher who hears the text: behind its content stands what the pupil wrote or chose to learn. */
export function contentWithText({ content = '', practice }: Partial<Assignment>): string {
  const script = practice?.script
  const text = script?.edited && isReciteScriptCurrent(script, content) && script.paragraphs[0]?.text
  if (!text || text === givenText(content)) return content
  return `${content}\n\n【要背的就是下面这些】（学生自己写好或选好的，背得对不对以它为准）\n${text}`
}
