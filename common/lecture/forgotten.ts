import { FRAME_TAGS } from './html'
import { isPart, questionPath } from './questionNumber'
import { questionsOf, type PageQuestion } from './repeatedPages'
import { pickLectureItem } from './report'

/** Finds the questions that a report on one page leaves out: papers count on. */

export interface Gap {
  /** As headings name it: 第 3 题, 第 1 题(2). */
  name: string
  /** Where in the page it belongs. */
  at: number
}

/** Where more are missing, the photo shows two places of a paper. */
const MOST = 9

const numbersOf = ({ label }: PageQuestion): number[] => {
  const { steps } = questionPath(label)
  return steps.filter((step) => !isPart(step)).map(({ no }) => no)
}
const nameOf = ([no, ...parts]: readonly number[]) =>
  `第 ${no} 题${parts.map((part) => `(${part})`).join('')}`

/** Each part of a paper may begin with question 1 again; in any other order, a page has one part. */
function partsOf(questions: readonly PageQuestion[]): PageQuestion[][] {
  const parts: PageQuestion[][] = []
  for (const question of questions) {
    const [no] = numbersOf(question)
    const part = parts.at(-1)
    if (!part || (no === 1 && numbersOf(part.at(-1)!)[0] !== 1)) parts.push([question])
    else part.push(question)
  }
  return parts
}

export const forgottenQuestions = (html: string): Gap[] => partsOf(questionsOf(html)).flatMap(gapsIn)

function gapsIn(questions: readonly PageQuestion[]): Gap[] {
  const told = new Set(questions.map((question) => nameOf(numbersOf(question))))
  return questions.slice(1).flatMap((next, i) => {
    const [a, b] = [numbersOf(questions[i]!), numbersOf(next)]
    const level = b.findIndex((no, at) => no !== a[at])
    const [from, to] = [a[level], b[level]]
    if (!from || !to || to - from > MOST + 1) return []
    const names = Array.from({ length: Math.max(0, to - from - 1) }, (_, more) =>
      nameOf([...b.slice(0, level), from + more + 1]),
    )
    return names.filter((name) => !told.has(name)).map((name) => ({ name, at: next.start }))
  })
}

/** The page with those of its forgotten questions that a second reply tells. */
export function withForgotten(html: string, gaps: readonly Gap[], more: string): string {
  const found = questionsOf(more).filter(({ body }) => pickLectureItem(body, '解题思路', '正确答案'))
  const placed = new Set<PageQuestion>()
  let result = ''
  let copied = 0
  for (const { name, at } of gaps) {
    const own = found.filter((question) => {
      const numbers = numbersOf(question)
      return !placed.has(question) && numbers.some((_, i) => nameOf(numbers.slice(0, i + 1)) === name)
    })
    own.forEach((question) => placed.add(question))
    result +=
      html.slice(copied, at) + own.map(({ start, end }) => `${plainly(more.slice(start, end))}\n`).join('')
    copied = at
  }
  return result + html.slice(copied)
}

/** Without the frames that begin or end around it. */
const plainly = (question: string) => question.replace(FRAME_TAGS, '').trim()
