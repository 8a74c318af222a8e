/** What a question is about, which the pupil may have named some time ago: ‹第15题怎么做›, ‹没听懂›, ‹那下一题呢›. */
import { mentionedIn, type Mentioned } from '../question/question'

/** Between what he said one after another. */
const TURN = '\u001E'
/** So many may come between a question and the one that it goes on from. */
const TURNS = 20

/** A question with what was said before it. */
export const afterTalk = (question: string, before: readonly string[]): string =>
  [...before.slice(-TURNS), question].join(TURN)

export const turnsOf = (question: string): string[] => question.split(TURN)

interface Asked extends Pick<Mentioned, 'spans' | 'isMeant'> {
  /** The question itself, after the names of what it is about. */
  words: string
}

/** What a question about a homework means, on its pages and in its report. */
export function askedOn(content: string, question = ''): Asked {
  if (!question) return { words: '', spans: [], isMeant: () => false }
  const turns = turnsOf(question)
  const { names, ...places } = mentionedIn(content, turns)
  return { words: [...names, turns.at(-1)!].join('\n'), ...places }
}
