import { looseTags } from './html'
import { questionPath } from './questionNumber'
import { questionsOf, type PageQuestion } from './repeatedPages'
import { ENOUGH, pairUp, traitsOf } from './samePage'

/** Finds the questions that a model tells again on one page: it corrects itself, or goes on after its reply broke off. */

const numbersOf = ({ label }: PageQuestion) => questionPath(label).steps.map(({ no }) => no)

/** Whether a question stands behind the other one in the same part of the paper. */
function goesOn(before: PageQuestion, next: PageQuestion): boolean {
  const [a, b] = [numbersOf(before), numbersOf(next)]
  const at = b.findIndex((no, i) => no !== a[i])
  return at >= 0 && b[at]! > (a[at] ?? 0)
}

/**
 * A page that tells each question once. A model that finds its mistake writes the question again, so that the later one
 * counts; a part of the paper that begins with number 1 again has questions of its own.
 */
export function withoutRetold(html: string): string {
  const runs: PageQuestion[][] = []
  for (const question of questionsOf(html)) {
    const run = runs.at(-1)
    if (run && goesOn(run.at(-1)!, question)) run.push(question)
    else runs.push([question])
  }
  const retold = new Set<PageQuestion>()
  const traits = runs.map(traitsOf)
  for (const [at, run] of runs.entries()) {
    const enough = numbersOf(run[0]!)[0] === 1 ? ENOUGH.retold : ENOUGH.retoldAlone
    for (const before of traits.slice(0, at)) {
      const { pairs, points } = pairUp(before, traits[at]!)
      if (points >= enough) pairs.forEach((pair) => retold.add(pair.before))
    }
  }
  return without(html, [...retold])
}

/** The page without some of its questions. */
export function without(html: string, questions: readonly PageQuestion[]): string {
  let result = ''
  let copied = 0
  for (const { start, end } of [...questions].sort((a, b) => a.start - b.start)) {
    result += html.slice(copied, start) + looseTags(html.slice(start, end))
    copied = end
  }
  return result + html.slice(copied)
}

/** A page that broke off, with its rest, which may begin with questions that were finished. */
export function withRest(begun: string, rest: string): string {
  const [told, more] = [questionsOf(begun), questionsOf(rest)]
  const { pairs, points } = pairUp(traitsOf(told), traitsOf(more))
  const isTold = (question: PageQuestion) =>
    points >= ENOUGH.rest
      ? pairs.some(({ item }) => item === question)
      : told.some(({ heading, body }) => heading === question.heading && body === question.body)
  return `${begun}\n${without(rest, more.filter(isTold)).trim()}`.trim()
}
