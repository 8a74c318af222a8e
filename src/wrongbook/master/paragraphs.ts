const FENCE = /^\s*(?:```|~~~)/
/** What ends a formula that a line of its own opens. */
const FORMULAS: Readonly<Record<string, string>> = { $$: '$$', '\\[': '\\]' }

/** The paragraphs of a page, from each of which it can be read aloud; code and formulas are never cut. */
export function splitParagraphs(text: string): string[] {
  const paragraphs: string[] = []
  let lines: string[] = []
  const end = () => {
    const paragraph = lines.join('\n').trim()
    if (paragraph) paragraphs.push(paragraph)
    lines = []
  }
  let fenced = false
  let formula = ''
  for (const line of text.split('\n')) {
    const mark = line.trim()
    if (mark || fenced || formula) lines.push(line)
    if (!formula && FENCE.test(line)) {
      fenced = !fenced
      if (!fenced) end()
    } else if (formula && mark === formula) {
      formula = ''
      end()
    } else if (!fenced && !formula) {
      formula = FORMULAS[mark] ?? ''
      if (!mark) end()
    }
  }
  end()
  return paragraphs
}
