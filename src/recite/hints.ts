/** The core word of each clause: what stays readable when everything else is covered. */
import type { HintSpan } from '../../common/records/assignment'
import { literal } from '../../common/text/literal'
import { isWordEntry } from '../../common/text/wordEntry'
import { clauseSpans, type Span } from './clauses'

const PUNCT_OR_SPACE_RE =
  /[\s，。！？、；：“”‘’（）《》〈〉〔〕［］【】…—·,.!?;:()[\]{}<>~\-_/\\|=+×÷*&^%$#"'@`]/
const LATIN_WORD_RE = /[A-Za-zÀ-ÖØ-öø-ǜ][A-Za-zÀ-ÖØ-öø-ǜ'’-]*/

/** A place to cut that leaves every character whole. */
function safeCut(text: string, offset: number): number {
  const at = Math.max(0, Math.min(offset, text.length))
  const unit = text.charCodeAt(at)
  return at > 0 && unit >= 0xdc00 && unit <= 0xdfff ? at - 1 : at
}

export function mergeSpans(spans: readonly HintSpan[]): HintSpan[] {
  const merged: HintSpan[] = []
  const usable = spans.filter(({ s, e }) => Number.isFinite(s) && Number.isFinite(e) && s >= 0 && s < e)
  for (const { s, e, on } of usable.toSorted((a, b) => a.s - b.s)) {
    const last = merged.at(-1)
    if (last && s < last.e) last.e = Math.max(last.e, e)
    else merged.push({ s, e, on: on !== false })
  }
  return merged
}

/** What is left of a text without the marks and blanks around it. */
function core(text: string): Span {
  let [s, e] = [0, text.length]
  while (s < e && PUNCT_OR_SPACE_RE.test(text[s]!)) s++
  while (e > s && PUNCT_OR_SPACE_RE.test(text[e - 1]!)) e--
  return { s, e }
}

/** For a text without a clause to go by. */
export function defaultHintSpans(text: string): HintSpan[] {
  const { s, e } = core(text)
  const length = e - s
  if (length <= 4) return mergeSpans([{ s, e }])
  const middle = s + Math.floor(length / 2) - 1
  return mergeSpans(
    [s, middle, e - 2].map((from) => ({ s: safeCut(text, from), e: safeCut(text, from + 2) })),
  )
}

/** Numbers of points and questions, and who speaks: "1、", "（1）", "①", "A:", "答：". */
const LABEL_RE =
  /^\s*(?:(?:[（(]\s?(?:\d{1,3}|[一二三四五六七八九十]{1,3})\s?[)）]|\d{1,3}(?:[、．)）]|\.(?!\d))|[一二三四五六七八九十]{1,3}[、．]|[①-⑳]|(?:[A-Z][A-Za-z. ]{0,20}|[问答甲乙丙丁师生男女])\s?[:：])\s*)+/
const NUMBER_RE = /^\d+(?:[.,:]\d+)*%?/

function clauseHintSpan(clause: string): Span | undefined {
  const label = LABEL_RE.exec(clause)?.[0].length ?? 0
  const inner = core(clause.slice(label))
  // A label alone is all that there is to see.
  const { s, e } = inner.s < inner.e ? { s: label + inner.s, e: label + inner.e } : core(clause)
  if (s === e) return undefined
  const rest = clause.slice(s, e)
  const word = LATIN_WORD_RE.exec(rest)
  if (word) return { s: s + word.index, e: s + word.index + word[0].length }
  const number = NUMBER_RE.exec(rest)
  if (number) return { s, e: s + number[0].length }
  const next = clause[s + 1]
  return { s, e: next && PUNCT_OR_SPACE_RE.test(next) ? s + 1 : safeCut(clause, Math.min(s + 2, e)) }
}

function localHintSpans(text: string): HintSpan[] {
  const spans = clauseSpans(text).flatMap((clause) => {
    const hint = clauseHintSpan(text.slice(clause.s, clause.e))
    return hint ? [{ s: clause.s + hint.s, e: clause.s + hint.e }] : []
  })
  return spans.length ? mergeSpans(spans) : defaultHintSpans(text)
}

/** Where a model's word stands in a text, which may have other blanks and capitals. */
export function wordIn(text: string, word: string): Span | undefined {
  const letters = word.match(/\S/gu)?.map(literal)
  const found = letters && new RegExp(letters.join(String.raw`\s*`), 'iu').exec(text)
  return found ? { s: found.index, e: found.index + found[0].length } : undefined
}

/** Where a model's words stand: one for each clause, an empty one for a clause without. */
function alignCoreWords(text: string, given: readonly string[]): HintSpan[] {
  const words = given.map((word) => word.trim())
  const clauses = clauseSpans(text)
  const find = (word: string, { s, e }: Span): HintSpan[] => {
    const place = wordIn(text.slice(s, e), word)
    return place ? [{ s: s + place.s, e: s + place.e }] : []
  }
  if (words.length === clauses.length)
    return mergeSpans(clauses.flatMap((clause, i) => find(words[i]!, clause)))

  // The model counted the clauses in another way, so each word waits for the clause that has it.
  const waiting = words.filter(Boolean)
  const found: HintSpan[] = []
  let next = 0
  for (const clause of clauses) {
    const word = waiting[next]
    if (word === undefined) break
    const spans = find(word, clause)
    found.push(...spans)
    if (spans.length || text.lastIndexOf(word) < clause.e) next++
  }
  return mergeSpans(found)
}

/** ‹人之初，› is its own core word for a model, which would cover nothing of 《三字经》. */
const SHORT_VERSE = /^\P{L}*\p{Script=Han}{3}\P{L}*$/u

/** The core words of a text, at most one for each clause; a word of the model that has no place gives way to ours. */
export function reciteHintSpans(text: string, words: readonly string[] = []): HintSpan[] {
  const local = localHintSpans(text)
  const sources = [words.length ? alignCoreWords(text, words) : [], local]
  const places = sources.map(() => 0)
  const isEntry = !text.includes('\n') && isWordEntry(text)
  const kept = clauseSpans(text).flatMap(({ s, e }) => {
    // Behind disappear 消失； stands another meaning, which is to be known.
    if (isEntry && !/[a-z]/i.test(text.slice(s, e))) return []
    const inside = sources.map((spans, i) => {
      while ((spans[places[i]!]?.s ?? e) < s) places[i]!++
      const span = spans[places[i]!]
      return span && span.e <= e ? span : undefined
    })
    const [word, ours] = inside
    const isWhole = word && word.e - word.s === 3 && SHORT_VERSE.test(text.slice(s, e))
    const span = (!isWhole && word) || ours
    return span ? [span] : []
  })
  return kept.length ? mergeSpans(kept) : local
}
