import { createHash } from 'node:crypto'
import { pageBroken, withoutPageNotes } from '../../common/assignment/pageNotes'
import type { Assignment, TranscriptCache } from '../../common/records/assignment'
import { readBytes } from '../base/files'
import { logLine } from '../base/log'
import { imagePath } from '../images/images'
import { isRefusal, withoutWrapping } from '../../common/replies/wrapping'
import { withoutEscapes } from '../../common/text/escapes'
import { trimTailRepetition } from './reply'

/** What was read of the photos, in their order; a text is empty where the photo can't be opened. */
export interface ReadPages {
  texts: string[]
  cache: TranscriptCache
  /** What the pupil has to know although there is a text. */
  problem?: string
}

const isAnyPage = () => true

/** The content of an assignment: the pages in order, each under its number. */
export const joinTranscripts = (texts: readonly string[], isWanted: (page: number) => boolean = isAnyPage) =>
  texts
    .flatMap((text, i) => (isWanted(i) ? `${pageMarker(i)}\n${text || pageBroken(i + 1)}` : []))
    .join('\n\n')

/** The same without the pages that an earlier reading had. */
export const addedPages = (before: TranscriptCache | null | undefined, { texts, cache }: ReadPages): string =>
  joinTranscripts(texts, (page) => !before?.names.includes(cache.names[page]!))

/** Without the pages whose photo the pupil has taken away meanwhile. */
export function pagesOf(photos: readonly string[], { texts, cache, ...rest }: ReadPages): ReadPages {
  const isThere = (_: string, page: number) => photos.includes(cache.names[page]!)
  return {
    ...rest,
    texts: texts.filter(isThere),
    cache: {
      ...cache,
      names: cache.names.filter(isThere),
      texts: cache.texts.filter(isThere),
      marks: cache.marks?.filter(isThere),
    },
  }
}

export const pageMarker = (index: number): string => `【第 ${index + 1} 页】`

/**
 * What the homework's text holds of each of its photos, with the note on a page that was cut off; nothing where the text
 * can't be told apart by photos, since it was typed or photos have gone.
 */
export function standingTexts({
  content = '',
  images,
  transcripts,
}: Pick<Assignment, 'content' | 'images' | 'transcripts'>): string[] | undefined {
  const [before, ...parts] = content.split(/^【第 (\d+) 页】$/m)
  const names = transcripts?.names.length ? transcripts.names : images.before
  const pages = new Map<string, string>()
  let last = 0
  for (let at = 0; at < parts.length; at += 2) {
    const page = Number(parts[at])
    const name = names[page - 1]
    if (page <= last || name === undefined) return undefined
    last = page
    const text = parts[at + 1]!.trim()
    if (withoutPageNotes(text).trim()) pages.set(name, text)
  }
  return before!.trim() ? undefined : images.before.map((name) => pages.get(name) ?? '')
}

/** The prompt's own mark for what can't be read. */
const UNCLEAR = /〔[^〔〕]{0,9}看不清[^〔〕]{0,9}〕/g

/** The text of a photo in the model's reply; empty when it only says that it can't read the photo. */
export function transcriptIn(reply: string): string {
  const text = withoutEscapes(withoutWrapping(reply))
  return isRefusal(text) || !text.replace(UNCLEAR, '').trim() ? '' : text
}

/**
 * The text that each photo of the list already has, or none. A stored text that ends in a loop is cut here, and
 * one that is nothing else counts as none. What was read to be learnt by heart is no text of other homework, nor the
 * other way round.
 */
export function reusableTexts(
  cached: TranscriptCache | null | undefined,
  names: readonly string[],
  marks: readonly string[],
  recite = false,
): (string | undefined)[] {
  const known = new Map<string, { text: string; mark: string }>()
  if (Boolean(cached?.recite) !== recite) return names.map(() => undefined)
  cached?.names?.forEach((name, i) => {
    const stored: unknown = cached.texts?.[i]
    if (!name || typeof stored !== 'string' || !stored.trim()) return
    const { text, dropped } = trimTailRepetition(stored)
    if (dropped > 0) {
      const lengths = `${stored.length}→${text.length}字`
      logLine('analysis', `⚠️转写缓存自愈：${name} 剪掉尾部重复 ${dropped} 行（${lengths}）`)
    }
    // Earlier versions kept refusals and politeness as well.
    const own = transcriptIn(text)
    if (own) known.set(name, { text: own, mark: cached.marks?.[i] ?? '' })
  })
  return names.map((name, i) => {
    const entry = known.get(name)
    const changed = entry?.mark && marks[i] && entry.mark !== marks[i]
    return changed ? undefined : entry?.text
  })
}

/** A mark of the photo's bytes; empty when it can't be read, which is for the reading itself to report. */
export async function photoMark(name: string): Promise<string> {
  try {
    const bytes = await readBytes(imagePath(name))
    return createHash('sha1').update(bytes).digest('hex').slice(0, 16)
  } catch {
    return ''
  }
}
