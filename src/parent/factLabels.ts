/** The words and counts of the weekly review, which the parents' app shows as plain text. */
import { inOneSpelling } from '../../common/lecture/pointNames'
import { cutToWidth } from '../../common/text/cut'
import { withoutSigns } from '../../common/text/signs'

export const UNSORTED = '未分类'

const SAFE: Readonly<Record<string, string>> = { '<': '＜', '>': '＞', "'": '’' }

/** A stored text fit for the middle of a sentence. */
export const factLabel = (value: unknown, length = 20): string => {
  const text = typeof value === 'string' || typeof value === 'number' ? String(value) : ''
  return cutToWidth(
    withoutSigns(text)
      .replace(/[\r\n\t]/g, ' ')
      // Signs that a name needs stay readable without being markup: it’s, 大于号＞.
      .replace(/[<>']/g, (sign) => SAFE[sign]!)
      .replace(/"([^"]{1,60})"/g, '“$1”')
      .replace(/[【】`"]/g, '')
      .trim(),
    length,
  )
}

export type Count = readonly [label: string, count: number]

/** How often each label occurs, the most frequent first. */
export function countByLabel<T>(
  items: readonly T[],
  labelOf: (item: T) => unknown,
  length?: number,
): Count[] {
  const counts = new Map<string, number>()
  const spelled = inOneSpelling()
  for (const item of items) {
    const label = spelled(factLabel(labelOf(item), length) || UNSORTED)
    counts.set(label, (counts.get(label) ?? 0) + 1)
  }
  return [...counts].sort(mostFirst)
}

export const mostFirst = ([a, many]: Count, [b, more]: Count): number =>
  more - many || a.localeCompare(b, 'zh')

export const countsText = (counts: readonly Count[], unit: string): string =>
  counts
    .slice(0, 6)
    .map(([label, count]) => `${label} ${count} ${unit}`)
    .join('、')

export function minutesText(minutes: number): string {
  if (minutes < 60) return `${minutes} 分钟`
  return `${minutes} 分钟（约 ${Math.floor(minutes / 60)} 小时 ${minutes % 60} 分）`
}

const QUESTION_CATEGORIES: readonly (readonly [name: string, words: RegExp])[] = [
  ['解题思路与方法', /怎么做|怎么算|怎么解|怎么想|如何|从哪|第一步|方法|步骤|该用|思路/],
  ['概念与原理', /为什么|为啥|是什么意思|什么意|定义|公式|道理|原理|凭什么|区别|概念|记不住/],
  ['答案核对', /对不对|是不是|对吗|正确答案|答案是不是|算得对|写对|我这样|检查一下/],
  ['重复讲解', /再讲|没懂|没听懂|听不懂|不懂|再说|讲一遍|重新讲|没记住/],
]

export const questionCategory = (text: string): string =>
  QUESTION_CATEGORIES.find(([, words]) => words.test(text))?.[0] ?? '其他疑问'
