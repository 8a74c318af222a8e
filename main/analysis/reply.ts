/** Readers of model replies: fenced blocks, the two blocks of the knowledge map, looping transcripts. */

const FENCE = '```'

type FenceHit = {
  text: string
  /** The rule that found the text; empty when nothing usable was there. */
  how: 'strict' | 'open-not-closed' | 'bare-fence' | 'raw' | ''
}

/** The content of the first closed fenced block of a language, or null. */
export function extractFenced(reply: string, language: string): string | null {
  const body = afterFence(reply, language)
  const end = body?.indexOf(FENCE) ?? -1
  return body === null || end < 0 ? null : body.slice(0, end).trim()
}

/** Like `extractFenced`, but a block that was cut off, lost its tag or came without a fence still counts. */
export function extractFencedLoose(reply: string, language: string): FenceHit {
  const strict = extractFenced(reply, language)
  if (strict) return { text: strict, how: 'strict' }

  const open = afterFence(reply, language)
    ?.trimEnd()
    .replace(/(?<!`)`{3,}$/, '')
    .trim()
  if (open && looksLike(open, language)) return { text: open, how: 'open-not-closed' }

  const bare = /```[ \t]*\r?\n/.exec(reply)
  if (bare) {
    const body = reply.slice(bare.index + bare[0].length)
    const end = body.indexOf(FENCE)
    const text = (end < 0 ? body : body.slice(0, end)).trim()
    if (looksLike(text, language)) return { text, how: 'bare-fence' }
  }

  const raw = reply.trim()
  return looksLike(raw, language) ? { text: raw, how: 'raw' } : { text: '', how: '' }
}

/** What follows the first opening fence of a language, or null without one. */
function afterFence(reply: string, language: string): string | null {
  const open = new RegExp(FENCE + language, 'i').exec(reply)
  return open && reply.slice(open.index + open[0].length).trimStart()
}

/** Keeps an apology or a refusal from being taken for content. */
function looksLike(text: string, language: string): boolean {
  return language.toLowerCase() === 'html'
    ? /<(?:html|!doctype|body|head|h1|h2|table|div)/i.test(text)
    : /^[ \t\u3000]*(?:[#*+-]|\d+[.、)])/m.test(text)
}

/** Escapes that models mean as such. */
const MEANT = /\\(?:["\\/]|u[\da-fA-F]{4}|n(?!eq)|[rt](?![a-z]))|\\/g

/**
 * In a JSON reply models often write the backslash of a formula such as \frac or \times once instead of twice: it
 * would read as a form feed or a tab, or make the whole reply unreadable.
 */
export function doubleFormulaBackslashes(json: string): string {
  return json.replace(MEANT, (escape) => (escape === '\\' ? '\\\\' : escape))
}

type BoardSplit = { board: { summary: string; knowledgeMap: string; lessonPlan: string } }

/** Splits the reply of the knowledge-map request into summary and outline; null when it holds neither. */
export function parseAnalyzeBoardPartial(reply: string): BoardSplit | null {
  const knowledgeMap = extractFenced(reply, 'markmap') ?? ''
  const lessonPlan = extractFenced(reply, 'html') ?? ''
  const prose = reply.replace(/```[\s\S]*?```/g, '')
  const summary = /第\s*一\s*块/.test(prose) ? cleanBlockText(prose.split('第二块')[0] ?? '') : ''
  return knowledgeMap || lessonPlan || summary ? { board: { summary, knowledgeMap, lessonPlan } } : null
}

/** Drops the marker lines, which are meant for the program, and the marks at the start of the text. */
function cleanBlockText(text: string): string {
  return text
    .split('\n')
    .filter((line) => !/^\s*第[一二三四五六七八九十]+块\s*[:：]/.test(line))
    .join('\n')
    .replace(/^[#*\-\s]+/, '')
    .trim()
}

/** What makes two lines the same line of a loop: everything but the question number and the blanks. */
export function loopKey(line: string): string {
  return line.replace(/^\s*(?:[（(]\d{1,3}[)）]|\d{1,3}(?!\d))\s*[.、．)）]?\s*/, '').replace(/\s+/g, '')
}

/**
 * Cuts the tail of a transcript in which the model repeats one line until its output ends. Equal lines inside
 * the text stay: the same mark may stand under many questions.
 */
export function trimTailRepetition(
  input: string | null | undefined,
  minRun = 8,
): { text: string; dropped: number } {
  const text = input ?? ''
  const keys = text.split('\n').map((line) => (line.trim() ? loopKey(line) : null))
  let end = keys.length
  for (let start = loopStart(keys, end, minRun); start >= 0; start = loopStart(keys, end, minRun)) end = start
  const dropped = keys.slice(end).filter((key) => key !== null).length
  return dropped ? { text: text.split('\n').slice(0, end).join('\n').trimEnd(), dropped } : { text, dropped }
}

/** Where the loop begins that ends the first `end` lines, or -1. Blank lines have the key null. */
function loopStart(keys: (string | null)[], end: number, minRun: number): number {
  const filled: number[] = []
  for (let i = end - 1; i >= 0; i--) if (keys[i] !== null) filled.push(i)
  // The output limit may have cut the last line or two, so the loop can end up to two lines earlier.
  for (let skip = 0; skip < 3 && skip < filled.length; skip++) {
    const key = keys[filled[skip]!]
    if (!key) continue
    let stop = skip
    while (stop < filled.length && keys[filled[stop]!] === key) stop++
    if (stop - skip >= minRun) return filled[stop - 1]!
  }
  return -1
}
