import { expect, test } from 'vitest'
import papers from './papers.txt?raw'
import { wrongItemStem } from './question'

/** Homework as it is transcribed, each with headings of its report, what they ask in its words, and the question. */
const PAPERS = papers
  .split(/^### /m)
  .slice(1)
  .map((paper) => paper.split('\n---\n') as [string, string])

/** Neither blanks nor what ends a line count, nor the notes on figures, which lists leave out. */
const bare = (text: string) =>
  text
    .normalize('NFKC')
    .replace(/〔[^〕]*〕/g, '')
    .replace(/[\s$]/g, '')
    .replace(/[；;。.．]$/, '')

const cases = PAPERS.flatMap(([page, questions]) =>
  questions
    .trim()
    .split('\n')
    .map((line) => line.split(' | '))
    .map(([heading = '', asked = '', own = '']) => ({ heading, asked, own, page })),
)

test.each(cases)('$heading, which asks "$asked", is its own question', ({ heading, asked, own, page }) => {
  const stem = wrongItemStem({ question: heading, questionText: heading, asked }, page)
  // Of a question that isn't on the page, the report's own words are shown.
  const wanted = bare(own || asked)
  expect(bare(stem)).toBe(stem.endsWith('…') ? `${wanted.slice(0, bare(stem).length - 1)}…` : wanted)
})
