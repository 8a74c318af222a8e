/** The prepared text of a recitation. It belongs to the homework's content by a hash, and is made anew when that changes. */
import { withoutPageNotes } from '../../common/assignment/pageNotes'
import { withoutTasks } from '../../common/assignment/taskLines'
import type { Assignment, ReciteParagraph, ReciteScript } from '../../common/records/assignment'
import { fnv1a } from '../../common/text/fnv1a'
import { withoutUnderlines } from '../../common/text/underlined'
import { withoutMarkup } from '../assignment/homeworkLines'
import { normalizeReciteText, type Span } from './clauses'
import { reciteHintSpans } from './hints'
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
const textOf = (content: string): string => withoutTasks(givenText(content))

/** A model is asked about so many stretches at most, and answers as many words for each. */
const MAX_STRETCHES = 60

/** The lines of a text, or a few together in a very long one: what a model gives its core words for. */
export function stretchesOf(text: string): Span[] {
  const lines = reciteLines(text).filter(({ kind }) => kind !== 'blank')
  const size = Math.ceil(lines.length / MAX_STRETCHES)
  return lines.flatMap(({ s }, i) => (i % size ? [] : [{ s, e: lines.slice(i, i + size).at(-1)!.e }]))
}

/** The whole text is learnt as one paragraph; an empty one has none. */
function paragraphsOf(text: string, words: readonly string[][] = []): ReciteParagraph[] {
  if (!text.trim()) return []
  const tokens = stretchesOf(text).flatMap(({ s: from, e: to }, i) =>
    reciteHintSpans(text.slice(from, to), words[i]).map(({ s, e, on }) => ({ s: from + s, e: from + e, on })),
  )
  return [{ text, tokens, lineKinds: reciteLineKinds(text) }]
}

/** `words` are a model's core words, one list for each stretch; without any of them the script is ours. */
export function buildReciteScript(content: string, words: readonly string[][] = []): ReciteScript {
  return {
    sourceHash: reciteSourceHash(content),
    paragraphs: paragraphsOf(textOf(content), words),
    generatedAt: Date.now(),
    by: words.some((list) => list.some((word) => word.trim())) ? 'model' : 'local',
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

/** What the pupil changed stays. Else the script holds what is found to learn now, or it is made anew. */
export const isReciteScriptCurrent = (
  script: ReciteScript | undefined,
  content: string,
): script is ReciteScript =>
  Array.isArray(script?.paragraphs) &&
  script.sourceHash === reciteSourceHash(content) &&
  ((script.edited && script.paragraphs.length > 0) || (script.paragraphs[0]?.text ?? '') === textOf(content))

/** The homework for a teacher who hears the text: behind its content stands what the pupil wrote or chose to learn. */
export function contentWithText({ content = '', practice }: Partial<Assignment>): string {
  const script = practice?.script
  const text = isReciteScriptCurrent(script, content) && script.paragraphs[0]?.text
  if (!text || [textOf(content), givenText(content)].includes(text)) return content
  return `${content}\n\n【要背的就是下面这些】（学生自己写好或选好的，背得对不对以它为准）\n${text}`
}
