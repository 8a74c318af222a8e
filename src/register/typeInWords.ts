import type { TypeCode } from '../../common/assignment/types'
import type { AssignTypeEntry } from '../../common/records/assignment'
import { replaceClosed } from '../../common/text/markup'
import { isTypeCode } from '../assignment/dictionary'
import { knownCode } from '../assignment/features'

/** What a homework begins with says what it is: of "预习第三课，抄写生字" the first counts. */
const WORDS: Readonly<Record<Exclude<TypeCode, 'paper' | 'other'>, RegExp>> = {
  recite: /背诵|[会读]背|背[熟会下]|背(?=《|课文|古诗|单词|第)/,
  preview: /预习/,
  copy: /(?<!手)抄|默写|听写|练字|描红|写(?=生字|单词)/,
  essay: /作文|习作|日记|写话|写一篇/,
  reading: /朗读|阅读(?!理解)|读(?=《|课文|绘本|课外书|第)/,
}
const PAPER = /卷|练习|习题|口算|阅读理解/

/** The id of the type that a text names, as "背诵《春晓》" does; empty when it names none. */
export function typeInWords(text: string, types: readonly AssignTypeEntry[]): string {
  // Names such as 《背影》 tell nothing.
  const words = replaceClosed(text, '》', /《[^》]*》/g, '《》')
  const own = types.find(({ id, label }) => !isTypeCode(id) && words.includes(label))
  if (own) return own.id
  const [first] = Object.entries(WORDS)
    .map(([code, named]) => ({ code, at: words.search(named) }))
    .filter(({ at }) => at >= 0)
    .sort((a, b) => a.at - b.at)
  const code = first?.code ?? (PAPER.test(words) ? 'paper' : undefined)
  return types.find(({ id }) => code && knownCode(id) === code)?.id ?? ''
}
