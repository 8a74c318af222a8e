/** What the pupil said about the homework that a model then wrote down, often without naming the subject again. */
import { firstTask, subjectNamed, subjectOfTask } from './homeworkTasks'
import { subjectByWords } from './subjectWords'
import { codeInWords } from '../../common/assignment/typeWords'

const signs = (text: string) => new Set(text.replace(/[^\p{L}\p{N}]/gu, ''))

/** How much of the shorter text the other one holds, whatever the order. */
function shared(a: string, b: string): number {
  const [less, more] = [signs(a), signs(b)].sort((x, y) => x.size - y.size) as [Set<string>, Set<string>]
  return less.size ? [...less].filter((sign) => more.has(sign)).length / less.size : 0
}

/** Nobody says what the homework is in more words, and the model gets no more of them. */
const MAX_SAID = 600

const ALIKE = 0.5

/** "语文抄生字，数学口算一页" tells of two homeworks, one for each subject. */
function parts(said: string): string[] {
  const found: string[] = []
  for (const clause of said
    .slice(0, MAX_SAID)
    .replace(/不是[^，。]{1,8}?[，,]?(?:而)?是/g, '')
    .split(/[，,。；;\n]|(?=还有|然后|另外)/)) {
    if (/删|去掉|不要|不是/.test(clause)) continue
    const last = found.at(-1)
    if (last === undefined || (subjectNamed(last) && subjectNamed(clause))) found.push(clause)
    else found[found.length - 1] = `${last}，${clause}`
  }
  return found
}

export class SaidHomework {
  /** Of the homework that was written as `text`. */
  #subject = ''
  #text = ''
  /** The words that the text was made from. */
  #words = ''

  forget(): void {
    this.#subject = this.#text = this.#words = ''
  }

  /** Takes note of an instruction that changed the text; answers the part of it that the text was made from. */
  hear(said: string, before: string, text: string): string {
    const [part = ''] = parts(said).sort((a, b) => shared(b, text) - shared(a, text))
    // Another homework that was left for later names nothing here.
    if (before && before === text && codeInWords(part) && shared(part, text) < ALIKE) return ''
    const subject = subjectNamed(part)
    if (subject || !this.isStill(text)) {
      this.#subject = subject ?? ''
      this.#words = part
    }
    this.#text = text
    return part
  }

  /** Whether the text is still what was written by what the pupil said. */
  isStill(text: string): boolean {
    return shared(this.#text, text) >= ALIKE
  }

  /** The subject that was said holds until the text tells of another homework. */
  subjectOf(text: string, found: string): string {
    if (!this.isStill(text)) return found
    const task = firstTask(text)
    const named = task && subjectOfTask(task)
    const isNew = named && named !== this.#subject && !this.#text.includes(named)
    return (!isNew && this.#subject) || found || subjectByWords(this.#words) || ''
  }
}
