/** How much of a text a pupil has read aloud, and how well it was matched. */
import type { Assignment, ReadAloudRecord } from '../../common/records/assignment'
import { cut } from '../../common/text/cut'
import { withoutLinks } from '../../common/text/markup'
import { heardOf, readings, soundsOf } from './recited'

export type ReadAloudPane = 'map' | 'preview'

const FILLER_WORDS_RE = /嗯|啊|呃|哦|唉|嘛|呢|吧|呀|额|那个|这个|就是|然后|接下来|再说|对吧|是吧/g
const PUNCT_SYMBOL_RE = /[\s\p{P}\p{S}]/gu

/** Bounds the comparison of two texts, whose effort grows with the product of their lengths. */
const READ_NORMALIZE_MAX_CHARS = 2000
const READ_ALOUD_MIN_CHARS = 30
export const READ_ALOUD_PASS_COVER = 0.6
const READ_ALOUD_PASS_SCORE = 0.6
const STORED_TEXT_CHARS = 4000

/** What is spoken when a text is read: no markup, formulas or filler words. */
function spokenWords(text: string | null | undefined): string {
  const words = (text ?? '')
    .replace(/\r\n?/g, '\n')
    .replace(/<[^<>]*>/g, ' ')
    .replace(/&[a-z0-9#]+;/gi, ' ')
    .replace(/```[\s\S]*?```/g, ' ')
  return withoutLinks(words, ' ')
    .replace(/\$[^$\n]+\$/g, ' ')
    .replace(FILLER_WORDS_RE, '')
    .normalize('NFKC')
    .toLowerCase()
}

/** The characters of it, without blanks and punctuation. */
export const normalizeForReading = (text: string | null | undefined): string =>
  cut(spokenWords(text).replace(PUNCT_SYMBOL_RE, ''), READ_NORMALIZE_MAX_CHARS)

/** Blanks, punctuation and symbols say nothing. */
export const countSpokenChars = (text: string): number =>
  Array.from(text.replace(/[\s\p{P}\p{S}]/gu, '')).length

/** Compares amounts only; which words were spoken doesn't matter here. */
export function readAloudCoverage(source: string | null | undefined, read: number) {
  const sourceChars = normalizeForReading(source).length
  const chars = Math.max(0, read || 0)
  const cover = sourceChars ? chars / sourceChars : 0
  return { sourceChars, chars, cover, pass: cover >= READ_ALOUD_PASS_COVER }
}

interface ReadAloudScore {
  score?: number
  pass: boolean
  percent?: number
  reason: 'no-speech' | 'no-source' | 'pass' | 'part' | 'low'
}

/** How much of a text was spoken, in its order; what else was said doesn't matter. */
export function scoreReadAloud(source: string, spoken: string): ReadAloudScore {
  const heard = soundsOf(spokenWords(spoken))
  if (heard.length === 0) return { pass: false, reason: 'no-speech' }
  const versions = readings(source).map((text) => soundsOf(spokenWords(text)))
  if (versions[0]!.length === 0) return { pass: true, reason: 'no-source' }
  const { share: score, isStretch } = versions
    .map((version) => heardOf(version, heard))
    .reduce((best, one) => (one.share > best.share ? one : best))
  const pass = score > READ_ALOUD_PASS_SCORE
  return {
    score,
    pass,
    percent: Math.round(score * 100),
    reason: pass ? 'pass' : isStretch() ? 'part' : 'low',
  }
}

export function readAloudFeedback({ reason, percent = 0 }: ReadAloudScore): string {
  if (reason === 'no-speech') return '没听到你读的声音，再试一次吧。'
  // Often only some paragraphs are set.
  if (reason === 'part')
    return `你读的这一段和原文对得上，占全文的 ${percent}%。要是全文都要读，就从头再读一遍。`
  return reason === 'low' ? `这次和原文对上了 ${percent}%，再读一遍就好啦。` : ''
}

const SOURCES = { map: 'knowledgeMap', preview: 'previewBrief' } as const

export function readAloudPassed(
  { readAloud, board }: Pick<Assignment, 'readAloud' | 'board'>,
  pane: ReadAloudPane,
): boolean {
  const chars = readAloud?.[pane] ?? 0
  if (readAloud?.[`${pane}Text`]) return readAloudCoverage(board?.[SOURCES[pane]], chars).pass
  // Records from before the recognised text was stored.
  return chars >= READ_ALOUD_MIN_CHARS && (readAloud?.[`${pane}Matched`] ?? true)
}

type Stored = ReadAloudRecord | undefined

const wholeCount = (n: number | undefined) => Math.max(0, Math.round(n || 0))

export function addReadAloudChars(record: Stored, pane: ReadAloudPane, n: number): ReadAloudRecord {
  const added = wholeCount(n)
  return added ? { ...record, [pane]: wholeCount(record?.[pane]) + added } : { ...record }
}

/** Once matched, always matched. */
export const markReadAloudMatched = (
  record: Stored,
  pane: ReadAloudPane,
  passed: boolean,
): ReadAloudRecord => ({
  ...record,
  [`${pane}Matched`]: passed || record?.[`${pane}Matched`] === true,
})

export function appendReadAloudText(record: Stored, pane: ReadAloudPane, text: string): ReadAloudRecord {
  const line = text.trim()
  if (!line) return { ...record }
  const joined = [record?.[`${pane}Text`], line].filter(Boolean).join('\n')
  return { ...record, [`${pane}Text`]: Array.from(joined).slice(-STORED_TEXT_CHARS).join('') }
}

export function readAloudSummaryText(map: number | undefined, preview: number | undefined): string {
  const counts = [
    ['思维导图', wholeCount(map)],
    ['知识清单', wholeCount(preview)],
  ] as const
  const parts = counts.flatMap(([name, n]) => (n ? [`${name}朗读 ${n} 个字`] : []))
  return parts.length ? `${parts.join('，')}。` : ''
}
