/** Reads how pupils speak of places on a paper, such as ‹倒数第二题›, ‹阅读B第3个› and ‹下一个呢›. */
import type { Style } from '../../common/lecture/questionNumber'
import { anyValue, numberValue } from '../../common/text/numerals'

/** What a paper consists of, from the outside in. */
export const UNITS = ['page', 'part', 'passage', 'question'] as const
export type Unit = (typeof UNITS)[number]

/** The styles of the parts that a word means first. */
const PART_STYLES: readonly [RegExp, readonly Style[]][] = [
  [/大题/, ['numeral', 'roman']],
  [/部分/, ['section']],
  [/卷/, ['volume']],
  [/节/, ['subsection']],
]
export const stylesOf = (word: string) => PART_STYLES.find(([pattern]) => pattern.test(word))?.[1]

function unitOf(word: string): Unit {
  if (stylesOf(word)) return 'part'
  return /[页面张]/.test(word) ? 'page' : word === '篇' ? 'passage' : 'question'
}

/** What follows a number that stands alone: ‹43呢›, ‹31到33都不会› and ‹第三个怎么做›, but not ‹2的倍数› and ‹第三个选项›. */
const ASKS = '呢|吗|啊|吧|怎|为什么|为啥|不|啥|什么|选(?!项)|给|讲|我|都|也|就'
const END = String.raw`(?=\s?[.、，。！？!?]?(?:$|${ASKS}))`

/** The words for units. Only the first ones follow a bare number: ‹3张纸› is no page. */
const COUNTED = '[道个]?大题|部分|页|篇|[小道个]?[题空]'
const BESIDE = `${COUNTED}|张|道|[一个]问|[个条]${END}`
const NAMED = `${BESIDE}|面|卷|问|节(?!课)`

const NO = String.raw`(?:\d{1,3}|[一二三四五六七八九十]{1,3})`
/** ‹这一题› and ‹最后三题› count questions, ‹十五题› is the name of one. */
const NAME = String.raw`(?:\d{1,3}|[二三四五六七八九]?十[一二三四五六七八九]?)`
/** ‹第4题到第6题› is a range as well; ‹第3题，第2问› are two things. */
const BETWEEN = String.raw`(?:\s?[、,，和到至~～\-—]{1,2}|\s?[题页][到至~～\-—]{1,2})\s?第?`
const FILLERS = '[面边头一1那的]{0,3}'
const MENTION = new RegExp(
  [
    String.raw`(?:(?<from>倒数?)第?|第)\s?(?<nos>${NO}(?:${BETWEEN}${NO})*)\s?(?<named>${NAMED})`,
    String.raw`(?<bare>${NAME}(?:${BETWEEN}${NAME})*)\s?(?<counted>${COUNTED})`,
    String.raw`(?<edge>最后|压轴|最[上下])${FILLERS}(?<latest>[两二三])?(?<last>${BESIDE})`,
    String.raw`(?<step>[上前]{1,3}|[下后]{1,3})${FILLERS}(?<many>[两三])?(?<beside>${BESIDE})`,
    // ‹这篇的第一题›, ‹反面第二题›
    '[这那]一?(?<same>篇|页|大题|部分)|(?<side>[正反背]面)',
    // ‹B篇›, ‹A卷›, ‹阅读B›
    String.raw`(?<letter>[A-H])(?<lettered>[篇卷])|阅读(?:理解)?(?<text>[A-H])(?![a-z])`,
  ].join('|'),
  'gi',
)
/** ‹43呢›, ‹T40 为什么选A›, ‹帮我看看43› and ‹不是这道，是43› */
const LONE = new RegExp(
  String.raw`^(?:那|还有|然后|第|题号|[TQ]|帮我|给我|看|讲|一下|等等|先|，|不是[这那]?一?[道个]?题?，?是|\s)*(${NAME}(?:${BETWEEN}${NAME})*)${END}`,
  'i',
)
/** Nobody asks about more at once, even where several parts have the same numbers. */
export const MOST = 20

export interface Mention {
  unit: Unit
  word: string
  nos?: number[]
  /** ‹B篇›, while ‹第二篇› is the second one, with any letter. */
  isLettered?: true
  /** Counted from the end, or from the beginning where it is below 0. */
  last?: number
  /** So many further on, or back; the one around it where it is 0. */
  step?: number
}

function numbersIn(text: string): number[] {
  const nos = (text.match(new RegExp(NO, 'g')) ?? []).map(numberValue)
  const [from = 0, to = 0] = nos
  const isRange = nos.length === 2 && /[到至~～\-—]/.test(text) && to > from && to - from < 50
  return isRange ? Array.from({ length: to - from + 1 }, (_, at) => from + at) : nos
}

export function mentionsIn(text: string): Mention[] {
  const found = [...text.matchAll(MENTION)].slice(0, MOST).flatMap(({ groups = {} }): Mention | Mention[] => {
    const { from, nos, bare, edge, latest, step, many, same, side, letter, text: passage } = groups
    const named = groups.named ?? groups.counted ?? groups.last ?? groups.beside
    const word = named ?? same ?? side ?? groups.lettered ?? '篇'
    const head = { unit: unitOf(word), word }
    if (from) return { ...head, last: numbersIn(nos!)[0]! }
    if (nos ?? bare) return { ...head, nos: numbersIn(nos ?? bare!) }
    if (latest) return Array.from({ length: numberValue(latest) }, (_, at) => ({ ...head, last: at + 1 }))
    if (edge) return { ...head, last: edge === '最上' ? -1 : 1 }
    if (step)
      return { ...head, step: (/[上前]/.test(step) ? -1 : 1) * ({ 两: 2, 三: 3 }[many!] ?? step.length) }
    if (same) return { ...head, step: 0 }
    if (side) return { ...head, nos: [side === '正面' ? 1 : 2] }
    return { ...head, nos: [anyValue((letter ?? passage)!)], isLettered: true }
  })
  const lone = LONE.exec(text)?.[1]
  return found.length || !lone ? found : [{ unit: 'question', word: '题', nos: numbersIn(lone) }]
}
